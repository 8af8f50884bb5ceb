import { inject, Service } from '@angular/core';

import { CoreError } from '@classes/error';
import { CoreSite, CoreSiteReadPreSets } from '@providers/site';
import { CoreEventsProvider } from '@providers/events';
import { CoreSitesProvider } from '@providers/sites';
import { CoreSitesReadingStrategy } from '@providers/sites/records';
import { CoreWSExternalWarning } from '@providers/ws';
import { makeSingleton } from '@singletons/core.singletons';

import {
    CoreCoursesAdminAndNavOptions,
    CoreCoursesCatalogueCourse,
    CoreCoursesCategory,
    CoreCoursesEnrolmentMethod,
    CoreCoursesGuestEnrolmentInfo,
    CoreCoursesMyCoursesChangedData,
    CoreCoursesMyCoursesUpdatedData,
    CoreCoursesOptions,
    CoreCoursesSearchResult,
    CoreCoursesUserCourse,
} from './records';

/** The options of courses, as the site answers them. */
interface CourseOptionsAnswer {
    courses: { id: number; options?: { name: string; available: boolean }[] }[];
}

/** What all screens need of a course. */
const COURSE_SHAPE = { id: 0, fullname: '', 'startdate?': 0, 'enddate?': 0, 'overviewfiles?': [] } as const;

/** A field by which the catalogue is asked, with its value. */
export interface CoreCoursesFieldParams {
    field: string;
    value: string | number;
}

/** Why the site did not let the user enrol. */
export class CoreCoursesEnrolError extends CoreError {
    constructor(
        message: string,
        /** `CoreCoursesProvider.ENROL_INVALID_KEY` when another key may help. */
        readonly code?: string,
        readonly warningcode?: string,
    ) {
        super(message);
    }
}

/** Codes of the warnings about the enrolment key. */
const KEY_WARNINGS = ['2', '3', '4'];

const descending = (ids: number[]): number[] => ids.sort((a, b) => b - a);

declare module '@providers/events' {
    interface CoreEventsData {
        [CoreCoursesProvider.EVENT_MY_COURSES_CHANGED]: CoreEventSiteData & CoreCoursesMyCoursesChangedData;
        [CoreCoursesProvider.EVENT_MY_COURSES_UPDATED]: CoreEventSiteData & CoreCoursesMyCoursesUpdatedData;
        [CoreCoursesProvider.EVENT_MY_COURSES_REFRESHED]: undefined;
        [CoreCoursesProvider.EVENT_DASHBOARD_DOWNLOAD_ENABLED_CHANGED]: { enabled: boolean };
    }
}

/** Reads which courses the user has, what else the site offers, and how to get in. */
@Service()
export class CoreCoursesProvider {
    static readonly SEARCH_PER_PAGE = 20;
    static readonly ENROL_INVALID_KEY = 'CoreCoursesEnrolInvalidKey';
    static readonly EVENT_MY_COURSES_CHANGED = 'courses_my_courses_changed';
    static readonly EVENT_MY_COURSES_UPDATED = 'courses_my_courses_updated';
    static readonly EVENT_MY_COURSES_REFRESHED = 'courses_my_courses_refreshed';
    static readonly EVENT_DASHBOARD_DOWNLOAD_ENABLED_CHANGED = 'dashboard_download_enabled_changed';

    // Actions of EVENT_MY_COURSES_UPDATED.
    static readonly ACTION_ENROL = 'enrol';
    static readonly ACTION_STATE_CHANGED = 'state_changed';
    static readonly ACTION_VIEW = 'view';

    // States that ACTION_STATE_CHANGED tells about.
    static readonly STATE_HIDDEN = 'hidden';
    static readonly STATE_FAVOURITE = 'favourite';

    protected static readonly ROOT_CACHE_KEY = 'bvCourses:';

    private readonly events = inject(CoreEventsProvider);
    private readonly sites = inject(CoreSitesProvider);
    /** The courses of each account as last read, to notice changes while the app runs. */
    private readonly userCoursesIds = new Map<string, Set<number>>();
    private readonly readingUserCourses = new Map<string, Promise<Map<number, CoreCoursesUserCourse>>>();

    // The user's courses.

    /**
     * @param preferCache Whether a stored list of any age will do.
     * @param strategy Decides in place of `preferCache`.
     */
    async getUserCourses(
        preferCache = false,
        siteId?: string,
        strategy?: CoreSitesReadingStrategy,
    ): Promise<CoreCoursesUserCourse[]> {
        const site = await this.sites.getSite(siteId);
        const preSets: CoreSiteReadPreSets<CoreCoursesUserCourse[]> = {
            cacheKey: this.getUserCoursesCacheKey(),
            // It leads to what was downloaded.
            component: 'CoreCourses',
            shape: [COURSE_SHAPE],
            getCacheUsingCacheKey: true,
            updateFrequency: CoreSite.FREQUENCY_RARELY,
            ...(strategy === undefined ? { omitExpires: preferCache } : this.sites.getReadingStrategyPreSets(strategy)),
        };
        const params = {
            userid: site.getUserId(),
            // Counting the participants of every course is slow, and nothing shows the numbers.
            ...(site.isVersionGreaterEqualThan('3.7') ? { returnusercount: 0 } : {}),
        };
        const courses = await site.read<CoreCoursesUserCourse[]>('core_enrol_get_users_courses', params, preSets);
        this.noticeChanges(courses, site.getId());

        return courses;
    }

    /** Fails when the user is not enrolled in the course. */
    async getUserCourse(courseId: number, preferCache = false, siteId?: string): Promise<CoreCoursesUserCourse> {
        siteId = siteId || this.sites.getCurrentSiteId();
        // Every row of a long list of courses asks this at the same time.
        const key = `${siteId}#${preferCache}`;
        let reading = this.readingUserCourses.get(key);
        if (!reading) {
            reading = this.getUserCourses(preferCache, siteId)
                .then((courses) => new Map(courses.map((course) => [course.id, course])))
                .finally(() => this.readingUserCourses.delete(key));
            this.readingUserCourses.set(key, reading);
        }
        const course = (await reading).get(Number(courseId));
        if (!course) {
            throw new CoreError();
        }

        return structuredClone(course);
    }

    /** The ids of the user's courses in which a custom field has a value. */
    async getEnrolledCoursesByCustomField(
        customFieldName: string,
        customFieldValue: string,
        siteId?: string,
    ): Promise<CoreCoursesUserCourse[]> {
        const site = await this.sites.getSite(siteId);
        const { courses } = await site.read<{ courses: CoreCoursesUserCourse[] }>(
            'core_course_get_enrolled_courses_by_timeline_classification',
            {
                classification: 'customfield',
                customfieldname: customFieldName,
                customfieldvalue: customFieldValue,
            },
            { getFromCache: false, shape: { courses: [COURSE_SHAPE] } },
        );

        return courses;
    }

    async setFavouriteCourse(courseId: number, favourite: boolean, siteId?: string): Promise<unknown> {
        const site = await this.sites.getSite(siteId);

        const answer = await site.write('core_course_set_favourite_courses', {
            courses: [{ id: courseId, favourite: favourite ? 1 : 0 }],
        });
        await this.enterState(courseId, { isfavourite: favourite }, site.getId());

        return answer;
    }

    /** Enters what the user has made of a course into the stored list. Never fails. */
    async enterState(
        courseId: number,
        state: Partial<Pick<CoreCoursesUserCourse, 'hidden' | 'isfavourite'>>,
        siteId?: string,
    ): Promise<void> {
        try {
            const site = await this.sites.getSite(siteId);
            this.readingUserCourses.clear();
            await site.changeStored<CoreCoursesUserCourse[]>(this.getUserCoursesCacheKey(), (courses) =>
                courses.filter(({ id }) => id === courseId).forEach((course) => Object.assign(course, state)),
            );
        } catch {
            // The site has it, which is what counts.
        }
    }

    // The catalogue.

    async getCourses(ids: number[], siteId?: string): Promise<CoreCoursesCatalogueCourse[]> {
        if (!Array.isArray(ids)) {
            throw new CoreError();
        }
        if (!ids.length) {
            return [];
        }
        const site = await this.sites.getSite(siteId);

        return site.read(
            'core_course_get_courses',
            { options: { ids } },
            {
                cacheKey: this.getCoursesCacheKey(ids),
                shape: [COURSE_SHAPE],
                updateFrequency: CoreSite.FREQUENCY_RARELY,
            },
        );
    }

    /** Fails when the user may not see the course. */
    async getCourse(courseId: number, siteId?: string): Promise<CoreCoursesCatalogueCourse> {
        const [course] = await this.getCourses([courseId], siteId);
        if (!course) {
            throw new CoreError();
        }

        return course;
    }

    /**
     * The courses of the catalogue that the user can see, in the site's order. Without a field, all of them.
     *
     * @param field "id", "ids" (joined by commas), "shortname", "idnumber" or "category".
     */
    async getCoursesByField(field = '', value: string | number = '', siteId?: string): Promise<CoreCoursesCatalogueCourse[]> {
        const site = await this.sites.getSite(siteId);
        const fixed = await this.fixCoursesByFieldParams(field, value, site.getId());
        const { courses } = await site.read<{ courses: CoreCoursesCatalogueCourse[] }>(
            'core_course_get_courses_by_field',
            { field: fixed.field, value: fixed.field ? fixed.value : '' },
            {
                cacheKey: this.getCoursesByFieldCacheKey(fixed.field, fixed.value),
                // On some sites the list of the user's courses is made with it.
                ...(fixed.field === 'ids' && { component: 'CoreCourses' }),
                updateFrequency: CoreSite.FREQUENCY_RARELY,
                shape: { courses: [COURSE_SHAPE] },
            },
        );

        const isWidened = fixed.field === 'ids' && (fixed.field !== field || fixed.value !== value);
        const wanted = new Set(String(value).split(',').map(Number));
        const found = isWidened ? courses.filter(({ id }) => wanted.delete(id)) : courses;

        return found.sort((a, b) => {
            if (a.sortorder === undefined || b.sortorder === undefined) {
                return a.sortorder === b.sortorder ? b.id - a.id : a.sortorder === undefined ? 1 : -1;
            }

            return a.sortorder - b.sortorder;
        });
    }

    async getCourseByField(field = '', value: string | number = '', siteId?: string): Promise<CoreCoursesCatalogueCourse> {
        const [course] = await this.getCoursesByField(field, value, siteId);
        if (!course) {
            throw new CoreError();
        }

        return course;
    }

    /** @param categoryId 0 for the top ones. */
    async getCategories(categoryId: number, addSubcategories = false, siteId?: string): Promise<CoreCoursesCategory[]> {
        const site = await this.sites.getSite(siteId);

        return site.read(
            'core_course_get_categories',
            {
                criteria: [{ key: categoryId ? 'id' : 'parent', value: categoryId }],
                addsubcategories: addSubcategories ? 1 : 0,
            },
            {
                cacheKey: this.getCategoriesCacheKey(categoryId, addSubcategories),
                shape: [{ id: 0, name: '' }],
                updateFrequency: CoreSite.FREQUENCY_RARELY,
            },
        );
    }

    /** @param page From 0. */
    async search(
        text: string,
        page = 0,
        perPage = CoreCoursesProvider.SEARCH_PER_PAGE,
        siteId?: string,
    ): Promise<CoreCoursesSearchResult> {
        const site = await this.sites.getSite(siteId);
        const { total, courses } = await site.read<CoreCoursesSearchResult>(
            'core_course_search_courses',
            { criterianame: 'search', criteriavalue: text, page, perpage: perPage },
            { getFromCache: false, shape: { total: 0, courses: [COURSE_SHAPE] } },
        );

        return { total, courses };
    }

    // Getting into a course.

    async getCourseEnrolmentMethods(courseId: number, siteId?: string): Promise<CoreCoursesEnrolmentMethod[]> {
        const site = await this.sites.getSite(siteId);

        return site.read(
            'core_enrol_get_course_enrolment_methods',
            { courseid: courseId },
            {
                cacheKey: this.getCourseEnrolmentMethodsCacheKey(courseId),
                shape: [{ id: 0, type: '' }],
                updateFrequency: CoreSite.FREQUENCY_RARELY,
            },
        );
    }

    async getCourseGuestEnrolmentInfo(instanceId: number, siteId?: string): Promise<CoreCoursesGuestEnrolmentInfo> {
        const site = await this.sites.getSite(siteId);
        const { instanceinfo } = await site.read<{ instanceinfo: CoreCoursesGuestEnrolmentInfo }>(
            'enrol_guest_get_instance_info',
            { instanceid: instanceId },
            {
                cacheKey: this.getCourseGuestEnrolmentInfoCacheKey(instanceId),
                shape: { instanceinfo: {} },
                updateFrequency: CoreSite.FREQUENCY_RARELY,
            },
        );

        return instanceinfo;
    }

    /** Enrols the user. A missing or wrong key fails with a `CoreCoursesEnrolError` of the code `ENROL_INVALID_KEY`. */
    async selfEnrol(courseId: number, password = '', instanceId?: number, siteId?: string): Promise<true> {
        const site = await this.sites.getSite(siteId);
        const answer = await site.write<{ status?: boolean; warnings?: CoreWSExternalWarning[] } | undefined>(
            'enrol_self_enrol_user',
            { courseid: courseId, password, ...(instanceId ? { instanceid: instanceId } : {}) },
        );
        if (answer?.status) {
            // Rights have changed: what the site told of the course, and of all in it, was for a guest.
            await site.invalidateWsCache().catch(() => undefined);

            return true;
        }

        const warnings = answer?.warnings ?? [];
        const keyWarning = warnings.findLast(({ warningcode }) => KEY_WARNINGS.includes(String(warningcode)));
        if (keyWarning) {
            throw new CoreCoursesEnrolError(keyWarning.message, CoreCoursesProvider.ENROL_INVALID_KEY, keyWarning.warningcode);
        }

        throw new CoreCoursesEnrolError(warnings[0]?.message ?? '', undefined, warnings[0]?.warningcode);
    }

    // What the user may do in each course.

    async getUserNavigationOptions(courseIds: number[], siteId?: string): Promise<Record<number, CoreCoursesOptions>> {
        return this.readOptions(
            'core_course_get_user_navigation_options',
            this.getUserNavigationOptionsCacheKey(courseIds),
            courseIds,
            siteId,
        );
    }

    async getUserAdministrationOptions(courseIds: number[], siteId?: string): Promise<Record<number, CoreCoursesOptions>> {
        return this.readOptions(
            'core_course_get_user_administration_options',
            this.getUserAdministrationOptionsCacheKey(courseIds),
            courseIds,
            siteId,
        );
    }

    /** Both kinds of options. A kind that cannot be read is empty. */
    async getCoursesAdminAndNavOptions(courseIds: number[], siteId?: string): Promise<CoreCoursesAdminAndNavOptions> {
        const site = await this.sites.getSite(siteId);
        const ids = await this.getCourseIdsForAdminAndNavOptions(courseIds, site.getId());
        const [navOptions, admOptions] = await Promise.all([
            this.getUserNavigationOptions(ids, site.getId()).catch(() => ({})),
            this.getUserAdministrationOptions(ids, site.getId()).catch(() => ({})),
        ]);

        return { navOptions, admOptions };
    }

    /** Widens a list of courses to one that stays the same whichever course is opened, so that one answer serves them all. */
    async getCourseIdsForAdminAndNavOptions(courseIds: number[], siteId?: string): Promise<number[]> {
        if (courseIds.length === 1) {
            return this.getCourseIdsIfEnrolled(courseIds[0], siteId);
        }
        if (!courseIds.length) {
            return [];
        }

        return descending([...new Set([...courseIds.map(Number), await this.sites.getSiteHomeId(siteId)])]);
    }

    /** All courses of the user for one of them, or for the site home; else the course alone. */
    async getCourseIdsIfEnrolled(courseId: number, siteId?: string): Promise<number[]> {
        try {
            const site = await this.sites.getSite(siteId);
            const siteHomeId = site.getSiteHomeId();
            const ids = (await this.getUserCourses(true, site.getId())).map(({ id }) => id);

            return courseId === siteHomeId || ids.includes(courseId)
                ? descending([...new Set([...ids, siteHomeId])])
                : [courseId];
        } catch {
            return [courseId];
        }
    }

    async fixCoursesByFieldParams(field = '', value: string | number = '', siteId?: string): Promise<CoreCoursesFieldParams> {
        // The records of all courses are long: who wants one of them gets that one.
        if (field !== 'ids') {
            return { field, value: field === 'id' ? Number(value) : value };
        }
        const asked = String(value).split(',').map(Number);
        const ids = await this.getCourseIdsForAdminAndNavOptions(asked, siteId);

        return ids.length > 1 ? { field: 'ids', value: ids.join(',') } : { field: 'id', value: Number(ids[0]) };
    }

    formatUserAdminOrNavOptions(courses: CourseOptionsAnswer['courses']): Record<number, CoreCoursesOptions> {
        return Object.fromEntries(
            courses.map(({ id, options = [] }) => [
                id,
                Object.fromEntries(options.map(({ name, available }) => [name, available])),
            ]),
        );
    }

    // Making answers old.

    invalidateUserCourses(siteId?: string): Promise<void> {
        // What is on its way was asked for before.
        this.readingUserCourses.clear();

        return this.invalidate(this.getUserCoursesCacheKey(), siteId);
    }

    invalidateCourse(courseId: number, siteId?: string): Promise<void> {
        return this.invalidate(this.getCoursesCacheKey([courseId]), siteId);
    }

    async invalidateCoursesByField(field = '', value: string | number = '', siteId?: string): Promise<void> {
        const site = await this.sites.getSite(siteId);
        const fixed = await this.fixCoursesByFieldParams(field, value, site.getId());

        return site.invalidateWsCacheForKey(this.getCoursesByFieldCacheKey(fixed.field, fixed.value));
    }

    invalidateCategories(categoryId: number, addSubcategories = false, siteId?: string): Promise<void> {
        return this.invalidate(this.getCategoriesCacheKey(categoryId, addSubcategories), siteId);
    }

    invalidateCourseEnrolmentMethods(courseId: number, siteId?: string): Promise<void> {
        return this.invalidate(this.getCourseEnrolmentMethodsCacheKey(courseId), siteId);
    }

    invalidateCourseGuestEnrolmentInfo(instanceId: number, siteId?: string): Promise<void> {
        return this.invalidate(this.getCourseGuestEnrolmentInfoCacheKey(instanceId), siteId);
    }

    async invalidateUserNavigationOptions(siteId?: string): Promise<void> {
        const site = await this.sites.getSite(siteId);

        return site.invalidateWsCacheForKeyStartingWith(this.getUserNavigationOptionsCacheKey());
    }

    async invalidateUserAdministrationOptions(siteId?: string): Promise<void> {
        const site = await this.sites.getSite(siteId);

        return site.invalidateWsCacheForKeyStartingWith(this.getUserAdministrationOptionsCacheKey());
    }

    invalidateUserNavigationOptionsForCourses(courseIds: number[], siteId?: string): Promise<void> {
        return this.invalidate(this.getUserNavigationOptionsCacheKey(courseIds), siteId);
    }

    invalidateUserAdministrationOptionsForCourses(courseIds: number[], siteId?: string): Promise<void> {
        return this.invalidate(this.getUserAdministrationOptionsCacheKey(courseIds), siteId);
    }

    async invalidateCoursesAdminAndNavOptions(courseIds: number[], siteId?: string): Promise<void> {
        const site = await this.sites.getSite(siteId);
        const ids = await this.getCourseIdsForAdminAndNavOptions(courseIds, site.getId());
        await Promise.all([
            this.invalidateUserNavigationOptionsForCourses(ids, site.getId()),
            this.invalidateUserAdministrationOptionsForCourses(ids, site.getId()),
        ]);
    }

    // What a site offers, and what it switched off.

    isGetCoursesByFieldAvailable(): boolean {
        return this.sites.wsAvailableInCurrentSite('core_course_get_courses_by_field');
    }

    async isGetCoursesByFieldAvailableInSite(siteId?: string): Promise<boolean> {
        return (await this.sites.getSite(siteId)).wsAvailable('core_course_get_courses_by_field');
    }

    canGetAdminAndNavOptions(): boolean {
        return (
            this.sites.wsAvailableInCurrentSite('core_course_get_user_navigation_options') &&
            this.sites.wsAvailableInCurrentSite('core_course_get_user_administration_options')
        );
    }

    isGuestWSAvailable(): boolean {
        return this.sites.wsAvailableInCurrentSite('enrol_guest_get_instance_info');
    }

    isMyCoursesDisabledInSite(site?: CoreSite): boolean {
        return this.isFeatureDisabled('CoreMainMenuDelegate_CoreCourses', site);
    }

    isSearchCoursesDisabledInSite(site?: CoreSite): boolean {
        return this.isFeatureDisabled('CoreCourseOptionsDelegate_search', site);
    }

    isDownloadCourseDisabledInSite(site?: CoreSite): boolean {
        return this.isDownloadDisabled('NoDelegate_CoreCourseDownload', site);
    }

    isDownloadCoursesDisabledInSite(site?: CoreSite): boolean {
        return this.isDownloadDisabled('NoDelegate_CoreCoursesDownload', site);
    }

    getUserCoursesCacheKey(): string {
        return `${CoreCoursesProvider.ROOT_CACHE_KEY}usercourses`;
    }

    protected getCoursesCacheKey(ids: number[]): string {
        return `${CoreCoursesProvider.ROOT_CACHE_KEY}course:${JSON.stringify(ids)}`;
    }

    protected getCoursesByFieldCacheKey(field = '', value: string | number = ''): string {
        return `${CoreCoursesProvider.ROOT_CACHE_KEY}coursesbyfield:${field}:${value}`;
    }

    protected getCategoriesCacheKey(categoryId: number, addSubcategories = false): string {
        return `${CoreCoursesProvider.ROOT_CACHE_KEY}categories:${categoryId}:${addSubcategories}`;
    }

    protected getCourseEnrolmentMethodsCacheKey(courseId: number): string {
        return `${CoreCoursesProvider.ROOT_CACHE_KEY}enrolmentmethods:${courseId}`;
    }

    protected getCourseGuestEnrolmentInfoCacheKey(instanceId: number): string {
        return `${CoreCoursesProvider.ROOT_CACHE_KEY}guestinfo:${instanceId}`;
    }

    protected getUserNavigationOptionsCacheKey(courseIds: number[] = []): string {
        return `${CoreCoursesProvider.ROOT_CACHE_KEY}navOptions:${courseIds.join(',')}`;
    }

    protected getUserAdministrationOptionsCacheKey(courseIds: number[] = []): string {
        return `${CoreCoursesProvider.ROOT_CACHE_KEY}administrationOptions:${courseIds.join(',')}`;
    }

    private async invalidate(key: string, siteId?: string): Promise<void> {
        const site = await this.sites.getSite(siteId);

        return site.invalidateWsCacheForKey(key);
    }

    /** A site that forbids offline use forbids this too. */
    private isDownloadDisabled(name: string, site?: CoreSite): boolean {
        return this.isFeatureDisabled(name, site) || this.isFeatureDisabled('NoDelegate_CoreOffline', site);
    }

    private isFeatureDisabled(name: string, site = this.sites.getCurrentSite()): boolean {
        return site?.isFeatureDisabled(name) ?? false;
    }

    private async readOptions(
        method: string,
        cacheKey: string,
        courseIds: number[],
        siteId?: string,
    ): Promise<Record<number, CoreCoursesOptions>> {
        if (!courseIds?.length) {
            return {};
        }
        const site = await this.sites.getSite(siteId);
        const answer = await site.read<CourseOptionsAnswer>(
            method,
            { courseids: courseIds },
            { cacheKey, updateFrequency: CoreSite.FREQUENCY_RARELY, shape: { courses: [{ id: 0, 'options?': [{ name: '' }] }] } },
        );

        return this.formatUserAdminOrNavOptions(answer.courses);
    }

    private noticeChanges(courses: CoreCoursesUserCourse[], siteId: string): void {
        const current = new Set(courses.map(({ id }) => id));
        const previous = this.userCoursesIds.get(siteId);
        this.userCoursesIds.set(siteId, current);
        if (!previous) {
            return;
        }

        const data: CoreCoursesMyCoursesChangedData = {
            added: [...current].filter((id) => !previous.has(id)),
            removed: [...previous].filter((id) => !current.has(id)).sort((a, b) => a - b),
        };
        if (data.added.length || data.removed.length) {
            this.events.trigger(CoreCoursesProvider.EVENT_MY_COURSES_CHANGED, data, siteId);
        }
    }
}

export class CoreCourses extends makeSingleton(CoreCoursesProvider) {}
