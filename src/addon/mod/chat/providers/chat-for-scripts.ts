import { inject, Service } from '@angular/core';

import type { CoreActivityWSOptions } from '@providers/sites/records';

import { AddonModChatProvider } from './chat';
import type { AddonModChatChat, AddonModChatUser } from './records';

/** What scripts of sites find in `AddonModChatProvider` besides its own operations, or in another form. */
@Service()
export class AddonModChatProviderForScripts {
    private readonly chat = inject(AddonModChatProvider);

    getChat(courseId: number, cmId: number, options?: CoreActivityWSOptions): Promise<AddonModChatChat> {
        return this.chat.records.get(courseId, cmId, options);
    }

    async getChatUsers(sessionId: string, options?: CoreActivityWSOptions): Promise<{ users: AddonModChatUser[] }> {
        return { users: await this.chat.getChatUsers(sessionId, options) };
    }

    invalidateChats(courseId: number): Promise<void> {
        return this.chat.records.invalidate(courseId);
    }

    invalidateSessions(chatId: number, groupId = 0, showAll = false): Promise<void> {
        return this.chat.records.invalidateAnswers(`${chatId}:sessions:${groupId}:${Number(showAll)}`);
    }

    invalidateAllSessions(chatId: number): Promise<void> {
        return this.chat.records.invalidateAnswers(`${chatId}:sessions`);
    }

    invalidateAllSessionMessages(chatId: number): Promise<void> {
        return this.chat.records.invalidateAnswers(`${chatId}:messages`);
    }
}
