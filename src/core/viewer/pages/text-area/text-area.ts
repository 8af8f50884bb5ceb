import { ChangeDetectionStrategy, Component, inject, input } from '@angular/core';
import { IonButton } from '@ionic/angular/ion-button';
import { IonContent } from '@ionic/angular/ion-content';
import { TranslatePipe } from '@ngx-translate/core';

import { CoreHeaderComponent } from '@components/header/header';
import { CoreModalRef } from '@navigation/modals';

/** Gives a plain text the whole screen while it is being written. */
@Component({
    selector: 'page-core-viewer-text-area',
    template: `
        <core-header [heading]="title()">
            <ion-button end (click)="modal.dismiss(area.value)">{{ 'core.ok' | translate }}</ion-button>
        </core-header>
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
    imports: [CoreHeaderComponent, IonButton, IonContent, TranslatePipe],
})
export class CoreViewerTextAreaPage {
    readonly title = input('');
    readonly text = input('');

    /** Gets the text as it was written; nothing if the user went back. */
    readonly modal = inject<CoreModalRef<string>>(CoreModalRef);
}
