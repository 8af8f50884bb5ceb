import { inject, Service } from '@angular/core';
import { TranslateService } from '@ngx-translate/core';
import { firstValueFrom } from 'rxjs';

import type { CoreInputErrorsMessages } from '@components/input-errors/input-errors';
import { CoreConfigConstants } from '@configconstants';
import { CoreAppProvider } from '@providers/app';
import { CoreDomUtilsProvider } from '@providers/utils/dom';
import { CoreTextUtilsProvider } from '@providers/utils/text';
import { CoreUtilsProvider } from '@providers/utils/utils';
import { CoreWSError, CoreWSProvider } from '@providers/ws';
import type { CoreWSExternalWarning } from '@providers/ws/records';

import type { CoreStoreLinks } from '../../../config/types';

const RESEND = 'core_auth_resend_confirmation_email';

/** How long the note before the site's password page stays, in milliseconds. */
const NOTE_TIME = 3000;

/** Shows what a failed login means for the user. */
@Service()
export class CoreLoginErrors {
    private readonly app = inject(CoreAppProvider);
    private readonly domUtils = inject(CoreDomUtilsProvider);
    private readonly textUtils = inject(CoreTextUtilsProvider);
    private readonly utils = inject(CoreUtilsProvider);
    private readonly ws = inject(CoreWSProvider);
    private readonly translate = inject(TranslateService);

    treatUserTokenError(siteUrl: string, error: unknown, username?: string, password?: string): void {
        const message = this.textUtils.getErrorMessageFromError(error);
        switch ((error as Partial<CoreWSError> | undefined)?.errorcode) {
            case 'forcepasswordchangenotice':
                void this.openChangePassword(siteUrl, message);
                break;
            case 'usernotconfirmed':
                void this.showNotConfirmedModal(siteUrl, undefined, username, password);
                break;
            case 'connecttobrelvoapp':
                this.showAppNotice(message, {
                    desktop: 'https://download.brelvo.example/desktop',
                    mobile: 'https://download.brelvo.example/mobile',
                    default: 'https://download.brelvo.example/mobile',
                });
                break;
            case 'connecttovantorapp':
                this.showAppNotice(message);
                break;
            default:
                void this.domUtils.showErrorModal(error);
        }
    }

    async openChangePassword(siteUrl: string, message: string): Promise<void> {
        const alert = await this.domUtils.showAlert(this.translate.instant('core.notice'), message, undefined, NOTE_TIME);
        await firstValueFrom(alert.didDismiss, { defaultValue: undefined });
        this.utils.openInApp(`${siteUrl}/login/change_password.php`);
    }

    async showNotConfirmedModal(siteUrl: string, email?: string, username?: string, password?: string): Promise<void> {
        const title = this.translate.instant('core.login.mustconfirm');
        const message = email
            ? this.translate.instant('core.login.emailconfirmsent', { $a: email })
            : this.translate.instant('core.login.emailconfirmsentnoemail');

        if (!username || !password || !(await this.canResendEmail(siteUrl))) {
            await this.domUtils.showAlert(title, message);

            return;
        }

        try {
            const [resend, close] = ['core.login.resendemail', 'core.close'].map((key) => this.translate.instant(key));
            await this.domUtils.showConfirm(message, title, resend, close);
        } catch {
            return;
        }
        await this.resendEmail(siteUrl, username, password);
    }

    getErrorMessages(
        required?: string,
        email?: string,
        pattern?: string,
        url?: string,
        minlength?: string,
        maxlength?: string,
        min?: string,
        max?: string,
    ): CoreInputErrorsMessages {
        const keys = { required, requiredTrue: required, email, pattern, url, minlength, maxlength, min, max };

        return Object.fromEntries(
            Object.entries(keys).flatMap(([name, key]) => (key ? [[name, this.translate.instant(key) as string]] : [])),
        );
    }

    showAppNotice(message: string, stores?: CoreStoreLinks): void {
        const link = stores && this.app.getAppStoreUrl({ ...CoreConfigConstants.appstores, ...stores });
        this.domUtils.showDownloadAppNoticeModal(message, link);
    }

    private async canResendEmail(siteUrl: string): Promise<boolean> {
        const modal = this.domUtils.showModalLoading();
        try {
            return !!(await this.ws.callAjax(RESEND, {}, { siteUrl }));
        } catch (error) {
            // It misses its parameters, so it is there.
            return (error as CoreWSError).errorcode === 'invalidparameter';
        } finally {
            await modal.dismiss();
        }
    }

    private async resendEmail(siteUrl: string, username: string, password: string): Promise<void> {
        const modal = this.domUtils.showModalLoading('core.sending', true);
        try {
            const { status, warnings } = await this.ws.callAjax<{ status: boolean; warnings?: CoreWSExternalWarning[] }>(
                RESEND,
                { username, password },
                { siteUrl },
            );
            if (status === false) {
                void this.domUtils.showErrorModalDefault(warnings?.[0]?.message, 'core.unexpectederror', true);
            } else {
                void this.domUtils.showAlertTranslated('core.success', 'core.login.emailconfirmsentsuccess');
            }
        } catch (error) {
            void this.domUtils.showErrorModal(error);
        } finally {
            await modal.dismiss();
        }
    }
}
