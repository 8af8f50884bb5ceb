import { inject, Service } from '@angular/core';
import { TranslateService } from '@ngx-translate/core';

import type { CoreErrorRecord } from '@classes/error';
import { CoreCourseActivityRecords } from '@core/activity/classes/activity-records';
import { CoreUserProvider } from '@core/user/providers/user';
import { CoreSite } from '@providers/site';
import { CoreSitesProvider, CoreSitesReadingStrategy } from '@providers/sites';
import type { CoreActivityWSOptions } from '@providers/sites/records';
import { CoreUtilsProvider } from '@providers/utils/utils';
import { CoreWSError } from '@providers/ws';

import type { AddonModChatChat, AddonModChatMessage, AddonModChatSession, AddonModChatUser } from './records';

const MESSAGE = { userid: 0, message: '', timestamp: 0 } as const;

/** What is said in chats, now and in the past. */
@Service()
export class AddonModChatProvider {
    static readonly COMPONENT = 'bvaModChat';
    /** How often a room asks for what is new, in milliseconds. */
    static readonly POLL_INTERVAL = 4000;

    readonly records = new CoreCourseActivityRecords<AddonModChatChat>({
        type: 'chat',
        component: AddonModChatProvider.COMPONENT,
        method: 'mod_chat_get_chats_by_courses',
        list: 'chats',
    });

    private readonly sites = inject(CoreSitesProvider);
    private readonly translate = inject(TranslateService);
    private readonly users = inject(CoreUserProvider);
    private readonly utils = inject(CoreUtilsProvider);

    /** Whether a site lets its app read past sessions. */
    async areSessionsAvailable(siteId?: string): Promise<boolean> {
        const site = await this.sites.getSite(siteId);

        return site.wsAvailable('mod_chat_get_sessions') && site.wsAvailable('mod_chat_get_session_messages');
    }

    /** Goes into a chat. Gives the id by which the site knows from then on who talks. */
    async loginUser(chatId: number, siteId?: string): Promise<string> {
        const site = await this.sites.getSite(siteId);
        const { chatsid } = await site.write<{ chatsid: string }>('mod_chat_login_user', { chatid: chatId }, { isUrgent: true });
        if (!chatsid) {
            throw CoreWSError.refused();
        }

        return chatsid;
    }

    /**
     * @param message HTML.
     * @param beepUserId Whom to beep, in place of saying something; 0 for nobody.
     * @return The id of the message.
     */
    async sendMessage(sessionId: string, message: string, beepUserId: number | string = 0, siteId?: string): Promise<number> {
        const site = await this.sites.getSite(siteId);
        const params = { chatsid: sessionId, messagetext: message, beepid: beepUserId };
        const { messageid } = await site.write<{ messageid: number }>('mod_chat_send_chat_message', params);
        if (!messageid) {
            throw CoreWSError.refused();
        }

        return messageid;
    }

    /** What was said after a time, and the time to ask with next. */
    async getLatestMessages(
        sessionId: string,
        lastTime: number,
        siteId?: string,
    ): Promise<{ messages: AddonModChatMessage[]; chatnewlasttime?: number }> {
        const site = await this.sites.getSite(siteId);

        const params = { chatsid: sessionId, chatlasttime: lastTime };
        const answer = await site.write<{ messages: (AddonModChatMessage | null)[]; chatnewlasttime?: number }>(
            'mod_chat_get_chat_latest_messages',
            params,
            { isUrgent: true },
        );

        // One without a text says nothing, and must not keep the others from being heard.
        return {
            ...answer,
            messages: answer.messages.filter((entry): entry is AddonModChatMessage => typeof entry?.message === 'string'),
        };
    }

    async getChatUsers(sessionId: string, options: CoreActivityWSOptions = {}): Promise<AddonModChatUser[]> {
        const site = await this.sites.getSite(options.siteId);
        const strategy = options.readingStrategy ?? CoreSitesReadingStrategy.PreferNetwork;
        const { users } = await site.read<{ users: AddonModChatUser[] }>(
            'mod_chat_get_chat_users',
            { chatsid: sessionId },
            {
                component: AddonModChatProvider.COMPONENT,
                componentId: options.cmId,
                shape: { users: [{ fullname: '' }] },
                ...this.sites.getReadingStrategyPreSets(strategy),
            },
        );

        return users;
    }

    /** @param showAll Whether to give those too in which only one talked. */
    async getSessions(
        chatId: number,
        groupId = 0,
        showAll = false,
        options?: CoreActivityWSOptions,
    ): Promise<AddonModChatSession[]> {
        const { sessions } = await this.records.read<{ sessions: AddonModChatSession[] }>(
            `${chatId}:sessions:${groupId}:${Number(showAll)}`,
            'mod_chat_get_sessions',
            { chatid: chatId, groupid: groupId, showall: Number(showAll) },
            { sessions: [{ sessionstart: 0, sessionend: 0, sessionusers: [{ userid: 0 }] }] },
            { ...options, updateFrequency: CoreSite.FREQUENCY_SOMETIMES },
        );

        return sessions;
    }

    async getSessionMessages(
        chatId: number,
        sessionStart: number,
        sessionEnd: number,
        groupId = 0,
        options?: CoreActivityWSOptions,
    ): Promise<AddonModChatMessage[]> {
        const { messages } = await this.records.read<{ messages: AddonModChatMessage[] }>(
            `${chatId}:messages:${groupId}:${sessionStart}`,
            'mod_chat_get_session_messages',
            { chatid: chatId, sessionstart: sessionStart, sessionend: sessionEnd, groupid: groupId },
            { messages: [MESSAGE] },
            { ...options, updateFrequency: CoreSite.FREQUENCY_RARELY },
        );

        return messages;
    }

    /** Adds to messages who wrote them. Never fails. */
    async getMessagesUserData<Message extends AddonModChatMessage>(
        messages: Message[],
        courseId: number,
        siteId?: string,
    ): Promise<Message[]> {
        const names = new Map(
            [...new Set(messages.map(({ userid }) => Number(userid)))].map((id) => [id, this.find(id, courseId, siteId)]),
        );
        await Promise.all(messages.map(async (message) => Object.assign(message, await names.get(Number(message.userid)))));

        return messages;
    }

    /** The name of somebody who may have left the site. Never fails; empty if the site cannot be asked now. */
    async getUserName(userId: number, courseId: number, siteId?: string): Promise<string> {
        return (await this.find(userId, courseId, siteId)).userfullname ?? '';
    }

    private async find(
        userId: number,
        courseId: number,
        siteId?: string,
    ): Promise<Pick<AddonModChatMessage, 'userfullname' | 'userprofileimageurl'>> {
        try {
            const { fullname, profileimageurl } = await this.users.getProfile(userId, courseId, true, siteId);

            return { userfullname: fullname, userprofileimageurl: profileimageurl };
        } catch (error) {
            const isDeleted = (error as CoreErrorRecord | undefined)?.errorcode === 'userdeleted';

            // Without a connection, nobody knows whether they are still there.
            return isDeleted || this.utils.isWebServiceError(error)
                ? { userfullname: `${this.translate.instant('core.deleteduser')} ${userId}` }
                : {};
        }
    }
}
