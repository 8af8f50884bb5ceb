import { ChangeDetectionStrategy, Component, computed, inject, input } from '@angular/core';
import { TranslatePipe } from '@ngx-translate/core';

import { CoreSiteClockProvider } from '@providers/site-clock';
import { CoreTimeUtilsProvider } from '@providers/utils/time';

import type { AddonModQuizQuizWSData } from '../../providers/records';

/** Says how long the attempt may take. To go on is to agree. */
@Component({
    selector: 'addon-mod-quiz-access-time-limit',
    template: `
        <div class="core-field">
            <h2 class="core-field-label">{{ 'addon.mod_quiz.confirmstartheader' | translate }}</h2>
            <p>{{ 'addon.mod_quiz.confirmstart' | translate: { $a: timeLimit() } }}</p>
        </div>
    `,
    changeDetection: ChangeDetectionStrategy.OnPush,
    imports: [TranslatePipe],
})
export class AddonModQuizAccessTimeLimitComponent {
    readonly quiz = input.required<AddonModQuizQuizWSData>();
    readonly siteId = input<string>();

    protected readonly timeLimit = computed(() => {
        const { timeclose = 0, timelimit } = this.quiz();
        const left = timeclose - this.clock.getLastSecond(this.siteId(), 0, timeclose);
        // Who begins late has only until the quiz closes. Teachers may try it after that.
        const time = left > 0 ? Math.min(Number(timelimit), Math.max(left - (left % 60), 60)) : Number(timelimit);

        return this.time.formatTime(time).trim();
    });
    private readonly clock = inject(CoreSiteClockProvider);
    private readonly time = inject(CoreTimeUtilsProvider);
}
