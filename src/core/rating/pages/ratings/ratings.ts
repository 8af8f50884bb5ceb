import { ChangeDetectionStrategy, Component, inject, input, OnInit, signal } from '@angular/core';
import { IonAvatar } from '@ionic/angular/ion-avatar';
import { IonButton } from '@ionic/angular/ion-button';
import { IonButtons } from '@ionic/angular/ion-buttons';
import { IonContent } from '@ionic/angular/ion-content';
import { IonHeader } from '@ionic/angular/ion-header';
import { IonItem } from '@ionic/angular/ion-item';
import { IonLabel } from '@ionic/angular/ion-label';
import { IonList } from '@ionic/angular/ion-list';
import { IonNote } from '@ionic/angular/ion-note';
import { IonTitle } from '@ionic/angular/ion-title';
import { IonToolbar } from '@ionic/angular/ion-toolbar';
import { TranslatePipe } from '@ngx-translate/core';

import { CoreEmptyBoxComponent } from '@components/empty-box/empty-box';
import { CoreIconComponent } from '@components/icon/icon';
import { CoreLoadErrorComponent } from '@components/load-error/load-error';
import { CoreLoadingComponent } from '@components/loading/loading';
import { CoreRefresherComponent } from '@components/refresher/refresher';
import { CoreUserAvatarComponent } from '@components/user-avatar/user-avatar';
import { CoreModalRef } from '@navigation/modals';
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
        CoreDateDayOrTimePipe,
        CoreEmptyBoxComponent,
        CoreIconComponent,
        CoreLoadErrorComponent,
        CoreLoadingComponent,
        CoreRefresherComponent,
        CoreUserAvatarComponent,
        IonAvatar,
        IonButton,
        IonButtons,
        IonContent,
        IonHeader,
        IonItem,
        IonLabel,
        IonList,
        IonNote,
        IonTitle,
        IonToolbar,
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
