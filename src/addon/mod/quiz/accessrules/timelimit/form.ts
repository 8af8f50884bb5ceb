import { ChangeDetectionStrategy, Component, input } from '@angular/core';
import { TranslatePipe } from '@ngx-translate/core';

import type { AddonModQuizQuizWSData } from '../../providers/records';

/** Says how long the attempt may take. To go on is to agree. */
@Component({
    selector: 'addon-mod-quiz-access-time-limit',
    template: `
        <div class="core-field">
            <h2 class="core-field-label">{{ 'addon.mod_quiz.confirmstartheader' | translate }}</h2>
            <p>{{ 'addon.mod_quiz.confirmstart' | translate: { $a: quiz().readableTimeLimit } }}</p>
        </div>
    `,
    changeDetection: ChangeDetectionStrategy.OnPush,
    imports: [TranslatePipe],
})
export class AddonModQuizAccessTimeLimitComponent {
    readonly quiz = input.required<AddonModQuizQuizWSData>();
}
