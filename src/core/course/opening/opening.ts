import { inject, Service } from '@angular/core';
import { TranslateService } from '@ngx-translate/core';

import type { NavController, NavParams } from '@navigation/nav-controller';
import { CoreCoursesProvider } from '@core/courses/providers/courses';
import type { CoreCoursesAnyCourse } from '@core/courses/providers/records';
import { CoreRouter, OPEN_COURSE } from '@core/mainmenu/providers/router';
import { CoreSitePluginsLoading } from '@core/siteplugins/providers/loading';
import { DeviceAppWindow } from '@device/app-window';
import { CoreSitesProvider } from '@providers/sites';
import { CoreDomUtilsProvider } from '@providers/utils/dom';
import { CoreUtilsProvider } from '@providers/utils/utils';

import { CoreCourseFormatDelegate } from '../providers/format-delegate';

/** Finds courses, and opens them once their format is known and ready. */
@Service()
export class CoreCourseOpening {
    private readonly appWindow = inject(DeviceAppWindow);
    private readonly courses = inject(CoreCoursesProvider);
    private readonly domUtils = inject(CoreDomUtilsProvider);
    private readonly formats = inject(CoreCourseFormatDelegate);
    private readonly router = inject(CoreRouter);
    private readonly sitePlugins = inject(CoreSitePluginsLoading);
    private readonly sites = inject(CoreSitesProvider);
    private readonly translate = inject(TranslateService);
    private readonly utils = inject(CoreUtilsProvider);

    /** A course, also one that the user is not enrolled in. */
    async getCourse(
        courseId: number,
        siteId = this.sites.getCurrentSiteId(),
        preferCache = false,
    ): Promise<{ enrolled: boolean; course: CoreCoursesAnyCourse }> {
        try {
            return { enrolled: true, course: await this.courses.getUserCourse(courseId, preferCache, siteId) };
        } catch {
            const course = (await this.courses.isGetCoursesByFieldAvailableInSite(siteId))
                ? await this.courses.getCourseByField('id', courseId, siteId)
                : await this.courses.getCourse(courseId, siteId);

            return { enrolled: false, course };
        }
    }

    /** Opens a course that the user chose on a screen. Never fails: errors are shown. */
    async showCourse(navCtrl: NavController | undefined, course: CoreCoursesAnyCourse): Promise<void> {
        try {
            await this.openCourse(navCtrl, course);
        } catch (error) {
            void this.domUtils.showErrorModal(error);
        }
    }

    async getAndOpenCourse(
        navCtrl: NavController | undefined,
        courseId: number,
        params?: NavParams,
        siteId = this.sites.getCurrentSiteId(),
    ): Promise<void> {
        const modal = this.domUtils.showModalLoading();
        const course = await modal
            .orCancel(this.getCourse(courseId, siteId))
            .then((found) => found.course)
            .catch((error) => (this.domUtils.isCanceledError(error) ? undefined : { id: Number(courseId) }))
            .finally(() => void modal.dismiss());
        if (course) {
            await this.openCourse(navCtrl, course, params, siteId);
        }
    }

    /**
     * Opens the page of a course.
     *
     * @param navCtrl The stack to open it on; in the main menu without one, or for another account.
     * @param params More for the page: `sectionId`, `sectionNumber`, `module`, `selectedTab`, `modParams`.
     */
    async openCourse(
        navCtrl: NavController | undefined,
        course: CoreCoursesAnyCourse,
        params?: NavParams,
        siteId = this.sites.getCurrentSiteId(),
    ): Promise<void> {
        if (!this.sites.isCurrentSite(siteId)) {
            return this.router.goTo({ siteId, page: OPEN_COURSE, params: { ...params, course } });
        }
        const modal = this.domUtils.showModalLoading();
        let complete: CoreCoursesAnyCourse;
        try {
            complete = course.format ? course : await modal.orCancel(this.complete(course, siteId));
            // A slow site must not hold back courses that need nothing of it.
            if (!this.formats.hasHandler(complete.format ?? '', true)) {
                await modal.orCancel(this.utils.ignoreErrors(this.sitePlugins.waitFetchPlugins()));
            }

            const plugin = `format_${complete.format}`;
            if (this.sitePlugins.sitePluginPromiseExists(plugin)) {
                await modal.orCancel(this.sitePlugins.sitePluginLoaded(plugin));
            }
        } catch (error) {
            void modal.dismiss();

            return this.domUtils.isCanceledError(error) ? undefined : this.offerReload();
        }
        void modal.dismiss();

        if (this.sites.isCurrentSite(siteId)) {
            await this.formats.openCourse(navCtrl, complete, params);
        }
    }

    /** The course with its format, or as it is if that cannot be found out. */
    private complete(course: CoreCoursesAnyCourse, siteId: string): Promise<CoreCoursesAnyCourse> {
        return this.getCourse(course.id, siteId, true).then(
            (found) => found.course,
            () => course,
        );
    }

    private async offerReload(): Promise<void> {
        try {
            await this.domUtils.showConfirm(
                this.translate.instant('core.courses.errorloadplugins'),
                undefined,
                this.translate.instant('core.courses.reload'),
                this.translate.instant('core.courses.ignore'),
            );
        } catch {
            return;
        }
        this.appWindow.reload();
    }
}
