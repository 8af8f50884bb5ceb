import { inject, Injector, ProviderToken } from '@angular/core';

/**
 * A service whose code is fetched on first use. To be called where `inject` may be, and gives a function that gives the service.
 *
 * ```ts
 * private readonly alerts = injectLazy(() => import('@ionic/angular/alert-controller').then((m) => m.AlertController));
 * ...
 * await (await this.alerts()).create(...);
 * ```
 */
export function injectLazy<T>(load: () => Promise<ProviderToken<T>>): () => Promise<T> {
    const injector = inject(Injector);

    return async () => injector.get(await load());
}
