import { ChangeDetectionStrategy, Component, inject } from '@angular/core';
import { IonButton } from '@ionic/angular/ion-button';
import { IonButtons } from '@ionic/angular/ion-buttons';
import { IonContent } from '@ionic/angular/ion-content';
import { IonHeader } from '@ionic/angular/ion-header';
import { IonTitle } from '@ionic/angular/ion-title';
import { IonToolbar } from '@ionic/angular/ion-toolbar';
import { TranslatePipe } from '@ngx-translate/core';

import { CoreIconComponent } from '@components/icon/icon';
import { CoreModalRef } from '@navigation/modals';

import { AddonModLessonPasswordComponent } from '../../components/password/password';

/** Asks for the password of a lesson before it is downloaded or sent. Closes with what was typed, which may be nothing. */
@Component({
    selector: 'page-addon-mod-lesson-password-modal',
    template: `
        <ion-header>
            <ion-toolbar>
                <ion-title>{{ 'core.login.password' | translate }}</ion-title>
                <ion-buttons slot="end">
                    <ion-button (click)="modal.dismiss()" [attr.aria-label]="'core.close' | translate">
                        <core-icon slot="icon-only" name="close" />
                    </ion-button>
                </ion-buttons>
            </ion-toolbar>
        </ion-header>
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
    imports: [
        AddonModLessonPasswordComponent,
        CoreIconComponent,
        IonButton,
        IonButtons,
        IonContent,
        IonHeader,
        IonTitle,
        IonToolbar,
        TranslatePipe,
    ],
})
export class AddonModLessonPasswordModalPage {
    readonly modal = inject<CoreModalRef<string>>(CoreModalRef);
}
