import type { CoreScreen } from '@navigation/screen';

import { CoreRatingProvider } from '../providers/rating';
import { CoreRatingSyncProvider } from '../providers/rating-sync';

/** The things that a screen shows, which people may rate. */
export interface CoreRatedThings {
    component: string;
    /** Id of the module that they stand in. */
    instanceId?: number;
    /** Id of the set that they stand in, such as a discussion. */
    itemSetId?: number;
}

/** Tells a screen whenever a rating was kept for later, or was sent: something else waits then. */
export function followRatings(screen: CoreScreen, getShown: () => CoreRatedThings, react: () => unknown, siteId: string): void {
    for (const name of [CoreRatingProvider.RATING_SAVED_EVENT, CoreRatingSyncProvider.SYNCED_EVENT] as const) {
        screen.on(
            name,
            ({ component, instanceId, itemSetId }) => {
                const shown = getShown();
                const isShown =
                    component === shown.component &&
                    isWanted(instanceId, shown.instanceId) &&
                    isWanted(itemSetId, shown.itemSetId);
                if (isShown) {
                    react();
                }
            },
            siteId,
        );
    }
}

const isWanted = (id: number, wanted?: number): boolean => wanted === undefined || Number(id) === wanted;
