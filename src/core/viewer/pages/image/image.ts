import { ChangeDetectionStrategy, Component, inject, input } from '@angular/core';
import { IonButton } from '@ionic/angular/ion-button';
import { IonButtons } from '@ionic/angular/ion-buttons';
import { IonContent } from '@ionic/angular/ion-content';
import { IonHeader } from '@ionic/angular/ion-header';
import { IonTitle } from '@ionic/angular/ion-title';
import { IonToolbar } from '@ionic/angular/ion-toolbar';
import { TranslatePipe } from '@ngx-translate/core';

import { CoreModalRef } from '@navigation/modals';
import { CoreIconComponent } from '@components/icon/icon';
import { CoreExternalContentDirective } from '@directives/external-content';
import { CoreNamePipe } from '@pipes/name';

/** Shows an image as large as the screen allows; larger ones scroll. */
@Component({
    selector: 'page-core-viewer-image',
    template: `
        <ion-header>
            <ion-toolbar>
                <ion-title>{{ title() | coreName }}</ion-title>
                <ion-buttons slot="end">
                    <ion-button (click)="closeModal()" [attr.aria-label]="'core.close' | translate">
                        <core-icon slot="icon-only" name="close" />
                    </ion-button>
                </ion-buttons>
            </ion-toolbar>
        </ion-header>
        <ion-content [scrollX]="true">
            <img
                class="core-white-paper"
                [src]="image()"
                [alt]="title() | coreName"
                core-external-content
                [component]="component()"
                [componentId]="componentId()"
            />
        </ion-content>
    `,
    styles: `
        img {
            display: block;
            max-width: none;
            min-width: min(100%, 40rem);
            margin: auto;
        }
    `,
    changeDetection: ChangeDetectionStrategy.OnPush,
    imports: [
        CoreNamePipe,
        CoreExternalContentDirective,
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
export class CoreViewerImagePage {
    readonly title = input<string>();
    readonly image = input('');
    readonly component = input<string>();
    readonly componentId = input<string | number>();

    private readonly modal = inject(CoreModalRef, { optional: true });

    protected closeModal(): void {
        void this.modal?.dismiss();
    }
}
