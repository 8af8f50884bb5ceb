import { ChangeDetectionStrategy, Component, computed, inject, input } from '@angular/core';
import { TranslatePipe } from '@ngx-translate/core';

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

    protected readonly timeLimit = computed(() => this.time.formatTime(Number(this.quiz().timelimit)).trim());
    private readonly time = inject(CoreTimeUtilsProvider);
}
