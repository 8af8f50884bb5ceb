/*
 * Supplies the help dialog with its answers: two fixed pieces of HTML, a link built from the
 * translated title, and whether QR codes can be scanned. All of it is settled when the component
 * is created, and closing only dismisses the modal.
 */
import { ChangeDetectionStrategy, Component, inject } from '@angular/core';
import { IonContent } from '@ionic/angular/ion-content';
import { TranslatePipe, TranslateService } from '@ngx-translate/core';

import { CoreHeaderComponent } from '@components/header/header';
import { CoreModalRef } from '@navigation/modals';
import { CoreTextUtilsProvider } from '@providers/utils/text';
import { CoreUtilsProvider } from '@providers/utils/utils';

import { GETTING_STARTED_URL } from '../../constants';
import { FAQ_QRCODE_IMAGE_HTML, FAQ_URL_IMAGE_HTML } from '../../constants';

/** Answers the usual questions about finding a site and connecting to it. */
@Component({
    selector: 'page-core-login-site-help',
    templateUrl: './site-help.html',
    styleUrl: './site-help.scss',
    changeDetection: ChangeDetectionStrategy.OnPush,
    imports: [CoreHeaderComponent, IonContent, TranslatePipe],
})
export class CoreLoginSiteHelpPage {
    /**
     * Asked once, so a change while the help is open does not show.
     */
    protected readonly canScanQR = inject(CoreUtilsProvider).canScanQR();
    protected readonly urlImageHtml = FAQ_URL_IMAGE_HTML;
    protected readonly qrCodeImageHtml = FAQ_QRCODE_IMAGE_HTML;
    protected readonly setupLinkHtml: string;

    private readonly modal = inject(CoreModalRef);

    constructor() {
        const title = inject(TranslateService).instant('core.login.faqsetupsitelinktitle');
        // The title goes into a quoted attribute, where a quotation mark in a translation would
        // end it early. The text is translated once, in the language set at that moment.
        const escapedTitle = inject(CoreTextUtilsProvider).escapeHTML(title);
        this.setupLinkHtml =
            `<a href="${GETTING_STARTED_URL}" title="${escapedTitle}" target="_blank" rel="noopener">` +
            `${GETTING_STARTED_URL}</a>`;
    }

    protected closeHelp(): void {
        void this.modal.dismiss();
    }
}
