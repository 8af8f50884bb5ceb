import { inject, Service } from '@angular/core';

import { CoreContentLinksHandlerBase } from '@core/contentlinks/classes/base-handler';
import { CoreContentLinksAction } from '@core/contentlinks/providers/delegate';
import { CoreContentLinksHelperProvider } from '@core/contentlinks/providers/contentlinks-helper';

import { CoreCoursesProvider } from './courses';

/** Opens the links to the site's list of courses, or to one of its categories. */
@Service()
export class CoreCoursesIndexLinkHandler extends CoreContentLinksHandlerBase {
    override name = 'CoreCoursesIndexLinkHandler';
    override featureName = 'CoreMainMenuDelegate_CoreCourses';
    override pattern = /\/course\/?(index\.php.*)?$/;

    private readonly coursesProvider = inject(CoreCoursesProvider);
    private readonly linkHelper = inject(CoreContentLinksHelperProvider);

    override getActions(_siteIds: string[], _url: string, params: Record<string, string>): CoreContentLinksAction[] {
        return [
            {
                action: (siteId, navCtrl) => {
                    const categoryId = parseInt(params['categoryid'], 10);
                    if (!this.coursesProvider.isGetCoursesByFieldAvailable()) {
                        return this.linkHelper.goInSite(navCtrl, 'CoreCoursesMyCoursesPage', {}, siteId);
                    }

                    return categoryId
                        ? this.linkHelper.goInSite(navCtrl, 'CoreCoursesCategoriesPage', { categoryId }, siteId)
                        : this.linkHelper.goInSite(navCtrl, 'CoreCoursesAvailableCoursesPage', {}, siteId);
                },
            },
        ];
    }
}
