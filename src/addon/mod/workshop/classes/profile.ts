import { effect, inject, Signal, signal } from '@angular/core';

import { CoreUserProvider } from '@core/user/providers/user';
import type { CoreUserProfile } from '@core/user/providers/records';
import { CoreSitesProvider } from '@providers/sites';

/** The name and picture of somebody, once they are known. To be called in a field. */
export function injectProfile(
    userId: () => number | undefined | null,
    courseId: () => number,
): Signal<CoreUserProfile | undefined> {
    const users = inject(CoreUserProvider);
    const siteId = inject(CoreSitesProvider).getCurrentSiteId();
    const profile = signal<CoreUserProfile | undefined>(undefined);
    effect(() => {
        const id = userId();
        if (id) {
            users.getProfile(id, courseId(), true, siteId).then(
                (found) => userId() === id && profile.set(found),
                () => undefined,
            );
        }
    });

    return profile;
}
