import { HttpClient } from '@angular/common/http';
import type { Injector, Type } from '@angular/core';
import { FormBuilder } from '@angular/forms';
import { DomSanitizer } from '@angular/platform-browser';
import { ActionSheetController } from '@ionic/angular/action-sheet-controller';
import { AlertController } from '@ionic/angular/alert-controller';
import { LoadingController } from '@ionic/angular/loading-controller';
import { ModalController } from '@ionic/angular/modal-controller';
import { Platform } from '@ionic/angular/platform';
import { PopoverController } from '@ionic/angular/popover-controller';
import { ToastController } from '@ionic/angular/toast-controller';
import { TranslateService } from '@ngx-translate/core';

import type { AccountGuard } from './account-guard';
import * as scriptOperations from './operations.generated';
import * as appServices from './services.generated';

/** Named here, since a build gives the classes other names. */
const OTHER_PROVIDERS = {
    TranslateService,
    HttpClient,
    Platform,
    DomSanitizer,
    ActionSheetController,
    AlertController,
    LoadingController,
    ModalController,
    PopoverController,
    ToastController,
    FormBuilder,
};

const names = new Map<unknown, string>(Object.entries(appServices).map(([name, type]) => [type, name]));

const operations = new Map<string, unknown>(Object.entries(scriptOperations));

/** What `withOperations` made of each service. Scripts ask again and again, and a guard keeps all that it ever saw of a service. */
const known = new WeakMap<object, object>();

/** A service as scripts know it, whatever the app has made of it since. */
function withOperations(injector: Injector, name: string, service: object): object {
    const type = operations.get(`${name}ForScripts`) as Type<Record<PropertyKey, unknown>> | undefined;
    if (!type) {
        return service;
    }
    let proxy = known.get(service);
    if (!proxy) {
        const own = injector.get(type);
        const bound = new Map<PropertyKey, unknown>();
        const get = (target: object, key: PropertyKey): unknown => {
            const operation: unknown = key === 'constructor' ? undefined : Reflect.get(type.prototype, key, own);
            const value: unknown = operation ?? Reflect.get(target, key, target);
            if (typeof value !== 'function' || key === 'constructor' || (!operation && Object.hasOwn(target, key))) {
                return value;
            }
            if (!bound.has(key)) {
                // What a service calls of its own is the app's form, not that of scripts.
                bound.set(key, value.bind(operation ? own : target));
            }

            return bound.get(key);
        };
        proxy = new Proxy(service, { get });
        known.set(service, proxy);
    }

    return proxy;
}

/** Whether scripts of sites may have a service. */
export function isOffered(service: object): boolean {
    return names.has(service.constructor);
}

/** Describes properties that give the services. Each is made when a script first asks for it: most ask for very few. */
export function describeServices(
    injector: Injector,
    guard: AccountGuard,
    extraProviders: readonly Type<object>[],
): PropertyDescriptorMap {
    const describe = ([name, get]: [string, () => object]): [string, PropertyDescriptor] => [
        name,
        {
            configurable: true,
            enumerable: true,
            get,
            set(value: unknown) {
                Object.defineProperty(this, name, { configurable: true, enumerable: true, writable: true, value });
            },
        },
    ];
    const own: [string, Type<object>][] = [
        ...(Object.entries(appServices) as [string, Type<object>][]),
        ...extraProviders.map((type): [string, Type<object>] => [names.get(type) ?? type.name, type]),
    ];
    const others = Object.entries(OTHER_PROVIDERS) as [string, Type<object>][];

    return Object.fromEntries([
        ...own.map(([name, type]) => describe([name, () => guard.guard(withOperations(injector, name, injector.get(type)))])),
        ...others.map(([name, type]) => describe([name, () => injector.get(type)])),
    ]);
}
