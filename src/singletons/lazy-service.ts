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
export function provideFromAbove<Asked extends object, const Names extends readonly (keyof Asked)[]>(
    asked: AbstractType<Asked>,
    operations: Names & (keyof Asked extends Names[number] ? unknown : 'an operation is missing'),
    load: () => Promise<ProviderToken<Asked>>,
): FactoryProvider {
    return {
        provide: asked,
        useFactory: () => {
            const service = injectLazy(load);
            const ask =
                (name: keyof Asked) =>
                async (...parameters: unknown[]): Promise<unknown> =>
                    ((await service()) as Record<keyof Asked, (...parameters: unknown[]) => unknown>)[name](...parameters);

            return Object.fromEntries(operations.map((name) => [name, ask(name)]));
        },
    };
}
