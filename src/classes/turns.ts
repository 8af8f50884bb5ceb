/** Gives a function that does the work, one run at a time: whoever calls during a run gets one more, together with all others. */
export function inOneGo(work: () => Promise<unknown>): () => Promise<void> {
    let running: Promise<unknown> = Promise.resolve();
    let next: Promise<void> | undefined;

    return () => {
        next ??= running.then(() => {
            next = undefined;
            running = work().catch(() => undefined);

            return running.then(() => undefined);
        });

        return next;
    };
}

/** Runs what concerns the same thing one after another, in the order in which it was asked for. */
export class CoreTurns {
    private readonly last = new Map<string, Promise<unknown>>();

    run<T>(key: string, work: () => Promise<T>): Promise<T> {
        const previous = this.last.get(key);
        const turn = previous ? previous.then(work, work) : work();
        this.last.set(key, turn);

        const forget = () => {
            if (this.last.get(key) === turn) {
                this.last.delete(key);
            }
        };
        turn.then(forget, forget);

        return turn;
    }
}
