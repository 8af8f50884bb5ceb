import type { CoreCourseNavigation } from '@core/course/opening/navigation';

import { CoreContentLinksAction } from '../providers/delegate';
import { CoreContentLinksHandlerBase } from './base-handler';
import { courseIdOf, modulePagePattern } from './module-pattern';

/** Opens the links to an activity's own page. */
export class CoreContentLinksModuleIndexHandler extends CoreContentLinksHandlerBase {
    /** Whether the activity is found in the list of all of its type, which suits types with little content. */
    useModNameToGetModule = false;

    /**
     * @param addon Name of the activity's handler in the module delegate, such as "AddonModForum".
     * @param instanceIdParam The parameter that may hold the id of the activity in place of its course module's.
     */
    constructor(
        protected readonly courseNavigation: CoreCourseNavigation,
        readonly addon: string,
        readonly modName: string,
        protected readonly instanceIdParam?: string,
    ) {
        super();
        this.pattern = modulePagePattern(modName, 'view', ...(instanceIdParam ? [instanceIdParam] : []), 'id');
        this.featureName = `CoreCourseModuleDelegate_${addon}`;
    }

    /** What the activity's screen is to know besides, such as a page that the link names. */
    getPageParams(_url: string, _params: Record<string, string>, _courseId?: number): Record<string, unknown> | undefined {
        return undefined;
    }

    override getActions(
        _siteIds: string[],
        url: string,
        params: Record<string, string>,
        courseId?: number,
    ): CoreContentLinksAction[] | Promise<CoreContentLinksAction[]> {
        const course = courseIdOf(params, courseId);
        const pageParams = this.getPageParams(url, params, course);
        const instanceId = this.instanceIdParam && params[this.instanceIdParam];

        return [
            {
                action: (siteId, navCtrl) => {
                    const { modName, useModNameToGetModule } = this;
                    const target = { siteId, courseId: course, modParams: pageParams, navCtrl, url };

                    return instanceId !== undefined && instanceId !== ''
                        ? this.courseNavigation.navigateToModuleByInstance(parseInt(instanceId, 10), modName, {
                              ...target,
                              useModNameToGetModule,
                          })
                        : this.courseNavigation.navigateToModule(parseInt(params['id'], 10), {
                              ...target,
                              modName: useModNameToGetModule ? modName : undefined,
                          });
                },
            },
        ];
    }
}
