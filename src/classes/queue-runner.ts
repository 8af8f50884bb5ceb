import { keepContext } from '@singletons/async-context';

import { CorePromiseDefer } from './promise-defer';

type QueueJobFunction<T> = () => T | PromiseLike<T>;

interface QueueJob {
    id: string;
    fn: QueueJobFunction<unknown>;
    deferred: CorePromiseDefer<unknown>;
}

export interface CoreQueueRunnerAddOptions {
    /** Whether the job also runs when one with its id is still queued. Otherwise it gets that one's result. */
    allowRepeated?: boolean;
}

/** Runs jobs in the order in which they came, only so many at a time. */
export class CoreQueueRunner {
    /** Jobs waiting or running. */
    private readonly queue = new Map<string, QueueJob>();
    private readonly orderedQueue: QueueJob[] = [];
    private numberRunning = 0;

    constructor(private readonly maxParallel = 1) {}

    run<T>(id: string, fn: QueueJobFunction<T>, options: CoreQueueRunnerAddOptions = {}): Promise<T> {
        const queued = this.queue.get(id);
        if (queued && !options.allowRepeated) {
            return queued.deferred.promise as Promise<T>;
        }

        // It is the job before that starts it, which others may have asked for.
        const job: QueueJob = { id: this.getFreeId(id), fn: keepContext(fn), deferred: Promise.withResolvers<unknown>() };
        this.queue.set(job.id, job);
        this.orderedQueue.push(job);
        void this.processNext();

        return job.deferred.promise as Promise<T>;
    }

    private getFreeId(id: string): string {
        let freeId = id;
        for (let number = 1; this.queue.has(freeId); number++) {
            freeId = `${id}-${number}`;
        }

        return freeId;
    }

    private async processNext(): Promise<void> {
        const job = this.numberRunning < this.maxParallel ? this.orderedQueue.shift() : undefined;
        if (!job) {
            return;
        }

        this.numberRunning++;
        try {
            job.deferred.resolve(await job.fn());
        } catch (error) {
            job.deferred.reject(error);
        }

        this.queue.delete(job.id);
        this.numberRunning--;
        void this.processNext();
    }
}
