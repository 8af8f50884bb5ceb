import { Service } from '@angular/core';

import { CoreInitDelegate, CoreInitHandler } from '@providers/init';
import { makeSingleton } from '@singletons/core.singletons';
import { injectLazy } from '@singletons/lazy-service';

import type { CoreEmulatorDescribeItem, CoreEmulatorFetchItems, CoreEmulatorItem, CoreEmulatorLastItem } from './new-items';

/**
 * Gets the emulated device services ready before anything else of the app starts, and finds what is new on the sites for the
 * desktop app, which gets no pushes.
 */
@Service()
export class CoreEmulatorHelperProvider implements CoreInitHandler {
    readonly name = 'CoreEmulator';
    readonly priority = CoreInitDelegate.MAX_RECOMMENDED_PRIORITY + 500;
    readonly blocking = true;

    private readonly newItems = injectLazy(() => import('./new-items').then((m) => m.CoreEmulatorNewItems));
    private readonly loads: (() => Promise<unknown>)[] = [];

    /** Adds the start of an emulation. Only those added while the app is being built are run. */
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
    async checkNewNotifications<Item extends CoreEmulatorItem>(
        component: string,
        fetchItems: CoreEmulatorFetchItems<Item>,
        describe: CoreEmulatorDescribeItem<Item>,
        siteId?: string,
    ): Promise<void> {
        return (await this.newItems()).check(component, fetchItems, describe, siteId);
    }

    /** Gives false when nothing was noted yet. */
    async getLastReceivedNotification(component: string, siteId?: string): Promise<CoreEmulatorLastItem | false> {
        return (await this.newItems()).getLast(component, siteId);
    }

    /** Notes the newest item that a feature has, or that it has none. */
    async storeLastReceivedNotification(component: string, item?: CoreEmulatorItem, siteId?: string): Promise<void> {
        return (await this.newItems()).storeLast(component, item, siteId);
    }
}

export class CoreEmulatorHelper extends makeSingleton(CoreEmulatorHelperProvider) {}
