import { inject, Service } from '@angular/core';

import { CoreContentLinksHandlerBase } from '@core/contentlinks/classes/base-handler';
import { CoreContentLinksHelperProvider } from '@core/contentlinks/providers/contentlinks-helper';
import { CoreContentLinksAction } from '@core/contentlinks/providers/delegate';
import { CoreSitesProvider } from '@providers/sites';
import { toId } from '@singletons/to-id';

import { CoreGradesProvider } from './grades';

/** Opens the links to the grades in all courses. */
@Service()
export class CoreGradesOverviewLinkHandler extends CoreContentLinksHandlerBase {
    override name = 'CoreGradesOverviewLinkHandler';
    override pattern = /\/grade\/report\/overview\/index.php/;

    private readonly grades = inject(CoreGradesProvider);
    private readonly linkHelper = inject(CoreContentLinksHelperProvider);
    private readonly sites = inject(CoreSitesProvider);

    /** What others have reached only the site shows, such as that of a child. */
    override async isEnabled(siteId: string, _url: string, { userid }: Record<string, string>): Promise<boolean> {
        const own = (await this.sites.getSite(siteId)).getUserId();

        return (toId(userid) ?? own) === own && this.grades.isCourseGradesEnabled(siteId);
    }

    override getActions(): CoreContentLinksAction[] {
        return [
            { action: (siteId, navCtrl) => void this.linkHelper.goInSite(navCtrl, 'CoreGradesCoursesPage', undefined, siteId) },
        ];
    }
}
