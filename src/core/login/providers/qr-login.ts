import { inject, Service } from '@angular/core';
import { TranslateService } from '@ngx-translate/core';
import { firstValueFrom } from 'rxjs';

import { CoreDomUtilsProvider } from '@providers/utils/dom';
import { CoreUrlUtilsProvider } from '@providers/utils/url';
import { CoreUtilsProvider } from '@providers/utils/utils';

import { FAQ_QRCODE_IMAGE_HTML } from '../constants';

/** Reads the QR codes that sites show for logging in. */
@Service()
export class CoreLoginQR {
    private readonly domUtils = inject(CoreDomUtilsProvider);
    private readonly urlUtils = inject(CoreUrlUtilsProvider);
    private readonly utils = inject(CoreUtilsProvider);
    private readonly translate = inject(TranslateService);

    /** Says where such a code is to be found. Gives whether the user wants to go on. */
    async explain(): Promise<boolean> {
        const alert = await this.domUtils.showAlertWithOptions({
            title: this.translate.instant('core.login.faqwhereisqrcode'),
            message: this.translate.instant('core.login.faqwhereisqrcodeanswer', {
                $image: FAQ_QRCODE_IMAGE_HTML,
            }),
            buttons: [
                { text: this.translate.instant('core.cancel'), role: 'cancel' },
                { text: this.translate.instant('core.next'), role: 'next' },
            ],
        });

        return (await firstValueFrom(alert.didDismiss)).role === 'next';
    }

    scan(): Promise<string | undefined> {
        return this.utils.scanQR();
    }

    /** Whether a text is something that no site is reached by, such as a phone number. Tells the user so. */
    refuseOtherScheme(text: string): boolean {
        const scheme = this.urlUtils.getUrlProtocol(text)?.toLowerCase();
        const isOther = !!scheme && scheme !== 'http' && scheme !== 'https';
        if (isOther) {
            void this.domUtils.showErrorModal(this.translate.instant('core.errorurlschemeinvalidscheme', { $a: text }));
        }

        return isOther;
    }
}
