import { ChangeDetectionStrategy, Component, inject, input, OnInit } from '@angular/core';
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
import { CorePageContent } from '@navigation/page-content';
import { CoreDateDayOrTimePipe } from '@pipes/date-day-or-time';
import { CoreSitesProvider } from '@providers/sites';

import { CoreRatingProvider } from '../../providers/rating';
import type { CoreRatingItem } from '../../providers/records';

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

    protected readonly content = new CorePageContent(
        () => {
            const options = { courseId: this.courseId(), siteId: this.siteId };

            return this.provider.getItemRatings(this.getItem(), this.scaleId(), undefined, options);
        },
        'core.errorloadingcontent',
        () => this.provider.invalidateRatingItems(this.getItem(), this.scaleId(), undefined, this.siteId),
    );

    readonly modal = inject<CoreModalRef<void>>(CoreModalRef);
    private readonly provider = inject(CoreRatingProvider);
    private readonly siteId = inject(CoreSitesProvider).getCurrentSiteId();

    ngOnInit(): Promise<void> {
        return this.content.load();
    }

    protected closeModal(): void {
        void this.modal.dismiss();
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
