/** Gives true when it handled the press. */
export type CoreBackAction = () => boolean | Promise<boolean>;

/** What presses of the back button do, the most urgent first. */
export class CoreBackActions {
    private readonly actions: { fn: CoreBackAction; priority: number }[] = [];

    /** Gives an operation that removes the action. */
    register(fn: CoreBackAction, priority: number): () => void {
        const action = { fn, priority };
        const place = this.actions.findIndex((other) => other.priority < priority);
        this.actions.splice(place < 0 ? this.actions.length : place, 0, action);

        return () => {
            const index = this.actions.indexOf(action);
            if (index >= 0) {
                this.actions.splice(index, 1);
            }
        };
    }

    /** Calls the actions from one priority down to another, until one handles the press. */
    async run(below: number, from: number): Promise<boolean> {
        for (const { fn } of this.actions.filter(({ priority }) => priority < below && priority >= from)) {
            if (await fn()) {
                return true;
            }
        }

        return false;
    }
}
