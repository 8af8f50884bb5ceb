import { inject, Service } from '@angular/core';

import { CoreCourseActivityDownload, CoreCourseDownloadOptions } from '@core/activity/downloads/activity-download';
import { CoreGroupsProvider } from '@core/course/providers/groups';
import { CoreUserProvider } from '@core/user/providers/user';
import type { CoreErrorRecord } from '@classes/error';
import { inParts } from '@providers/utils/promises';

import { AddonModChatProvider } from './chat';
import type { AddonModChatChat, AddonModChatSession } from './records';

/** Downloads what was said in a chat before. */
@Service()
export class AddonModChatPrefetchHandler extends CoreCourseActivityDownload<AddonModChatChat> {
    override readonly updatesNames = /^.*files$/;

    private readonly chat = inject(AddonModChatProvider);
    private readonly groups = inject(CoreGroupsProvider);
    private readonly users = inject(CoreUserProvider);

    constructor() {
        super(inject(AddonModChatProvider).records);
    }

    override isEnabled(): Promise<boolean> {
        return this.chat.areSessionsAvailable();
    }

    protected async downloadAnswers({ id }: AddonModChatChat, options: CoreCourseDownloadOptions): Promise<void> {
        const { groups } = await this.groups.getActivityGroupInfo(options.cmId, false, undefined, options.siteId);
        const groupIds = groups.length ? groups.map((group) => group.id) : [0];
        await Promise.all(groupIds.map((groupId) => this.downloadGroup(id, groupId, options)));
    }

    private async downloadGroup(chatId: number, groupId: number, options: CoreCourseDownloadOptions): Promise<void> {
        try {
            const [all] = await Promise.all([
                this.chat.getSessions(chatId, groupId, true, options),
                this.chat.getSessions(chatId, groupId, false, options),
            ]);
            const people = await inParts(all, (session) => this.downloadSession(chatId, session, groupId, options));
            await this.users.prefetchProfiles(people.flat(), options.courseId, options.siteId);
        } catch (error) {
            // What they may not see, they do not miss.
            if ((error as CoreErrorRecord | undefined)?.errorcode !== 'notingroup') {
                throw error;
            }
        }
    }

    /** Gives who was there. */
    private async downloadSession(
        chatId: number,
        { sessionstart, sessionend, sessionusers }: AddonModChatSession,
        groupId: number,
        options: CoreCourseDownloadOptions,
    ): Promise<number[]> {
        const messages = await this.chat.getSessionMessages(chatId, sessionstart, sessionend, groupId, options);

        return [...sessionusers, ...messages].map(({ userid }) => Number(userid));
    }
}
