import type { NavController } from '@navigation/nav-controller';
import type { CoreCourseNavigation } from '@core/course/opening/navigation';
import type { CoreSitesProvider } from '@providers/sites';
import type { CoreDomUtilsProvider } from '@providers/utils/dom';

import { CoreContentLinksAction } from '../providers/delegate';
import { CoreContentLinksHandlerBase } from './base-handler';
import { courseIdOf, modulePagePattern } from './module-pattern';

/** Opens the links to the grade page of an activity. */
export class CoreContentLinksModuleGradeHandler extends CoreContentLinksHandlerBase {
    /** Whether the activity is found in the list of all of its type, which suits types with little content. */
    useModNameToGetModule = false;
    /** Whether `goToReview` shows grades of other users. */
    canReview = false;

    /** @param addon Name of the activity's handler in the module delegate, such as "AddonModQuiz". */
    constructor(
        protected readonly courseNavigation: CoreCourseNavigation,
        protected readonly domUtils: CoreDomUtilsProvider,
        protected readonly sitesProvider: CoreSitesProvider,
        readonly addon: string,
        readonly modName: string,
    ) {
        super();
        this.pattern = modulePagePattern(modName, 'grade', 'id');
        this.featureName = `CoreCourseModuleDelegate_${addon}`;
    }

    override getActions(
        _siteIds: string[],
        url: string,
        params: Record<string, string>,
        courseId?: number,
    ): CoreContentLinksAction[] | Promise<CoreContentLinksAction[]> {
        const course = courseIdOf(params, courseId);

        return [{ action: (siteId, navCtrl) => this.openGrade(url, params, course, siteId, navCtrl) }];
    }

    /** Shows the grade of another user. */
    protected async goToReview(
        _url: string,
        _params: Record<string, string>,
        _courseId?: number,
        _siteId?: string,
        _navCtrl?: NavController,
    ): Promise<void> {}

    private async openGrade(
        url: string,
        params: Record<string, string>,
        courseId?: number,
        siteId?: string,
        navCtrl?: NavController,
    ): Promise<void> {
        const loading = this.domUtils.showModalLoading();
        try {
            const site = await this.sitesProvider.getSite(siteId);
            const userId = Number(params['userid']);
            if (!params['userid'] || userId === site.getUserId()) {
                const modName = this.useModNameToGetModule ? this.modName : undefined;
                void this.courseNavigation.navigateToModule(parseInt(params['id'], 10), {
                    siteId,
                    courseId,
                    modName,
                    navCtrl,
                    url,
                });
            } else if (this.canReview) {
                void this.goToReview(url, params, courseId, siteId, navCtrl);
            } else {
                void site.openInBrowserWithAutoLogin(url);
            }
        } finally {
            loading.dismiss();
        }
    }
}
