import { inject, Service } from '@angular/core';

import type { CoreCoursesOptions } from '@core/courses/providers/records';
import { CoreUserProfile } from '@core/user/providers/records';
import { CoreUserDelegate, CoreUserProfileHandler, CoreUserProfileHandlerData } from '@core/user/providers/user-delegate';

import { AddonBadgesProvider } from './badges';

/** The entry of a profile for the person's badges. */
@Service()
export class AddonBadgesUserHandler implements CoreUserProfileHandler {
    readonly name = 'AddonBadges';
    readonly priority = 50;
    readonly type = CoreUserDelegate.TYPE_NEW_PAGE;

    private readonly badges = inject(AddonBadgesProvider);

    isEnabled(): Promise<boolean> {
        return this.badges.isPluginEnabled();
    }

    isEnabledForUser(_user: CoreUserProfile, _courseId?: number, navOptions?: CoreCoursesOptions): boolean {
        return navOptions?.badges ?? true;
    }

    getDisplayData(): CoreUserProfileHandlerData {
        return {
            icon: 'trophy',
            title: 'addon.badges.badges',
            class: '',
            action: (event, navCtrl, { id }, courseId) => {
                event.preventDefault();
                event.stopPropagation();
                void navCtrl.push('AddonBadgesUserBadgesPage', { courseId, userId: id });
            },
        };
    }
}
