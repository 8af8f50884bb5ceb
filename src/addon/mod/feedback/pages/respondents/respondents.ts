import { ChangeDetectionStrategy, Component, computed, viewChild } from '@angular/core';
import { IonAvatar } from '@ionic/angular/ion-avatar';
import { IonItem } from '@ionic/angular/ion-item';
import { IonLabel } from '@ionic/angular/ion-label';
import { IonList } from '@ionic/angular/ion-list';
import { TranslatePipe } from '@ngx-translate/core';

import { CoreContentComponent } from '@components/content/content';
import { CoreEmptyBoxComponent } from '@components/empty-box/empty-box';
import { CoreHeaderComponent } from '@components/header/header';
import { CoreInfiniteLoadingComponent } from '@components/infinite-loading/infinite-loading';
import { CoreLongListComponent } from '@components/long-list/long-list';
import { CoreSplitViewComponent } from '@components/split-view/split-view';
import { CoreUserAvatarComponent } from '@components/user-avatar/user-avatar';
import { CoreGroupChoiceComponent } from '@core/activity/components/group-choice/group-choice';
import { CoreFormatDatePipe } from '@pipes/format-date';

import { AddonModFeedbackPeople, AddonModFeedbackPeoplePage } from '../../classes/people-page';
import type { AddonModFeedbackGroupOptions, AddonModFeedbackWSAttempt } from '../../providers/records';

/** Who has answered a questionnaire: first by name, then those who are anonymous. Their answers open beside the list. */
@Component({
    selector: 'page-addon-mod-feedback-respondents',
    templateUrl: './respondents.html',
    styleUrl: '../people.scss',
    changeDetection: ChangeDetectionStrategy.OnPush,
    imports: [
        CoreContentComponent,
        CoreEmptyBoxComponent,
        CoreFormatDatePipe,
        CoreGroupChoiceComponent,
        CoreHeaderComponent,
        CoreInfiniteLoadingComponent,
        CoreLongListComponent,
        CoreSplitViewComponent,
        CoreUserAvatarComponent,
        IonAvatar,
        IonItem,
        IonLabel,
        IonList,
        TranslatePipe,
    ],
})
export class AddonModFeedbackRespondentsPage extends AddonModFeedbackPeoplePage<AddonModFeedbackWSAttempt> {
    private readonly splitView = viewChild.required(CoreSplitViewComponent);

    /** People with names first, then the anonymous ones. */
    protected readonly kinds = computed(() => {
        const entries = this.list()?.entries() ?? [];
        const anonymous = this.content.value()?.answer()?.anonymous ?? 0;

        return [
            { title: 'responsescount', total: this.total() - anonymous, entries: entries.filter(({ userid }) => userid) },
            { title: 'anonymous_entries', total: anonymous, entries: entries.filter(({ userid }) => !userid) },
        ].filter(({ total }) => total);
    });
    protected readonly selectedId = computed(
        () => (this.splitView().getDetailsNav().active()?.params['attempt'] as AddonModFeedbackWSAttempt | undefined)?.id,
    );
    protected readonly getId = ({ id }: AddonModFeedbackWSAttempt): number => id;

    protected gotoAttempt(attempt: AddonModFeedbackWSAttempt): void {
        void this.splitView().push('AddonModFeedbackAttemptPage', {
            moduleId: this.module().id,
            attempt,
            feedbackId: this.getFeedbackId(),
            courseId: this.courseId(),
        });
    }

    protected async readPeople(
        feedbackId: number,
        options: AddonModFeedbackGroupOptions,
    ): Promise<AddonModFeedbackPeople<AddonModFeedbackWSAttempt>> {
        const answer = await this.feedbacks.getResponsesAnalysis(feedbackId, options);
        const { attempts, totalattempts: named, anonattempts, totalanonattempts: anonymous } = answer;

        return { people: [...attempts, ...anonattempts], total: named + anonymous, anonymous };
    }
}
