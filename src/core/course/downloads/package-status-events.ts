import { inject, Service } from '@angular/core';

import type { CorePackageStatus } from '@singletons/constants';
import { CoreEventsProvider } from '@providers/events';

type Follower = (status: CorePackageStatus) => void;

/**
 * Tells the rows of activities how their downloads go. A course may have a thousand rows and as many downloads, so each event is
 * handed to those rows only that it is about.
 */
@Service()
export class CoreCoursePackageStatusEvents {
    private readonly followers = new Map<string, Set<Follower>>();

    constructor() {
        inject(CoreEventsProvider).on(
            CoreEventsProvider.PACKAGE_STATUS_CHANGED,
            ({ siteId = '', component, componentId, status }) => {
                const followers = this.followers.get(this.getKey(siteId, component, componentId));
                followers?.forEach((follower) => follower(status as CorePackageStatus));
            },
        );
    }

    /** Gives a function that ends it. */
    follow(siteId: string, component: string, componentId: number, follower: Follower): () => void {
        const key = this.getKey(siteId, component, componentId);
        const followers = this.followers.get(key) ?? new Set();
        this.followers.set(key, followers.add(follower));

        return () => {
            followers.delete(follower);
            if (!followers.size) {
                this.followers.delete(key);
            }
        };
    }

    private getKey(siteId: string, component: string, componentId: string | number): string {
        return JSON.stringify([siteId, component, Number(componentId)]);
    }
}
