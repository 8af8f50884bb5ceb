import { DestroyRef, inject, Service } from '@angular/core';
import { Platform } from '@ionic/angular/platform';

import { CoreAppSchema } from '@classes/schemas';
import { DeviceNetwork } from '@device/network';
import { makeSingleton } from '@singletons/core.singletons';

import { CoreAppProvider } from './app';
import { CoreConfigProvider } from './config';
import { CoreLoggerProvider } from './logger';
import { CoreUtilsProvider } from './utils/utils';

/** Work that is done again and again while the app is open. */
export interface CoreCronHandler {
    /** Unique among all handlers. */
    name: string;
    /**
     * Does the work once.
     *
     * @param siteId The account to work on; absent for all.
     * @param force Whether somebody asked for it, rather than the time having come.
     */
    execute?(siteId?: string, force?: boolean): unknown;
    /** Milliseconds between the end of one successful run and the next. */
    getInterval?(): number;
    /** Whether this sends or fetches user data, which may have to wait for Wi-Fi; true if absent. */
    isSync?(): boolean;
    /** Whether this runs when the user synchronises an account by hand; the same as `isSync` if absent. */
    canManualSync?(): boolean;
    /** Whether this needs a connection; true if absent. */
    usesNetwork?(): boolean;

    /** Set by the scheduler: whether the handler waits for its next run or is in it. */
    running?: boolean;
    /** Set by the scheduler: the timer of the next run. */
    timeout?: ReturnType<typeof setTimeout>;
}

interface CronRecord {
    id: string;
    value: number;
}

/** Runs the recurring background work of all features, one at a time for each account. */
@Service()
export class CoreCronDelegate {
    /** Interval of handlers that give none, in milliseconds. */
    static readonly DEFAULT_INTERVAL = 3600000;
    /** The shortest interval, and the wait before another try. */
    static readonly MIN_INTERVAL = 240000;
    static readonly DESKTOP_MIN_INTERVAL = 60000;
    /** How long the others wait for a run to end. */
    static readonly MAX_TIME_PROCESS = 300000;

    private static readonly TABLE = 'cron';
    private static readonly SCHEMA: CoreAppSchema = {
        name: 'CoreCronDelegate',
        version: 1,
        tables: [
            {
                name: CoreCronDelegate.TABLE,
                columns: [
                    { name: 'id', type: 'TEXT', primaryKey: true },
                    { name: 'value', type: 'INTEGER' },
                ],
            },
        ],
    };

    private readonly app = inject(CoreAppProvider);
    private readonly config = inject(CoreConfigProvider);
    private readonly utils = inject(CoreUtilsProvider);
    private readonly logger = inject(CoreLoggerProvider).getInstance('CoreCronDelegate');

    private readonly appDB = this.app.getDB();
    private readonly dbReady = this.app.createTablesFromSchema(CoreCronDelegate.SCHEMA).catch(() => undefined);
    private readonly handlers = new Map<string, CoreCronHandler>();
    /** When the next run of each is due, by the clock. Timers stand still while a device sleeps. */
    private readonly due = new Map<string, number>();
    /**
     * End when the last run that was asked for has ended: one for the timer, and one for each account that a user synchronises, who
     * should not wait for the sites of others.
     */
    private readonly queues = new Map<string, Promise<unknown>>();

    constructor() {
        inject(DeviceNetwork)
            .onConnect()
            .subscribe(() => this.startNetworkHandlers());
        inject(Platform).resume.subscribe(() => this.catchUp());
        // In tests, the work of one app must not go on in the next.
        inject(DestroyRef).onDestroy(() => this.handlers.forEach((_handler, name) => this.stopHandler(name)));

        if (CoreAppProvider.isAutomated()) {
            Object.assign(window, { cronProvider: this });
        }
    }

    /** Adds a handler for the life of the app, and schedules it. */
    register(handler?: CoreCronHandler): void {
        if (!handler?.name) {
            return;
        }
        if (this.handlers.has(handler.name)) {
            this.logger.debug(`The cron handler '${handler.name}' is already registered.`);

            return;
        }

        this.logger.debug(`Register handler '${handler.name}' in cron.`);
        handler.running = false;
        this.handlers.set(handler.name, handler);
        this.startHandler(handler.name);
    }

    startHandler(name: string): void {
        const handler = this.handlers.get(name);
        if (!handler) {
            this.logger.debug(`Cannot start handler '${name}', is invalid.`);
        } else if (handler.running) {
            this.logger.debug(`Handler '${name}', is already running.`);
        } else {
            handler.running = true;
            void this.scheduleNextExecution(name);
        }
    }

    stopHandler(name: string): void {
        const handler = this.handlers.get(name);
        if (!handler) {
            this.logger.debug(`Cannot stop handler '${name}', is invalid.`);
        } else if (!handler.running) {
            this.logger.debug(`Cannot stop handler '${name}', it's not running.`);
        } else {
            handler.running = false;
            this.clearTimer(handler);
        }
    }

    /** Runs a handler now. */
    async forceCronHandlerExecution(name: string, siteId?: string): Promise<void> {
        const handler = this.handlers.get(name);
        if (handler) {
            handler.running = true;
            this.clearTimer(handler);
        }

        await this.checkAndExecuteHandler(name, true, siteId);
    }

    /** Runs everything that belongs to synchronising an account by hand. */
    forceSyncExecution(siteId: string): Promise<void> {
        const names = [...this.handlers.keys()].filter((name) => this.isHandlerManualSync(name));

        return this.utils.allPromises(names.map((name) => this.forceCronHandlerExecution(name, siteId)));
    }

    hasManualSyncHandlers(): boolean {
        return [...this.handlers.keys()].some((name) => this.isHandlerManualSync(name));
    }

    /** Runs a handler once those before it have ended, unless it must not run on this connection. */
    async checkAndExecuteHandler(name: string, force = false, siteId?: string): Promise<void> {
        const handler = this.handlers.get(name);
        if (!handler?.execute) {
            this.logger.debug(`Cannot execute handler because is invalid: ${name}`);
            throw undefined;
        }

        if (this.handlerUsesNetwork(name) && !this.app.isOnline()) {
            this.logger.debug(`Cannot execute handler because device is offline: ${name}`);
            this.stopHandler(name);
            throw undefined;
        }

        if (!force && this.isHandlerSync(name) && !(await this.isSyncAllowed())) {
            this.logger.debug(`Cannot execute handler because device is using limited connection: ${name}`);
            void this.scheduleNextExecution(name, CoreCronDelegate.MIN_INTERVAL);
            throw undefined;
        }

        const queue = siteId ?? '';
        const run = (this.queues.get(queue) ?? Promise.resolve()).then(() => this.runHandler(name, force, siteId));
        this.queues.set(
            queue,
            run.catch(() => undefined),
        );
        await run;
    }

    /** Calls a handler. A run that takes too long counts as done. */
    async executeHandler(name: string, force = false, siteId?: string): Promise<void> {
        this.logger.debug(`Executing handler: ${name}`);

        const handler = this.handlers.get(name);
        const run = async () => handler?.execute?.(siteId, force);
        let timer: ReturnType<typeof setTimeout> | undefined;
        const patience = new Promise<void>((resolve) => {
            timer = setTimeout(() => {
                this.logger.debug(`Resolving execution of handler '${name}' because it took too long.`);
                resolve();
            }, CoreCronDelegate.MAX_TIME_PROCESS);
        });

        await Promise.race([run(), patience]).finally(() => clearTimeout(timer));
    }

    /** Sets the timer of a handler that has none. Without a delay its next run is one interval after the last. */
    async scheduleNextExecution(name: string, delay?: number): Promise<void> {
        const handler = this.handlers.get(name);
        if (!handler || handler.timeout) {
            return;
        }

        const wait = delay || (await this.getTimeToNextExecution(name));
        this.logger.debug(`Scheduling next execution of handler '${name}' in '${wait}' ms`);

        // Much may have happened while the last time was read.
        if (!handler.timeout && handler.running) {
            this.due.set(name, Date.now() + wait);
            handler.timeout = setTimeout(() => this.runDue(name, handler), Math.max(wait, 0));
        }
    }

    getHandlerInterval(name: string): number {
        const interval = this.handlers.get(name)?.getInterval?.();
        const minimum = this.app.isDesktop() ? CoreCronDelegate.DESKTOP_MIN_INTERVAL : CoreCronDelegate.MIN_INTERVAL;

        return interval ? Math.max(interval, minimum) : CoreCronDelegate.DEFAULT_INTERVAL;
    }

    /** When the last successful run ended, in milliseconds; 0 if there was none. */
    async getHandlerLastExecutionTime(name: string): Promise<number> {
        try {
            await this.dbReady;
            const id = this.getHandlerLastExecutionId(name);
            // At the start all handlers ask at once, and the same question is answered to all of them.
            const records = await this.appDB.getAllRecords<CronRecord>(CoreCronDelegate.TABLE);

            return Number.parseInt(String(records.find((record) => record.id === id)?.value), 10) || 0;
        } catch {
            return 0;
        }
    }

    async setHandlerLastExecutionTime(name: string, time: number): Promise<void> {
        await this.dbReady;
        await this.appDB.insertRecord(CoreCronDelegate.TABLE, { id: this.getHandlerLastExecutionId(name), value: time });
    }

    getHandlerLastExecutionId(name: string): string {
        return `last_execution_${name}`;
    }

    isHandlerSync(name: string): boolean {
        return this.handlers.get(name)?.isSync?.() ?? true;
    }

    isHandlerManualSync(name: string): boolean {
        return this.handlers.get(name)?.canManualSync?.() ?? this.isHandlerSync(name);
    }

    handlerUsesNetwork(name: string): boolean {
        return this.handlers.get(name)?.usesNetwork?.() ?? true;
    }

    /** Starts the handlers that were stopped because there was no connection. */
    startNetworkHandlers(): void {
        for (const name of this.handlers.keys()) {
            if (this.handlerUsesNetwork(name)) {
                this.startHandler(name);
            }
        }
    }

    /** Does what became due while nobody was there. */
    private catchUp(): void {
        for (const [name, handler] of this.handlers) {
            if (handler.timeout && Date.now() >= this.due.get(name)!) {
                this.runDue(name, handler);
            }
        }
    }

    private runDue(name: string, handler: CoreCronHandler): void {
        this.clearTimer(handler);
        this.checkAndExecuteHandler(name).catch(() => undefined);
    }

    private async runHandler(name: string, force: boolean, siteId?: string): Promise<void> {
        try {
            await this.executeHandler(name, force, siteId);
        } catch (error) {
            this.logger.error(`Execution of handler '${name}' failed.`, error);
            void this.scheduleNextExecution(name, CoreCronDelegate.MIN_INTERVAL);
            throw undefined;
        }

        this.logger.debug(`Execution of handler '${name}' was a success.`);
        await this.setHandlerLastExecutionTime(name, Date.now()).catch(() => undefined);
        void this.scheduleNextExecution(name, this.getHandlerInterval(name));
    }

    private async getTimeToNextExecution(name: string): Promise<number> {
        const now = Date.now();
        const last = await this.getHandlerLastExecutionTime(name);

        // A time in the future comes from a clock that was set back since.
        return last > now ? 0 : last + this.getHandlerInterval(name) - now;
    }

    private async isSyncAllowed(): Promise<boolean> {
        return !(await this.config.isSyncOnlyOnWifi()) || this.app.isWifi();
    }

    private clearTimer(handler: CoreCronHandler): void {
        clearTimeout(handler.timeout);
        handler.timeout = undefined;
    }
}

export class CoreCron extends makeSingleton(CoreCronDelegate) {}
