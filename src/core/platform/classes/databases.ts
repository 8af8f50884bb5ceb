import { inject } from '@angular/core';

import { DatabaseError, DatabaseResult, DatabaseStatement, DeviceDatabases } from '@device/databases';

import { CoreStoreAccess } from '../providers/store-access';
import { CoreStoreHealth } from '../providers/store-health';
import { packStatements, RunResult, unpackResults } from './sqlite-engine';
import type {
    SQLiteAnswer,
    SQLiteCall,
    SQLiteFull,
    SQLiteRequest,
    SQLiteRescue,
    SQLiteRestart,
    SQLiteResults,
} from './sqlite-messages';
import { getSqliteWorker } from './sqlite-worker';

type Command = keyof SQLiteResults;
type Arguments<C extends Command> = SQLiteRequest extends infer Request
    ? Request extends [number, infer Name, ...infer Rest]
        ? C extends Name
            ? Rest
            : never
        : never
    : never;

/** How long another tab waits for work under way that it must not begin again, in milliseconds. */
const KEEP_TIMEOUT = 20000;
/** How often a full device is asked for room again, in milliseconds. */
const ROOM_INTERVAL = 5000;

/** How long to wait before a worker whose script did not come is replaced, each time, in milliseconds. */
const WORKER_DELAYS = [500, 1000, 2000, 4000];

interface Asked {
    request: SQLiteRequest;
    answer: PromiseWithResolvers<unknown>;
}

/** The databases of a browser. One worker holds them all, as long as their files belong to this tab. */
export class BrowserDatabases extends DeviceDatabases {
    private readonly access = inject(CoreStoreAccess);
    private readonly health = inject(CoreStoreHealth);
    private readonly pending = new Map<number, Asked>();
    private readonly rescued = new Set<string>();
    private readonly workerDelays = [...WORKER_DELAYS];
    private worker = this.startWorker();
    /** What was asked while the files belong to another tab, in that order. */
    private readonly waiting: SQLiteRequest[] = [];
    /** What each database is being asked just now, with nothing after it: at the start many features ask for the same. */
    private readonly plainReads = new Map<string, { sql: string; results: Promise<RunResult[]> }>();
    private isOpen = false;
    private isStarted = false;
    /** Why the files could not be opened. */
    private failure?: unknown;
    private lastId = 0;
    /** Asks a full device for room again. */
    private nextLook?: ReturnType<typeof setTimeout>;

    private readonly kept = new Set<Promise<unknown>>();
    /** How much work waits to be kept. */
    private unbegun = 0;
    private wasAsked = false;
    /** Completes when the files belong to this tab, and no other one has asked for them. */
    private turn = Promise.withResolvers<void>();

    constructor() {
        super();

        this.access.connect({ take: () => this.take(), release: () => this.release(), isBusy: () => this.isBusy() });
    }

    async open(name: string): Promise<void> {
        await this.ask('open', name);
    }

    async run(name: string, statements: readonly DatabaseStatement[]): Promise<DatabaseResult[]> {
        const [[sql, params] = ['']] = statements;
        const isPlainRead = statements.length === 1 && !params?.length && sql.startsWith('SELECT ');
        const last = this.plainReads.get(name);
        if (isPlainRead && last?.sql === sql) {
            return unpackResults(await last.results);
        }

        const results = this.ask('run', name, packStatements(statements));
        if (isPlainRead) {
            const read = { sql, results };
            const forget = () => this.plainReads.get(name) === read && this.plainReads.delete(name);
            this.plainReads.set(name, read);
            results.then(forget, forget);
        } else {
            this.plainReads.delete(name);
        }

        return unpackResults(await results);
    }

    /** A database stays open as long as the worker lives. */
    async close(): Promise<void> {}

    async delete(name: string): Promise<void> {
        this.plainReads.delete(name);
        await this.ask('delete', name);
    }

    override list(): Promise<string[]> {
        return this.ask('list');
    }

    /** Says that the device is full, until there is room for everything again. */
    override noteFull(): void {
        this.health.isFull.set(true);
        this.nextLook ??= setTimeout(() => {
            this.nextLook = undefined;
            void this.findRoom();
        }, ROOM_INTERVAL);
    }

    override async findRoom(): Promise<boolean> {
        const hasRoom = await this.ask('findRoom');
        if (hasRoom) {
            this.health.isFull.set(false);
        } else {
            this.noteFull();
        }

        return hasRoom;
    }

    protected override giveRoom(): Promise<boolean> {
        this.noteFull();

        return this.ask('giveRoom');
    }

    override wasRescued(name: string): boolean {
        return this.rescued.has(name);
    }

    override async keepDuring<T>(work: () => Promise<T>): Promise<T> {
        this.unbegun++;
        try {
            for (let turn; turn !== this.turn;) {
                turn = this.turn;
                await turn.promise;
            }
        } finally {
            this.unbegun--;
        }

        const running = work();
        this.kept.add(running);
        try {
            return await running;
        } finally {
            this.kept.delete(running);
        }
    }

    private async take(): Promise<boolean> {
        try {
            if (this.isStarted) {
                await this.send('resume');
            } else {
                await this.start();
            }
        } catch (error) {
            this.refuse(error);
            throw error;
        }
        this.isStarted = true;
        // All at once: a call that came between two of these would overtake those that wait.
        this.isOpen = true;
        this.waiting.splice(0).forEach((request) => this.worker.postMessage(request));
        this.turn.resolve();

        return this.health.isKept();
    }

    /** Completes when something can be asked, which may be before the files are open. */
    private async start(): Promise<void> {
        const started = this.send('start').then((isKept) => this.health.isKept.set(isKept));
        if (await this.send('peek')) {
            started.catch((error) => {
                this.refuse(error);
                this.access.fail(error);
            });
        } else {
            await started;
        }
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

    private isBusy(): boolean {
        const { wasAsked } = this;
        this.wasAsked = false;

        return wasAsked || !!(this.pending.size || this.kept.size || this.unbegun);
    }

    /** Nobody may wait for what will never come. */
    private refuse(error: unknown): void {
        this.failure = error;
        this.turn.promise.catch(() => undefined);
        this.turn.reject(error);
        this.waiting.splice(0).forEach(([id]) => this.takeAnswer(id)?.reject(error));
    }

    private async ask<C extends Command>(command: C, ...rest: Arguments<C>): Promise<SQLiteResults[C]> {
        if (this.failure) {
            throw this.failure;
        }
        this.wasAsked = true;
        const [request, answer] = this.prepare(command, rest);
        if (this.isOpen) {
            this.worker.postMessage(request);
        } else {
            this.waiting.push(request);
        }

        return answer;
    }

    /** Asks at once, whoever has the files. */
    private send<C extends 'start' | 'peek' | 'pause' | 'resume'>(command: C): Promise<SQLiteResults[C]> {
        const [request, answer] = this.prepare(command, []);
        this.worker.postMessage(request);

        return answer;
    }

    private prepare<C extends Command>(command: C, rest: unknown[]): [request: SQLiteRequest, answer: Promise<SQLiteResults[C]>] {
        const id = ++this.lastId;
        const answer = Promise.withResolvers<SQLiteResults[C]>();
        const request = [id, command, ...rest] as SQLiteRequest;
        this.pending.set(id, { request, answer: answer as PromiseWithResolvers<unknown> });

        return [request, answer.promise];
    }

    private takeAnswer(id: number): PromiseWithResolvers<unknown> | undefined {
        const asked = this.pending.get(id);
        this.pending.delete(id);

        return asked?.answer;
    }

    private startWorker(): Worker {
        const worker = getSqliteWorker();
        worker.onmessage = ({ data }: MessageEvent<SQLiteAnswer | SQLiteCall | SQLiteFull | SQLiteRescue | SQLiteRestart>) => {
            if ('call' in data) {
                if (data.call === 'taken') {
                    this.access.noteLoss();
                } else {
                    worker.postMessage([0, 'awake'] satisfies SQLiteRequest);
                }

                return;
            }
            if ('mustRestart' in data) {
                location.reload();

                return;
            }
            if ('isFull' in data) {
                this.noteFull();

                return;
            }
            if ('rescued' in data) {
                this.noteRescue(data);

                return;
            }
            const [id, result, failure] = data;
            const answer = this.takeAnswer(id);
            if (!failure) {
                answer?.resolve(result);

                return;
            }
            answer?.reject(new DatabaseError(failure.message, failure));
        };
        worker.addEventListener('error', ({ message }) => {
            const delay = message ? undefined : this.workerDelays.shift();
            if (delay !== undefined) {
                // Its script did not come, so it has done nothing yet.
                setTimeout(() => this.replaceWorker(), delay);

                return;
            }
            const error = new Error(message || 'The worker that holds the databases could not be started.');
            this.pending.forEach(({ answer }) => answer.reject(error));
            this.pending.clear();
        });

        return worker;
    }

    private replaceWorker(): void {
        this.worker = this.startWorker();
        const isWaiting = new Set(this.waiting);
        this.pending.forEach(({ request }) => !isWaiting.has(request) && this.worker.postMessage(request));
    }

    private noteRescue({ rescued, lacksTables }: SQLiteRescue): void {
        this.rescued.add(rescued);
        const needsRestart = lacksTables || !!this.health.rescue()?.needsRestart;
        this.health.rescue.set({ needsRestart });
    }
}
