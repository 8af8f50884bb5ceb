import { Service } from '@angular/core';

import { CoreInitDelegate, CoreInitHandler } from '@providers/init';
import { injectLazy } from '@singletons/lazy-service';

import type { CorePlatformDescribeItem, CorePlatformFetchItems, CorePlatformItem, CorePlatformLastItem } from './new-items';

/**
 * Gets the device services of the browser ready before anything else of the app starts, and finds what is new on the sites for the
 * desktop app, which gets no pushes.
 */
@Service()
export class CorePlatformHelperProvider implements CoreInitHandler {
    readonly name = 'CoreEmulator';
    readonly priority = CoreInitDelegate.MAX_RECOMMENDED_PRIORITY + 500;
    readonly blocking = true;

    private readonly newItems = injectLazy(() => import('./new-items').then((m) => m.CorePlatformNewItems));
    private readonly loads: (() => Promise<unknown>)[] = [];

    /** Adds the start of a device service. Only those added while the app is being built are run. */
    registerLoad(load: () => Promise<unknown>): void {
        this.loads.push(load);
    }

    /** Fails with the last failure, but not before all have ended. */
    async load(): Promise<void> {
        const results = await Promise.allSettled(this.loads.map((load) => load()));
        const failure = results.findLast((result) => result.status === 'rejected');
        if (failure) {
            throw failure.reason;
        }
    }

    /**
     * Shows the newest item of a feature as a notification of the system, if it came since the feature last noted one.
     *
     * @param component The feature's name, under which it notes its newest item too.
     * @param siteId All accounts when absent.
     */
    async checkNewNotifications<Item extends CorePlatformItem>(
        component: string,
        fetchItems: CorePlatformFetchItems<Item>,
        describe: CorePlatformDescribeItem<Item>,
        siteId?: string,
    ): Promise<void> {
        return (await this.newItems()).check(component, fetchItems, describe, siteId);
    }

    /** Gives false when nothing was noted yet. */
    async getLastReceivedNotification(component: string, siteId?: string): Promise<CorePlatformLastItem | false> {
        return (await this.newItems()).getLast(component, siteId);
    }

    /** Notes the newest item that a feature has, or that it has none. */
    async storeLastReceivedNotification(component: string, item?: CorePlatformItem, siteId?: string): Promise<void> {
        return (await this.newItems()).storeLast(component, item, siteId);
    }
}
