import { computed, inject, Signal, signal } from '@angular/core';
import { TranslateService } from '@ngx-translate/core';

import { CoreScreen } from '@navigation/screen';
import { CoreEventsProvider } from '@providers/events';
import { CoreDomUtilsProvider } from '@providers/utils/dom';
import { CoreUtilsProvider } from '@providers/utils/utils';

import { AddonMessagesProvider } from '../../providers/messages';
import type { AddonMessagesConversation, AddonMessagesMember } from '../../providers/records';

type Action = 'favourite' | 'mute' | 'delete' | 'block' | 'contact';

/** What people do with an open conversation and with the one whom they talk to. To be made in a field of the screen. */
export class AddonMessagesConversationActions {
    private readonly domUtils = inject(CoreDomUtilsProvider);
    private readonly events = inject(CoreEventsProvider);
    private readonly messages = inject(AddonMessagesProvider);
    private readonly screen = new CoreScreen();
    private readonly translate = inject(TranslateService);
    private readonly utils = inject(CoreUtilsProvider);

    private readonly running = signal<Action | undefined>(undefined);

    readonly favouriteIcon = this.getIcon('favourite', () => 'fa-star');
    readonly muteIcon = this.getIcon('mute', () => (this.conversation()?.ismuted ? 'volume-up' : 'volume-off'));
    readonly deleteIcon = this.getIcon('delete', () => 'trash');
    readonly blockIcon = this.getIcon('block', () => (this.member()?.isblocked ? 'checkmark-circle' : 'close-circle'));
    readonly addRemoveIcon = this.getIcon('contact', () => 'person');

    /**
     * @param member The one whom the user talks to, if it is one.
     * @param changed Takes over what has changed of the conversation.
     */
    constructor(
        private readonly siteId: string,
        private readonly conversation: Signal<AddonMessagesConversation | undefined>,
        private readonly member: Signal<AddonMessagesMember | undefined>,
        private readonly changed: (change: Partial<AddonMessagesConversation>) => void,
    ) {}

    async changeFavourite(close?: () => void): Promise<void> {
        const { id, isfavourite = false } = this.conversation()!;
        await this.run('favourite', 'Error changing favourite state.', async () => {
            await this.messages.setFavouriteConversation(id, !isfavourite, this.siteId);
            this.tellChange(id, { isfavourite: !isfavourite }, 'favourite', !isfavourite);
        });
        close?.();
    }

    async changeMute(close?: () => void): Promise<void> {
        const { id, ismuted = false } = this.conversation()!;
        await this.run('mute', 'Error changing muted state.', async () => {
            await this.messages.muteConversation(id, !ismuted, this.siteId);
            this.tellChange(id, { ismuted: !ismuted }, 'mute', !ismuted);
        });
        close?.();
    }

    /** Gives whether it is gone. */
    async deleteConversation(): Promise<boolean> {
        const { id, type } = this.conversation()!;
        const isSelf = type === AddonMessagesProvider.MESSAGE_CONVERSATION_TYPE_SELF;

        return this.run('delete', 'Error deleting conversation.', async () => {
            await this.domUtils.showDeleteConfirm(`addon.messages.deleteall${isSelf ? 'self' : ''}confirm`);
            await this.messages.deleteConversation(id, this.siteId);
            this.events.trigger(
                AddonMessagesProvider.UPDATE_CONVERSATION_LIST_EVENT,
                { conversationId: id, action: 'delete' },
                this.siteId,
            );
        });
    }

    blockUser(): Promise<boolean> {
        return this.ask('block', 'addon.messages.blockuserconfirm', 'addon.messages.blockuser', (userId) =>
            this.messages.blockContact(userId, this.siteId),
        );
    }

    unblockUser(): Promise<boolean> {
        return this.ask('block', 'addon.messages.unblockuserconfirm', 'addon.messages.unblockuser', (userId) =>
            this.messages.unblockContact(userId, this.siteId),
        );
    }

    createContactRequest(): Promise<boolean> {
        return this.ask('contact', 'addon.messages.addcontactconfirm', 'core.add', (userId) =>
            this.messages.createContactRequest(userId, this.siteId),
        );
    }

    removeContact(): Promise<boolean> {
        return this.ask('contact', 'addon.messages.removecontactconfirm', 'core.remove', (userId) =>
            this.messages.removeContact(userId, this.siteId),
        );
    }

    confirmContactRequest(): Promise<boolean> {
        return this.change('contact', (userId) => this.messages.confirmContactRequest(userId, this.siteId));
    }

    declineContactRequest(): Promise<boolean> {
        return this.change('contact', (userId) => this.messages.declineContactRequest(userId, this.siteId));
    }

    private getIcon(action: Action, getUsual: () => string): Signal<string> {
        return computed(() => (this.running() === action ? 'spinner' : getUsual()));
    }

    /** Asks whether to do something to the other user, and does it. */
    private async ask(
        action: Action,
        question: string,
        okText: string,
        change: (userId: number) => Promise<void>,
    ): Promise<boolean> {
        return this.change(action, async (userId) => change(userId), {
            message: this.translate.instant(question, { $a: this.member()?.fullname }),
            okText: this.translate.instant(okText),
        });
    }

    private async change(
        action: Action,
        change: (userId: number) => Promise<void>,
        question?: { message: string; okText: string },
    ): Promise<boolean> {
        const member = this.member();
        if (!member) {
            return false;
        }

        return this.run(action, 'core.errorchange', async () => {
            if (question) {
                await this.domUtils.showConfirm(question.message, undefined, question.okText);
            }
            const loading = this.domUtils.showModalLoading('core.sending', true);
            try {
                await change(member.id);
            } finally {
                void loading.dismiss();
            }
        });
    }

    private async run(action: Action, errorMessage: string, work: () => Promise<void>): Promise<boolean> {
        this.running.set(action);
        try {
            await work();

            return true;
        } catch (error) {
            this.screen.showFailedChange(error, errorMessage);

            return false;
        } finally {
            this.running.set(undefined);
        }
    }

    private tellChange(
        conversationId: number,
        change: Partial<AddonMessagesConversation>,
        action: 'favourite' | 'mute',
        value: boolean,
    ): void {
        this.changed(change);
        // So that the change shows without a connection too.
        void this.utils.ignoreErrors(
            this.messages.getConversation(conversationId, { includePrivacyInfo: true, siteId: this.siteId }),
        );
        this.events.trigger(AddonMessagesProvider.UPDATE_CONVERSATION_LIST_EVENT, { conversationId, action, value }, this.siteId);
    }
}
