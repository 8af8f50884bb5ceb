import { inject, Service } from '@angular/core';
import { TranslateService } from '@ngx-translate/core';

import type { NavController } from '@navigation/nav-controller';
import { CoreError } from '@classes/error';
import { CoreSite, CoreSiteWSPreSets } from '@providers/site';
import type { CoreCourseBlock } from '@core/block/providers/records';
import type { CorePackageStatus } from '@singletons/constants';
import { CoreCourses, CoreCoursesProvider } from '@core/courses/providers/courses';
import { CoreCoursesAnyCourse, CoreCoursesMyCoursesUpdatedData } from '@core/courses/providers/records';
import { CorePushNotificationsProvider } from '@core/pushnotifications/providers/pushnotifications';
import { CoreEventsProvider } from '@providers/events';
import { CoreConcernedAnswersProvider } from '@providers/site/concerned';
import { CoreSitesProvider } from '@providers/sites';
import { CoreUtilsProvider } from '@providers/utils/utils';
import { makeSingleton } from '@singletons/core.singletons';

import { CompletionState, CompletionTracking, stealthModulesSectionId } from '../constants';
import { CoreCourseCompletions } from './course/completions';
import { CoreCourseModuleReader } from './course/module-reader';
import { CoreCourseStatuses } from './course/statuses';
import {
    CoreCourseMarkCompletedResult,
    CoreCourseModuleBasicInfo,
    CoreCourseModuleCompletionData,
    CoreCourseModuleContent,
    CoreCourseModuleData,
    CoreCourseModuleGradeInfo,
    CoreCourseSection,
    SECTIONS_SHAPE,
} from './records';

/** Whether stored contents are older than what the course tells of them, which is mostly read anew more often. */
function isOlder(contents: CoreCourseModuleContent[], { contentsinfo }: CoreCourseModuleData): boolean {
    const { filescount = contents.length, lastmodified = 0 } = contentsinfo ?? {};

    return filescount !== contents.length || lastmodified > Math.max(0, ...contents.map(({ timemodified }) => timemodified ?? 0));
}

/** Types of modules for which the app has an icon of its own. */
const CORE_MODULES = [
    'assign',
    'assignment',
    'book',
    'chat',
    'choice',
    'data',
    'database',
    'date',
    'external-tool',
    'feedback',
    'file',
    'folder',
    'forum',
    'glossary',
    'ims',
    'imscp',
    'label',
    'lesson',
    'lti',
    'page',
    'quiz',
    'resource',
    'scorm',
    'survey',
    'url',
    'wiki',
    'workshop',
    'h5pactivity',
] as const;

/**
 * Reads courses, remembers what of them is on the device, and marks activities as done. An operation without a site id works on
 * the account that is current when it is called.
 */
@Service()
export class CoreCourseProvider {
    /** The entry of a list of sections that stands for all of them. */
    static readonly ALL_SECTIONS_ID = -2;
    /** The section in which a site returns activities that can be opened, but are not shown on the course page. */
    static readonly STEALTH_MODULES_SECTION_ID = stealthModulesSectionId;
    /** Stands for every course in an event. */
    static readonly ALL_COURSES_CLEARED = -1;

    static readonly ACCESS_GUEST = 'courses_access_guest';
    static readonly ACCESS_DEFAULT = 'courses_access_default';

    /** Component of the files that belong to a course itself, such as those in the summaries of its sections. */
    static readonly COMPONENT = 'CoreCourse';
    static readonly CORE_MODULES: readonly string[] = CORE_MODULES;

    static readonly COMPLETION_TRACKING_NONE = CompletionTracking.none;
    static readonly COMPLETION_TRACKING_MANUAL = CompletionTracking.manual;
    static readonly COMPLETION_TRACKING_AUTOMATIC = CompletionTracking.automatic;
    static readonly COMPLETION_INCOMPLETE = CompletionState.incomplete;
    static readonly COMPLETION_COMPLETE = CompletionState.complete;
    static readonly COMPLETION_COMPLETE_PASS = CompletionState.completePass;
    static readonly COMPLETION_COMPLETE_FAIL = CompletionState.completeFail;

    /** Begins the keys under which answers about courses are cached. */
    static readonly ROOT_CACHE_KEY = 'bvCourse:';

    private readonly sites = inject(CoreSitesProvider);
    private readonly events = inject(CoreEventsProvider);
    private readonly utils = inject(CoreUtilsProvider);
    private readonly translate = inject(TranslateService);
    private readonly pushNotifications = inject(CorePushNotificationsProvider);
    private readonly statuses = inject(CoreCourseStatuses);
    private readonly modules = inject(CoreCourseModuleReader);
    private readonly completions = inject(CoreCourseCompletions);
    private readonly concerned = inject(CoreConcernedAnswersProvider);

    constructor() {
        this.concerned.registerForCourses((courseId) => [
            this.getSectionsCacheKey(courseId),
            this.completions.getCourseKey(courseId),
            CoreCourses.instance.getUserCoursesCacheKey(),
        ]);
        // However somebody came into a course: its locks are others now.
        this.events.on(CoreCoursesProvider.EVENT_MY_COURSES_CHANGED, ({ added, siteId }) =>
            added.forEach((id) => void this.utils.ignoreErrors(this.invalidateSections(id, siteId))),
        );
    }

    // ---- Sections and their modules.

    /** The sections of a course with their modules, in the site's order. */
    async getSections(
        courseId: number,
        excludeModules = false,
        excludeContents = false,
        preSets: CoreSiteWSPreSets = {},
        siteId?: string,
        includeStealthModules = true,
    ): Promise<CoreCourseSection[]> {
        const site = await this.sites.getSite(siteId);
        const options = [
            { name: 'excludemodules', value: excludeModules ? 1 : 0 },
            { name: 'excludecontents', value: excludeContents ? 1 : 0 },
            ...(this.modules.canRequestStealthModules(site)
                ? [{ name: 'includestealthmodules', value: includeStealthModules ? 1 : 0 }]
                : []),
        ];
        const sectionPreSets: CoreSiteWSPreSets = {
            ...preSets,
            cacheKey: this.getSectionsCacheKey(courseId),
            component: CoreCourseProvider.COMPONENT,
            updateFrequency: preSets.updateFrequency ?? CoreSite.FREQUENCY_RARELY,
        };
        const read = (readOptions: typeof options, readPreSets: CoreSiteWSPreSets): Promise<CoreCourseSection[]> =>
            site.read(
                'core_course_get_contents',
                { courseid: courseId, options: readOptions },
                { ...readPreSets, shape: SECTIONS_SHAPE },
            );

        const sections = await read(options, sectionPreSets).catch(() =>
            // Another screen may have asked without the last option, and any answer is better than none.
            read(options.slice(0, -1), { ...sectionPreSets, omitExpires: true }),
        );

        if (Number(courseId) === site.getSiteHomeId() && site.isSettingOff('numsections')) {
            // The site sends the section of its front page even when that is not shown.
            return sections.slice(0, -1);
        }

        return sections;
    }

    getSectionsModules(sections: CoreCourseSection[] = []): CoreCourseModuleData[] {
        return sections.flatMap((section) => section.modules ?? []);
    }

    /**
     * One module with its contents.
     *
     * @param courseId Found out if it is not given.
     * @param preferCache Whether a stored answer of any age will do.
     * @param modName The type: then one request serves all modules of that type in the course.
     */
    getModule(
        moduleId: number,
        courseId?: number,
        sectionId?: number,
        preferCache?: boolean,
        ignoreCache?: boolean,
        siteId = this.sites.getCurrentSiteId(),
        modName?: string,
    ): Promise<CoreCourseModuleData> {
        return this.modules.getModule(moduleId, courseId, sectionId, { preferCache, ignoreCache, modName }, siteId);
    }

    /**
     * One module, to open its page, which reads the contents by itself. So all that was shown in a course can be opened, wherever in
     * it the module was moved since.
     */
    getModuleToOpen(moduleId: number, courseId: number, siteId: string, modName?: string): Promise<CoreCourseModuleData> {
        return this.modules.getModule(moduleId, courseId, undefined, { modName, mayLackContents: true }, siteId);
    }

    /** The contents of a module in a list of many, which are read together. */
    getModuleContentsInList(
        module: CoreCourseModuleData,
        courseId: number,
        siteId = this.sites.getCurrentSiteId(),
    ): Promise<CoreCourseModuleContent[]> {
        return this.modules.getContentsInList(module, courseId, siteId);
    }

    /** Fills in the `contents` of a module. If that fails, the module keeps those it had. */
    async loadModuleContents(
        module: CoreCourseModuleData,
        courseId?: number,
        sectionId?: number,
        preferCache?: boolean,
        ignoreCache?: boolean,
        siteId?: string,
        modName?: string,
    ): Promise<void> {
        if (module.contents?.length && !ignoreCache) {
            return;
        }
        const read = (mustAsk?: boolean) => this.getModule(module.id, courseId, sectionId, preferCache, mustAsk, siteId, modName);
        let { contents = [] } = await read(ignoreCache);
        if (!ignoreCache && !preferCache && isOlder(contents, module)) {
            contents = (await read(true).catch(() => undefined))?.contents ?? contents;
        }
        module.contents = contents;
    }

    async getModuleSectionId(moduleId: number, siteId?: string): Promise<number> {
        return (await this.getModuleBasicInfo(moduleId, siteId)).section;
    }

    getModuleBasicInfo(moduleId: number, siteId?: string): Promise<CoreCourseModuleBasicInfo> {
        return this.modules.getBasicInfo(moduleId, siteId);
    }

    getModuleBasicInfoByInstance(instanceId: number, modName: string, siteId?: string): Promise<CoreCourseModuleBasicInfo> {
        return this.modules.getBasicInfoByInstance(instanceId, modName, siteId);
    }

    /**
     * What the device, or else the site, knows of an activity: enough to name work in it, and to find its files, when the activity
     * itself is gone.
     */
    async findModuleInfo(instanceId: number, modName: string, siteId?: string): Promise<CoreCourseModuleBasicInfo | undefined> {
        const stored = await this.findStoredModuleInfo(instanceId, modName, siteId);

        return stored ?? this.getModuleBasicInfoByInstance(instanceId, modName, siteId).catch(() => undefined);
    }

    /** The same without asking the site. Without a type, the id is that of the module. */
    findStoredModuleInfo(
        moduleOrInstanceId: number,
        modName: string | undefined,
        siteId?: string,
    ): Promise<CoreCourseModuleBasicInfo | undefined> {
        return this.modules.findStoredInfo(moduleOrInstanceId, modName, siteId).catch(() => undefined);
    }

    /** Whether the user could open a module when it was last read by itself, as for its own screen. */
    wasModuleOpen(moduleId: number, siteId = this.sites.getCurrentSiteId()): boolean {
        return this.modules.wasOpen(moduleId, siteId);
    }

    /** How a module is graded; false when it is not. */
    async getModuleBasicGradeInfo(moduleId: number, siteId?: string): Promise<CoreCourseModuleGradeInfo | false> {
        const { advancedgrading, grade, gradecat, gradepass, outcomes, scale } = await this.modules.getBasicInfo(
            moduleId,
            siteId,
            true,
        );
        const info: CoreCourseModuleGradeInfo = {
            advancedgrading: advancedgrading?.length ? advancedgrading : false,
            grade: grade || false,
            gradecat: gradecat || false,
            gradepass: gradepass || false,
            outcomes: outcomes?.length ? outcomes : false,
            scale: scale || false,
        };

        return info.grade || info.advancedgrading || info.outcomes ? info : false;
    }

    /** Makes old what is known of a course's sections, and of how far a user is in it. */
    async invalidateSections(courseId: number, siteId?: string, userId?: number): Promise<void> {
        const site = await this.sites.getSite(siteId);

        await Promise.all([
            site.invalidateWsCacheForKey(this.getSectionsCacheKey(courseId)),
            this.completions.invalidate(courseId, site, userId),
            // How many sections the front page has is a setting of the site.
            Number(courseId) === site.getSiteHomeId() ? site.invalidateConfig() : undefined,
        ]);
    }

    invalidateModule(moduleId: number, siteId?: string, modName?: string): Promise<void> {
        return this.modules.invalidate(moduleId, siteId, modName);
    }

    /** Makes old what is known of modules by their type, such as where links lead. */
    invalidateModuleTypes(siteId?: string): Promise<void> {
        return this.modules.invalidateTypes(siteId);
    }

    // ---- Blocks.

    canGetCourseBlocks(site = this.sites.getCurrentSite()): boolean {
        return site?.wsAvailable('core_block_get_course_blocks') ?? false;
    }

    async getCourseBlocks(courseId: number, siteId?: string): Promise<CoreCourseBlock[]> {
        const site = await this.sites.getSite(siteId);
        const { blocks } = await site.read<{ blocks: CoreCourseBlock[] }>(
            'core_block_get_course_blocks',
            { courseid: courseId, returncontents: 1 },
            {
                cacheKey: this.getCourseBlocksCacheKey(courseId),
                updateFrequency: CoreSite.FREQUENCY_RARELY,
                // A site that cannot give the contents of blocks will not learn it soon.
                cacheErrors: ['invalidparameter'],
                shape: { blocks: [{ instanceid: 0, name: '' }] },
            },
        );

        return blocks;
    }

    /** Whether a course has a block of this type. */
    async hasABlockNamed(courseId: number, name: string, siteId?: string): Promise<boolean> {
        const blocks = await this.utils.ignoreErrors(this.getCourseBlocks(courseId, siteId), []);

        return blocks.some((block) => block.name === name);
    }

    async invalidateCourseBlocks(courseId: number, siteId?: string): Promise<void> {
        const site = await this.sites.getSite(siteId);

        return site.invalidateWsCacheForKey(this.getCourseBlocksCacheKey(courseId));
    }

    // ---- How modules are called and shown.

    /** @param modicon Address of the site's icon, for types that the app has none for. */
    getModuleIconSrc(modname: string, modicon?: string): string {
        if (!modicon || CoreCourseProvider.CORE_MODULES.includes(modname)) {
            const name = CoreCourseProvider.CORE_MODULES.includes(modname) ? modname : 'external-tool';

            return `assets/img/mod/${name}.svg`;
        }

        return modicon;
    }

    /** The name of a type of module as users know it; empty for a type that the app does not know. */
    translateModuleName(modname: string): string {
        return CoreCourseProvider.CORE_MODULES.includes(modname) ? this.translate.instant(`core.mod_${modname}`) : '';
    }

    /** Whether a module has a page of its own, rather than only standing on that of its course. */
    moduleHasView(module: CoreCourseModuleData): boolean {
        return !!module.url && !module.noviewlink;
    }

    // ---- What users did.

    /** Call this once the site knows that a module was viewed: that may have completed it, or brought the grade that was missing. */
    checkModuleCompletion(courseId: number, completion?: CoreCourseModuleCompletionData, siteId?: string): void {
        const { incomplete, completeFail } = CompletionState;
        const isOpen = completion?.state === incomplete || completion?.state === completeFail;
        if (completion?.tracking !== CompletionTracking.automatic || !isOpen) {
            return;
        }
        // The page of the course listens to the event.
        const change = { courseId, cacheKeys: [this.getSectionsCacheKey(courseId)] };
        void this.utils
            .ignoreErrors(this.concerned.makeOld(change, siteId))
            .then(() => this.events.trigger(CoreEventsProvider.COMPLETION_MODULE_VIEWED, { courseId }));
    }

    /** Tells the site that a course was viewed. This is never kept for later. */
    async logView(courseId: number, sectionNumber?: number, siteId?: string, name?: string): Promise<void> {
        const site = await this.sites.getSite(siteId);
        const ws = 'core_course_view_course';
        void this.pushNotifications.logViewEvent(courseId, name, 'course', ws, { sectionnumber: sectionNumber }, site.getId());

        const params = { courseid: courseId, ...(sectionNumber === undefined ? {} : { sectionnumber: sectionNumber }) };
        const { status } = await site.write<{ status: boolean }>(ws, params);
        if (!status) {
            throw new CoreError();
        }

        const data: CoreCoursesMyCoursesUpdatedData = { courseId, action: CoreCoursesProvider.ACTION_VIEW };
        this.events.trigger(CoreCoursesProvider.EVENT_MY_COURSES_UPDATED, data, site.getId());
    }

    /**
     * How far a user is with the activities of a course, by course module. Marks of the account's own user that wait to be sent
     * count already.
     *
     * @param forceCache Whether a stored answer of any age will do.
     */
    getActivitiesCompletionStatus(
        courseId: number,
        siteId?: string,
        userId?: number,
        forceCache?: boolean,
        ignoreCache?: boolean,
        includeOffline = true,
    ): Promise<Record<number, CoreCourseModuleCompletionData>> {
        return this.completions.getStatuses(courseId, { siteId, userId, forceCache, ignoreCache, includeOffline });
    }

    /**
     * Marks an activity as done or not done. Without a connection the mark is kept, and sent later; that needs the course.
     * Fails when the site refuses it.
     */
    markCompletedManually(
        moduleId: number,
        completed: boolean | number,
        courseId?: number,
        courseName?: string,
        siteId?: string,
    ): Promise<CoreCourseMarkCompletedResult> {
        return this.completions.mark(moduleId, completed, courseId, courseName, siteId);
    }

    markCompletedManuallyOnline(
        moduleId: number,
        completed: boolean | number,
        siteId?: string,
    ): Promise<CoreCourseMarkCompletedResult> {
        return this.completions.markOnline(moduleId, completed, siteId);
    }

    // ---- How far courses are downloaded as a whole.

    /** Never fails. */
    getCourseStatus(courseId: number, siteId?: string): Promise<CorePackageStatus> {
        return this.statuses.get(courseId, siteId);
    }

    getDownloadedCourseIds(siteId?: string): Promise<number[]> {
        return this.statuses.getDownloadedIds(siteId);
    }

    setCourseStatus(courseId: number, status: CorePackageStatus, siteId?: string): Promise<void> {
        return this.statuses.set(courseId, status, siteId);
    }

    /** Puts back the status before the last change, and gives it. */
    setCoursePreviousStatus(courseId: number, siteId?: string): Promise<CorePackageStatus> {
        return this.statuses.setPrevious(courseId, siteId);
    }

    clearAllCoursesStatus(siteId?: string): Promise<void> {
        return this.statuses.clearAll(siteId);
    }

    // ---- The course on screen.

    /** Whether the page on top of a stack is that of this course. */
    currentViewIsCourse(navCtrl: NavController | undefined, courseId: number): boolean {
        const active = navCtrl?.active();
        const course = active?.params['course'] as CoreCoursesAnyCourse | undefined;

        return active?.name === 'CoreCourseSectionPage' && !!course && Number(course.id) === Number(courseId);
    }

    /** Shows another tab of the course on screen: that of a course option, by its name, or the contents. */
    selectCourseTab(name?: string, params?: { sectionId?: number; sectionNumber?: number }): void {
        this.events.trigger(CoreEventsProvider.SELECT_COURSE_TAB, { ...params, name });
    }

    /** @param courseId Empty for how the keys of all courses begin. */
    getSectionsCacheKey(courseId: number | ''): string {
        return `${CoreCourseProvider.ROOT_CACHE_KEY}sections:${courseId}`;
    }

    getCourseBlocksCacheKey(courseId: number): string {
        return `${CoreCourseProvider.ROOT_CACHE_KEY}courseblocks:${courseId}`;
    }
}

export class CoreCourse extends makeSingleton(CoreCourseProvider) {}
