import {
    CoreUserDelegate,
    CoreUserProfileHandler,
    CoreUserProfileHandlerData,
    CoreUserProfileHandlerType,
} from '@core/user/providers/user-delegate';
import type { CoreUserProfile } from '@core/user/providers/records';

import { CoreSitePluginsCourseRestrictHandler } from './course-restrict-handler';
import { getPluginPageParams } from './plugin-page';

/** An entry of the profile of users. */
export class CoreSitePluginsUserProfileHandler extends CoreSitePluginsCourseRestrictHandler implements CoreUserProfileHandler {
    readonly priority = this.origin.schema.priority ?? 0;
    readonly type: CoreUserProfileHandlerType =
        this.origin.schema.type === CoreUserDelegate.TYPE_COMMUNICATION
            ? CoreUserDelegate.TYPE_COMMUNICATION
            : CoreUserDelegate.TYPE_NEW_PAGE;

    async isEnabledForUser({ id }: CoreUserProfile, courseId?: number): Promise<boolean> {
        // The limits may be on their way, and hold for both.
        const isAllowed = await this.isAllowedInCourse(courseId);
        const { restricttocurrentuser } = this.origin.schema;

        return isAllowed && this.sitePlugins.isHandlerEnabledForUser(id, restricttocurrentuser, this.initResult.restrict);
    }

    getDisplayData(): CoreUserProfileHandlerData {
        const { title, schema } = this.origin;

        return {
            title,
            icon: schema.displaydata?.icon,
            class: schema.displaydata?.class,
            action: (event, navCtrl, user, courseId) => {
                event.preventDefault();
                event.stopPropagation();
                const origin = { ...this.origin, initResult: this.initResult };
                void navCtrl.push(
                    'CoreSitePluginsPluginPage',
                    getPluginPageParams(origin, { courseid: courseId, userid: user.id }),
                );
            },
        };
    }
}
