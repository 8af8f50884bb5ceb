import { inject, Service } from '@angular/core';

import { CoreConstants } from '@singletons/constants';
import { CoreSitesProvider } from '@providers/sites';
import { CoreDomUtilsProvider } from '@providers/utils/dom';
import type { CoreLoadingHandle } from '@providers/utils/dom-types';

import { CoreCourseProvider } from '../providers/course';
import { CoreCourseDownloads } from './course-downloads';
import { CoreCourseModulePrefetchDelegate } from './module-prefetch-delegate';
import { CoreCourseModuleData } from '../providers/records';

/** Removes what was downloaded of modules and courses, for `CoreCourseHelperProvider`. */
@Service()
export class CoreCourseStoredData {
    private readonly courseDownloads = inject(CoreCourseDownloads);
    private readonly courseProvider = inject(CoreCourseProvider);
    private readonly domUtils = inject(CoreDomUtilsProvider);
    private readonly prefetchDelegate = inject(CoreCourseModulePrefetchDelegate);
    private readonly sites = inject(CoreSitesProvider);

    async removeOfModule(module: CoreCourseModuleData, courseId: number, siteId: string): Promise<void> {
        const handler = this.prefetchDelegate.getPrefetchHandlerFor(module, siteId);
        const site = await this.sites.getSite(siteId);

        this.courseDownloads.noteDeletion(siteId, courseId);
        if (handler) {
            await site.deleteComponentFromCache(handler.component, module.id);
        }
        // Last, with the status: by it, a download that is under way learns that it is not whole.
        await this.prefetchDelegate.removeModuleFiles(module, courseId, siteId);
        if ((await this.courseProvider.getCourseStatus(courseId, siteId)) === CoreConstants.DOWNLOADED) {
            await this.courseProvider.setCourseStatus(courseId, CoreConstants.OUTDATED, siteId);
        }
    }

    async confirmAndRemove(module: CoreCourseModuleData, courseId: number, done?: () => void): Promise<void> {
        const siteId = this.sites.getCurrentSiteId();
        let loading: CoreLoadingHandle | undefined;
        try {
            await this.domUtils.showDeleteConfirm('core.course.confirmdeletestoreddata');
            loading = this.domUtils.showModalLoading();
            await this.removeOfModule(module, courseId, siteId);
            done?.();
        } catch (error) {
            void this.domUtils.showErrorModal(error);
        } finally {
            void loading?.dismiss();
        }
    }

    async removeOfCourse(courseId: number, siteId: string): Promise<void> {
        const sections = await this.courseProvider.getSections(courseId, false, true, undefined, siteId);
        const modules = this.courseProvider.getSectionsModules(sections);
        await Promise.all(modules.map((module) => this.removeOfModule(module, courseId, siteId)));
        await this.courseProvider.setCourseStatus(courseId, CoreConstants.NOT_DOWNLOADED, siteId);
    }
}
