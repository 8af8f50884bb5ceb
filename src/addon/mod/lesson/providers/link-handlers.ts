import { inject, Service } from '@angular/core';

import { CoreContentLinksHandlerBase } from '@core/contentlinks/classes/base-handler';
import { CoreContentLinksModuleGradeHandler } from '@core/contentlinks/classes/module-grade-handler';
import { courseIdOf, modulePagePattern } from '@core/contentlinks/classes/module-pattern';
import { CoreContentLinksHelperProvider } from '@core/contentlinks/providers/contentlinks-helper';
import type { CoreContentLinksAction } from '@core/contentlinks/providers/delegate';
import { CoreCourseProvider } from '@core/course/providers/course';
import { CoreCourseNavigation } from '@core/course/opening/navigation';
import type { NavController } from '@navigation/nav-controller';
import { CoreSitesProvider } from '@providers/sites';
import { CoreDomUtilsProvider } from '@providers/utils/dom';
import { CoreUtilsProvider } from '@providers/utils/utils';

import { isSet } from '../classes/flag';
import { AddonModLessonProvider } from './lesson';

/** Opens what learners did in lessons, for those who may see it; for others the lesson. */
@Service()
export class AddonModLessonReportOpener {
    private readonly courseNavigation = inject(CoreCourseNavigation);
    private readonly courses = inject(CoreCourseProvider);
    private readonly dom = inject(CoreDomUtilsProvider);
    private readonly lessons = inject(AddonModLessonProvider);
    private readonly links = inject(CoreContentLinksHelperProvider);
    private readonly utils = inject(CoreUtilsProvider);

    /** Never fails: errors are shown. */
    async open(
        moduleId: number,
        { retake, userId }: { retake?: number; userId: number },
        siteId?: string,
        navCtrl?: NavController,
    ): Promise<void> {
        const loading = this.dom.showModalLoading();
        try {
            const { course: courseId, id, instance, section } = await this.courses.getModuleBasicInfo(moduleId, siteId);
            const lessonId = Number(instance);
            // What is stored may be older than what the link is about.
            await this.utils.ignoreErrors(this.lessons.records.invalidateAnswers(lessonId, siteId));
            const { canviewreports } = await this.lessons.getAccessInformation(lessonId, { cmId: id, siteId });
            if (isSet(canviewreports)) {
                const params = { courseId, lessonId, userId, retake };
                await this.links.goInSite(navCtrl, 'AddonModLessonUserRetakePage', params, siteId);
            } else {
                void this.courseNavigation.navigateToModule(id, { courseId, navCtrl, sectionId: section, siteId });
            }
        } catch (error) {
            void this.dom.showErrorModalDefault(error, 'core.course.errorgetmodule', true);
        } finally {
            loading.dismiss();
        }
    }
}

/** Opens the links to the grade that somebody has in a lesson. */
@Service()
export class AddonModLessonGradeLinkHandler extends CoreContentLinksModuleGradeHandler {
    override readonly name = 'AddonModLessonGradeLinkHandler';
    override readonly canReview = true;

    private readonly lessons = inject(AddonModLessonProvider);
    private readonly opener = inject(AddonModLessonReportOpener);

    constructor() {
        super(inject(CoreCourseNavigation), inject(CoreDomUtilsProvider), inject(CoreSitesProvider), 'AddonModLesson', 'lesson');
    }

    override isEnabled(siteId: string): Promise<boolean> {
        return this.lessons.isPluginEnabled(siteId);
    }

    protected override goToReview(
        _url: string,
        { id, userid }: Record<string, string>,
        _courseId?: number,
        siteId?: string,
        navCtrl?: NavController,
    ): Promise<void> {
        return this.opener.open(parseInt(id, 10), { userId: parseInt(userid, 10) }, siteId, navCtrl);
    }
}

/** Opens the links to the reports of a lesson, or to one retake in them. */
@Service()
export class AddonModLessonReportLinkHandler extends CoreContentLinksHandlerBase {
    override readonly name = 'AddonModLessonReportLinkHandler';
    override readonly featureName = 'CoreCourseModuleDelegate_AddonModLesson';
    override readonly pattern = modulePagePattern('lesson', 'report', 'id');

    private readonly courseNavigation = inject(CoreCourseNavigation);
    private readonly lessons = inject(AddonModLessonProvider);
    private readonly opener = inject(AddonModLessonReportOpener);

    override isEnabled(siteId: string): Promise<boolean> {
        return this.lessons.isPluginEnabled(siteId);
    }

    override getActions(
        _siteIds: string[],
        _url: string,
        params: Record<string, string>,
        courseId?: number,
    ): CoreContentLinksAction[] {
        const moduleId = parseInt(params['id'], 10);
        const userId = parseInt(params['userid'], 10);
        const retake = parseInt(params['try'], 10);

        return [
            {
                action: (siteId, navCtrl) =>
                    userId
                        ? this.opener.open(
                              moduleId,
                              { userId, retake: Number.isNaN(retake) ? undefined : retake },
                              siteId,
                              navCtrl,
                          )
                        : this.courseNavigation.navigateToModule(moduleId, {
                              courseId: courseIdOf(params, courseId),
                              modParams: { action: 'report' },
                              navCtrl,
                              siteId,
                          }),
            },
        ];
    }
}
