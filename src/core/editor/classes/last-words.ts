const KEY = 'CoreEditorLastWords';

interface Words {
    pageInstance: string;
    text: string;
    originalContent?: string | null;
}

/**
 * Holds what is being stored in the moment in which a window closes, since nobody waits for a database then. It is taken in by whoever
 * opens the draft next.
 */
export class CoreEditorLastWords {
    private readonly underWay = new Map<string, Words>();

    constructor() {
        document.addEventListener('visibilitychange', () => {
            if (document.visibilityState === 'hidden') {
                this.underWay.forEach((words, name) => change((all) => (all[name] = words)));
            }
        });
    }

    /** Has them stored, and holds them until that is done. */
    async hold<T>(name: string, words: Words, store: () => Promise<T>): Promise<T> {
        this.underWay.set(name, words);
        if (document.visibilityState === 'hidden') {
            change((all) => (all[name] = words));
        }
        try {
            return await store();
        } finally {
            // If others came meanwhile, they are held by now.
            if (this.underWay.get(name) === words) {
                this.underWay.delete(name);
                this.take(name);
            }
        }
    }

    /** Gives what a closed window has left, once. */
    take(name: string): Words | undefined {
        const words = read()[name];
        if (words) {
            change((all) => delete all[name]);
        }

        return words;
    }

    forget(isMeant: (name: string) => boolean): void {
        Object.keys(read())
            .filter(isMeant)
            .forEach((name) => this.take(name));
    }
}

function read(): Record<string, Words> {
    try {
        return JSON.parse(localStorage.getItem(KEY) ?? '{}');
    } catch {
        return {};
    }
}

function change(apply: (all: Record<string, Words>) => unknown): void {
    const all = read();
    apply(all);
    try {
        if (Object.keys(all).length) {
            localStorage.setItem(KEY, JSON.stringify(all));
        } else {
            localStorage.removeItem(KEY);
        }
    } catch {
        // No room, so that only the database has them.
    }
}
