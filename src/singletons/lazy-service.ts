import { AbstractType, FactoryProvider, inject, Injector, ProviderToken } from '@angular/core';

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

/**
 * Lets a layer ask something of a feature that stands above it. The layer says what it asks in an abstract class, whose operations
 * give promises; the feature's service that does it is fetched when it is first asked.
 */
export function provideFromAbove<Asked extends object>(
    asked: AbstractType<Asked>,
    load: () => Promise<ProviderToken<Asked>>,
): FactoryProvider {
    return {
        provide: asked,
        useFactory: () => {
            const service = injectLazy(load);
            const operations = new Map<string | symbol, unknown>();
            const getOperation =
                (name: string | symbol) =>
                async (...parameters: unknown[]): Promise<unknown> => {
                    const target = (await service()) as Record<string | symbol, (...parameters: unknown[]) => unknown>;

                    return target[name](...parameters);
                };

            return new Proxy({} as Asked, {
                get(_target, name) {
                    // The injector looks for it when it is done with a service.
                    if (name === 'ngOnDestroy' || typeof name === 'symbol') {
                        return undefined;
                    }
                    if (!operations.has(name)) {
                        operations.set(name, getOperation(name));
                    }

                    return operations.get(name);
                },
            });
        },
    };
}
