import { Injector, ProviderToken } from '@angular/core';

export type SingletonToken<T> = ProviderToken<T>;

/** The type of a facade class. */
export interface CoreSingleton<T> {
    new (): object;
    readonly instance: T;
}

/** Makes facades: classes that give the instance of a service to code without an injection context. */
export class CoreSingletonsFactory {
    private injector?: Injector;

    setInjector(injector: Injector): void {
        this.injector = injector;
    }

    makeSingleton<T>(token: SingletonToken<T>): CoreSingleton<T> {
        const currentInjector = () => {
            if (!this.injector) {
                throw new Error('The app is still being built: a facade was read too early.');
            }

            return this.injector;
        };
        let resolved: { injector: Injector; service: T } | undefined;

        return class {
            static get instance(): T {
                const injector = currentInjector();
                if (resolved?.injector !== injector) {
                    resolved = { injector, service: injector.get(token) };
                }

                return resolved.service;
            }
        };
    }
}
