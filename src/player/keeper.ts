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
    /** With which message each of them went last. */
    private readonly sent: Record<string, number> = {};
    private last = 0;
    private isWaiting = false;
    private onConfirmed?: () => void;

    constructor(
        name: string,
        private readonly send: (message: MessageToApp) => void,
        /** Whether to forget what was changed before. */
        startsAnew = false,
    ) {
        this.key = unsavedKey(name);
        // Always read: Firefox keeps nothing that is written while a window closes, if its page had not used the storage before.
        const left = localStorage.getItem(this.key);
        this.unsaved = startsAnew ? {} : JSON.parse(left ?? '{}');
        if (Object.keys(this.unsaved).length) {
            Object.keys(this.unsaved).forEach((name) => (this.sent[name] = 1));
            this.sendChanges();
        }
    }

    /** What was changed before, and may never have reached the app. */
    get left(): Record<string, string> {
        return { ...this.unsaved };
    }

    change(name: string, value: string): void {
        this.unsaved[name] = value;
        this.sent[name] = this.last + 1;
        if (!this.isWaiting) {
            this.isWaiting = true;
            // All that a package changes in one go is one message. Microtasks still run while a window closes.
            queueMicrotask(() => {
                this.isWaiting = false;
                this.keep();
                this.sendChanges();
            });
        }
    }

    confirm(number: number): void {
        // What was changed since is still on its way.
        Object.keys(this.unsaved)
            .filter((name) => this.sent[name] <= number)
            .forEach((name) => delete this.unsaved[name]);
        this.keep();
    }

    /** Completes when the app has stored all of it. */
    async whenConfirmed(): Promise<void> {
        if (Object.keys(this.unsaved).length) {
            await new Promise<void>((resolve) => (this.onConfirmed = resolve));
        }
    }

    private keep(): void {
        const isEmpty = !Object.keys(this.unsaved).length;
        try {
            if (isEmpty) {
                localStorage.removeItem(this.key);
            } else {
                localStorage.setItem(this.key, JSON.stringify(this.unsaved));
            }
        } catch {
            // The package may have filled the storage. What it changed is on its way to the app all the same.
        }
        if (isEmpty) {
            this.onConfirmed?.();
        }
    }

    private sendChanges(): void {
        this.send({ type: 'changes', number: ++this.last, changes: { ...this.unsaved } });
    }
}
