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

/** Plays a film or a sound while it arrives. Hands back whether the device cannot. */
@Component({
    selector: 'page-core-viewer-film',
    template: `
        <ion-header>
            <ion-toolbar>
                <ion-title>{{ title() }}</ion-title>
                <ion-buttons slot="end">
                    <ion-button (click)="modal.dismiss()" [attr.aria-label]="'core.close' | translate">
                        <core-icon slot="icon-only" name="close" />
                    </ion-button>
                </ion-buttons>
            </ion-toolbar>
        </ion-header>
        <ion-content [scrollY]="false">
            <video controls autoplay playsinline [src]="url()" (error)="giveUp($event)"></video>
        </ion-content>
    `,
    styles: `
        video {
            display: block;
            width: 100%;
            height: 100%;
            background: #000;
        }
    `,
    changeDetection: ChangeDetectionStrategy.OnPush,
    imports: [CoreIconComponent, IonButton, IonButtons, IonContent, IonHeader, IonTitle, IonToolbar, TranslatePipe],
})
export class CoreViewerFilmPage {
    readonly url = input.required<string>();
    readonly title = input.required<string>();

    readonly modal = inject<CoreModalRef<boolean>>(CoreModalRef);

    protected giveUp({ target }: Event): void {
        if ((target as HTMLVideoElement).error?.code === MediaError.MEDIA_ERR_SRC_NOT_SUPPORTED) {
            void this.modal.dismiss(true);
        }
    }
}
