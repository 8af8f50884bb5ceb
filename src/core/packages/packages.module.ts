import { inject, Injector, NgModule } from '@angular/core';

import { CoreEventsProvider } from '@providers/events';
import { CoreInitDelegate } from '@providers/init';
import { CorePackageOrigins } from '@providers/package-player/package-origins';
import { CorePackagePlayer } from '@providers/package-player/package-player';
import { whenIdle } from '@singletons/idle';

/**
 * Removes what packages have stored by themselves when their account is deleted, or what it stores, and gets players ready that were not
 * when their packages were downloaded.
 */
@NgModule()
export class CorePackagesModule {
    constructor() {
        const origins = inject(CorePackageOrigins);
        const injector = inject(Injector);
        const events = inject(CoreEventsProvider);
        events.on(CoreEventsProvider.SITE_DELETED, () => void origins.clearLeft());
        events.on(CoreEventsProvider.SITE_STORAGE_DELETED, ({ siteId }) => void (siteId && origins.leave(siteId)));

        // The app may have been closed before it came to that.
        inject(CoreInitDelegate).registerProcess({
            name: 'CorePackagesClear',
            load: () =>
                void whenIdle(10_000)
                    .then(() => origins.clearLeft())
                    .then(() => injector.get(CorePackagePlayer).prepareLeft()),
        });
    }
}
