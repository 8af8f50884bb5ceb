import { inject, Service } from '@angular/core';
import { TranslateService } from '@ngx-translate/core';

import { CoreUtilsProvider } from '@providers/utils/utils';

import type { AddonModChatMessage, AddonModChatShownMessage } from './records';

const BEEP = 'beep ';
const ACTION = '/me ';
const isSame = (one: unknown, other: unknown): boolean => String(one) === String(other);

/** Finds out how the messages of a chat are shown: some texts have a meaning, and much depends on the message before. */
@Service()
export class AddonModChatHelperProvider {
    /** What is said to one of many. A sentence may begin like that too, and go on to a link. */
    private static readonly patternto = /^To\s([^:<]+):(?!\/\/)([^]*)$/;

    private readonly translate = inject(TranslateService);
    private readonly utils = inject(CoreUtilsProvider);

    /** Gives copies of the messages of a conversation, ready to be shown. */
    formatMessages(currentUserId: number, messages: readonly AddonModChatMessage[]): AddonModChatShownMessage[] {
        const shown: AddonModChatShownMessage[] = messages.map((message) => ({ ...message }));
        shown.forEach((message, index) => this.formatMessage(currentUserId, message, shown[index - 1]));
        if (shown.length) {
            shown.at(-1)!.showTail = true;
        }

        return shown;
    }

    /** Formats a message in place, and finishes the one before it. To be called once for each, in their order. */
    formatMessage(currentUserId: number, message: AddonModChatShownMessage, prevMessage?: AddonModChatShownMessage): void {
        message.message = message.message.trim();
        message.showDate = this.showDate(message, prevMessage);
        message.beep = message.message.startsWith(BEEP) && message.message.slice(BEEP.length).trim();
        message.special = this.isSystemMessage(message) || !!message.beep;
        if (message.message.startsWith(ACTION)) {
            message.special = true;
            message.message = message.message.slice(ACTION.length).trim();
        }
        if (!message.special) {
            message.message = message.message.replace(
                AddonModChatHelperProvider.patternto,
                (_, name: string, text: string) =>
                    `<b>${this.translate.instant('addon.mod_chat.saidto')}</b> <i>${name}</i>: ${text}`,
            );
        }
        message.showUserData = this.showUserData(currentUserId, message, prevMessage);
        if (prevMessage) {
            prevMessage.showTail = this.showTail(prevMessage, message);
        }
    }

    /** Whether a message is of another day than the one before. */
    showDate(message: AddonModChatMessage, prevMessage?: AddonModChatMessage): boolean {
        const getDay = ({ timestamp }: AddonModChatMessage) => new Date(timestamp * 1000).toDateString();

        return !prevMessage || getDay(message) !== getDay(prevMessage);
    }

    showUserData(currentUserId: number, message: AddonModChatShownMessage, prevMessage?: AddonModChatShownMessage): boolean {
        return !isSame(message.userid, currentUserId) && this.beginsAnew(message, prevMessage, prevMessage);
    }

    showTail(message: AddonModChatShownMessage, nextMessage?: AddonModChatShownMessage): boolean {
        return this.beginsAnew(nextMessage, message, nextMessage);
    }

    isSystemMessage({ system, issystem }: AddonModChatMessage): boolean {
        return this.utils.isTrueOrOne(system) || this.utils.isTrueOrOne(issystem);
    }

    /** Whether two messages that follow each other do not belong together. */
    private beginsAnew(
        message: AddonModChatShownMessage | undefined,
        other: AddonModChatShownMessage | undefined,
        neighbour: AddonModChatShownMessage | undefined,
    ): boolean {
        return !message || !other || !isSame(message.userid, other.userid) || !!message.showDate || !!neighbour?.special;
    }
}
