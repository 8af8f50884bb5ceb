import { ChangeDetectionStrategy, Component, input, OnInit } from '@angular/core';
import { FormControl, FormGroup } from '@angular/forms';
import { TranslatePipe } from '@ngx-translate/core';

import type { AddonModQuizQuizWSData } from '../../providers/records';

/** Says when this device last heard of the site. To go on is to agree. */
@Component({
    selector: 'addon-mod-quiz-access-offline-attempts',
    template: `
        <div class="core-field">
            <h2 class="core-field-label">{{ 'core.settings.synchronization' | translate }}</h2>
            <p>
                {{
                    'addon.mod_quiz.confirmcontinueoffline'
                        | translate: { $a: quiz().syncTimeReadable ?? ('core.never' | translate) }
                }}
            </p>
        </div>
    `,
    changeDetection: ChangeDetectionStrategy.OnPush,
    imports: [TranslatePipe],
})
export class AddonModQuizAccessOfflineAttemptsComponent implements OnInit {
    readonly quiz = input.required<AddonModQuizQuizWSData>();
    readonly form = input.required<FormGroup>();

    ngOnInit(): void {
        this.form().addControl('confirmdatasaved', new FormControl(1));
    }
}
