import { Injector } from '@angular/core';

import { CoreSingletonsFactory, SingletonToken } from '@classes/singletons-factory';

const factory = new CoreSingletonsFactory();

/** Called once, by the root module. Facades can be declared long before, but read only after this. */
export function setSingletonsInjector(injector: Injector): void {
    factory.setInjector(injector);
}

/** A class whose static `instance` is the app's one instance of a service. */
export function makeSingleton<T>(token: SingletonToken<T>): { new (): object; readonly instance: T } {
    return factory.makeSingleton(token);
}
