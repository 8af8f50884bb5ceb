import { inject, Service } from '@angular/core';

import type { NavController, NavParams } from '@navigation/nav-controller';
import { CoreError, type CoreErrorRecord } from '@classes/error';
import { CoreCoursesCourseLinkHandler } from '@core/courses/providers/course-link-handler';
import { CoreCoursesProvider } from '@core/courses/providers/courses';
import { CoreRouter } from '@core/mainmenu/providers/router';
import { CoreSiteHomeProvider } from '@core/sitehome/providers/sitehome';
import { CoreSitesProvider } from '@providers/sites';
import { CoreDomUtilsProvider } from '@providers/utils/dom';
import { promiseWorks } from '@providers/utils/promises';

import { CoreCourseProvider } from '../providers/course';
import { CoreCourseModuleDelegate } from '../providers/module-delegate';
import { CoreCourseModuleData } from '../providers/records';
import { CoreCourseOpening } from './opening';

/** What is known of a module that is to be opened. */
export interface CoreCourseModuleTarget {
    siteId?: string;
    courseId?: number;
    sectionId?: number;
    modName?: string;
    /** For the module's own page. */
    modParams?: NavParams;
    navCtrl?: NavController;
    /** The link that leads there. */
    url?: string;
}

/** The same of an activity that is known by its id among those of its type. */
export interface CoreCourseInstanceTarget extends Omit<CoreCourseModuleTarget, 'modName'> {
    /** Whether the type serves to read the module too. */
    useModNameToGetModule?: boolean;
}

/** Finds modules and opens them. */
@Service()
export class CoreCourseNavigation {
    private readonly courseLinks = inject(CoreCoursesCourseLinkHandler);
    private readonly courseProvider = inject(CoreCourseProvider);
    private readonly courses = inject(CoreCoursesProvider);
    private readonly domUtils = inject(CoreDomUtilsProvider);
    private readonly moduleDelegate = inject(CoreCourseModuleDelegate);
    private readonly opening = inject(CoreCourseOpening);
    private readonly router = inject(CoreRouter);
    private readonly siteHome = inject(CoreSiteHomeProvider);
    private readonly sites = inject(CoreSitesProvider);

    /** Opens a module. Gives false for one that has nothing to open. */
    openModule(
        navCtrl: NavController,
        module: CoreCourseModuleData,
        courseId: number,
        sectionId?: number,
        modParams?: NavParams,
    ): boolean {
        module.handlerData ??= this.moduleDelegate.getModuleDataFor(module.modname, module, courseId, sectionId, false);
        const { action } = module.handlerData;
        action?.(new Event('click'), navCtrl, module, courseId, { animate: false }, modParams);

        return !!action;
    }

    /**
     * Finds a module and opens it, in its account. Never fails: errors are shown.
     *
     * @param target May leave out what can be found out.
     */
    async navigateToModule(moduleId: number, target: CoreCourseModuleTarget): Promise<void> {
        const siteId = target.siteId || this.sites.getCurrentSiteId();
        const modal = this.domUtils.showModalLoading();
        let courseId = Number(target.courseId) || 0;
        try {
            const { modName, modParams, navCtrl } = target;
            const place = await modal.orCancel(this.getPlace(moduleId, siteId, target));
            const { sectionId } = place;
            courseId = place.courseId;
            const module = await modal.orCancel(this.courseProvider.getModuleToOpen(moduleId, courseId, siteId, modName));

            if (navCtrl && this.sites.isCurrentSite(siteId)) {
                module.handlerData = this.moduleDelegate.getModuleDataFor(module.modname, module, courseId, sectionId, false);
                if (module.handlerData.action) {
                    void modal.dismiss();
                    await module.handlerData.action(new Event('click'), navCtrl, module, courseId, undefined, modParams);

                    return;
                }
            }
            const pageParams = { course: { id: courseId }, module, sectionId, modParams };
            if (courseId === (await this.sites.getSiteHomeId(siteId))) {
                if (!(await modal.orCancel(this.siteHome.isAvailable(siteId)))) {
                    // Without a text: the usual message says that the module could not be opened.
                    throw new CoreError();
                }
                await this.router.goTo({ siteId, page: 'CoreSiteHomeIndexPage', params: pageParams });
            } else {
                void modal.dismiss();
                await this.opening.getAndOpenCourse(navCtrl, courseId, pageParams, siteId);
            }
        } catch (error) {
            void modal.dismiss();
            await this.treatFailure(error, { ...target, siteId, courseId }, moduleId);
        } finally {
            void modal.dismiss();
        }
    }

    /** The same by the module's id among the activities of its type. */
    async navigateToModuleByInstance(
        instanceId: number,
        modName: string,
        { useModNameToGetModule, ...target }: CoreCourseInstanceTarget,
    ): Promise<void> {
        const siteId = target.siteId || this.sites.getCurrentSiteId();
        const modal = this.domUtils.showModalLoading();
        let info;
        try {
            info = await modal.orCancel(this.courseProvider.getModuleBasicInfoByInstance(instanceId, modName, siteId));
        } catch (error) {
            void modal.dismiss();

            return this.treatFailure(error, { ...target, siteId }, instanceId, modName);
        } finally {
            void modal.dismiss();
        }

        return this.navigateToModule(info.id, {
            ...target,
            siteId,
            courseId: target.courseId || info.course,
            sectionId: target.sectionId ?? info.section,
            modName: useModNameToGetModule ? modName : undefined,
        });
    }

    /**
     * Leads those who are not in the course where a link to it leads: maybe they can get in. Whose course it is not every site tells them, but
     * the device knows it of what it has seen.
     */
    private async treatFailure(
        error: unknown,
        { courseId, navCtrl, siteId, url }: CoreCourseModuleTarget & { siteId: string },
        moduleOrInstanceId: number,
        modName?: string,
    ): Promise<void> {
        const isKeptOut = (error as CoreErrorRecord | undefined)?.errorcode === 'requireloginerror';
        if (isKeptOut) {
            courseId ||= (await this.courseProvider.findStoredModuleInfo(moduleOrInstanceId, modName, siteId))?.course;
        }
        if (isKeptOut && courseId && !(await this.isInside(courseId, siteId, navCtrl))) {
            await this.courseLinks.open(courseId, siteId, navCtrl);
        } else if (isKeptOut && !courseId && url) {
            await this.courseLinks.offerBrowser(url, error, siteId);
        } else {
            void this.domUtils.showErrorModalDefault(error, 'core.course.errorgetmodule', true);
        }
    }

    /** Whether only the activity is closed to the user. */
    private async isInside(courseId: number, siteId: string, navCtrl?: NavController): Promise<boolean> {
        return (
            // Guests are in no list.
            this.courseProvider.currentViewIsCourse(navCtrl, courseId) ||
            Number(courseId) === (await this.sites.getSiteHomeId(siteId)) ||
            promiseWorks(this.courses.getUserCourse(Number(courseId), false, siteId))
        );
    }

    /** Ids out of addresses are texts. */
    private async getPlace(
        moduleId: number,
        siteId: string,
        { courseId, sectionId }: CoreCourseModuleTarget,
    ): Promise<{ courseId: number; sectionId: number }> {
        if (!courseId) {
            const { course, section } = await this.courseProvider.getModuleBasicInfo(moduleId, siteId);

            return { courseId: Number(course), sectionId: Number(section) };
        }

        return {
            courseId: Number(courseId),
            sectionId: Number(sectionId ?? (await this.courseProvider.getModuleSectionId(moduleId, siteId))),
        };
    }
}
