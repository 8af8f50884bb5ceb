import { ChangeDetectionStrategy, Component, inject, input, OnInit } from '@angular/core';
import { IonContent } from '@ionic/angular/ion-content';
import { TranslatePipe } from '@ngx-translate/core';

import { CoreHeaderComponent } from '@components/header/header';
import { CoreModalRef } from '@navigation/modals';
import { CoreDomUtilsProvider } from '@providers/utils/dom';
import { CoreUtilsProvider } from '@providers/utils/utils';

/** A frame around the camera's picture, which lies behind the app. Closes with the first code that is read. */
@Component({
    selector: 'page-core-viewer-qr-scanner',
    template: `
        <core-header closable [heading]="title() || ('core.scanqr' | translate)" (closed)="cancel()" />
        <ion-content [scrollY]="false"><div class="core-viewer-qr-frame"></div></ion-content>
    `,
    styles: `
        .core-viewer-qr-frame {
            position: absolute;
            inset: 0;
            width: min(72%, 320px);
            aspect-ratio: 1;
            margin: auto;
            border: 3px solid #ffffff;
            border-radius: 24px;
            box-shadow: 0 0 0 100vmax rgb(0 0 0 / 50%);
        }
    `,
    changeDetection: ChangeDetectionStrategy.OnPush,
    imports: [CoreHeaderComponent, IonContent, TranslatePipe],
})
export class CoreViewerQRScannerPage implements OnInit {
    readonly title = input<string>();

    /** Gets the text of the code; nothing if there was none. */
    readonly modal = inject<CoreModalRef<string | undefined>>(CoreModalRef);

    private readonly dom = inject(CoreDomUtilsProvider);
    private readonly utils = inject(CoreUtilsProvider);

    async ngOnInit(): Promise<void> {
        let text: string | undefined;
        try {
            text = (await this.utils.startScanQR()).trim();
        } catch (error) {
            void this.dom.showErrorModalDefault(error, 'core.unexpectederror', true);
        }
        void this.modal.dismiss(text);
    }

    /** Whatever way the page is left, the camera does not stay on. */
    ionViewWillLeave(): void {
        this.utils.stopScanQR();
    }

    protected cancel(): void {
        this.utils.stopScanQR();
    }
}
