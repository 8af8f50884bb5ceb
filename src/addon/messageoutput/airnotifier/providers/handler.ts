import { inject, Service } from '@angular/core';

import type { AddonMessageOutputHandler, AddonMessageOutputHandlerData } from '../../providers/delegate';

import { AddonMessageOutputAirnotifierProvider } from './airnotifier';

/** Leads to the devices that get pushes. */
@Service()
export class AddonMessageOutputAirnotifierHandler implements AddonMessageOutputHandler {
    readonly name = 'AddonMessageOutputAirnotifier';
    readonly processorName = 'airnotifier';

    private readonly airnotifier = inject(AddonMessageOutputAirnotifierProvider);

    isEnabled(): boolean {
        return this.airnotifier.isEnabled();
    }

    getDisplayData(): AddonMessageOutputHandlerData {
        return {
            priority: 600,
            label: 'addon.messageoutput_airnotifier.processorsettingsdesc',
            icon: 'settings',
            page: 'AddonMessageOutputAirnotifierDevicesPage',
        };
    }
}
