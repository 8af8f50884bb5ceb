import { inject } from '@angular/core';

import { CoreSplitViewRef } from '@components/split-view/split-view-ref';
import { CoreCourseModuleData } from '@core/course/providers/records';
import { NAV_PAGE, NavController } from '@navigation/nav-controller';

import { AddonModForumData } from '../providers/records';

/**
 * The way to the list of discussions, for a page that has done its work. It gives false beside that list, where the page stays until
 * another takes its place. To be called while the page is constructed.
 */
export function injectWayToList(): (forum: AddonModForumData) => Promise<boolean> {
    const isBesideList = !!inject(CoreSplitViewRef, { optional: true });
    const nav = inject(NavController);
    const page = inject(NAV_PAGE);

    return async ({ id, cmid, course, name }) => {
        // The page may still be coming in.
        await nav.settled();
        if (nav.canGoBack()) {
            await nav.close(page);
        } else if (isBesideList) {
            return false;
        } else {
            // A link led here, past the list.
            const module = { id: cmid, instance: id, name, modname: 'forum' } as CoreCourseModuleData;
            await nav.setRoot('AddonModForumIndexPage', { module, courseId: course });
        }

        return true;
    };
}
