import { inject, Injectable } from '@angular/core';

import { DeviceInformation } from '@device/information';
import { DeviceLastingStorage } from '@device/lasting-storage';
import { DeviceLocalStorage } from '@device/local-storage';

import { CoreStoreHealth, HOME_SCREEN_TOLD } from '../providers/store-health';
import { isInstalled } from './installed';

/** Asks the browser. Those of iPhones and iPads listen only to the home screen, which people have to be told. */
@Injectable()
export class BrowserLastingStorage extends DeviceLastingStorage {
    private readonly device = inject(DeviceInformation);
    private readonly health = inject(CoreStoreHealth);
    private readonly localStorage = inject(DeviceLocalStorage);
    private hasAsked = false;

    ask(): void {
        if (this.hasAsked || !this.health.isKept()) {
            return;
        }
        this.hasAsked = true;
        void navigator.storage?.persist?.().catch(() => undefined);
        if (this.device.system === 'ios' && !isInstalled() && !this.localStorage.get(HOME_SCREEN_TOLD)) {
            this.health.needsHomeScreen.set(true);
        }
    }
}
