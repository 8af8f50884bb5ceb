import { ChangeDetectionStrategy, Component } from '@angular/core';
import { IonAvatar } from '@ionic/angular/ion-avatar';
import { IonItem } from '@ionic/angular/ion-item';
import { IonLabel } from '@ionic/angular/ion-label';
import { IonList } from '@ionic/angular/ion-list';
import { TranslatePipe } from '@ngx-translate/core';

import { CoreInfiniteLoadingComponent } from '@components/infinite-loading/infinite-loading';
import { CoreLongListComponent } from '@components/long-list/long-list';
import { CorePageComponent } from '@components/page/page';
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
        CoreGroupChoiceComponent,
        CoreInfiniteLoadingComponent,
        CoreLongListComponent,
        CorePageComponent,
        CoreUserAvatarComponent,
        IonAvatar,
        IonItem,
        IonLabel,
        IonList,
        TranslatePipe,
    ],
})
export class AddonModFeedbackNonRespondentsPage extends AddonModFeedbackPeoplePage<AddonModFeedbackWSNonRespondent> {
    protected readonly getId = ({ userid }: AddonModFeedbackWSNonRespondent): number => userid;

    protected async readPeople(
        feedbackId: number,
        options: AddonModFeedbackGroupOptions,
    ): Promise<AddonModFeedbackPeople<AddonModFeedbackWSNonRespondent>> {
        const { users, total } = await this.feedbacks.getNonRespondents(feedbackId, options);

        return { people: users, total };
    }
}
