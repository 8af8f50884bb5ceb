import { ChangeDetectionStrategy, Component, inject, input, OnInit, signal } from '@angular/core';
import { TranslatePipe } from '@ngx-translate/core';

import { CorePageComponent } from '@components/page/page';
import { CoreUserProfile } from '@core/user/providers/records';
import { CoreUserProvider } from '@core/user/providers/user';
import { CoreFormatTextDirective } from '@directives/format-text';
import { CorePageContent } from '@navigation/page-content';
import { CoreFormatDatePipe } from '@pipes/format-date';
import { CoreSitesProvider } from '@providers/sites';
import { CoreTimeUtilsProvider } from '@providers/utils/time';

import { AddonModH5PActivityMarkComponent } from '../../components/mark/mark';
import {
    AddonModH5PActivityAnswer,
    AddonModH5PActivityAttemptResults,
    AddonModH5PActivityData,
    AddonModH5PActivityProvider,
    AddonModH5PActivityResult,
} from '../../providers/h5pactivity';

/** One attempt in interactive content, with the answers that were given. */
@Component({
    selector: 'page-addon-mod-h5pactivity-attempt-results',
    templateUrl: './attempt-results.html',
    styleUrl: './attempt-results.scss',
    changeDetection: ChangeDetectionStrategy.OnPush,
    imports: [AddonModH5PActivityMarkComponent, CoreFormatDatePipe, CoreFormatTextDirective, CorePageComponent, TranslatePipe],
})
export class AddonModH5PActivityAttemptResultsPage implements OnInit {
    readonly courseId = input.required({ transform: Number });
    readonly h5pActivityId = input.required({ transform: Number });
    readonly attemptId = input.required({ transform: Number });

    protected readonly component = AddonModH5PActivityProvider.COMPONENT;
    protected readonly content = new CorePageContent(
        () => this.read(),
        'addon.mod_h5pactivity.errorgetattempt',
        () => this.invalidate(),
    );
    protected readonly attempt = this.content.value;
    protected readonly h5pActivity = signal<AddonModH5PActivityData | undefined>(undefined);
    protected readonly user = signal<CoreUserProfile | undefined>(undefined);

    private readonly activities = inject(AddonModH5PActivityProvider);
    private readonly users = inject(CoreUserProvider);
    private readonly time = inject(CoreTimeUtilsProvider);
    private readonly siteId = inject(CoreSitesProvider).getCurrentSiteId();

    async ngOnInit(): Promise<void> {
        await this.content.load();
        await this.content.renewOld(['mod_h5pactivity_get_results']);
    }

    protected formatDuration(seconds?: number): string {
        return seconds ? this.time.formatTime(seconds) : '–';
    }

    /** Right or wrong; nothing for an answer that is only shown. */
    protected judge({ correct, incorrect, pass, fail }: AddonModH5PActivityAnswer = {}): boolean | undefined {
        return correct || pass ? true : incorrect || fail ? false : undefined;
    }

    /** Whether the site has a mark for it in place of a text. */
    protected isChosen({ checked, correct, incorrect, pass, fail }: AddonModH5PActivityAnswer = {}): boolean {
        return !!(checked || correct || incorrect || pass || fail);
    }

    /** What was typed or put in its place. Beside a box to tick, the text only says what the mark does. */
    protected getText({ interactiontype = '' }: AddonModH5PActivityResult, answer: AddonModH5PActivityAnswer = {}): string {
        const isTicked = /^(?:choice|true-false)$/.test(interactiontype) && this.isChosen(answer);

        return (!isTicked && answer.answer) || '';
    }

    private async read(): Promise<AddonModH5PActivityAttemptResults> {
        const { siteId } = this;
        const activity = await this.activities.getH5PActivityById(this.courseId(), this.h5pActivityId(), { siteId });
        const options = { cmId: activity.coursemodule, siteId };
        const attempt = await this.activities.getAttemptResults(activity.id, this.attemptId(), options);
        this.h5pActivity.set(activity);
        this.users.getProfile(attempt.userid, this.courseId(), true, siteId).then(
            (user) => this.user.set(user),
            () => undefined,
        );

        return attempt;
    }

    private invalidate(): Promise<unknown> {
        return Promise.allSettled([
            this.activities.records.invalidate(this.courseId(), this.siteId),
            this.activities.records.invalidateAnswers(this.h5pActivityId(), this.siteId),
        ]);
    }
}
