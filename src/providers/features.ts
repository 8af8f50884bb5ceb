import { createNgModule, EnvironmentInjector, inject, InjectionToken, Service, Type } from '@angular/core';

import { CoreLoggerProvider } from './logger';

/** Fetches the module that imports the modules of all features. Without it there are none, as in tests of single services. */
export const CORE_FEATURES = new InjectionToken<() => Promise<Type<unknown>>>('The features of the app');

/** How long to wait before features that could not be fetched are asked for again, in milliseconds. */
const RETRY_DELAY = 2000;

/**
 * Plugs the features into the app. Their code is not a part of the first load: whoever has no account yet sees the first screen
 * without it, and for everybody else it comes while the databases are being opened.
 */
@Service()
export class CoreFeatures {
    private readonly fetch = inject(CORE_FEATURES, { optional: true });
    private readonly injector = inject(EnvironmentInjector);
    private readonly logger = inject(CoreLoggerProvider).getInstance('CoreFeatures');
    private readonly completion = Promise.withResolvers<void>();
    private loading?: Promise<void>;

    /** Completes like `load`, but asks for nothing. */
    readonly loaded = this.completion.promise;

    /** Completes when every feature has plugged itself in: its handlers, its pages and the tables of accounts. Never fails. */
    load(): Promise<void> {
        return (this.loading ??= this.plugIn());
    }

    private async plugIn(): Promise<void> {
        const module = await this.fetchModule();
        if (module) {
            createNgModule(module, this.injector);
        }
        this.completion.resolve();
    }

    private async fetchModule(): Promise<Type<unknown> | undefined> {
        for (;;) {
            try {
                return await this.fetch?.();
            } catch (error) {
                this.logger.error('The features could not be fetched', error);
                await new Promise((resolve) => setTimeout(resolve, RETRY_DELAY));
            }
        }
    }
}
