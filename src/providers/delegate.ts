import { inject } from '@angular/core';

import { CoreSite } from './site';
import { CoreEventsProvider } from './events';
import { CoreLoggerProvider } from './logger';
import { CoreSitesProvider } from './sites';

/** What every handler has, besides the property that its registry keys it by and the functions that the registry calls. */
export interface CoreDelegateHandler {
    /** Unique in its registry. With the registry's prefix it is the name by which a site switches the handler off. */
    name: string;
    /** Whether the handler can be used on the current site. */
    isEnabled(): boolean | Promise<boolean>;
}

type AnyFunction = (...args: never[]) => unknown;

/** Names of the functions of a handler, optional ones included. */
export type CoreHandlerFunctionName<Handler> = {
    [Name in keyof Handler]-?: NonNullable<Handler[Name]> extends AnyFunction ? Name : never;
}[keyof Handler] &
    string;

type FunctionOf<Handler, Name extends keyof Handler> = Extract<NonNullable<Handler[Name]>, AnyFunction>;

/** The list of arguments of a handler's function; it can be left out when all of them can. */
export type CoreHandlerArguments<Handler, Name extends keyof Handler> =
    [] extends Parameters<FunctionOf<Handler, Name>>
        ? [params?: Parameters<FunctionOf<Handler, Name>>]
        : [params: Parameters<FunctionOf<Handler, Name>>];

export type CoreHandlerResult<Handler, Name extends keyof Handler> = ReturnType<FunctionOf<Handler, Name>> | undefined;

/**
 * Base of the registries that features plug their handlers into. It knows which handlers the current site allows, and calls
 * the one that serves a key, or the registry's default handler.
 */
export abstract class CoreDelegate<Handler extends CoreDelegateHandler = CoreDelegateHandler> {
    protected readonly sitesProvider = inject(CoreSitesProvider);
    protected readonly eventsProvider = inject(CoreEventsProvider);
    protected readonly logger;

    protected readonly handlers: Record<string, Handler> = {};
    protected readonly enabledHandlers: Record<string, Handler> = {};
    /** The property of a handler that holds its key. */
    protected readonly handlerNameProperty: string = 'name';
    /** Set by registries whose handlers a site can switch off. */
    protected readonly featurePrefix?: string;
    /** Serves the keys that have no enabled handler. */
    protected readonly defaultHandler?: Handler;

    protected handlersInitialized = false;
    /** Completes when it is first known which handlers are enabled. */
    readonly handlersInitPromise: Promise<void>;

    private readonly markInitialized: () => void;
    private readonly updatePromises = new Map<string, Map<string, Promise<void>>>();
    private lastUpdateHandlersStart = 0;

    /**
     * @param delegateName Name of the registry in the log.
     * @param followsSite Whether a login, an update of the site or its plug-ins make the registry ask its handlers again.
     */
    protected constructor(delegateName: string, followsSite = true) {
        this.logger = inject(CoreLoggerProvider).getInstance(delegateName);

        const initialized = Promise.withResolvers<void>();
        this.handlersInitPromise = initialized.promise;
        this.markInitialized = initialized.resolve;

        if (followsSite) {
            this.eventsProvider.onMultiple(
                [CoreEventsProvider.LOGIN, CoreEventsProvider.SITE_UPDATED, CoreEventsProvider.SITE_PLUGINS_LOADED],
                () => void this.updateHandlers(),
            );
            // A registry that is first needed after the login has missed it. Its handlers are there once it is built.
            if (this.sitesProvider.getCurrentSite()) {
                queueMicrotask(() => void this.updateHandlers());
            }
        }
    }

    /** Adds a handler, which takes part from the next update on. Gives false when its key is taken. */
    registerHandler(handler: Handler): boolean {
        const key = this.getHandlerKey(handler);
        if (Object.hasOwn(this.handlers, key)) {
            this.logger.log(`Handler '${key}' already registered`);

            return false;
        }

        this.logger.log(`Registered handler '${key}'`);
        this.handlers[key] = handler;

        return true;
    }

    /** Adds a handler that comes when the others are at work already, and lets it take part at once. */
    async admitHandler(handler: Handler): Promise<boolean> {
        if (!this.registerHandler(handler)) {
            return false;
        }
        const siteId = this.sitesProvider.getCurrentSiteId();
        await this.updateHandler(handler);
        if (this.handlersInitialized && siteId && siteId === this.sitesProvider.getCurrentSiteId()) {
            this.updateData();
        }

        return true;
    }

    hasHandler(key: string, enabled = false): boolean {
        return !!this.getHandler(key, enabled);
    }

    /** The name of the handler that serves a key on the current site. */
    getHandlerName(key: string): string | undefined {
        return this.getHandler(key, true)?.name;
    }

    hasFunction(key: string, functionName: CoreHandlerFunctionName<Handler>): boolean {
        return typeof this.getHandler(key, true)?.[functionName] === 'function';
    }

    /** Calls a function of the enabled handler of a key, or of the default handler; gives nothing when neither has it. */
    executeFunctionOnEnabled<Name extends CoreHandlerFunctionName<Handler>>(
        key: string,
        functionName: Name,
        ...[params]: CoreHandlerArguments<Handler, Name>
    ): CoreHandlerResult<Handler, Name> {
        return this.execute(this.getHandler(key, true), functionName, params);
    }

    /** The same over all handlers, enabled or not, for where no site is current yet. */
    executeFunction<Name extends CoreHandlerFunctionName<Handler>>(
        key: string,
        functionName: Name,
        ...[params]: CoreHandlerArguments<Handler, Name>
    ): CoreHandlerResult<Handler, Name> {
        return this.execute(this.getHandler(key), functionName, params);
    }

    /** Asks every handler whether the current site allows it. Never fails. */
    async updateHandlers(): Promise<void> {
        this.logger.debug('Updating handlers for current site.');
        // Two passes can start within one millisecond, and only one of them may be the latest.
        const start = Math.max(Date.now(), this.lastUpdateHandlersStart + 1);
        this.lastUpdateHandlersStart = start;
        const siteId = this.sitesProvider.getCurrentSiteId();

        await Promise.allSettled(Object.values(this.handlers).map((handler) => this.updateHandler(handler)));

        if (this.isLastUpdateCall(start)) {
            this.handlersInitialized = true;
            this.markInitialized();
            // Whoever opens the next account would take what was found out for one that was left for theirs.
            if (siteId && siteId === this.sitesProvider.getCurrentSiteId()) {
                this.updateData();
            }
        }
    }

    isLastUpdateCall(time: number): boolean {
        return time === this.lastUpdateHandlersStart;
    }

    protected getHandler(key: string, enabled = false): Handler | undefined {
        const handlers = enabled ? this.enabledHandlers : this.handlers;

        return Object.hasOwn(handlers, key) ? handlers[key] : undefined;
    }

    protected isFeatureDisabled(handler: Handler, site: CoreSite): boolean {
        return this.featurePrefix !== undefined && site.isFeatureDisabled(this.featurePrefix + handler.name);
    }

    /** Called when the set of enabled handlers is complete, for registries that publish lists of them. */
    protected updateData(): void {}

    private getHandlerKey(handler: Handler): string {
        return String((handler as unknown as Record<string, unknown>)[this.handlerNameProperty] || handler.name);
    }

    private execute<Name extends CoreHandlerFunctionName<Handler>>(
        handler: Handler | undefined,
        functionName: Name,
        params: unknown[] = [],
    ): CoreHandlerResult<Handler, Name> {
        for (const candidate of [handler, this.defaultHandler]) {
            const handlerFunction = candidate?.[functionName];
            if (typeof handlerFunction === 'function') {
                return handlerFunction.apply(candidate, params);
            }
        }

        return undefined;
    }

    /** There are hundreds of handlers, most of which know at once: to wait for each would delay the first screen. */
    private updateHandler(handler: Handler): Promise<void> | undefined {
        const siteId = this.sitesProvider.getCurrentSiteId();
        const ongoing = this.updatePromises.get(siteId) ?? new Map<string, Promise<void>>();
        this.updatePromises.set(siteId, ongoing);

        let update = ongoing.get(handler.name);
        if (!update) {
            const enabled = this.isHandlerEnabled(handler);
            // Those of a site's scripts may say anything.
            if (typeof enabled !== 'object') {
                this.storeEnabledState(handler, !!enabled);

                return undefined;
            }
            update = Promise.resolve(enabled)
                .catch(() => false)
                .then((isEnabled) => {
                    if (this.sitesProvider.getCurrentSiteId() === siteId) {
                        this.storeEnabledState(handler, !!isEnabled);
                    }
                })
                .finally(() => ongoing.delete(handler.name));
            ongoing.set(handler.name, update);
        }

        return update;
    }

    private storeEnabledState(handler: Handler, isEnabled: boolean): void {
        const key = this.getHandlerKey(handler);
        if (isEnabled) {
            this.enabledHandlers[key] = handler;
        } else {
            delete this.enabledHandlers[key];
        }
    }

    private isHandlerEnabled(handler: Handler): boolean | Promise<boolean> {
        const site = this.sitesProvider.getCurrentSite();
        try {
            return !!site && !this.isFeatureDisabled(handler, site) && handler.isEnabled();
        } catch {
            return false;
        }
    }
}
