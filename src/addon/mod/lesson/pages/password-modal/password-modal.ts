import { ChangeDetectionStrategy, Component, inject } from '@angular/core';
import { IonContent } from '@ionic/angular/ion-content';
import { TranslatePipe } from '@ngx-translate/core';

import { CoreHeaderComponent } from '@components/header/header';
import { CoreModalRef } from '@navigation/modals';

import { AddonModLessonPasswordComponent } from '../../components/password/password';

/** Asks for the password of a lesson before it is downloaded or sent. Closes with what was typed, which may be nothing. */
@Component({
    selector: 'page-addon-mod-lesson-password-modal',
    template: `
        <core-header closable [heading]="'core.login.password' | translate" (closed)="modal.dismiss()" />
        <ion-content class="addon-mod_lesson-password-modal">
            <addon-mod-lesson-password (submitted)="modal.dismiss($event)" />
        </ion-content>
    `,
    styles: `
        addon-mod-lesson-password {
            display: block;
            padding: var(--core-space-4);
        }
    `,
    changeDetection: ChangeDetectionStrategy.OnPush,
    imports: [AddonModLessonPasswordComponent, CoreHeaderComponent, IonContent, TranslatePipe],
})
export class AddonModLessonPasswordModalPage {
    readonly modal = inject<CoreModalRef<string>>(CoreModalRef);
}
