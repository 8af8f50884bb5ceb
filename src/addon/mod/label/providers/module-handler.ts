import { Service } from '@angular/core';

import { CoreConstants } from '@singletons/constants';
import { CoreCourseModuleHandler, CoreCourseModuleHandlerData } from '@core/course/providers/module-handler';
import { CoreCourseModuleData } from '@core/course/providers/records';

/** Shows labels in their courses, which is all that there is to them. */
@Service()
export class AddonModLabelModuleHandler implements CoreCourseModuleHandler {
    readonly name = 'AddonModLabel';
    readonly modName = 'label';
    readonly supportedFeatures = {
        [CoreConstants.FEATURE_MOD_ARCHETYPE]: CoreConstants.MOD_ARCHETYPE_RESOURCE,
        [CoreConstants.FEATURE_IDNUMBER]: true,
        [CoreConstants.FEATURE_GROUPS]: false,
        [CoreConstants.FEATURE_GROUPINGS]: false,
        [CoreConstants.FEATURE_MOD_INTRO]: true,
        [CoreConstants.FEATURE_COMPLETION_TRACKS_VIEWS]: false,
        [CoreConstants.FEATURE_GRADE_HAS_GRADE]: false,
        [CoreConstants.FEATURE_GRADE_OUTCOMES]: false,
        [CoreConstants.FEATURE_BACKUP_BRELVO2]: true,
        [CoreConstants.FEATURE_SHOW_DESCRIPTION]: true,
    };

    isEnabled(): boolean {
        return true;
    }

    getData(module: CoreCourseModuleData): CoreCourseModuleHandlerData {
        const title = module.description ?? '';
        // Or the course would show it twice.
        module.description = '';

        return { icon: '', title, a11yTitle: '', class: 'addon-mod-label-handler' };
    }

    getMainComponent(): undefined {
        return undefined;
    }
}
