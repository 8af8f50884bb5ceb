import { ChangeDetectionStrategy, Component, computed, input } from '@angular/core';
import { IonButton } from '@ionic/angular/ion-button';
import { IonContent } from '@ionic/angular/ion-content';
import { TranslatePipe } from '@ngx-translate/core';

import { CoreHeaderComponent } from '@components/header/header';
import { CoreIconComponent } from '@components/icon/icon';
import { CoreIframeComponent } from '@components/iframe/iframe';
import { isStoredFileUrl } from '@device/stored-files';
import { CoreWindow } from '@providers/window';

/** Shows a page of the web inside the app. Some forbid that, and no browser tells, so there is always a way to open it elsewhere. */
@Component({
    selector: 'page-core-viewer-iframe',
    template: `
        <core-header [heading]="title()">
            @if (isOfWeb()) {
                <ion-button end [attr.aria-label]="'core.openinbrowser' | translate" (click)="openInBrowser()">
                    <core-icon slot="icon-only" name="open-outline" />
                </ion-button>
            }
        </core-header>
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
    imports: [CoreHeaderComponent, CoreIconComponent, CoreIframeComponent, IonButton, IonContent, TranslatePipe],
})
export class CoreViewerIframePage {
    readonly title = input('');
    readonly url = input('');

    protected readonly isOfWeb = computed(() => !isStoredFileUrl(this.url()));

    protected openInBrowser(): void {
        void CoreWindow.open(this.url(), '_system');
    }
}
