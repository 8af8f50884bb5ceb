import { inject, Service } from '@angular/core';

import { CoreConstants } from '@singletons/constants';
import { CoreFilepoolFiles } from '@providers/filepool/files';
import { CoreSitesProvider } from '@providers/sites';
import { CoreDomUtilsProvider } from '@providers/utils/dom';
import type { CoreLoadingHandle } from '@providers/utils/dom-types';

import { CoreCourseProvider } from '../providers/course';
import { CoreCourseDownloads } from './course-downloads';
import { CoreCourseModulePrefetchDelegate } from './module-prefetch-delegate';
import { CoreCourseModuleData } from '../providers/records';

/** Removes what was downloaded of modules and courses. */
@Service()
export class CoreCourseStoredData {
    private readonly courseDownloads = inject(CoreCourseDownloads);
    private readonly courseProvider = inject(CoreCourseProvider);
    private readonly domUtils = inject(CoreDomUtilsProvider);
    private readonly filepool = inject(CoreFilepoolFiles);
    private readonly prefetchDelegate = inject(CoreCourseModulePrefetchDelegate);
    private readonly sites = inject(CoreSitesProvider);

    async removeOfModule(module: CoreCourseModuleData, courseId: number, siteId: string): Promise<void> {
        await this.removeOfModules([module], courseId, siteId);
    }

    /**
     * Goes on with the others when one fails, and fails with its error in the end.
     *
     * @param isWhole Whether these are all modules of the course.
     */
    async removeOfModules(
        modules: readonly CoreCourseModuleData[],
        courseId: number,
        siteId: string,
        onRemoved?: (removed: readonly CoreCourseModuleData[]) => void,
        isWhole = false,
    ): Promise<void> {
        const site = await this.sites.getSite(siteId);

        this.courseDownloads.noteDeletion(siteId, courseId);
        if (isWhole) {
            // Those of its own texts, and with them its download.
            await this.filepool.removeFilesByComponent(siteId, CoreCourseProvider.COMPONENT, courseId);
        }
        const removals = await Promise.allSettled(
            modules.map((module) => this.prefetchDelegate.removeModuleFiles(module, courseId, siteId)),
        );
        const removed = modules.filter((_, index) => removals[index].status === 'fulfilled');
        // Only now, since some ask by them what there is to remove; and together, since everybody else waits for each deletion.
        await site.deleteComponentsFromCache(
            removed.flatMap((module) => {
                const component = this.prefetchDelegate.getPrefetchHandlerFor(module, siteId)?.component;

                return component ? [{ component, componentId: module.id }] : [];
            }),
        );
        if (isWhole && removed.length === modules.length) {
            await this.courseProvider.setCourseStatus(courseId, CoreConstants.NOT_DOWNLOADED, siteId);
        } else if ((await this.courseProvider.getCourseStatus(courseId, siteId)) === CoreConstants.DOWNLOADED) {
            await this.courseProvider.setCourseStatus(courseId, CoreConstants.OUTDATED, siteId);
        }
        onRemoved?.(removed);
        const failed = removals.find((removal) => removal.status === 'rejected');
        if (failed) {
            throw failed.reason;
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
        // As it was downloaded: nobody should wait for the site to have something deleted here.
        const sections = await this.courseProvider.getSections(courseId, false, true, { omitExpires: true }, siteId);
        await this.removeOfModules(this.courseProvider.getSectionsModules(sections), courseId, siteId, undefined, true);
    }
}
