import { ChangeDetectionStrategy, Component, effect, inject, input, signal, untracked } from '@angular/core';
import { IonAvatar } from '@ionic/angular/ion-avatar';
import { TranslatePipe } from '@ngx-translate/core';

import { CoreUserAvatarComponent } from '@components/user-avatar/user-avatar';
import { CoreFormatTextDirective } from '@directives/format-text';
import { CoreFormatDatePipe } from '@pipes/format-date';

import { AddonModChatProvider } from '../../providers/chat';
import { AddonModChatHelperProvider } from '../../providers/chat-helper';
import type { AddonModChatShownMessage } from '../../providers/records';

/** What was said in a chat. */
@Component({
    selector: 'addon-mod-chat-messages',
    templateUrl: './messages.html',
    styleUrl: './messages.scss',
    changeDetection: ChangeDetectionStrategy.OnPush,
    imports: [CoreFormatDatePipe, CoreFormatTextDirective, CoreUserAvatarComponent, IonAvatar, TranslatePipe],
})
export class AddonModChatMessagesComponent {
    readonly messages = input.required<readonly AddonModChatShownMessage[]>();
    readonly courseId = input.required<number>();
    readonly cmId = input.required<number>();
    readonly currentUserId = input.required<number>();
    readonly siteId = input.required<string>();

    /** Names of those who were beeped, as they become known. */
    private readonly names = signal<ReadonlyMap<string, string>>(new Map());

    private readonly chat = inject(AddonModChatProvider);
    private readonly helper = inject(AddonModChatHelperProvider);

    constructor() {
        const asked = new Set<string>();
        effect(() => {
            for (const { beep } of this.messages()) {
                if (beep && /^\d+$/.test(beep) && !this.isMe(beep) && !asked.has(beep)) {
                    asked.add(beep);
                    untracked(() => void this.findName(beep));
                }
            }
        });
    }

    protected isMe(userId: number | string): boolean {
        return String(userId) === String(this.currentUserId());
    }

    protected isMine({ userid }: AddonModChatShownMessage): boolean {
        return this.isMe(userid);
    }

    /** Key of what the site says of somebody, if it is one of the usual things. */
    protected getNews(message: AddonModChatShownMessage): string | undefined {
        const isNews = this.helper.isSystemMessage(message) && ['enter', 'exit'].includes(message.message);

        return isNews ? `addon.mod_chat.message${message.message}` : undefined;
    }

    protected getBeepText({ beep }: AddonModChatShownMessage): string {
        return beep === 'all' ? 'beepseveryone' : beep && this.isMe(beep) ? 'beepsyou' : 'beeps';
    }

    protected getName(beep: string): string {
        return this.names().get(beep) ?? beep;
    }

    private async findName(beep: string): Promise<void> {
        const name = await this.chat.getUserName(Number(beep), this.courseId(), this.siteId());
        if (name) {
            this.names.update((names) => new Map(names).set(beep, name));
        }
    }
}
