import { inject } from '@angular/core';

import { CorePlatformHelperProvider } from '@core/platform/providers/platform-helper';
import { CoreUserProvider } from '@core/user/providers/user';
import { CoreAppProvider } from '@providers/app';
import { CoreEventsProvider } from '@providers/events';
import { CoreSite, CoreSiteWSPreSets } from '@providers/site';
import { CoreSitesProvider } from '@providers/sites';
import { CoreUtilsProvider } from '@providers/utils/utils';

import { AddonMessagesOfflineProvider } from './messages-offline';

/** What a site can do with messages, under which keys its answers are stored, and what all of messaging shares. */
export abstract class AddonMessagesSite {
    static readonly ROOT_CACHE_KEY = 'bvaMessages:';

    /** The newest message of a conversation is another one now. */
    static readonly NEW_MESSAGE_EVENT = 'addon_messages_new_message_event';
    static readonly READ_CHANGED_EVENT = 'addon_messages_read_changed_event';
    /** Asks the list beside an open conversation to open the one with a user. */
    static readonly OPEN_CONVERSATION_EVENT = 'addon_messages_open_conversation_event';
    static readonly SPLIT_VIEW_LOAD_EVENT = 'addon_messages_split_view_load_event';
    static readonly UPDATE_CONVERSATION_LIST_EVENT = 'addon_messages_update_conversation_list_event';
    static readonly MEMBER_INFO_CHANGED_EVENT = 'addon_messages_member_changed_event';
    static readonly UNREAD_CONVERSATION_COUNTS_EVENT = 'addon_messages_unread_conversation_counts_event';
    static readonly CONTACT_REQUESTS_COUNT_EVENT = 'addon_messages_contact_requests_count_event';

    /** How often an open conversation looks for what is new, in milliseconds. */
    static readonly POLL_INTERVAL = 10000;
    /** The desktop app's notifications of the system are stored with it. */
    static readonly PUSH_SIMULATION_COMPONENT = 'AddonMessagesPushSimulation';

    // Who may write to a user.
    static readonly MESSAGE_PRIVACY_COURSEMEMBER = 0;
    static readonly MESSAGE_PRIVACY_ONLYCONTACTS = 1;
    static readonly MESSAGE_PRIVACY_SITE = 2;

    static readonly MESSAGE_CONVERSATION_TYPE_INDIVIDUAL = 1;
    static readonly MESSAGE_CONVERSATION_TYPE_GROUP = 2;
    static readonly MESSAGE_CONVERSATION_TYPE_SELF = 3;

    /** The lists that people see, by type and whether they hold favourites. */
    static readonly LISTS = [
        [undefined, true],
        [2, false],
        [1, false],
    ] as const;

    // Page sizes.
    static readonly LIMIT_CONTACTS = 50;
    static readonly LIMIT_MESSAGES = 50;
    static readonly LIMIT_INITIAL_USER_SEARCH = 3;
    static readonly LIMIT_SEARCH = 50;

    static readonly NOTIFICATION_PREFERENCES_KEY = 'message_provider_brelvo_instantmessage';

    protected readonly app = inject(CoreAppProvider);
    protected readonly events = inject(CoreEventsProvider);
    protected readonly offline = inject(AddonMessagesOfflineProvider);
    protected readonly sites = inject(CoreSitesProvider);
    protected readonly users = inject(CoreUserProvider);
    protected readonly utils = inject(CoreUtilsProvider);
    private readonly platformHelper = inject(CorePlatformHelperProvider);

    // What a site can do. Without a site these are about the current one.

    async isPluginEnabled(siteId?: string): Promise<boolean> {
        return (await this.sites.getSite(siteId)).canUseAdvancedFeature('messaging');
    }

    /** Fails when the site has no messaging. */
    async isMessagingEnabledForSite(siteId?: string): Promise<void> {
        if (!(await this.isPluginEnabled(siteId))) {
            throw this.utils.createFakeWSError('core.notavailable', true);
        }
    }

    /** Whether the site has conversations and contact requests, rather than only messages from one user to another. */
    isGroupMessagingEnabled(site = this.sites.getCurrentSite()): boolean {
        return !!site?.wsAvailable('core_message_get_conversations');
    }

    async isGroupMessagingEnabledInSite(siteId?: string): Promise<boolean> {
        return this.isGroupMessagingEnabled(await this.sites.getSite(siteId));
    }

    isMessageCountEnabled(site = this.sites.getCurrentSite()): boolean {
        return !!site?.wsAvailable('core_message_get_unread_conversations_count');
    }

    isMuteConversationEnabled(site = this.sites.getCurrentSite()): boolean {
        return !!site?.wsAvailable('core_message_mute_conversations');
    }

    isSelfConversationEnabled(site = this.sites.getCurrentSite()): boolean {
        return !!site?.wsAvailable('core_message_get_self_conversation');
    }

    isSearchMessagesEnabled(site = this.sites.getCurrentSite()): boolean {
        return !!site?.wsAvailable('core_message_data_for_messagearea_search_messages');
    }

    isMarkAllMessagesReadEnabled(site = this.sites.getCurrentSite()): boolean {
        const what = this.isGroupMessagingEnabled(site) ? 'all_conversation_messages' : 'all_messages';

        return !!site?.wsAvailable(`core_message_mark_${what}_as_read`);
    }

    isMessagePreferencesEnabled(site = this.sites.getCurrentSite()): boolean {
        return !!site?.wsAvailable('core_message_get_user_message_preferences');
    }

    // Keys of stored answers.

    getCacheKeyForContacts(): string {
        return this.getKey('contacts');
    }

    getCacheKeyForBlockedContacts(userId: number): string {
        return this.getKey('blockedContacts', userId);
    }

    getCacheKeyForUserContacts(): string {
        return this.getKey('userContacts');
    }

    getCacheKeyForContactRequests(): string {
        return this.getKey('contactRequests');
    }

    getCacheKeyForContactRequestsCount(): string {
        return this.getKey('contactRequestsCount');
    }

    getCacheKeyForMemberInfo(userId: number, otherUserId: number): string {
        return this.getKey('memberInfo', userId, otherUserId);
    }

    getMessagePreferencesCacheKey(): string {
        return this.getKey('messagePreferences');
    }

    getCacheKeyForConversation(userId: number, conversationId: number): string {
        return this.getKey('conversation', userId, conversationId);
    }

    getCacheKeyForConversationBetweenUsers(userId: number, otherUserId: number): string {
        return this.getKey('conversationBetweenUsers', userId, otherUserId);
    }

    getCacheKeyForSelfConversation(userId: number): string {
        return this.getKey('selfConversation', userId);
    }

    getCacheKeyForConversationMembers(userId: number, conversationId: number): string {
        return this.getKey('conversationMembers', userId, conversationId);
    }

    getCacheKeyForConversationMessages(userId: number, conversationId: number): string {
        return this.getKey('conversationMessages', userId, conversationId);
    }

    getCacheKeyForConversations(userId: number, type?: number, favourites?: boolean): string {
        return `${this.getPrefixForConversations(userId)}${type ?? 'all'}:${favourites ?? 'any'}`;
    }

    getCacheKeyForConversationCounts(): string {
        return this.getKey('conversationCounts');
    }

    getCacheKeyForUnreadConversationCounts(): string {
        return this.getKey('unreadConversationCounts');
    }

    getCacheKeyForMessageCount(userId: number): string {
        return this.getKey('count', userId);
    }

    getCacheKeyForDiscussion(userId: number): string {
        return this.getKey('discussion', userId);
    }

    getCacheKeyForDiscussions(): string {
        return this.getKey('discussions');
    }

    /** How the keys of all lists of conversations of a user begin. */
    protected getPrefixForConversations(userId: number): string {
        return `${this.getKey('conversations', userId)}:`;
    }

    protected async invalidate(getKey: (site: CoreSite) => string, siteId?: string): Promise<void> {
        const site = await this.sites.getSite(siteId);
        await site.invalidateWsCacheForKey(getKey(site));
    }

    /** Later pages are never stored, since they would not fit newer first ones. */
    protected getLaterPagePreSets(): CoreSiteWSPreSets {
        return { getFromCache: false, saveToCache: false, emergencyCache: false };
    }

    /**
     * The desktop app, which gets no pushes, tells what is new by itself. What the user sees in the app is no news.
     *
     * @param source The conversation or user that the messages are of; 0 if they are of all.
     * @param message The newest of them that the user got, with its time in milliseconds.
     */
    protected async storeLastReceivedMessageIfNeeded(
        source: number,
        message?: { id?: number; timecreated: number },
        siteId?: string,
    ): Promise<void> {
        if (!this.app.isDesktop()) {
            return;
        }
        const component = AddonMessagesSite.PUSH_SIMULATION_COMPONENT;
        const last = await this.platformHelper.getLastReceivedNotification(component, siteId);
        const time = Math.floor((message?.timecreated ?? 0) / 1000);
        // Of one conversation nobody knows whether it has the newest message of all.
        if (last ? !message || time <= last.timecreated : source > 0) {
            return;
        }
        const item = message && { id: message.id ?? -1, timecreated: time };
        await this.platformHelper.storeLastReceivedNotification(component, item, siteId);
    }

    private getKey(...parts: (string | number)[]): string {
        return AddonMessagesSite.ROOT_CACHE_KEY + parts.join(':');
    }
}
