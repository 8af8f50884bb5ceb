import { ChangeDetectionStrategy, Component, output } from '@angular/core';
import { IonButton } from '@ionic/angular/ion-button';
import { TranslatePipe } from '@ngx-translate/core';

import { CoreIconComponent } from '@components/icon/icon';
import { CoreShowPasswordComponent } from '@components/show-password/show-password';
import { CoreAutoFocusDirective } from '@directives/auto-focus';

/** The form for the password of a lesson. */
@Component({
    selector: 'addon-mod-lesson-password',
    template: `
        <form (submit)="submit($event, input.value)">
            <div class="core-field">
                <label for="addon-mod-lesson-password">{{ 'addon.mod_lesson.enterpassword' | translate }}</label>
                <core-show-password name="password">
                    <input
                        #input
                        id="addon-mod-lesson-password"
                        name="password"
                        type="password"
                        autocomplete="off"
                        core-auto-focus
                        [placeholder]="'core.login.password' | translate"
                    />
                </core-show-password>
            </div>
            <ion-button type="submit" expand="block">
                {{ 'addon.mod_lesson.continue' | translate }}
                <core-icon slot="end" name="arrow-forward-outline" flipRtl />
            </ion-button>
        </form>
    `,
    styles: `
        form {
            display: flex;
            flex-direction: column;
            gap: var(--core-space-4);
            max-width: 440px;
            margin-inline: auto;
        }

        core-icon {
            margin-inline-start: var(--core-space-2);
        }
    `,
    changeDetection: ChangeDetectionStrategy.OnPush,
    imports: [CoreAutoFocusDirective, CoreIconComponent, CoreShowPasswordComponent, IonButton, TranslatePipe],
})
export class AddonModLessonPasswordComponent {
    readonly submitted = output<string>();

    protected submit(event: Event, password: string): void {
        event.preventDefault();
        event.stopPropagation();
        this.submitted.emit(password);
    }
}
