import { inject, NgZone } from '@angular/core';

import { DatabaseError, DatabaseResult, DatabaseStatement, DeviceDatabases } from '@device/databases';

import { CoreStoreAccess } from '../providers/store-access';
import { packStatements, RunResult, unpackResults } from './sqlite-engine';
import type { SQLiteAnswer, SQLiteRequest } from './sqlite-messages';
import { getSqliteWorker } from './sqlite-worker';

type Command = SQLiteRequest extends infer Request ? (Request extends [number, ...infer Rest] ? Rest : never) : never;

/** How long another tab waits for work under way that it must not begin again, in milliseconds. */
const KEEP_TIMEOUT = 20000;

/** The databases of a browser. One worker holds them all, as long as their files belong to this tab. */
export class BrowserDatabases extends DeviceDatabases {
    private readonly access = inject(CoreStoreAccess);
    private readonly pending = new Map<number, PromiseWithResolvers<RunResult[] | undefined>>();
    private readonly worker = inject(NgZone).runOutsideAngular(() => this.startWorker());
    /** What was asked while the files belong to another tab, in that order. */
    private readonly waiting: SQLiteRequest[] = [];
    private isOpen = false;
    private isStarted = false;
    /** Why the files could not be opened. */
    private failure?: unknown;
    private lastId = 0;

    private readonly kept = new Set<Promise<unknown>>();
    /** Completes when the files belong to this tab, and no other one has asked for them. */
    private turn = Promise.withResolvers<void>();

    constructor() {
        super();

        this.access.connect({ take: () => this.take(), release: () => this.release() });
    }

    async open(name: string): Promise<void> {
        await this.ask('open', name);
    }

    async run(name: string, statements: readonly DatabaseStatement[]): Promise<DatabaseResult[]> {
        return unpackResults((await this.ask('run', name, packStatements(statements))) ?? []);
    }

    /** A database stays open as long as the worker lives. */
    async close(): Promise<void> {}

    async delete(name: string): Promise<void> {
        await this.ask('delete', name);
    }

    override async keepDuring<T>(work: () => Promise<T>): Promise<T> {
        for (let turn; turn !== this.turn;) {
            turn = this.turn;
            await turn.promise;
        }

        const running = work();
        this.kept.add(running);
        try {
            return await running;
        } finally {
            this.kept.delete(running);
        }
    }

    private async take(): Promise<void> {
        try {
            await this.send(this.isStarted ? 'resume' : 'start');
        } catch (error) {
            this.refuse(error);
            throw error;
        }
        this.isStarted = true;
        // All at once: a call that came between two of these would overtake those that wait.
        this.isOpen = true;
        this.waiting.splice(0).forEach((request) => this.worker.postMessage(request));
        this.turn.resolve();
    }

    private async release(): Promise<boolean> {
        this.turn = Promise.withResolvers();
        const kept = Promise.allSettled(this.kept).then(() => true);
        const isFinished = await Promise.race([kept, new Promise<false>((resolve) => setTimeout(resolve, KEEP_TIMEOUT, false))]);

        // The worker answers in order, so everything asked before is done by then, and nothing comes after.
        this.isOpen = false;
        await this.send('pause');

        return isFinished;
    }

    /** Nobody may wait for what will never come. */
    private refuse(error: unknown): void {
        this.failure = error;
        this.turn.promise.catch(() => undefined);
        this.turn.reject(error);
        this.waiting.splice(0).forEach(([id]) => this.takeAnswer(id)?.reject(error));
    }

    private async ask(...command: Command): Promise<RunResult[] | undefined> {
        if (this.failure) {
            throw this.failure;
        }
        const [request, answer] = this.prepare(command);
        if (this.isOpen) {
            this.worker.postMessage(request);
        } else {
            this.waiting.push(request);
        }

        return answer;
    }

    /** Asks at once, whoever has the files. */
    private send(command: 'start' | 'pause' | 'resume'): Promise<unknown> {
        const [request, answer] = this.prepare([command]);
        this.worker.postMessage(request);

        return answer;
    }

    private prepare(command: Command): [request: SQLiteRequest, answer: Promise<RunResult[] | undefined>] {
        const id = ++this.lastId;
        const answer = Promise.withResolvers<RunResult[] | undefined>();
        this.pending.set(id, answer);

        return [[id, ...command] as SQLiteRequest, answer.promise];
    }

    private takeAnswer(id: number): PromiseWithResolvers<RunResult[] | undefined> | undefined {
        const answer = this.pending.get(id);
        this.pending.delete(id);

        return answer;
    }

    private startWorker(): Worker {
        const worker = getSqliteWorker();
        worker.onmessage = ({ data: [id, results, errorMessage, failedSql] }: MessageEvent<SQLiteAnswer>) => {
            const answer = this.takeAnswer(id);
            if (errorMessage === undefined) {
                answer?.resolve(results);
            } else {
                answer?.reject(new DatabaseError(errorMessage, failedSql));
            }
        };
        worker.onerror = ({ message }) => {
            const error = new Error(message || 'The worker that holds the databases could not be started.');
            this.pending.forEach(({ reject }) => reject(error));
            this.pending.clear();
        };

        return worker;
    }
}
