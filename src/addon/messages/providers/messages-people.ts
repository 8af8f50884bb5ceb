import { CoreError } from '@classes/error';
import { CoreSite } from '@providers/site';
import { CoreSitesReadingStrategy } from '@providers/sites/records';
import { CoreWSError, CoreWSErrorFields } from '@providers/ws/error';

import { AddonMessagesConversations } from './messages-conversations';
import { AddonMessagesSite } from './messages-site';
import type { AddonMessagesContacts, AddonMessagesMember, AddonMessagesMemberChange, AddonMessagesPreferences } from './records';

const MEMBERS_SHAPE = [{ id: 0, fullname: '' }] as const;

/** Sites refuse some changes with a warning in an answer that looks like any other; older ones answer with nothing but warnings. */
function checkWarnings(answer: { warnings?: CoreWSErrorFields[] } | CoreWSErrorFields[] | null): void {
    const [warning] = (Array.isArray(answer) ? answer : answer?.warnings) ?? [];
    if (warning) {
        throw new CoreWSError(warning);
    }
}

/** Contacts, requests to become one, and who may write to whom. */
export abstract class AddonMessagesPeople extends AddonMessagesConversations {
    /** Only for sites without conversations: elsewhere people are asked first. */
    async addContact(userId: number, siteId?: string): Promise<void> {
        const site = await this.sites.getSite(siteId);
        checkWarnings(await site.write('core_message_create_contacts', { userids: [userId] }, { responseExpected: false }));
        await this.utils.ignoreErrors(this.invalidateAllContactsCache(site.getUserId(), site.getId()));
    }

    async removeContact(userId: number, siteId?: string): Promise<void> {
        const site = await this.sites.getSite(siteId);
        await site.write('core_message_delete_contacts', { userids: [userId] }, { responseExpected: false });
        if (this.isGroupMessagingEnabled(site)) {
            await this.announceChange(userId, 'contactRemoved', site);
        } else {
            await this.utils.ignoreErrors(this.invalidateContactsCache(site.getId()));
        }
    }

    async blockContact(userId: number, siteId?: string): Promise<void> {
        const site = await this.sites.getSite(siteId);
        if (site.wsAvailable('core_message_block_user')) {
            const data = { userid: site.getUserId(), blockeduserid: userId };
            await site.write('core_message_block_user', data, { responseExpected: false });
        } else {
            checkWarnings(await site.write('core_message_block_contacts', { userids: [userId] }, { responseExpected: false }));
        }
        await this.announceChange(userId, 'userBlocked', site);
    }

    async unblockContact(userId: number, siteId?: string): Promise<void> {
        const site = await this.sites.getSite(siteId);
        if (site.wsAvailable('core_message_unblock_user')) {
            const data = { userid: site.getUserId(), unblockeduserid: userId };
            await site.write('core_message_unblock_user', data, { responseExpected: false });
        } else {
            await site.write('core_message_unblock_contacts', { userids: [userId] }, { responseExpected: false });
        }
        await this.announceChange(userId, 'userUnblocked', site);
    }

    async createContactRequest(userId: number, siteId?: string): Promise<void> {
        const site = await this.sites.getSite(siteId);
        const data = { userid: site.getUserId(), requesteduserid: userId };
        checkWarnings(await site.write('core_message_create_contact_request', data, { responseExpected: false }));
        await this.announceChange(userId, 'contactRequestCreated', site);
    }

    /** @param userId Who asked. */
    async confirmContactRequest(userId: number, siteId?: string): Promise<void> {
        const site = await this.sites.getSite(siteId);
        const data = { userid: userId, requesteduserid: site.getUserId() };
        await site.write('core_message_confirm_contact_request', data, { responseExpected: false });
        await Promise.allSettled([this.invalidateContactsCache(site.getId()), this.refreshContactRequestsCount(site.getId())]);
        await this.announceChange(userId, 'contactRequestConfirmed', site);
    }

    /** @param userId Who asked. */
    async declineContactRequest(userId: number, siteId?: string): Promise<void> {
        const site = await this.sites.getSite(siteId);
        const data = { userid: userId, requesteduserid: site.getUserId() };
        await site.write('core_message_decline_contact_request', data, { responseExpected: false });
        await this.utils.ignoreErrors(this.refreshContactRequestsCount(site.getId()));
        await this.announceChange(userId, 'contactRequestDeclined', site);
    }

    /** Contacts of sites without conversations. */
    async getContacts(siteId?: string): Promise<AddonMessagesContacts> {
        const site = await this.sites.getSite(siteId);
        const answer = await site.read<Partial<AddonMessagesContacts>>(
            'core_message_get_contacts',
            {},
            {
                cacheKey: this.getCacheKeyForContacts(),
                updateFrequency: CoreSite.FREQUENCY_OFTEN,
                shape: { 'online?': MEMBERS_SHAPE, 'offline?': MEMBERS_SHAPE, 'strangers?': MEMBERS_SHAPE },
            },
        );
        // Some "people" are the site itself.
        const getReal = (users: AddonMessagesMember[] = []) => users.filter(({ id }) => id > 0);

        return { online: getReal(answer.online), offline: getReal(answer.offline), strangers: getReal(answer.strangers) };
    }

    async getBlockedContacts(siteId?: string): Promise<{ users: AddonMessagesMember[] }> {
        const site = await this.sites.getSite(siteId);
        const userid = site.getUserId();

        return site.read<{ users: AddonMessagesMember[] }>(
            'core_message_get_blocked_users',
            { userid },
            {
                cacheKey: this.getCacheKeyForBlockedContacts(userid),
                updateFrequency: CoreSite.FREQUENCY_OFTEN,
                shape: { users: MEMBERS_SHAPE },
            },
        );
    }

    /** The contacts with those who are blocked, as far as the site tells. */
    async getAllContacts(siteId?: string): Promise<Required<AddonMessagesContacts>> {
        const site = await this.sites.getSite(siteId);
        const [contacts, { users: blocked }] = await Promise.all([
            this.getContacts(site.getId()),
            this.getBlockedContacts(site.getId()).catch(() => ({ users: [] })),
        ]);
        const all = { ...contacts, blocked };
        this.keepUsers(Object.values(all).flat(), site.getId());

        return all;
    }

    /** One page of the contacts. */
    async getUserContacts(
        limitFrom = 0,
        limitNum = AddonMessagesSite.LIMIT_CONTACTS,
        siteId?: string,
        readingStrategy?: CoreSitesReadingStrategy,
    ): Promise<{ contacts: AddonMessagesMember[]; canLoadMore: boolean }> {
        const cacheKey = this.getCacheKeyForUserContacts();
        const [contacts, canLoadMore] = await this.readPeople(
            'get_user_contacts',
            cacheKey,
            limitFrom,
            limitNum,
            siteId,
            readingStrategy,
        );

        return { contacts, canLoadMore };
    }

    /** One page of the people who ask the user to become a contact. */
    async getContactRequests(
        limitFrom = 0,
        limitNum = AddonMessagesSite.LIMIT_CONTACTS,
        siteId?: string,
        readingStrategy?: CoreSitesReadingStrategy,
    ): Promise<{ requests: AddonMessagesMember[]; canLoadMore: boolean }> {
        const cacheKey = this.getCacheKeyForContactRequests();
        const [requests, canLoadMore] = await this.readPeople(
            'get_contact_requests',
            cacheKey,
            limitFrom,
            limitNum,
            siteId,
            readingStrategy,
        );

        return { requests, canLoadMore };
    }

    /** How many people ask. Tells the event too. */
    async getContactRequestsCount(siteId?: string): Promise<number> {
        const site = await this.sites.getSite(siteId);
        const answer = await site.read<number>(
            'core_message_get_received_contact_requests_count',
            { userid: site.getUserId() },
            { cacheKey: this.getCacheKeyForContactRequestsCount(), typeExpected: 'number' },
        );
        const count = Number(answer);
        this.events.trigger(AddonMessagesSite.CONTACT_REQUESTS_COUNT_EVENT, { count }, site.getId());

        return count;
    }

    async refreshContactRequestsCount(siteId?: string): Promise<number> {
        siteId = siteId || this.sites.getCurrentSiteId();
        await this.invalidateContactRequestsCountCache(siteId);

        return this.getContactRequestsCount(siteId);
    }

    /** What the user and another person are to each other. */
    async getMemberInfo(
        otherUserId: number,
        siteId?: string,
        userId?: number,
        readingStrategy?: CoreSitesReadingStrategy,
    ): Promise<AddonMessagesMember> {
        const site = await this.sites.getSite(siteId);
        userId ??= site.getUserId();
        const [member] = await site.read<AddonMessagesMember[]>(
            'core_message_get_member_info',
            { referenceuserid: userId, userids: [otherUserId], includecontactrequests: 1, includeprivacyinfo: 1 },
            {
                cacheKey: this.getCacheKeyForMemberInfo(userId, otherUserId),
                updateFrequency: CoreSite.FREQUENCY_OFTEN,
                shape: MEMBERS_SHAPE,
                ...this.sites.getReadingStrategyPreSets(readingStrategy),
            },
        );
        if (!member) {
            throw new CoreError();
        }

        return member;
    }

    async isBlocked(userId: number, siteId?: string): Promise<boolean> {
        if (await this.isGroupMessagingEnabledInSite(siteId)) {
            return !!(await this.getMemberInfo(userId, siteId)).isblocked;
        }
        const { users } = await this.getBlockedContacts(siteId);

        return users.some(({ id }) => Number(id) === userId);
    }

    async isContact(userId: number, siteId?: string): Promise<boolean> {
        if (await this.isGroupMessagingEnabledInSite(siteId)) {
            return !!(await this.getMemberInfo(userId, siteId)).iscontact;
        }
        const { online, offline } = await this.getContacts(siteId);

        return [...online, ...offline].some(({ id }) => Number(id) === userId);
    }

    async getMessagePreferences(siteId?: string, readingStrategy?: CoreSitesReadingStrategy): Promise<AddonMessagesPreferences> {
        const site = await this.sites.getSite(siteId);
        const { preferences, blocknoncontacts } = await site.read<{
            preferences: Omit<AddonMessagesPreferences, 'blocknoncontacts'>;
            blocknoncontacts: number;
        }>(
            'core_message_get_user_message_preferences',
            {},
            {
                cacheKey: this.getMessagePreferencesCacheKey(),
                updateFrequency: CoreSite.FREQUENCY_SOMETIMES,
                shape: { preferences: { components: [{ notifications: [{ preferencekey: '', processors: [] }] }] } },
                ...this.sites.getReadingStrategyPreSets(readingStrategy),
            },
        );

        return { ...preferences, blocknoncontacts };
    }

    invalidateMessagePreferences(siteId?: string): Promise<void> {
        return this.invalidate(() => this.getMessagePreferencesCacheKey(), siteId);
    }

    invalidateContactsCache(siteId?: string): Promise<void> {
        return this.invalidate(() => this.getCacheKeyForContacts(), siteId);
    }

    /** What `getAllContacts` reads. */
    async invalidateAllContactsCache(userId: number, siteId?: string): Promise<void> {
        const keys = [this.getCacheKeyForContacts(), this.getCacheKeyForBlockedContacts(userId)];
        await (await this.sites.getSite(siteId)).invalidateMultipleWsCacheForKey(keys);
    }

    invalidateUserContacts(siteId?: string): Promise<void> {
        return this.invalidate(() => this.getCacheKeyForUserContacts(), siteId);
    }

    invalidateContactRequestsCache(siteId?: string): Promise<void> {
        return this.invalidate(() => this.getCacheKeyForContactRequests(), siteId);
    }

    invalidateContactRequestsCountCache(siteId?: string): Promise<void> {
        return this.invalidate(() => this.getCacheKeyForContactRequestsCount(), siteId);
    }

    invalidateMemberInfo(otherUserId: number, siteId?: string, userId?: number): Promise<void> {
        return this.invalidate((site) => this.getCacheKeyForMemberInfo(userId ?? site.getUserId(), otherUserId), siteId);
    }

    /** Keeps names and pictures for when there is no network. Nobody waits for that. */
    protected keepUsers(users: readonly AddonMessagesMember[], siteId: string): void {
        void this.utils.ignoreErrors(this.users.storeUsers(users, siteId));
    }

    /** Tells screens what the site has taken, whether or not what is stored could be made old. */
    private async announceChange(userId: number, change: AddonMessagesMemberChange, site: CoreSite): Promise<void> {
        await this.invalidateAllMemberInfo(userId, site);
        this.events.trigger(AddonMessagesSite.MEMBER_INFO_CHANGED_EVENT, { userId, [change]: true }, site.getId());
    }

    /** Makes all old that tells what the user and another person are to each other. Never fails. */
    private async invalidateAllMemberInfo(userId: number, site: CoreSite): Promise<void> {
        const siteId = site.getId();
        await Promise.allSettled([
            this.invalidateMemberInfo(userId, siteId),
            this.invalidateUserContacts(siteId),
            this.invalidateContactRequestsCache(siteId),
            this.invalidateConversations(siteId),
            this.isGroupMessagingEnabled(site)
                ? this.invalidateConversationWith(userId, siteId)
                : this.invalidateAllContactsCache(site.getUserId(), siteId),
        ]);
    }

    private async invalidateConversationWith(userId: number, siteId: string): Promise<void> {
        const { id } = await this.getConversationBetweenUsers(userId, {
            siteId,
            readingStrategy: CoreSitesReadingStrategy.PreferCache,
        });
        await Promise.all([this.invalidateConversation(id, siteId), this.invalidateConversationMembers(id, siteId)]);
    }

    private async readPeople(
        method: string,
        cacheKey: string,
        limitFrom: number,
        limitNum: number,
        siteId?: string,
        readingStrategy?: CoreSitesReadingStrategy,
    ): Promise<[AddonMessagesMember[], boolean]> {
        const site = await this.sites.getSite(siteId);
        const found = await site.read<AddonMessagesMember[]>(
            `core_message_${method}`,
            { userid: site.getUserId(), limitfrom: limitFrom, limitnum: this.getLimit(limitNum) },
            {
                cacheKey,
                updateFrequency: CoreSite.FREQUENCY_OFTEN,
                shape: MEMBERS_SHAPE,
                ...this.sites.getReadingStrategyPreSets(readingStrategy),
            },
        );
        this.keepUsers(found, site.getId());

        return this.cutPage(found, limitNum);
    }
}
