import { computed, Directive, inject, input, signal } from '@angular/core';

import { CoreScreen } from '@navigation/screen';
import { CoreEventsProvider } from '@providers/events';
import { CoreSitesProvider } from '@providers/sites';

import { CoreRatingProvider } from '../providers/rating';
import type { CoreRatingInfo, CoreRatingItem } from '../providers/records';

/** What the parts of a screen have in common that show how one item is rated. */
@Directive()
export abstract class CoreRatedItemComponent {
    /** As it came with the answer of the activity. */
    readonly ratingInfo = input<CoreRatingInfo>();
    readonly contextLevel = input('module');
    /** Id of the course module. */
    readonly instanceId = input.required<number>();
    readonly itemId = input.required<number>();
    /** How the activity sums ratings up. */
    readonly aggregateMethod = input.required({ transform: Number });
    readonly scaleId = input.required({ transform: Number });
    readonly courseId = input.required<number>();

    protected readonly ratings = inject(CoreRatingProvider);
    protected readonly siteId = inject(CoreSitesProvider).getCurrentSiteId();
    protected readonly screen = new CoreScreen();
    protected readonly disabled = signal(this.ratings.isRatingDisabledInSite());

    protected readonly entry = computed(() =>
        this.ratingInfo()?.ratings?.find(({ itemid }) => Number(itemid) === Number(this.itemId())),
    );

    constructor() {
        this.screen.on(
            CoreEventsProvider.SITE_UPDATED,
            () => this.disabled.set(this.ratings.isRatingDisabledInSite()),
            this.siteId,
        );
    }

    protected getItem(): CoreRatingItem {
        return {
            contextLevel: this.contextLevel(),
            instanceId: Number(this.instanceId()),
            component: this.ratingInfo()?.component ?? '',
            ratingArea: this.ratingInfo()?.ratingarea ?? '',
            itemId: Number(this.itemId()),
        };
    }
}
