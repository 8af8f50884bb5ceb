import { ChangeDetectionStrategy, Component } from '@angular/core';
import { IonAvatar } from '@ionic/angular/ion-avatar';
import { IonButtons } from '@ionic/angular/ion-buttons';
import { IonContent } from '@ionic/angular/ion-content';
import { IonHeader } from '@ionic/angular/ion-header';
import { IonItem } from '@ionic/angular/ion-item';
import { IonLabel } from '@ionic/angular/ion-label';
import { IonList } from '@ionic/angular/ion-list';
import { IonTitle } from '@ionic/angular/ion-title';
import { IonToolbar } from '@ionic/angular/ion-toolbar';
import { TranslatePipe } from '@ngx-translate/core';

import { CoreBackButtonComponent } from '@components/back-button/back-button';
import { CoreInfiniteLoadingComponent } from '@components/infinite-loading/infinite-loading';
import { CoreLoadErrorComponent } from '@components/load-error/load-error';
import { CoreLoadingComponent } from '@components/loading/loading';
import { CoreLongListComponent } from '@components/long-list/long-list';
import { CoreRefresherComponent } from '@components/refresher/refresher';
import { CoreUserAvatarComponent } from '@components/user-avatar/user-avatar';
import { CoreGroupChoiceComponent } from '@core/activity/components/group-choice/group-choice';

import { AddonModFeedbackPeople, AddonModFeedbackPeoplePage } from '../../classes/people-page';
import type { AddonModFeedbackGroupOptions, AddonModFeedbackWSNonRespondent } from '../../providers/records';

/** Who has not answered a questionnaire yet. */
@Component({
    selector: 'page-addon-mod-feedback-nonrespondents',
    templateUrl: './non-respondents.html',
    styleUrl: '../people.scss',
    changeDetection: ChangeDetectionStrategy.OnPush,
    imports: [
        CoreBackButtonComponent,
        CoreGroupChoiceComponent,
        CoreInfiniteLoadingComponent,
        CoreLoadErrorComponent,
        CoreLoadingComponent,
        CoreLongListComponent,
        CoreRefresherComponent,
        CoreUserAvatarComponent,
        IonAvatar,
        IonButtons,
        IonContent,
        IonHeader,
        IonItem,
        IonLabel,
        IonList,
        IonTitle,
        IonToolbar,
        TranslatePipe,
    ],
})
export class AddonModFeedbackNonRespondentsPage extends AddonModFeedbackPeoplePage<AddonModFeedbackWSNonRespondent> {
    protected readonly trackUser = ({ userid }: AddonModFeedbackWSNonRespondent): number => userid;

    protected async readPage(
        feedbackId: number,
        options: AddonModFeedbackGroupOptions,
    ): Promise<AddonModFeedbackPeople<AddonModFeedbackWSNonRespondent>[]> {
        const { users, total } = await this.feedbacks.getNonRespondents(feedbackId, options);

        return [{ entries: users, total }];
    }
}
