import { ChangeDetectionStrategy, Component, inject, input, OnInit } from '@angular/core';
import { TranslatePipe } from '@ngx-translate/core';

import { CoreEmptyBoxComponent } from '@components/empty-box/empty-box';
import { CorePageComponent } from '@components/page/page';
import { CorePageContent } from '@navigation/page-content';
import { CoreSitesProvider } from '@providers/sites';

import { AddonModChatMessagesComponent } from '../../components/messages/messages';
import { AddonModChatProvider } from '../../providers/chat';
import { AddonModChatHelperProvider } from '../../providers/chat-helper';
import type { AddonModChatShownMessage } from '../../providers/records';

/** What was said in a session of a chat. */
@Component({
    selector: 'page-addon-mod-chat-session-messages',
    template: `
        <core-page [heading]="'addon.mod_chat.messages' | translate" [content]="content">
            @if (content.value(); as messages) {
                @if (!messages.length) {
                    <core-empty-box icon="chatbubbles-outline" [message]="'addon.mod_chat.nomessages' | translate" />
                }
                <addon-mod-chat-messages
                    [messages]="messages"
                    [courseId]="courseId()"
                    [cmId]="cmId()"
                    [currentUserId]="currentUserId"
                    [siteId]="siteId"
                />
            }
        </core-page>
    `,
    changeDetection: ChangeDetectionStrategy.OnPush,
    imports: [AddonModChatMessagesComponent, CoreEmptyBoxComponent, CorePageComponent, TranslatePipe],
})
export class AddonModChatSessionMessagesPage implements OnInit {
    readonly courseId = input.required<number>();
    readonly chatId = input.required<number>();
    readonly cmId = input.required<number>();
    readonly groupId = input(0);
    readonly sessionStart = input.required<number>();
    readonly sessionEnd = input.required<number>();

    private readonly chat = inject(AddonModChatProvider);
    private readonly helper = inject(AddonModChatHelperProvider);
    private readonly sites = inject(CoreSitesProvider);
    protected readonly siteId = this.sites.getCurrentSiteId();
    protected readonly currentUserId = this.sites.getCurrentSiteUserId() ?? 0;
    protected readonly content = new CorePageContent(() => this.readMessages());

    ngOnInit(): Promise<void> {
        return this.content.load();
    }

    private async readMessages(): Promise<AddonModChatShownMessage[]> {
        const options = { cmId: this.cmId(), siteId: this.siteId };
        const messages = await this.chat.getSessionMessages(
            this.chatId(),
            this.sessionStart(),
            this.sessionEnd(),
            this.groupId(),
            options,
        );
        await this.chat.getMessagesUserData(messages, this.courseId(), this.siteId);

        return this.helper.formatMessages(this.currentUserId, messages);
    }
}
