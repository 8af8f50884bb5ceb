import { ChangeDetectionStrategy, Component, inject, input, OnInit, signal } from '@angular/core';
import { IonAvatar } from '@ionic/angular/ion-avatar';
import { IonItem } from '@ionic/angular/ion-item';
import { IonLabel } from '@ionic/angular/ion-label';
import { IonList } from '@ionic/angular/ion-list';
import { IonNote } from '@ionic/angular/ion-note';
import { TranslatePipe } from '@ngx-translate/core';

import { CoreContentComponent } from '@components/content/content';
import { CoreEmptyBoxComponent } from '@components/empty-box/empty-box';
import { CoreHeaderComponent } from '@components/header/header';
import { CoreUserAvatarComponent } from '@components/user-avatar/user-avatar';
import { CoreModalRef } from '@navigation/modals';
import { toPageState } from '@navigation/page-content';
import { CoreContentScreen, CoreReads } from '@navigation/screen';
import { CoreDateDayOrTimePipe } from '@pipes/date-day-or-time';
import { CoreSitesProvider } from '@providers/sites';
import { CoreUtilsProvider } from '@providers/utils/utils';

import { CoreRatingProvider } from '../../providers/rating';
import type { CoreRatingItem, CoreRatingItemRating } from '../../providers/records';

/** Who rated an item, and how. */
@Component({
    selector: 'page-core-rating-ratings',
    templateUrl: './ratings.html',
    changeDetection: ChangeDetectionStrategy.OnPush,
    imports: [
        CoreContentComponent,
        CoreDateDayOrTimePipe,
        CoreEmptyBoxComponent,
        CoreHeaderComponent,
        CoreUserAvatarComponent,
        IonAvatar,
        IonItem,
        IonLabel,
        IonList,
        IonNote,
        TranslatePipe,
    ],
})
export class CoreRatingRatingsPage implements OnInit {
    readonly contextLevel = input.required<string>();
    readonly instanceId = input.required<number>();
    readonly ratingComponent = input.required<string>();
    readonly ratingArea = input.required<string>();
    readonly itemId = input.required<number>();
    readonly scaleId = input.required<number>();
    readonly courseId = input.required<number>();

    protected readonly ratings = signal<CoreRatingItemRating[]>([]);
    protected readonly loaded = signal(false);

    readonly modal = inject<CoreModalRef<void>>(CoreModalRef);
    private readonly provider = inject(CoreRatingProvider);
    protected readonly screen = new CoreContentScreen(() => this.fetchData());
    protected readonly content = toPageState(this.screen, this.loaded, () => this.refreshRatings());
    private readonly siteId = inject(CoreSitesProvider).getCurrentSiteId();
    private readonly utils = inject(CoreUtilsProvider);

    ngOnInit(): Promise<void> {
        return this.fetchData();
    }

    protected async refreshRatings(): Promise<void> {
        await this.utils.ignoreErrors(
            this.provider.invalidateRatingItems(this.getItem(), this.scaleId(), undefined, this.siteId),
        );
        await this.fetchData();
    }

    protected closeModal(): void {
        void this.modal.dismiss();
    }

    @CoreReads()
    private async fetchData(): Promise<void> {
        try {
            const options = { courseId: this.courseId(), siteId: this.siteId };
            this.ratings.set(await this.provider.getItemRatings(this.getItem(), this.scaleId(), undefined, options));
            this.screen.loadError.set('');
        } catch (error) {
            this.screen.showLoadError(error, 'core.errorloadingcontent', this.ratings().length > 0);
        } finally {
            this.loaded.set(true);
        }
    }

    private getItem(): CoreRatingItem {
        return {
            contextLevel: this.contextLevel(),
            instanceId: this.instanceId(),
            component: this.ratingComponent(),
            ratingArea: this.ratingArea(),
            itemId: this.itemId(),
        };
    }
}
