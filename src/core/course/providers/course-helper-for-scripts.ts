import { inject, isSignal, Service } from '@angular/core';

import type { NavController, NavParams } from '@navigation/nav-controller';
import type { CorePackageStatus } from '@singletons/constants';
import type { CoreCoursesAnyCourse } from '@core/courses/providers/records';
import type { CoreFilepoolComponentId } from '@providers/filepool/records';
import { CoreSitesProvider } from '@providers/sites';
import type { CoreFileSizeSum } from '@providers/utils/dom-types';
import type { CoreWSExternalFile } from '@providers/ws/records';

import { CoreCourseProvider } from './course';
import { CoreCourseContextMenus, CoreCourseContextMenuScreen, CoreCourseModulePrefetchInfo } from '../downloads/context-menu';
import { CoreCourseDownloads } from '../downloads/course-downloads';
import { CoreCourseMainFile, CoreCourseMainFiles, CoreCourseModuleFiles } from '../opening/main-file';
import { CoreCourseNavigation } from '../opening/navigation';
import { CoreCourseOpening } from '../opening/opening';
import { CoreCourseSectionDownloads } from '../downloads/section-downloads';
import { CoreCourseStoredData } from '../downloads/stored-data';
import type { CoreCourseModulePrefetchHandler } from '../downloads/module-prefetch-handler';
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
import { CoreCourseShownModules } from './shown-modules';

type Screen = Record<PropertyKey, unknown>;

const SHOWN: PropertyKey[] = ['size', 'prefetchStatus', 'prefetchStatusIcon', 'prefetchText'];

/**
 * Opening and downloading courses and what is in them as scripts of sites know it: one service, whose operations work on the account that
 * is current when they are called if none is given, and whose screens have plain fields. The app itself asks the parts that do the work.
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
    private readonly courseProvider = inject(CoreCourseProvider);
    private readonly sites = inject(CoreSitesProvider);
    private readonly shown = inject(CoreCourseShownModules);
    private readonly screens = new WeakMap<object, CoreCourseContextMenuScreen>();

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
    navigateToModule(
        moduleId: number,
        siteId?: string,
        courseId?: number,
        sectionId?: number,
        modName?: string,
        modParams?: NavParams,
        navCtrl?: NavController,
    ): Promise<void> {
        return this.navigation.navigateToModule(moduleId, { siteId, courseId, sectionId, modName, modParams, navCtrl });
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

        return this.navigation.navigateToModuleByInstance(instanceId, modName, target);
    }

    async getModuleCourseIdByInstance(instanceId: number, modName: string, siteId?: string): Promise<number> {
        return (await this.courseProvider.getModuleBasicInfoByInstance(instanceId, modName, siteId)).course;
    }

    /** Whether a course has a block of this type. */
    hasABlockNamed(courseId: number, name: string, siteId?: string): Promise<boolean> {
        return this.courseProvider.hasABlockNamed(courseId, name, siteId);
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

        return this.mainFiles.downloadAndOpen(moduleFiles);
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
        screen: Screen,
        module: CoreCourseModuleData,
        courseId: number,
        invalidateCache?: boolean,
        component?: string,
    ): Promise<void> {
        return this.contextMenus.fill(this.withSignals(screen), module, courseId, invalidateCache, component);
    }

    /** Downloads the module of a screen. Never fails. */
    contextMenuPrefetch(screen: Screen, module: CoreCourseModuleData, courseId: number, done?: () => void): Promise<void> {
        return this.contextMenus.prefetch(this.withSignals(screen), module, courseId, done);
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
    loadOfflineCompletion(courseId: number, sections: CoreCourseSection[], siteId?: string): Promise<void> {
        return this.shown.loadOfflineCompletion(courseId, sections, siteId);
    }

    /** Gives each module what it is shown with. Gives whether any section has something to show. */
    addHandlerDataForModules(
        sections: CoreCourseSection[],
        courseId: number,
        completionStatus?: Record<number, CoreCourseModuleCompletionData>,
        courseName?: string,
        forCoursePage?: boolean,
    ): boolean {
        return this.shown.addHandlerData(sections, courseId, completionStatus, courseName, forCoursePage);
    }

    sectionHasContent(section: CoreCourseSection): boolean {
        return this.shown.hasContent(section);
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

    /** Asks, and removes what is stored of a module. Never fails: errors are shown. */
    confirmAndRemoveFiles(module: CoreCourseModuleData, courseId: number, done?: () => void): Promise<void> {
        return this.storedData.confirmAndRemove(module, courseId, done);
    }

    deleteCourseFiles(courseId: number, siteId = this.sites.getCurrentSiteId()): Promise<void> {
        return this.storedData.removeOfCourse(courseId, siteId);
    }

    private withSignals(screen: Screen): CoreCourseContextMenuScreen {
        const known =
            this.screens.get(screen) ??
            (new Proxy(screen, {
                get: (target, key) =>
                    SHOWN.includes(key) && !isSignal(target[key])
                        ? Object.assign(() => target[key], { set: (value: unknown) => void (target[key] = value) })
                        : target[key],
            }) as unknown as CoreCourseContextMenuScreen);
        this.screens.set(screen, known);

        return known;
    }
}
