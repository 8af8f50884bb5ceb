import { ChangeDetectionStrategy, Component, input, OnInit } from '@angular/core';
import { FormControl, FormGroup, ReactiveFormsModule } from '@angular/forms';
import { TranslatePipe } from '@ngx-translate/core';

import { CoreShowPasswordComponent } from '@components/show-password/show-password';
import { CoreAutoFocusDirective } from '@directives/auto-focus';

/** Asks for the password of a quiz. */
@Component({
    selector: 'addon-mod-quiz-access-password',
    template: `
        <div class="core-field">
            <label for="addon-mod_quiz-accessrule-password-input">{{ 'addon.mod_quiz.quizpassword' | translate }}</label>
            <p class="core-field-hint">{{ 'addon.mod_quiz.requirepasswordmessage' | translate }}</p>
            <core-show-password name="quizpassword">
                <input
                    id="addon-mod_quiz-accessrule-password-input"
                    name="quizpassword"
                    type="password"
                    autocomplete="off"
                    core-auto-focus
                    [formControl]="password"
                />
            </core-show-password>
        </div>
    `,
    changeDetection: ChangeDetectionStrategy.OnPush,
    imports: [CoreAutoFocusDirective, CoreShowPasswordComponent, ReactiveFormsModule, TranslatePipe],
})
export class AddonModQuizAccessPasswordComponent implements OnInit {
    readonly form = input.required<FormGroup>();

    protected readonly password = new FormControl('');

    ngOnInit(): void {
        this.form().addControl('quizpassword', this.password);
    }
}
