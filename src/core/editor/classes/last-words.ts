const KEY = 'CoreEditorLastWords';

interface Words {
    pageInstance: string;
    text: string;
    originalContent?: string | null;
}

/**
 * Holds what is being stored in the moment in which a window closes, since nobody waits for a database then, and what could not be
 * stored. It is taken in by whoever opens the draft next.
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

    /** Has them stored, and holds them until that is done. Storing fails without an error where there is something newer. */
    async hold<T>(name: string, words: Words, store: () => Promise<T>): Promise<T> {
        this.underWay.set(name, words);
        if (document.visibilityState === 'hidden') {
            change((all) => (all[name] = words));
        }
        let error: unknown;
        try {
            return await store();
        } catch (reason) {
            error = reason;
            throw reason;
        } finally {
            // If others came meanwhile, they are held by now.
            if (this.underWay.get(name) === words) {
                this.underWay.delete(name);
                if (error) {
                    change((all) => (all[name] = words));
                } else {
                    this.drop(name);
                }
            }
        }
    }

    /** Gives what is left, which stays until it is dropped. */
    find(name: string): Words | undefined {
        return read()[name];
    }

    drop(name: string): void {
        if (this.find(name)) {
            change((all) => delete all[name]);
        }
    }

    forget(isMeant: (name: string) => boolean): void {
        Object.keys(read())
            .filter(isMeant)
            .forEach((name) => this.drop(name));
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
