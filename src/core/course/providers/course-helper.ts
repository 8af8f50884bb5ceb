import { inject, Service } from '@angular/core';

import { DeviceInAppBrowser } from '@device/in-app-browser';
import type { NavController, NavParams } from '@navigation/nav-controller';
import type { CorePackageStatus } from '@singletons/constants';
import type { CoreCoursesAnyCourse } from '@core/courses/providers/records';
import type { CoreFilepoolComponentId } from '@providers/filepool/records';
import { CoreSitesProvider } from '@providers/sites';
import { CoreDomUtilsProvider } from '@providers/utils/dom';
import type { CoreFileSizeSum } from '@providers/utils/dom-types';
import { CoreUtilsProvider } from '@providers/utils/utils';
import type { CoreWSExternalFile } from '@providers/ws/records';
import { makeSingleton } from '@singletons/core.singletons';

import { CoreCourseProvider } from './course';
import { CoreCourseContextMenus, CoreCourseContextMenuScreen, CoreCourseModulePrefetchInfo } from '../downloads/context-menu';
import { CoreCourseDownloads } from '../downloads/course-downloads';
import { CoreCourseMainFile, CoreCourseMainFiles, CoreCourseModuleFiles } from '../opening/main-file';
import { CoreCourseInstanceTarget, CoreCourseModuleTarget, CoreCourseNavigation } from '../opening/navigation';
import { CoreCourseOpening } from '../opening/opening';
import { CoreCourseSectionDownloads, trackSection } from '../downloads/section-downloads';
import { CoreCourseStoredData } from '../downloads/stored-data';
import { CoreCourseModuleDelegate } from './module-delegate';
import type { CoreCourseModulePrefetchHandler } from '../downloads/module-prefetch-handler';
import { CoreCourseOfflineProvider } from './offline';
import type { CoreCourseOptionsHandlerToDisplay } from './options-delegate';
import {
    CoreCourseCoursesProgress,
    CoreCourseModuleCompletionData,
    CoreCourseModuleData,
    CoreCourseModulesStatus,
    CoreCoursePrefetchCourseData,
    CoreCoursePrefetchCoursesData,
    CoreCourseSection,
    CoreCourseStatusIconAndTitle,
} from './records';

export type { CoreCourseContextMenuScreen, CoreCourseModulePrefetchInfo } from '../downloads/context-menu';
export type { CoreCourseMainFile } from '../opening/main-file';

/**
 * Opens and downloads courses and what is in them, for all screens. An operation without a site id works on the account that is
 * current when it is called.
 */
@Service()
export class CoreCourseHelperProvider {
    private readonly opening = inject(CoreCourseOpening);
    private readonly navigation = inject(CoreCourseNavigation);
    private readonly mainFiles = inject(CoreCourseMainFiles);
    private readonly contextMenus = inject(CoreCourseContextMenus);
    private readonly sectionDownloads = inject(CoreCourseSectionDownloads);
    private readonly courseDownloads = inject(CoreCourseDownloads);
    private readonly storedData = inject(CoreCourseStoredData);
    private readonly browser = inject(DeviceInAppBrowser);
    private readonly courseProvider = inject(CoreCourseProvider);
    private readonly domUtils = inject(CoreDomUtilsProvider);
    private readonly moduleDelegate = inject(CoreCourseModuleDelegate);
    private readonly offline = inject(CoreCourseOfflineProvider);
    private readonly sites = inject(CoreSitesProvider);
    private readonly utils = inject(CoreUtilsProvider);

    // ---- Opening courses and modules.

    /** A course, also one that the user is not enrolled in. */
    getCourse(courseId: number, siteId?: string): Promise<{ enrolled: boolean; course: CoreCoursesAnyCourse }> {
        return this.opening.getCourse(courseId, siteId);
    }

    /**
     * Opens the page of a course.
     *
     * @param navCtrl The stack to open it on; in the main menu without one, or for another account.
     * @param params More for the page: `sectionId`, `sectionNumber`, `module`, `selectedTab`, `modParams`.
     */
    openCourse(
        navCtrl: NavController | undefined,
        course: CoreCoursesAnyCourse,
        params?: NavParams,
        siteId?: string,
    ): Promise<void> {
        return this.opening.openCourse(navCtrl, course, params, siteId);
    }

    /** Opens a course that the user chose on a screen. Never fails: errors are shown. */
    async showCourse(navCtrl: NavController | undefined, course: CoreCoursesAnyCourse): Promise<void> {
        try {
            await this.openCourse(navCtrl, course);
        } catch (error) {
            void this.domUtils.showErrorModal(error);
        }
    }

    getAndOpenCourse(navCtrl: NavController | undefined, courseId: number, params?: NavParams, siteId?: string): Promise<void> {
        return this.opening.getAndOpenCourse(navCtrl, courseId, params, siteId);
    }

    /** Opens a module. Gives false for one that has nothing to open. */
    openModule(
        navCtrl: NavController,
        module: CoreCourseModuleData,
        courseId: number,
        sectionId?: number,
        modParams?: NavParams,
    ): boolean {
        return this.navigation.openModule(navCtrl, module, courseId, sectionId, modParams);
    }

    /** Finds a module and opens it, in its account. Never fails: errors are shown. */
    goToModule(moduleId: number, target: CoreCourseModuleTarget): Promise<void> {
        return this.navigation.navigateToModule(moduleId, target);
    }

    /** The same by the module's id among the activities of its type. */
    goToInstance(instanceId: number, modName: string, target: CoreCourseInstanceTarget): Promise<void> {
        return this.navigation.navigateToModuleByInstance(instanceId, modName, target);
    }

    navigateToModule(
        moduleId: number,
        siteId?: string,
        courseId?: number,
        sectionId?: number,
        modName?: string,
        modParams?: NavParams,
        navCtrl?: NavController,
    ): Promise<void> {
        return this.goToModule(moduleId, { siteId, courseId, sectionId, modName, modParams, navCtrl });
    }

    /** The same by the module's id among the activities of its type. */
    navigateToModuleByInstance(
        instanceId: number,
        modName: string,
        siteId?: string,
        courseId?: number,
        sectionId?: number,
        useModNameToGetModule?: boolean,
        modParams?: NavParams,
        navCtrl?: NavController,
    ): Promise<void> {
        const target = { siteId, courseId, sectionId, useModNameToGetModule, modParams, navCtrl };

        return this.goToInstance(instanceId, modName, target);
    }

    async getModuleCourseIdByInstance(instanceId: number, modName: string, siteId?: string): Promise<number> {
        return (await this.courseProvider.getModuleBasicInfoByInstance(instanceId, modName, siteId)).course;
    }

    /** Whether a course has a block of this type. */
    async hasABlockNamed(courseId: number, name: string, siteId?: string): Promise<boolean> {
        const blocks = await this.utils.ignoreErrors(this.courseProvider.getCourseBlocks(courseId, siteId), []);

        return blocks.some((block) => block.name === name);
    }

    // ---- The main file of a module.

    /** Opens it, downloaded first where needed. Without a list of files, those of the module are taken. */
    downloadModuleAndOpenFile(
        module: CoreCourseModuleData,
        courseId: number,
        component: string,
        componentId?: CoreFilepoolComponentId,
        files?: CoreWSExternalFile[],
        siteId?: string,
    ): Promise<void> {
        const moduleFiles = this.toModuleFiles(module, courseId, component, componentId, files, siteId);

        return this.browser.holdWindow(() => this.mainFiles.downloadAndOpen(moduleFiles));
    }

    downloadModuleWithMainFileIfNeeded(
        module: CoreCourseModuleData,
        courseId: number,
        component: string,
        componentId?: CoreFilepoolComponentId,
        files?: CoreWSExternalFile[],
        siteId?: string,
    ): Promise<CoreCourseMainFile> {
        return this.mainFiles.downloadIfNeeded(this.toModuleFiles(module, courseId, component, componentId, files, siteId));
    }

    downloadModule(
        module: CoreCourseModuleData,
        courseId: number,
        component: string,
        componentId?: CoreFilepoolComponentId,
        files?: CoreWSExternalFile[],
        siteId?: string,
    ): Promise<void> {
        return this.mainFiles.download(this.toModuleFiles(module, courseId, component, componentId, files, siteId));
    }

    private toModuleFiles(
        module: CoreCourseModuleData,
        courseId: number,
        component: string,
        componentId: CoreFilepoolComponentId | undefined,
        files: CoreWSExternalFile[] | undefined,
        siteId = this.sites.getCurrentSiteId(),
    ): CoreCourseModuleFiles {
        return { module, courseId, component, componentId, files: files === module.contents ? undefined : files, siteId };
    }

    // ---- The context menu of an activity.

    getModulePrefetchInfo(
        module: CoreCourseModuleData,
        courseId: number,
        invalidateCache?: boolean,
        component?: string,
    ): Promise<CoreCourseModulePrefetchInfo> {
        return this.contextMenus.getInfo(module, courseId, invalidateCache, component);
    }

    /** Shows in a screen's menu how far its module is downloaded, from now on. */
    fillContextMenu(
        screen: CoreCourseContextMenuScreen,
        module: CoreCourseModuleData,
        courseId: number,
        invalidateCache?: boolean,
        component?: string,
    ): Promise<void> {
        return this.contextMenus.fill(screen, module, courseId, invalidateCache, component);
    }

    /** Downloads the module of a screen. Never fails. */
    contextMenuPrefetch(
        screen: CoreCourseContextMenuScreen,
        module: CoreCourseModuleData,
        courseId: number,
        done?: () => void,
    ): Promise<void> {
        return this.contextMenus.prefetch(screen, module, courseId, done);
    }

    /**
     * Asks if the download is large, and downloads one module.
     *
     * @param refresh Whether to download anew what is there.
     */
    prefetchModule(
        handler: CoreCourseModulePrefetchHandler,
        module: CoreCourseModuleData,
        size: CoreFileSizeSum,
        courseId: number,
        refresh?: boolean,
        siteId?: string,
    ): Promise<void> {
        return this.contextMenus.prefetchModule(handler, module, size, courseId, refresh, siteId);
    }

    // ---- What screens show of sections and modules.

    /** Puts the marks that wait to be sent over what the site says. */
    async loadOfflineCompletion(courseId: number, sections: CoreCourseSection[], siteId?: string): Promise<void> {
        const entries = await this.offline.getCourseManualCompletions(courseId, siteId);
        const marks = new Map(entries.map((entry) => [entry.cmid, entry]));
        if (!marks.size) {
            return;
        }

        for (const { id, completiondata } of this.courseProvider.getSectionsModules(sections)) {
            const mark = marks.get(id);
            if (mark && completiondata && mark.timecompleted >= completiondata.timecompleted * 1000) {
                Object.assign(completiondata, { state: mark.completed, offline: true });
            }
        }
    }

    /**
     * Gives each module what it is shown with. Gives whether any section has something to show.
     *
     * @param completionStatus For old sites, which do not send it with the modules.
     */
    addHandlerDataForModules(
        sections: CoreCourseSection[],
        courseId: number,
        completionStatus: Record<number, CoreCourseModuleCompletionData> = {},
        courseName?: string,
        forCoursePage = false,
    ): boolean {
        const shown = sections.filter((section) => section && this.sectionHasContent(section) && section.modules);
        for (const section of shown) {
            trackSection(section);
            for (const module of section.modules) {
                this.addCompletion(module, courseId, courseName, completionStatus[module.id]);
                module.isStealth = module.visibleoncoursepage === 0 || (!!module.visible && section.visible === 0);
                module.handlerData = this.moduleDelegate.getModuleDataFor(
                    module.modname,
                    module,
                    courseId,
                    section.id,
                    forCoursePage,
                );
            }
        }

        return shown.length > 0;
    }

    sectionHasContent(section: CoreCourseSection): boolean {
        return !section.hiddenbynumsections && !!(section.availabilityinfo || section.summary || section.modules?.length);
    }

    // ---- Downloads of sections and courses.

    /** Under this id the prefetch delegate downloads the modules of a section. */
    getSectionDownloadId(section: Pick<CoreCourseSection, 'id'>): string {
        return this.sectionDownloads.getDownloadId(section);
    }

    /** Finds out how far a section is downloaded, and writes it into its record, which screens may bind to. */
    async calculateSectionStatus(
        section: CoreCourseSection,
        courseId: number,
        refresh = false,
        checkUpdates = true,
        siteId = this.sites.getCurrentSiteId(),
    ): Promise<CoreCourseModulesStatus> {
        return this.sectionDownloads.calculateStatus(section, courseId, refresh, checkUpdates, siteId);
    }

    async calculateSectionsStatus(
        sections: CoreCourseSection[],
        courseId: number,
        refresh = false,
        checkUpdates = true,
        siteId = this.sites.getCurrentSiteId(),
    ): Promise<void> {
        return this.sectionDownloads.calculateStatuses(sections, courseId, refresh, checkUpdates, siteId);
    }

    /** Asks whether to download a section, or all of them, if that is large. */
    confirmDownloadSizeSection(
        courseId: number,
        section?: CoreCourseSection,
        sections: CoreCourseSection[] = [],
        alwaysConfirm = false,
        siteId = this.sites.getCurrentSiteId(),
    ): Promise<void> {
        return this.sectionDownloads.confirmSize(courseId, section, sections, alwaysConfirm, siteId);
    }

    /** Downloads a section; all of the list for the entry that stands for them. */
    prefetchSection(
        section: CoreCourseSection,
        courseId: number,
        sections: CoreCourseSection[] = [],
        siteId = this.sites.getCurrentSiteId(),
    ): Promise<void> {
        return this.sectionDownloads.prefetch(section, courseId, sections, siteId);
    }

    prefetchSingleSectionIfNeeded(
        section: CoreCourseSection,
        courseId: number,
        siteId = this.sites.getCurrentSiteId(),
    ): Promise<void> {
        return this.sectionDownloads.prefetchIfNeeded(section, courseId, siteId);
    }

    prefetchSingleSection(
        section: CoreCourseSection,
        result: CoreCourseModulesStatus,
        courseId: number,
        siteId = this.sites.getCurrentSiteId(),
    ): Promise<void> {
        return this.sectionDownloads.prefetchModules(section, result, courseId, siteId);
    }

    prefetchCourse(
        course: CoreCoursesAnyCourse,
        sections: CoreCourseSection[],
        courseHandlers: CoreCourseOptionsHandlerToDisplay[],
        courseMenuHandlers: CoreCourseOptionsHandlerToDisplay[],
        siteId = this.sites.getCurrentSiteId(),
    ): Promise<void> {
        return this.courseDownloads.prefetch(course, { sections, courseHandlers, menuHandlers: courseMenuHandlers }, siteId);
    }

    /** The download of a course that is under way, if any. */
    getCourseDownloadPromise(courseId: number, siteId = this.sites.getCurrentSiteId()): Promise<void> | undefined {
        return this.courseDownloads.getRunning(courseId, siteId);
    }

    /** Asks, and downloads a course. The record follows how far that is. */
    confirmAndPrefetchCourse(
        data: CoreCoursePrefetchCourseData,
        course: CoreCoursesAnyCourse,
        sections?: CoreCourseSection[],
        courseHandlers?: CoreCourseOptionsHandlerToDisplay[],
        menuHandlers?: CoreCourseOptionsHandlerToDisplay[],
    ): Promise<boolean> {
        return this.courseDownloads.confirmAndPrefetch(data, course, { sections, courseHandlers, menuHandlers });
    }

    confirmAndPrefetchCourses(
        courses: CoreCoursesAnyCourse[],
        onProgress?: (progress: CoreCourseCoursesProgress) => void,
    ): Promise<void> {
        return this.courseDownloads.confirmAndPrefetchSeveral(courses, onProgress);
    }

    /** Asks, and downloads the courses. The record follows how far that is. */
    prefetchCourses(courses: CoreCoursesAnyCourse[], prefetch: CoreCoursePrefetchCoursesData): Promise<void> {
        return this.courseDownloads.prefetchSeveral(courses, prefetch);
    }

    determineCoursesStatus(courses: CoreCoursesAnyCourse[], siteId = this.sites.getCurrentSiteId()): Promise<CorePackageStatus> {
        return this.courseDownloads.determineStatus(courses, siteId);
    }

    /** Sets the icon for a list of courses: none for fewer than `minCourses`. */
    initPrefetchCoursesIcons(
        courses: CoreCoursesAnyCourse[] | undefined,
        prefetch: CoreCoursePrefetchCoursesData,
        minCourses = 2,
    ): Promise<CoreCoursePrefetchCoursesData> {
        return this.courseDownloads.initIcons(courses, prefetch, minCourses);
    }

    getCourseStatusIconAndTitleFromStatus(status: string): CoreCourseStatusIconAndTitle {
        return this.courseDownloads.getIconAndTitle(status);
    }

    async getCourseStatusIconAndTitle(courseId: number, siteId?: string): Promise<CoreCourseStatusIconAndTitle> {
        return this.courseDownloads.getIconAndTitle(await this.courseProvider.getCourseStatus(courseId, siteId));
    }

    // ---- Removing what was downloaded.

    removeModuleStoredData(
        module: CoreCourseModuleData,
        courseId: number,
        siteId = this.sites.getCurrentSiteId(),
    ): Promise<void> {
        return this.storedData.removeOfModule(module, courseId, siteId);
    }

    /**
     * Removes what is stored of modules of a course. Fails in the end when one of them does.
     *
     * @param onRemoved Gets those of which nothing is left.
     */
    removeStoredDataOfModules(
        modules: readonly CoreCourseModuleData[],
        courseId: number,
        siteId: string,
        onRemoved: (removed: readonly CoreCourseModuleData[]) => void,
    ): Promise<void> {
        return this.storedData.removeOfModules(modules, courseId, siteId, onRemoved);
    }

    /** Asks, and removes what is stored of a module. Never fails: errors are shown. */
    confirmAndRemoveFiles(module: CoreCourseModuleData, courseId: number, done?: () => void): Promise<void> {
        return this.storedData.confirmAndRemove(module, courseId, done);
    }

    deleteCourseFiles(courseId: number, siteId = this.sites.getCurrentSiteId()): Promise<void> {
        return this.storedData.removeOfCourse(courseId, siteId);
    }

    private addCompletion(
        module: CoreCourseModuleData,
        courseId: number,
        courseName?: string,
        status?: CoreCourseModuleCompletionData,
    ): void {
        if (module.completiondata && module.completion) {
            const { id: cmid, completion: tracking } = module;
            Object.assign(module.completiondata, { courseId, courseName, tracking, cmid });
        } else if (status) {
            module.completiondata = Object.assign(status, { courseId, courseName });
        } else {
            return;
        }
        module.completionstatus = module.completiondata;
    }
}

export class CoreCourseHelper extends makeSingleton(CoreCourseHelperProvider) {}
