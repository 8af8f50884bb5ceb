import { inject, Service } from '@angular/core';

import { makeSingleton } from '@singletons/core.singletons';

import { CoreLoggerProvider } from './logger';

/** Work that must be done before the first screen opens. It must always come to an end, and never ask the user. */
export interface CoreInitHandler {
    /** Unique among all processes. */
    name: string;
    /** Higher runs earlier; features stay below `CoreInitDelegate.MAX_RECOMMENDED_PRIORITY`. */
    priority?: number;
    /** Whether the processes after it wait until it has settled. */
    blocking?: boolean;
    load(): unknown;
}

/** Runs the start-up work in order of priority. */
@Service()
export class CoreInitDelegate {
    static readonly DEFAULT_PRIORITY = 100;
    static readonly MAX_RECOMMENDED_PRIORITY = 600;

    private readonly logger = inject(CoreLoggerProvider).getInstance('CoreInitDelegate');
    private readonly initProcesses = new Map<string, CoreInitHandler>();
    private readonly readiness = Promise.withResolvers<void>();
    private resolved = false;

    /** Adds a process. Only those registered while the app is being built are run. */
    registerProcess(handler: CoreInitHandler): void {
        handler.priority ??= CoreInitDelegate.DEFAULT_PRIORITY;

        if (this.initProcesses.has(handler.name)) {
            this.logger.log(`Process '${handler.name}' already registered.`);

            return;
        }

        this.logger.log(`Registering process '${handler.name}'.`);
        this.initProcesses.set(handler.name, handler);
    }

    /** Called once, by the root module. */
    executeInitProcesses(): void {
        const handlers = [...this.initProcesses.values()].sort((a, b) => (b.priority ?? 0) - (a.priority ?? 0));
        const runs: Promise<unknown>[] = [];
        let blocker: Promise<unknown> = Promise.resolve();

        for (const handler of handlers) {
            // A failure counts as settled: nothing that goes wrong here may keep the app from opening.
            const run = blocker.then(() => this.prepareProcess(handler)).catch(() => undefined);
            runs.push(run);
            if (handler.blocking) {
                blocker = run;
            }
        }

        void Promise.all(runs).then(() => {
            this.resolved = true;
            this.readiness.resolve();
        });
    }

    /** Completes when all processes have settled; never fails. */
    ready(): Promise<void> {
        return this.readiness.promise;
    }

    isReady(): boolean {
        return this.resolved;
    }

    private prepareProcess(handler: CoreInitHandler): unknown {
        this.logger.debug(`Executing init process '${handler.name}'`);

        try {
            return handler.load();
        } catch (error) {
            this.logger.error(`Error while calling the init process '${handler.name}'. `, error);

            return undefined;
        }
    }
}

export class CoreInit extends makeSingleton(CoreInitDelegate) {}
