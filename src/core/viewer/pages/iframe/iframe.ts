import { ChangeDetectionStrategy, Component, computed, input } from '@angular/core';
import { IonButton } from '@ionic/angular/ion-button';
import { IonButtons } from '@ionic/angular/ion-buttons';
import { IonContent } from '@ionic/angular/ion-content';
import { IonHeader } from '@ionic/angular/ion-header';
import { IonTitle } from '@ionic/angular/ion-title';
import { IonToolbar } from '@ionic/angular/ion-toolbar';
import { TranslatePipe } from '@ngx-translate/core';

import { CoreBackButtonComponent } from '@components/back-button/back-button';
import { CoreIconComponent } from '@components/icon/icon';
import { CoreIframeComponent } from '@components/iframe/iframe';
import { isStoredFileUrl } from '@device/stored-files';
import { CoreNamePipe } from '@pipes/name';
import { CoreWindow } from '@providers/window';

/** Shows a page of the web inside the app. Some forbid that, and no browser tells, so there is always a way to open it elsewhere. */
@Component({
    selector: 'page-core-viewer-iframe',
    template: `
        <ion-header>
            <ion-toolbar>
                <ion-buttons slot="start"><core-back-button /></ion-buttons>
                <ion-title>{{ title() | coreName }}</ion-title>
                @if (isOfWeb()) {
                    <ion-buttons slot="end">
                        <ion-button [attr.aria-label]="'core.openinbrowser' | translate" (click)="openInBrowser()">
                            <core-icon slot="icon-only" name="open-outline" />
                        </ion-button>
                    </ion-buttons>
                }
            </ion-toolbar>
        </ion-header>
        <ion-content>
            <core-iframe [src]="url()" iframeHeight="100%" />
        </ion-content>
    `,
    styles: `
        core-iframe {
            display: block;
            height: 100%;
        }
    `,
    changeDetection: ChangeDetectionStrategy.OnPush,
    imports: [
        CoreNamePipe,
        CoreBackButtonComponent,
        CoreIconComponent,
        CoreIframeComponent,
        IonButton,
        IonButtons,
        IonContent,
        IonHeader,
        IonTitle,
        IonToolbar,
        TranslatePipe,
    ],
})
export class CoreViewerIframePage {
    readonly title = input('');
    readonly url = input('');

    protected readonly isOfWeb = computed(() => !isStoredFileUrl(this.url()));

    protected openInBrowser(): void {
        void CoreWindow.open(this.url(), '_system');
    }
}
