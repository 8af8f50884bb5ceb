import type { MessageToApp } from './messages';

/** Under which name the storage of this origin holds what a package changed and the app has not confirmed. */
export const unsavedKey = (name: string) => `unsaved:${name}`;

/**
 * Hands on what a package changes, as it changes it. A copy stays here until the app says that it is stored: when a window closes
 * the package still speaks, but the app can no longer hear it.
 */
export class ChangeKeeper {
    private readonly key: string;
    private readonly unsaved: Record<string, string>;
    private last = 0;

    constructor(
        name: string,
        private readonly send: (message: MessageToApp) => void,
    ) {
        this.key = unsavedKey(name);
        this.unsaved = JSON.parse(localStorage.getItem(this.key) ?? '{}');
        if (Object.keys(this.unsaved).length) {
            this.sendChanges();
        }
    }

    /** What was changed before, and may never have reached the app. */
    get left(): Record<string, string> {
        return { ...this.unsaved };
    }

    change(name: string, value: string): void {
        this.unsaved[name] = value;
        localStorage.setItem(this.key, JSON.stringify(this.unsaved));
        this.sendChanges();
    }

    confirm(number: number): void {
        // What was changed since is still on its way.
        if (number === this.last) {
            Object.keys(this.unsaved).forEach((name) => delete this.unsaved[name]);
            localStorage.removeItem(this.key);
        }
    }

    private sendChanges(): void {
        this.send({ type: 'changes', number: ++this.last, changes: { ...this.unsaved } });
    }
}
