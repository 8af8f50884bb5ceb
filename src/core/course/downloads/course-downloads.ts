import { inject, Injector, Service } from '@angular/core';
import { TranslateService } from '@ngx-translate/core';

import { CoreCanceledError } from '@classes/canceled-error';
import { CoreConstants, CorePackageStatus } from '@singletons/constants';
import { CoreCoursesProvider } from '@core/courses/providers/courses';
import type { CoreCoursesAnyCourse } from '@core/courses/providers/records';
import { CoreEventsProvider } from '@providers/events';
import { CoreFilterHelperProvider } from '@providers/filter/filter-helper';
import { CoreFilepoolDeletions } from '@providers/filepool/deletions';
import { CoreFilepoolPackages } from '@providers/filepool/packages';
import { CoreSitesProvider } from '@providers/sites';
import { getCachePreSets } from '@providers/sites/reading-strategies';
import { CoreDomUtilsProvider } from '@providers/utils/dom';
import { CoreTextUtilsProvider } from '@providers/utils/text';
import { CoreUtilsProvider } from '@providers/utils/utils';

import { CoreCourseProvider } from '../providers/course';
import { CoreCourseFormatDelegate } from '../providers/format-delegate';
import { CoreCourseOptionsDelegate, CoreCourseOptionsHandlerToDisplay } from '../providers/options-delegate';
import {
    CoreCourseCoursesProgress,
    CoreCourseModuleData,
    CoreCoursePrefetchCourseData,
    CoreCoursePrefetchCoursesData,
    CoreCourseSection,
    CoreCourseStatusIconAndTitle,
} from '../providers/records';
import { CoreCourseLastingDownload } from './lasting-download';
import { CoreCourseModulePrefetchDelegate } from './module-prefetch-delegate';
import { CoreCourseSectionDownloads } from './section-downloads';

/** How long people may read what did not come with a course, in milliseconds. */
const LEFT_OUT_DURATION = 10000;
/** How many of them are named. */
const NAMED_LEFT_OUT = 3;

/** What there is to download of a course. */
export interface CoreCourseParts {
    sections: CoreCourseSection[];
    courseHandlers: CoreCourseOptionsHandlerToDisplay[];
    menuHandlers: CoreCourseOptionsHandlerToDisplay[];
}

/** Downloads whole courses. */
@Service()
export class CoreCourseDownloads {
    private readonly lasting = inject(CoreCourseLastingDownload);
    private readonly courseProvider = inject(CoreCourseProvider);
    private readonly courses = inject(CoreCoursesProvider);
    private readonly deletions = inject(CoreFilepoolDeletions);
    private readonly domUtils = inject(CoreDomUtilsProvider);
    private readonly packages = inject(CoreFilepoolPackages);
    private readonly filterHelper = inject(CoreFilterHelperProvider);
    private readonly formats = inject(CoreCourseFormatDelegate);
    private readonly injector = inject(Injector);
    private readonly prefetchDelegate = inject(CoreCourseModulePrefetchDelegate);
    private readonly textUtils = inject(CoreTextUtilsProvider);
    private readonly options = inject(CoreCourseOptionsDelegate);
    private readonly sectionDownloads = inject(CoreCourseSectionDownloads);
    private readonly sites = inject(CoreSitesProvider);
    private readonly translate = inject(TranslateService);
    private readonly utils = inject(CoreUtilsProvider);
    /** Those under way, by account and course. */
    private readonly courseDwnPromises = new Map<string, Promise<void>>();
    /** Those among them of which something was deleted meanwhile. */
    private readonly incomplete = new Set<string>();

    constructor() {
        inject(CoreEventsProvider).on(CoreEventsProvider.COURSE_STATUS_CHANGED, ({ courseId, siteId }) => {
            if (courseId === CoreCourseProvider.ALL_COURSES_CLEARED && siteId) {
                this.noteDeletion(siteId);
            }
        });
    }

    /** Has the download of a course that is under way, or of all in the account, not count as whole. */
    noteDeletion(siteId: string, courseId?: number): void {
        for (const key of this.courseDwnPromises.keys()) {
            if (courseId === undefined ? key.startsWith(`${siteId}/`) : key === `${siteId}/${courseId}`) {
                this.incomplete.add(key);
            }
        }
    }

    /** The download of a course that is under way, if any. */
    getRunning(courseId: number, siteId: string): Promise<void> | undefined {
        return this.courseDwnPromises.get(`${siteId}/${courseId}`);
    }

    prefetch(course: CoreCoursesAnyCourse, parts: CoreCourseParts, siteId: string): Promise<void> {
        const running = this.getRunning(course.id, siteId);
        if (running) {
            return running;
        }

        const key = `${siteId}/${course.id}`;
        const download = this.run(course, parts, siteId).finally(() => this.courseDwnPromises.delete(key));
        this.courseDwnPromises.set(key, download);

        return download;
    }

    /** Asks, and downloads a course. The record follows how far that is. */
    async confirmAndPrefetch(
        data: CoreCoursePrefetchCourseData,
        course: CoreCoursesAnyCourse,
        given: Partial<CoreCourseParts>,
    ): Promise<boolean> {
        const siteId = this.sites.getCurrentSiteId();
        const { prefetchCourseIcon, title } = data;
        Object.assign(data, { downloadSucceeded: false, prefetchCourseIcon: 'spinner', title: 'core.downloading' });

        try {
            const current = await this.lasting.goFirst(() => this.getSections(course.id, siteId));
            const sections = this.chooseSections(current, given.sections);
            const name = this.textUtils.readName(course.displayname || course.fullname);
            await this.sectionDownloads.confirmSize(course.id, undefined, sections, true, siteId, name);
            // From here on the course's status tells the screens how things stand.
            await this.prefetch(course, await this.getParts(course, { ...given, sections }, siteId), siteId);
        } catch (error) {
            // A full device may have no room even for that status.
            if (data.title === 'core.downloading') {
                Object.assign(data, { prefetchCourseIcon, title });
            }
            throw error;
        }
        data.downloadSucceeded = true;

        return true;
    }

    async confirmAndPrefetchSeveral(
        courses: CoreCoursesAnyCourse[],
        onProgress?: (progress: CoreCourseCoursesProgress) => void,
    ): Promise<void> {
        const siteId = this.sites.getCurrentSiteId();
        const total = courses.length;
        await this.domUtils.showConfirm(this.translate.instant('core.areyousure'));

        let count = 0;
        const downloads = courses.map(async (course) => {
            let success = false;
            try {
                await this.prefetch(course, await this.getParts(course, {}, siteId), siteId);
                success = true;
            } finally {
                onProgress?.({ count: ++count, total, courseId: course.id, success });
            }
        });
        onProgress?.({ count, total, success: true });
        await this.utils.allPromises(downloads);
    }

    /** Asks, and downloads the courses. The record follows how far that is. */
    async prefetchSeveral(courses: CoreCoursesAnyCourse[], prefetch: CoreCoursePrefetchCoursesData): Promise<void> {
        Object.assign(prefetch, { icon: 'spinner', badge: '' });
        try {
            await this.confirmAndPrefetchSeveral(courses, ({ count, total }) => (prefetch.badge = `${count} / ${total}`));
            prefetch.icon = 'refresh';
        } finally {
            prefetch.badge = '';
        }
    }

    async determineStatus(courses: CoreCoursesAnyCourse[], siteId: string): Promise<CorePackageStatus> {
        const statuses = await Promise.all(courses.map(({ id }) => this.courseProvider.getCourseStatus(id, siteId)));

        return statuses.reduce<CorePackageStatus>(
            (whole, status) => this.packages.determinePackagesStatus(whole, status),
            CoreConstants.NOT_DOWNLOADABLE,
        );
    }

    /** Sets the icon for a list of courses: none for fewer than `minCourses`. */
    async initIcons(
        courses: CoreCoursesAnyCourse[] | undefined,
        prefetch: CoreCoursePrefetchCoursesData,
        minCourses = 2,
    ): Promise<CoreCoursePrefetchCoursesData> {
        if (!courses || courses.length < minCourses) {
            prefetch.icon = '';

            return prefetch;
        }
        const { icon } = this.getIconAndTitle(await this.determineStatus(courses, this.sites.getCurrentSiteId()));
        // One can always ask for those that are not on their way.
        prefetch.icon = icon === 'spinner' ? 'cloud-download' : icon;

        return prefetch;
    }

    getIconAndTitle(status: string): CoreCourseStatusIconAndTitle {
        switch (status) {
            case CoreConstants.DOWNLOADED:
                // Nobody can tell whether there is something new in what features add to a course.
                return { icon: 'refresh', title: 'core.course.refreshcourse' };
            case CoreConstants.DOWNLOADING:
                return { icon: 'spinner', title: 'core.downloading' };
            default:
                return { icon: 'cloud-download', title: 'core.course.downloadcourse' };
        }
    }

    private async run(course: CoreCoursesAnyCourse, parts: CoreCourseParts, siteId: string): Promise<void> {
        const key = `${siteId}/${course.id}`;
        const start = Date.now();
        await this.courseProvider.setCourseStatus(course.id, CoreConstants.DOWNLOADING, siteId);
        try {
            const owner = { component: CoreCourseProvider.COMPONENT, componentId: course.id };
            await this.deletions.untilDeleted(siteId, owner, () => this.utils.allPromises(this.startAll(course, parts, siteId)));
            const leftOut = await this.utils.ignoreErrors(this.findLeftOut(course.id, parts.sections, siteId), []);
            const haveCome = await Promise.all(leftOut.map((module) => this.hasCome(module, start, siteId)));
            const missing = leftOut.filter((_, index) => !haveCome[index]);
            if (this.incomplete.has(key)) {
                throw new CoreCanceledError();
            }
            // Nobody should rely on what is missing. What is there can still be deleted.
            const status = missing.length ? CoreConstants.OUTDATED : CoreConstants.DOWNLOADED;
            await this.courseProvider.setCourseStatus(course.id, status, siteId);
            this.tellLeftOut([...new Set([...missing, ...leftOut])], siteId);
        } catch (error) {
            await this.utils.ignoreErrors<unknown>(
                this.incomplete.has(key)
                    ? this.courseProvider.setCourseStatus(course.id, CoreConstants.NOT_DOWNLOADED, siteId)
                    : this.courseProvider.setCoursePreviousStatus(course.id, siteId),
            );
            throw error;
        } finally {
            this.incomplete.delete(key);
        }
    }

    /** What did not come with the course as a whole, such as a lesson whose password nobody was asked for. */
    private async findLeftOut(courseId: number, sections: CoreCourseSection[], siteId: string): Promise<CoreCourseModuleData[]> {
        const modules = this.courseProvider.getSectionsModules(
            sections.filter(({ hiddenbynumsections }) => !hiddenbynumsections),
        );
        const found = await this.prefetchDelegate.getModulesStatus(modules, courseId, undefined, false, true, false, siteId);

        return found.not_downloaded;
    }

    /** Whether a module opens without a network all the same, as a quiz does that can only be taken online. */
    private async hasCome(module: CoreCourseModuleData, start: number, siteId: string): Promise<boolean> {
        const component = this.prefetchDelegate.getPrefetchHandlerFor(module, siteId)?.component ?? '';
        const stored = await this.utils.ignoreErrors(this.packages.getPackageData(siteId, component, module.id));

        return !!stored && stored.updated >= start;
    }

    private tellLeftOut(modules: CoreCourseModuleData[], siteId: string): void {
        // Whoever uses the app by now may be somebody else.
        if (!modules.length || !this.sites.isCurrentSite(siteId)) {
            return;
        }
        const getText = (module: CoreCourseModuleData) =>
            this.prefetchDelegate.getPrefetchHandlerFor(module, siteId)?.leftOutText;
        const texts = [...Map.groupBy(modules, getText)].map(([text, group]) => {
            const names = group.slice(0, NAMED_LEFT_OUT).map(({ name }) => this.textUtils.readName(name));
            const others = group.length - names.length;
            const $a = [...names, ...(others ? [`+${others}`] : [])].join(', ');

            return text
                ? this.translate.instant(text, { $a })
                : `${$a}: ${this.translate.instant('core.errorsomedatanotdownloaded')}`;
        });
        this.domUtils.showToast(this.textUtils.toAlertText(texts.join(' ')), false, LEFT_OUT_DURATION, '', false);
    }

    private startAll(
        course: CoreCoursesAnyCourse,
        { sections, courseHandlers, menuHandlers }: CoreCourseParts,
        siteId: string,
    ): Promise<unknown>[] {
        const all: CoreCourseSection =
            sections[0]?.id === CoreCourseProvider.ALL_SECTIONS_ID
                ? sections[0]
                : { id: CoreCourseProvider.ALL_SECTIONS_ID, name: '', modules: [] };
        // New sites send with each module how far the user is.
        const [firstModule] = this.courseProvider.getSectionsModules(sections);

        return [
            this.sectionDownloads.prefetch(all, course.id, sections, siteId),
            ...[
                ...[...courseHandlers, ...menuHandlers].map((handler) => async () => handler.prefetch?.(course, siteId)),
                () => this.loadCourse(course.id, siteId),
                () => this.formats.prefetch(course, siteId),
                () => this.loadBlocks(course.id, siteId),
                async () =>
                    firstModule?.completion === undefined && this.courseProvider.getActivitiesCompletionStatus(course.id, siteId),
                () => this.filterHelper.getFilters('course', course.id, {}, siteId),
            ].map((download: () => Promise<unknown>) => this.lasting.run(siteId, download)),
        ];
    }

    /** Leaves the course's record where screens find it without a network. */
    private async loadCourse(courseId: number, siteId: string): Promise<void> {
        if (await this.courses.isGetCoursesByFieldAvailableInSite(siteId)) {
            await this.courses.getCourseByField('id', courseId, siteId);
        }
    }

    /** The page of a course shows them beside its contents, and does without them where the site cannot render one. */
    private async loadBlocks(courseId: number, siteId: string): Promise<void> {
        if (this.courseProvider.canGetCourseBlocks(await this.sites.getSite(siteId))) {
            await this.utils.ignoreErrors(this.courseProvider.getCourseBlocks(courseId, siteId));
        }
    }

    private async getParts(
        course: CoreCoursesAnyCourse,
        given: Partial<CoreCourseParts>,
        siteId: string,
    ): Promise<CoreCourseParts> {
        const [sections, courseHandlers, menuHandlers] = await Promise.all([
            given.sections ?? this.lasting.run(siteId, () => this.getSections(course.id, siteId)),
            given.courseHandlers ?? this.options.getHandlersToDisplay(this.injector, course),
            given.menuHandlers ?? this.options.getMenuHandlersToDisplay(this.injector, course),
        ]);
        // What features add to a course is known for the current account only.
        this.sites.stopIfLeft(siteId);

        return { sections, courseHandlers, menuHandlers };
    }

    /** Those that a screen shows tell it how far they are, but they may lack what the course has by now. */
    private chooseSections(current: CoreCourseSection[], shown?: CoreCourseSection[]): CoreCourseSection[] {
        const known = new Set(this.courseProvider.getSectionsModules(shown).map(({ id }) => id));

        const isWhole = this.courseProvider.getSectionsModules(current).every(({ id }) => known.has(id));

        return (isWhole && shown) || current;
    }

    /** What is stored may be older than the course. */
    private getSections(courseId: number, siteId: string): Promise<CoreCourseSection[]> {
        return this.courseProvider.getSections(courseId, false, true, getCachePreSets(true), siteId);
    }
}
