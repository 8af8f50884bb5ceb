import { inject, Service } from '@angular/core';

import { CoreSitesProvider } from '@providers/sites';
import { CoreUtilsProvider } from '@providers/utils/utils';

import { CoreUserProfile } from './records';
import { CoreUserDelegate, CoreUserProfileHandler, CoreUserProfileHandlerData } from './user-delegate';

/** Writes an e-mail to a user. */
@Service()
export class CoreUserProfileMailHandler implements CoreUserProfileHandler {
    readonly name = 'CoreUserProfileMail';
    readonly priority = 700;
    readonly type = CoreUserDelegate.TYPE_COMMUNICATION;

    private readonly sites = inject(CoreSitesProvider);
    private readonly utils = inject(CoreUtilsProvider);

    isEnabled(): boolean {
        return true;
    }

    isEnabledForUser({ id, email }: CoreUserProfile): boolean {
        return Number(id) !== this.sites.getCurrentSiteUserId() && !!email;
    }

    getDisplayData(): CoreUserProfileHandlerData {
        return {
            icon: 'mail-outline',
            title: 'core.user.sendemail',
            class: 'core-user-profile-mail',
            action: (event, _navCtrl, { email }) => {
                event.preventDefault();
                event.stopPropagation();
                this.utils.openInBrowser(`mailto:${email}`);
            },
        };
    }
}
