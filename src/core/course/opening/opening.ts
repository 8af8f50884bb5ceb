import { inject, Service } from '@angular/core';
import { TranslateService } from '@ngx-translate/core';

import type { NavController, NavParams } from '@navigation/nav-controller';
import { CoreCoursesProvider } from '@core/courses/providers/courses';
import { CoreCoursesAnyCourse } from '@core/courses/providers/records';
import { CoreSitePluginsLoading } from '@core/siteplugins/providers/loading';
import { DeviceAppWindow } from '@device/app-window';
import { CoreSitesProvider } from '@providers/sites';
import { CoreDomUtilsProvider } from '@providers/utils/dom';
import { CoreUtilsProvider } from '@providers/utils/utils';

import { CoreCourseFormatDelegate } from '../providers/format-delegate';

/** Opens courses once their format is known and ready, for `CoreCourseProvider`. */
@Service()
export class CoreCourseOpening {
    private readonly appWindow = inject(DeviceAppWindow);
    private readonly courses = inject(CoreCoursesProvider);
    private readonly domUtils = inject(CoreDomUtilsProvider);
    private readonly formats = inject(CoreCourseFormatDelegate);
    private readonly sitePlugins = inject(CoreSitePluginsLoading);
    private readonly sites = inject(CoreSitesProvider);
    private readonly translate = inject(TranslateService);
    private readonly utils = inject(CoreUtilsProvider);

    async openCourse(navCtrl: NavController | undefined, course: CoreCoursesAnyCourse, params?: NavParams): Promise<void> {
        const siteId = this.sites.getCurrentSiteId();
        const modal = this.domUtils.showModalLoading();
        let complete: CoreCoursesAnyCourse;
        let plugin: string;
        try {
            complete = course.format ? course : await modal.orCancel(this.loadCourse(course, siteId));
            // A slow site must not hold back courses that need nothing of it.
            if (!this.formats.hasHandler(complete.format ?? '', true)) {
                await modal.orCancel(this.utils.ignoreErrors(this.sitePlugins.waitFetchPlugins()));
            }

            plugin = `format_${complete.format}`;
            if (this.sitePlugins.sitePluginPromiseExists(plugin)) {
                await modal.orCancel(this.sitePlugins.sitePluginLoaded(plugin));
            }
        } catch (error) {
            void modal.dismiss();

            return this.domUtils.isCanceledError(error) ? undefined : this.offerReload();
        }
        void modal.dismiss();

        if (this.sitePlugins.sitePluginPromiseExists(plugin)) {
            // Formats take part once all plugins are there.
            await this.sitePlugins.waitUntilLoaded();
        }
        if (this.sites.isCurrentSite(siteId)) {
            await this.formats.openCourse(navCtrl, complete, params);
        }
    }

    /** The course with its format, or as it is if that cannot be found out. */
    private async loadCourse(course: CoreCoursesAnyCourse, siteId: string): Promise<CoreCoursesAnyCourse> {
        try {
            return await this.courses.getUserCourse(course.id, true, siteId);
        } catch {
            const byField = await this.courses.isGetCoursesByFieldAvailableInSite(siteId).catch(() => false);
            const loaded = byField
                ? this.courses.getCourseByField('id', course.id, siteId)
                : this.courses.getCourse(course.id, siteId);

            return loaded.catch(() => course);
        }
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
