import { inject, Service } from '@angular/core';

import { CoreConstants } from '@singletons/constants';
import { CoreCourseModuleHandlerBase } from '@core/course/classes/module-handler-base';
import { CoreCourseModuleMainComponentType } from '@core/course/providers/module-handler';

import { AddonModPageProvider } from './page';

/** Shows pages in their courses. */
@Service()
export class AddonModPageModuleHandler extends CoreCourseModuleHandlerBase {
    readonly name = 'AddonModPage';
    readonly modName = 'page';
    override readonly supportedFeatures = {
        [CoreConstants.FEATURE_MOD_ARCHETYPE]: CoreConstants.MOD_ARCHETYPE_RESOURCE,
        [CoreConstants.FEATURE_GROUPS]: false,
        [CoreConstants.FEATURE_GROUPINGS]: false,
        [CoreConstants.FEATURE_MOD_INTRO]: true,
        [CoreConstants.FEATURE_COMPLETION_TRACKS_VIEWS]: true,
        [CoreConstants.FEATURE_GRADE_HAS_GRADE]: false,
        [CoreConstants.FEATURE_GRADE_OUTCOMES]: false,
        [CoreConstants.FEATURE_BACKUP_BRELVO2]: true,
        [CoreConstants.FEATURE_SHOW_DESCRIPTION]: true,
    };

    protected readonly page = 'AddonModPageIndexPage';
    private readonly pages = inject(AddonModPageProvider);

    override isEnabled(): Promise<boolean> {
        return this.pages.isPluginEnabled();
    }

    async getMainComponent(): Promise<CoreCourseModuleMainComponentType> {
        return (await import('../components/index/index')).AddonModPageIndexComponent;
    }
}
