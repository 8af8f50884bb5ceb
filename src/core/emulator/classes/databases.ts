import { inject, NgZone } from '@angular/core';

import { DatabaseError, DatabaseResult, DatabaseStatement, DeviceDatabases } from '@device/databases';

import { CoreStoreAccess } from '../providers/store-access';
import { packStatements, RunResult, unpackResults } from './sqlite-engine';
import type { SQLiteAnswer, SQLiteRequest } from './sqlite-messages';
import { getSqliteWorker } from './sqlite-worker';

type Command = SQLiteRequest extends infer Request ? (Request extends [number, ...infer Rest] ? Rest : never) : never;

/** The databases of a browser. One worker holds them all, as long as their files belong to this tab. */
export class BrowserDatabases extends DeviceDatabases {
    private readonly access = inject(CoreStoreAccess);
    private readonly pending = new Map<number, PromiseWithResolvers<RunResult[] | undefined>>();
    private readonly worker = inject(NgZone).runOutsideAngular(() => this.startWorker());
    private isStarted = false;
    private lastId = 0;

    constructor() {
        super();

        this.access.connect({
            take: async () => {
                if (this.isStarted) {
                    await this.ask('resume');
                } else {
                    await this.ask('start');
                    this.isStarted = true;
                }
            },
            // The worker answers in order, so everything asked before is done by then.
            release: async () => {
                await this.ask('pause');
            },
        });
    }

    async open(name: string): Promise<void> {
        await this.askWhenHere('open', name);
    }

    async run(name: string, statements: readonly DatabaseStatement[]): Promise<DatabaseResult[]> {
        return unpackResults((await this.askWhenHere('run', name, packStatements(statements))) ?? []);
    }

    /** A database stays open as long as the worker lives. */
    async close(): Promise<void> {}

    async delete(name: string): Promise<void> {
        await this.askWhenHere('delete', name);
    }

    private async askWhenHere(...command: Command): Promise<RunResult[] | undefined> {
        if (!this.access.isHere()) {
            await this.access.whenHere();
        }

        return this.ask(...command);
    }

    private ask(...command: Command): Promise<RunResult[] | undefined> {
        const id = ++this.lastId;
        const answer = Promise.withResolvers<RunResult[] | undefined>();
        this.pending.set(id, answer);
        this.worker.postMessage([id, ...command]);

        return answer.promise;
    }

    private startWorker(): Worker {
        const worker = getSqliteWorker();
        worker.onmessage = ({ data: [id, results, errorMessage, failedSql] }: MessageEvent<SQLiteAnswer>) => {
            const answer = this.pending.get(id);
            this.pending.delete(id);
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
