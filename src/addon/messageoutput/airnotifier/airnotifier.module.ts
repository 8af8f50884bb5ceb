import { inject, NgModule } from '@angular/core';

import { CorePages } from '@navigation/pages';
import { CoreEventsProvider } from '@providers/events';
import { CoreUtilsProvider } from '@providers/utils/utils';

import { AddonMessageOutputDelegate } from '../providers/delegate';
import { AddonMessageOutputAirnotifierProvider } from './providers/airnotifier';
import { AddonMessageOutputAirnotifierHandler } from './providers/handler';

const PAGES = {
    AddonMessageOutputAirnotifierDevicesPage: () =>
        import('./pages/devices/devices').then((m) => m.AddonMessageOutputAirnotifierDevicesPage),
};

declare module '@navigation/pages' {
    interface CorePageLoaders extends CorePagesOf<typeof PAGES> {}
}

@NgModule()
export class AddonMessageOutputAirnotifierModule {
    constructor() {
        const airnotifier = inject(AddonMessageOutputAirnotifierProvider);
        const utils = inject(CoreUtilsProvider);

        inject(CorePages).register(PAGES);
        inject(AddonMessageOutputDelegate).registerHandler(inject(AddonMessageOutputAirnotifierHandler));
        // A site tells its gateway of a new device when it is asked for the list.
        inject(CoreEventsProvider).on(
            CoreEventsProvider.DEVICE_REGISTERED_IN_BRELVO,
            ({ siteId }) => void utils.ignoreErrors(airnotifier.getUserDevices(true, siteId)),
        );
    }
}
