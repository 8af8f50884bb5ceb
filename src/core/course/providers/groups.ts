import { inject, Service } from '@angular/core';
import { TranslateService } from '@ngx-translate/core';

import { CoreSite, CoreSiteWSPreSets } from '@providers/site';
import { CoreCoursesProvider } from '@core/courses/providers/courses';
import { makeSingleton } from '@singletons/core.singletons';

import { CoreCourseProvider } from './course';
import { GroupMode } from './groups-constants';
import { CoreSitesProvider } from '@providers/sites';
import { getCachePreSets } from '@providers/sites/reading-strategies';
import { CoreTextUtilsProvider } from '@providers/utils/text';

export interface CoreGroup {
    id: number;
    name: string;
    description?: string;
    descriptionformat?: number;
    idnumber?: string;
    courseid?: number;
}

/** The groups that a user may choose in an activity. */
export interface CoreGroupGetActivityAllowedGroupsResponse {
    groups: CoreGroup[];
    /** Whether the user sees every group. Older sites don't say. */
    canaccessallgroups?: boolean;
}

/** What the group selector of an activity offers. */
export interface CoreGroupInfo {
    groups: CoreGroup[];
    separateGroups: boolean;
    visibleGroups: boolean;
    /** 0 stands for all participants, or no groups. */
    defaultGroupId: number;
}

const GROUPS_SHAPE = { groups: [{ id: 0, name: '' }] } as const;

/** Reads the groups of an account's user. Without a site id, operations are about the current account. */
@Service()
export class CoreGroupsProvider {
    static readonly SEPARATEGROUPS = GroupMode.separate;
    static readonly VISIBLEGROUPS = GroupMode.visible;

    private static readonly ROOT_CACHE_KEY = 'CoreGroups:';
    private static readonly USER_GROUPS_CACHE_KEY = `${CoreGroupsProvider.ROOT_CACHE_KEY}UserGroups:`;

    private readonly sites = inject(CoreSitesProvider);
    private readonly courses = inject(CoreCoursesProvider);
    private readonly textUtils = inject(CoreTextUtilsProvider);
    private readonly translate = inject(TranslateService);

    async activityHasGroups(cmId: number, siteId?: string, ignoreCache?: boolean): Promise<boolean> {
        return this.isGroupMode(await this.getActivityGroupMode(cmId, siteId, ignoreCache));
    }

    async getActivityGroupMode(cmId: number, siteId?: string, ignoreCache?: boolean): Promise<number> {
        const site = await this.sites.getSite(siteId);
        const { groupmode } = await site.read<{ groupmode: number }>(
            'core_group_get_activity_groupmode',
            { cmid: cmId },
            { ...this.getPreSets(this.getGroupModeCacheKey(cmId), ignoreCache), shape: { groupmode: 0 } },
        );

        return groupmode;
    }

    async getActivityAllowedGroups(
        cmId: number,
        userId?: number,
        siteId?: string,
        ignoreCache?: boolean,
    ): Promise<CoreGroupGetActivityAllowedGroupsResponse> {
        const site = await this.sites.getSite(siteId);
        const user = userId || site.getUserId();
        const allowed = await site.read<CoreGroupGetActivityAllowedGroupsResponse>(
            'core_group_get_activity_allowed_groups',
            { cmid: cmId, userid: user },
            { ...this.getPreSets(this.getAllowedGroupsCacheKey(cmId, user), ignoreCache), shape: GROUPS_SHAPE },
        );

        return { ...allowed, groups: this.withReadableNames(allowed.groups) };
    }

    /** The allowed groups, or none if the activity does not use groups. */
    async getActivityAllowedGroupsIfEnabled(
        cmId: number,
        userId?: number,
        siteId = this.sites.getCurrentSiteId(),
        ignoreCache?: boolean,
    ): Promise<CoreGroupGetActivityAllowedGroupsResponse> {
        return (await this.activityHasGroups(cmId, siteId, ignoreCache))
            ? this.getActivityAllowedGroups(cmId, userId, siteId, ignoreCache)
            : { groups: [] };
    }

    async getActivityGroupInfo(
        cmId: number,
        _addAllParts?: boolean,
        userId?: number,
        siteId = this.sites.getCurrentSiteId(),
        ignoreCache?: boolean,
    ): Promise<CoreGroupInfo> {
        const mode = await this.getActivityGroupMode(cmId, siteId, ignoreCache);
        const { groups, canaccessallgroups } = this.isGroupMode(mode)
            ? await this.getActivityAllowedGroups(cmId, userId, siteId, ignoreCache)
            : { groups: [] };

        if (!groups.length) {
            return { groups: [], separateGroups: false, visibleGroups: false, defaultGroupId: 0 };
        }

        const visibleGroups = mode === CoreGroupsProvider.VISIBLEGROUPS;
        const allParticipants: CoreGroup[] =
            (canaccessallgroups ?? visibleGroups) ? [{ id: 0, name: this.translate.instant('core.allparticipants') }] : [];
        const offered = [...allParticipants, ...groups];

        return { groups: offered, separateGroups: !visibleGroups, visibleGroups, defaultGroupId: offered[0].id };
    }

    /** The group to show: the given one if it is still offered. */
    validateGroupId(groupId: number, groupInfo: CoreGroupInfo): number {
        // Ids from links are texts.
        const isOffered = Number(groupId) > 0 && groupInfo.groups.some(({ id }) => Number(id) === Number(groupId));

        return isOffered ? groupId : groupInfo.defaultGroupId;
    }

    /** @param courseId 0 for all courses. */
    async getUserGroupsInCourse(courseId: number, siteId?: string, userId?: number): Promise<CoreGroup[]> {
        const site = await this.sites.getSite(siteId);
        const user = userId || site.getUserId();
        const { groups } = await site.read<{ groups: CoreGroup[] }>(
            'core_group_get_course_user_groups',
            { userid: user, courseid: courseId },
            {
                ...this.getPreSets(this.getUserGroupsInCourseCacheKey(courseId, user)),
                shape: GROUPS_SHAPE,
                standIn: () => this.findAmongAll(site, courseId, user),
            },
        );

        return this.withReadableNames(groups);
    }

    async getUserGroups(courses: ({ id: number } | number)[], siteId?: string, userId?: number): Promise<CoreGroup[]> {
        const account = siteId ?? this.sites.getCurrentSiteId();
        const lists = await Promise.all(
            courses.map((course) => this.getUserGroupsInCourse(this.getCourseId(course), account, userId)),
        );

        return lists.flat();
    }

    /** The groups of the account's user in all courses. */
    async getAllUserGroups(siteId?: string): Promise<CoreGroup[]> {
        const site = await this.sites.getSite(siteId);
        if (this.canReadAllAtOnce(site)) {
            return this.getUserGroupsInCourse(0, site.getId());
        }

        const courses = await this.courses.getUserCourses(false, site.getId());

        return this.getUserGroups([...courses, site.getSiteHomeId()], site.getId());
    }

    async invalidateActivityGroupMode(cmId: number, siteId?: string): Promise<void> {
        const site = await this.sites.getSite(siteId);
        await site.invalidateWsCacheForKey(this.getGroupModeCacheKey(cmId));
    }

    async invalidateActivityAllowedGroups(cmId: number, userId?: number, siteId?: string): Promise<void> {
        const site = await this.sites.getSite(siteId);
        await site.invalidateWsCacheForKey(this.getAllowedGroupsCacheKey(cmId, userId || site.getUserId()));
    }

    async invalidateActivityGroupInfo(cmId: number, userId?: number, siteId?: string): Promise<void> {
        await Promise.all([
            this.invalidateActivityAllowedGroups(cmId, userId, siteId),
            this.invalidateActivityGroupMode(cmId, siteId),
        ]);
    }

    async invalidateUserGroupsInCourse(courseId: number, siteId?: string, userId?: number): Promise<void> {
        const site = await this.sites.getSite(siteId);
        await site.invalidateWsCacheForKey(this.getUserGroupsInCourseCacheKey(courseId, userId || site.getUserId()));
    }

    async invalidateUserGroups(courses: ({ id: number } | number)[], siteId?: string, userId?: number): Promise<void> {
        await Promise.all(courses.map((course) => this.invalidateUserGroupsInCourse(this.getCourseId(course), siteId, userId)));
    }

    async invalidateAllUserGroups(siteId?: string): Promise<void> {
        const site = await this.sites.getSite(siteId);

        await (this.canReadAllAtOnce(site)
            ? this.invalidateUserGroupsInCourse(0, site.getId())
            : site.invalidateWsCacheForKeyStartingWith(CoreGroupsProvider.USER_GROUPS_CACHE_KEY));
    }

    /** The groups of one course out of those of all, if these name their courses. */
    private findAmongAll(site: CoreSite, courseId: number, userId: number): Promise<{ groups: CoreGroup[] } | undefined> {
        const allKey = this.getUserGroupsInCourseCacheKey(0, userId);

        return site.findStored(allKey, `"courseid":${courseId}`, (answer: { groups: CoreGroup[] }, cacheKey) => {
            const groups = answer.groups.filter(({ courseid }) => courseid === courseId);

            return cacheKey === allKey && groups.length ? { groups } : undefined;
        });
    }

    private canReadAllAtOnce(site: CoreSite): boolean {
        return site.isVersionGreaterEqualThan('3.6');
    }

    private withReadableNames(groups: CoreGroup[]): CoreGroup[] {
        return groups.map((group) => ({ ...group, name: this.textUtils.readName(group.name) }));
    }

    private isGroupMode(mode: number): boolean {
        return mode === CoreGroupsProvider.SEPARATEGROUPS || mode === CoreGroupsProvider.VISIBLEGROUPS;
    }

    private getCourseId(course: { id: number } | number): number {
        return typeof course === 'number' ? course : course.id;
    }

    private getPreSets(cacheKey: string, ignoreCache = false): CoreSiteWSPreSets {
        return {
            cacheKey,
            component: CoreCourseProvider.COMPONENT,
            updateFrequency: CoreSite.FREQUENCY_RARELY,
            ...getCachePreSets(ignoreCache),
        };
    }

    private getGroupModeCacheKey(cmId: number): string {
        return `${CoreGroupsProvider.ROOT_CACHE_KEY}groupmode:${cmId}`;
    }

    private getAllowedGroupsCacheKey(cmId: number, userId: number): string {
        return `${CoreGroupsProvider.ROOT_CACHE_KEY}allowedgroups:${cmId}:${userId}`;
    }

    private getUserGroupsInCourseCacheKey(courseId: number, userId: number): string {
        return `${CoreGroupsProvider.USER_GROUPS_CACHE_KEY}${courseId}:${userId}`;
    }
}

export class CoreGroups extends makeSingleton(CoreGroupsProvider) {}
