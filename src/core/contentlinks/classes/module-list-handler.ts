import type { TranslateService } from '@ngx-translate/core';

import { CoreContentLinksAction } from '../providers/delegate';
import type { CoreContentLinksHelperProvider } from '../providers/contentlinks-helper';
import { CoreContentLinksHandlerBase } from './base-handler';
import { modulePagePattern } from './module-pattern';

/** Opens the links to the list of a course's activities of one type. */
export class CoreContentLinksModuleListHandler extends CoreContentLinksHandlerBase {
    /** Title of the list; the type's name in the plural when absent. */
    protected title?: string;

    /** @param addon Name of the activity's handler in the module delegate, such as "AddonModForum". */
    constructor(
        protected readonly linkHelper: CoreContentLinksHelperProvider,
        protected readonly translate: TranslateService,
        readonly addon: string,
        readonly modName: string,
    ) {
        super();
        this.pattern = modulePagePattern(modName, 'index', 'id');
        this.featureName = `CoreCourseModuleDelegate_${addon}`;
    }

    override getActions(_siteIds: string[], _url: string, params: Record<string, string>): CoreContentLinksAction[] {
        return [
            {
                action: (siteId, navCtrl) =>
                    this.linkHelper.goInSite(
                        navCtrl,
                        'CoreCourseListModTypePage',
                        {
                            courseId: Number(params['id']),
                            modName: this.modName,
                            title: this.title || this.translate.instant(`addon.mod_${this.modName}.modulenameplural`),
                        },
                        siteId,
                    ),
            },
        ];
    }
}
