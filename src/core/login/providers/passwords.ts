import { inject, Service } from '@angular/core';

import type { NavController } from '@navigation/nav-controller';
import type { CoreSitePublicConfig } from '@providers/site';
import { CoreDomUtilsProvider } from '@providers/utils/dom';
import { CoreUtilsProvider } from '@providers/utils/utils';
import { CoreWSError, CoreWSProvider } from '@providers/ws';

/** What a site answers to a request for a new password. */
export interface CoreLoginPasswordResetResponse {
    status: string;
    notice?: string;
    warnings?: { item?: string; warningcode: string; message: string }[];
}

/** Gets those a new password who have forgotten theirs. */
@Service()
export class CoreLoginPasswords {
    private readonly domUtils = inject(CoreDomUtilsProvider);
    private readonly utils = inject(CoreUtilsProvider);
    private readonly ws = inject(CoreWSProvider);

    async forgottenPasswordClicked(
        navCtrl: NavController,
        siteUrl: string,
        username?: string,
        siteConfig?: CoreSitePublicConfig,
    ): Promise<void> {
        if (siteConfig?.forgottenpasswordurl) {
            this.utils.openInApp(siteConfig.forgottenpasswordurl);

            return;
        }

        const modal = this.domUtils.showModalLoading();
        try {
            if (await this.canRequestPasswordReset(siteUrl)) {
                await navCtrl.push('CoreLoginForgottenPasswordPage', { siteUrl, username });
            } else {
                this.openForgottenPassword(siteUrl);
            }
        } finally {
            void modal.dismiss();
        }
    }

    async canRequestPasswordReset(siteUrl: string): Promise<boolean> {
        try {
            await this.requestPasswordReset(siteUrl);

            return true;
        } catch (error) {
            const { available, errorcode } = (error ?? {}) as Partial<CoreWSError>;

            return available === 1 || (!!errorcode && errorcode !== 'invalidrecord');
        }
    }

    requestPasswordReset(siteUrl: string, username?: string, email?: string): Promise<CoreLoginPasswordResetResponse> {
        const data = { ...(username && { username }), ...(email && { email }) };

        return this.ws.callAjax('core_auth_request_password_reset', data, { siteUrl });
    }

    openForgottenPassword(siteUrl: string): void {
        this.utils.openInApp(`${siteUrl}/login/forgot_password.php`);
    }
}
