import { ChangeDetectionStrategy, Component, inject, input } from '@angular/core';
import { IonButton } from '@ionic/angular/ion-button';
import { IonButtons } from '@ionic/angular/ion-buttons';
import { IonContent } from '@ionic/angular/ion-content';
import { IonHeader } from '@ionic/angular/ion-header';
import { IonTitle } from '@ionic/angular/ion-title';
import { IonToolbar } from '@ionic/angular/ion-toolbar';
import { TranslatePipe } from '@ngx-translate/core';

import { CoreModalRef } from '@navigation/modals';
import { CoreBackButtonComponent } from '@components/back-button/back-button';

/** Gives a plain text the whole screen while it is being written. */
@Component({
    selector: 'page-core-viewer-text-area',
    template: `
        <ion-header>
            <ion-toolbar>
                <ion-buttons slot="start"><core-back-button /></ion-buttons>
                <ion-title>{{ title() }}</ion-title>
                <ion-buttons slot="end">
                    <ion-button (click)="modal.dismiss(area.value)">{{ 'core.ok' | translate }}</ion-button>
                </ion-buttons>
            </ion-toolbar>
        </ion-header>
        <ion-content [scrollY]="false">
            <textarea #area dir="auto" [value]="text()" [attr.aria-label]="title()"></textarea>
        </ion-content>
    `,
    styles: `
        textarea {
            display: block;
            width: 100%;
            height: 100%;
            padding: var(--core-space-4);
            border: 0;
            outline: none;
            background: none;
            color: inherit;
            font: inherit;
            line-height: 1.6;
            resize: none;
            box-shadow: none;
        }
    `,
    changeDetection: ChangeDetectionStrategy.OnPush,
    imports: [CoreBackButtonComponent, IonButton, IonButtons, IonContent, IonHeader, IonTitle, IonToolbar, TranslatePipe],
})
export class CoreViewerTextAreaPage {
    readonly title = input('');
    readonly text = input('');

    /** Gets the text as it was written; nothing if the user went back. */
    readonly modal = inject<CoreModalRef<string>>(CoreModalRef);
}
