import { inject, Service } from '@angular/core';

import { CoreError } from '@classes/error';
import { CoreSite, CoreSiteReadPreSets } from '@providers/site';
import { CorePushNotificationsProvider } from '@core/pushnotifications/providers/pushnotifications';
import { CoreFilepoolFiles } from '@providers/filepool/files';
import { CoreLoggerProvider } from '@providers/logger';
import { CoreSitesProvider } from '@providers/sites';
import { getCachePreSets } from '@providers/sites/reading-strategies';
import { inParts, toParts } from '@providers/utils/promises';
import { CoreUtilsProvider } from '@providers/utils/utils';
import { CoreWSError } from '@providers/ws';
import { makeSingleton } from '@singletons/core.singletons';

import { CoreUserPreferences } from './preferences';
import {
    CoreUserBasicData,
    CoreUserParticipants,
    CoreUserPreferenceChange,
    CoreUserProfile,
    CoreUserProfileRefreshedData,
} from './records';

const USERS_TABLE = 'users';
/** How many people one request asks about. */
const TOGETHER = 100;
const USERS_SHAPE = [{ id: 0, fullname: '' }] as const;

declare module '@providers/events' {
    interface CoreEventsData {
        [CoreUserProvider.PROFILE_REFRESHED]: CoreUserProfileRefreshedData;
        [CoreUserProvider.PROFILE_PICTURE_UPDATED]: { userId: number; picture: string };
    }
}

/** Reads people and their preferences, and keeps names and pictures of everyone met for when there is no network. */
@Service()
export class CoreUserProvider {
    static readonly ROOT_CACHE_KEY = 'bvUser:';
    /** Page size of lists of participants. */
    static readonly PARTICIPANTS_LIST_LIMIT = 50;
    static readonly PROFILE_REFRESHED = 'CoreUserProfileRefreshed';
    static readonly PROFILE_PICTURE_UPDATED = 'CoreUserProfilePictureUpdated';

    private readonly filepool = inject(CoreFilepoolFiles);
    private readonly logger = inject(CoreLoggerProvider).getInstance('CoreUserProvider');
    private readonly preferences = inject(CoreUserPreferences);
    private readonly pushNotifications = inject(CorePushNotificationsProvider);
    private readonly sites = inject(CoreSitesProvider);
    private readonly utils = inject(CoreUtilsProvider);

    constructor() {
        void this.sites.registerSiteSchema({
            name: 'CoreUserProvider',
            version: 1,
            canBeCleared: [USERS_TABLE],
            tables: [
                {
                    name: USERS_TABLE,
                    columns: [
                        { name: 'id', type: 'INTEGER', primaryKey: true },
                        { name: 'fullname', type: 'TEXT' },
                        { name: 'profileimageurl', type: 'TEXT' },
                    ],
                },
            ],
        });
    }

    // Profiles.

    /** @param forceLocal Whether the stored name and picture will do, so that no request is made for them. */
    async getProfile(userId: number, courseId?: number, forceLocal = false, siteId?: string): Promise<CoreUserProfile> {
        siteId = siteId || this.sites.getCurrentSiteId();
        const fromSite = () => this.getUserFromWS(userId, courseId, siteId);
        const stored = () => this.getUserFromLocalDb(userId, siteId);

        return forceLocal ? stored().catch(fromSite) : fromSite().catch(stored);
    }

    async getUserFromWS(userId: number, courseId?: number, siteId?: string): Promise<CoreUserProfile> {
        const site = await this.sites.getSite(siteId);
        const cacheKey = this.getUserCacheKey(userId);
        const preSets = {
            cacheKey,
            updateFrequency: CoreSite.FREQUENCY_RARELY,
            shape: USERS_SHAPE,
            // The profile may have been read in another course, or outside of all. What the user is there is not what they are here.
            standIn: () =>
                site.findStored(cacheKey, String(userId), (users: CoreUserProfile[]) => {
                    const user = users.find(({ id }) => id === userId);

                    return user && [{ ...user, roles: undefined, groups: undefined }];
                }),
        };
        const [user] = await this.readUsers([userId], courseId, site, preSets);
        if (!user) {
            throw CoreWSError.refused('Cannot retrieve user info.');
        }
        if (user.country) {
            user.country = this.utils.getCountryName(user.country);
        }
        this.keep([user], site.getId());

        return user;
    }

    /** The names and pictures of many, by their ids, in few requests. Who cannot be asked about is left out. Never fails. */
    async getNamesAndPictures(
        userIds: readonly number[],
        courseId?: number,
        siteId?: string,
    ): Promise<Map<number, CoreUserBasicData>> {
        const site = await this.sites.getSite(siteId);
        const ids = [...new Set(userIds.map(Number))];
        const found = new Map<number, CoreUserBasicData>();
        const add = (users: CoreUserBasicData[]) => users.forEach((user) => found.set(Number(user.id), user));
        add(await this.getStored(ids, site).catch(() => []));
        const missing = ids.filter((id) => !found.has(id));
        const parts = toParts(missing, TOGETHER);
        await inParts(parts, async (part) => add(await this.readNamesAndPictures(part, courseId, site)), 4);

        // By the ids as they were given: some sites send them as texts.
        return new Map(userIds.flatMap((id) => (found.has(Number(id)) ? [[id, found.get(Number(id))!]] : [])));
    }

    async getUserFromLocalDb(userId: number, siteId?: string): Promise<CoreUserBasicData> {
        const [user] = await this.getStored([userId], await this.sites.getSite(siteId));
        if (!user) {
            throw new CoreError();
        }

        return user;
    }

    async invalidateUserCache(userId: number, siteId?: string): Promise<void> {
        const site = await this.sites.getSite(siteId);

        return site.invalidateWsCacheForKey(this.getUserCacheKey(userId));
    }

    async storeUser(userId: number, fullname: string, avatar?: string, siteId?: string): Promise<void> {
        const db = await this.sites.getSiteDb(siteId);
        await db.insertRecord(USERS_TABLE, { id: userId, fullname, profileimageurl: avatar });
    }

    /** Records without an id are left out. */
    async storeUsers(
        users: readonly { id?: number | string; fullname?: string; profileimageurl?: string }[],
        siteId?: string,
    ): Promise<void> {
        const rows = users
            .map(({ id, fullname, profileimageurl }) => ({ id: parseInt(String(id), 10), fullname, profileimageurl }))
            .filter(({ id }) => !isNaN(id));
        const db = await this.sites.getSiteDb(siteId);
        await db.insertRecords(USERS_TABLE, rows);
    }

    async deleteStoredUser(userId: number, siteId?: string): Promise<void> {
        if (typeof userId !== 'number' || isNaN(userId)) {
            throw new CoreError();
        }
        const site = await this.sites.getSite(siteId);
        await Promise.all([
            this.invalidateUserCache(userId, site.getId()),
            site.getDb().deleteRecords(USERS_TABLE, { id: userId }),
        ]);
    }

    // Participants.

    async getParticipants(
        courseId: number,
        limitFrom = 0,
        limitNumber = CoreUserProvider.PARTICIPANTS_LIST_LIMIT,
        siteId?: string,
        ignoreCache = false,
    ): Promise<CoreUserParticipants> {
        const site = await this.sites.getSite(siteId);
        const participants = await site.read<CoreUserProfile[]>(
            'core_enrol_get_enrolled_users',
            {
                courseid: courseId,
                options: [
                    { name: 'limitfrom', value: limitFrom },
                    { name: 'limitnumber', value: limitNumber },
                    { name: 'sortby', value: 'siteorder' },
                ],
            },
            {
                cacheKey: this.getParticipantsListCacheKey(courseId),
                shape: USERS_SHAPE,
                updateFrequency: CoreSite.FREQUENCY_RARELY,
                ...getCachePreSets(ignoreCache),
            },
        );
        this.keep(participants, site.getId());

        return { participants, canLoadMore: participants.length >= limitNumber };
    }

    /** @param page From 0. */
    async searchParticipants(
        courseId: number,
        search: string,
        searchAnywhere = true,
        page = 0,
        perPage = CoreUserProvider.PARTICIPANTS_LIST_LIMIT,
        siteId?: string,
    ): Promise<CoreUserParticipants> {
        const site = await this.sites.getSite(siteId);
        const participants = await site.read<CoreUserProfile[]>(
            'core_enrol_search_users',
            { courseid: courseId, search, searchanywhere: searchAnywhere ? 1 : 0, page, perpage: perPage },
            { getFromCache: false, shape: USERS_SHAPE },
        );
        this.keep(participants, site.getId());

        return { participants, canLoadMore: participants.length >= perPage };
    }

    async invalidateParticipantsList(courseId: number, siteId?: string): Promise<void> {
        const site = await this.sites.getSite(siteId);

        return site.invalidateWsCacheForKey(this.getParticipantsListCacheKey(courseId));
    }

    /** Whether the user may see who takes part in the course. */
    async isPluginEnabledForCourse(courseId: number, siteId?: string): Promise<boolean> {
        if (!courseId) {
            throw new CoreError();
        }

        // The list asks the same, so that it shows at once, and what it read serves here without a connection.
        return this.utils.promiseWorks(this.getParticipants(courseId, 0, undefined, siteId));
    }

    canSearchParticipantsInSite(): boolean {
        return this.sites.wsAvailableInCurrentSite('core_enrol_search_users');
    }

    async logParticipantsView(courseId: number, siteId?: string): Promise<unknown> {
        const site = await this.sites.getSite(siteId);

        return site.write('core_user_view_user_list', { courseid: courseId });
    }

    // Prefetch.

    /** Fetches profiles with their pictures. Never fails. */
    async prefetchProfiles(userIds: readonly (number | string | null)[], courseId?: number, siteId?: string): Promise<void> {
        siteId = siteId || this.sites.getCurrentSiteId();
        const ids = new Set(userIds.map(Number).filter((id) => id > 0));
        const profiles = await inParts([...ids], (id) =>
            this.getProfile(id, courseId, false, siteId).catch((error: unknown) => {
                this.logger.warn(`Ignore error when prefetching user ${id}`, error);

                return {};
            }),
        );
        await this.prefetchUserAvatars<'profileimageurl'>(profiles, 'profileimageurl', siteId);
    }

    /** Fetches the pictures whose addresses stand in a property of the entries. Never fails. */
    async prefetchUserAvatars<Name extends string>(
        entries: readonly { [property in Name]?: string | null }[],
        propertyName: Name,
        siteId?: string,
    ): Promise<void> {
        siteId = siteId || this.sites.getCurrentSiteId();
        const urls = new Map(entries.map((entry) => [entry[propertyName], entry]));
        await Promise.all(
            [...urls].map(async ([url, entry]) => {
                if (url) {
                    await this.filepool.addToQueueByUrl({ siteId, url }).catch((error: unknown) => {
                        this.logger.warn(`Ignore error when prefetching user avatar ${url}`, entry, error);
                    });
                }
            }),
        );
    }

    // Pictures and views.

    /**
     * Gives the address of the new picture.
     *
     * @param draftItemId Where the picture was uploaded to.
     */
    async changeProfilePicture(draftItemId: number, userId: number): Promise<string> {
        const site = await this.sites.getSite();
        const { success, profileimageurl } = await site.write<{ success: boolean; profileimageurl?: string }>(
            'core_user_update_picture',
            { draftitemid: draftItemId, delete: 0, userid: userId },
        );
        if (!success) {
            throw new CoreError();
        }

        return profileimageurl ?? '';
    }

    isUpdatePictureDisabledInSite(site = this.sites.getCurrentSite()): boolean {
        return site?.isFeatureDisabled('CoreUserDelegate_picture') ?? false;
    }

    /** Tells the site that a profile was seen. Its error codes say whether the user is deleted, or not in the course. */
    async logView(userId: number, courseId?: number, name?: string): Promise<unknown> {
        const site = await this.sites.getSite();
        const wsName = 'core_user_view_user_profile';
        void this.pushNotifications.logViewEvent(userId, name, 'user', wsName, { courseid: courseId }, site.getId());

        return site.write(wsName, { userid: userId, ...(courseId ? { courseid: courseId } : {}) });
    }

    // Preferences.

    /** The user's choice, or null. Also known without a network once it was read. */
    getUserPreference(name: string, siteId?: string): Promise<string | null> {
        return this.preferences.get(name, siteId);
    }

    /**
     * Fails when the site refused the change, and when it was not reached, although the change is kept then and sent later.
     *
     * @param value Null unsets the preference.
     */
    setUserPreference(name: string, value: string | number | null, siteId?: string): Promise<void> {
        return this.preferences.set(name, value, siteId);
    }

    invalidateUserPreference(name: string, siteId?: string): Promise<void> {
        return this.preferences.invalidate(name, siteId);
    }

    /** @param disableNotifications Switches all notifications off or on, when given. */
    updateUserPreferences(
        preferences: readonly CoreUserPreferenceChange[],
        disableNotifications?: boolean,
        userId?: number,
        siteId?: string,
    ): Promise<void> {
        return this.preferences.update(preferences, disableNotifications, userId, siteId);
    }

    /** @param value Null unsets the preference. */
    updateUserPreference(name: string, value: string | number | null, siteId?: string): Promise<void> {
        return this.updateUserPreferences([{ type: name, value }], undefined, undefined, siteId);
    }

    protected getUserCacheKey(userId: number): string {
        return `${CoreUserProvider.ROOT_CACHE_KEY}data:${userId}`;
    }

    protected getParticipantsListCacheKey(courseId: number): string {
        return `${CoreUserProvider.ROOT_CACHE_KEY}list:${courseId}`;
    }

    private async getStored(userIds: number[], site: CoreSite): Promise<CoreUserBasicData[]> {
        const stored = await site.getDb().getRecordsList<CoreUserBasicData>(USERS_TABLE, 'id', userIds);
        const id = site.getUserId();
        const { fullname, userpictureurl: profileimageurl } = site.getInfo() ?? {};
        const isMissing = userIds.some((wanted) => Number(wanted) === id) && !stored.some((user) => user.id === id);

        // Nobody has to meet themselves first.
        return isMissing && fullname ? [...stored, { id, fullname, profileimageurl }] : stored;
    }

    private async readNamesAndPictures(
        userIds: number[],
        courseId: number | undefined,
        site: CoreSite,
    ): Promise<CoreUserProfile[]> {
        const read = (ids: number[], course?: number) =>
            this.readUsers(ids, course, site, { shape: USERS_SHAPE, saveToCache: false });
        let users: CoreUserProfile[] = [];
        try {
            users = await read(userIds, courseId).catch((error): CoreUserProfile[] => {
                if (this.utils.isWebServiceError(error)) {
                    return [];
                }
                throw error;
            });
            // Sites leave out one who has left the course, or refuse all because of that one.
            const missing = userIds.filter((userId) => !users.some(({ id }) => Number(id) === userId));
            if (courseId && missing.length) {
                users = users.concat(await read(missing));
            }
        } catch {
            // Those who were found are worth having.
        }
        this.keep(users, site.getId());

        return users;
    }

    /** What they are in a course, or outside of all. */
    private readUsers(
        userIds: number[],
        courseId: number | undefined,
        site: CoreSite,
        preSets: CoreSiteReadPreSets<CoreUserProfile[]>,
    ): Promise<CoreUserProfile[]> {
        return courseId && courseId !== site.getSiteHomeId()
            ? site.read(
                  'core_user_get_course_user_profiles',
                  { userlist: userIds.map((userid) => ({ userid, courseid: courseId })) },
                  preSets,
              )
            : site.read('core_user_get_users_by_field', { field: 'id', values: userIds }, preSets);
    }

    /** Stores users beside the work at hand, which does not depend on it. */
    private keep(users: CoreUserProfile[], siteId: string): void {
        this.storeUsers(users, siteId).catch((error: unknown) => this.logger.warn('Users could not be stored.', error));
    }
}

export class CoreUser extends makeSingleton(CoreUserProvider) {}
