import { computed, inject, signal } from '@angular/core';

import type { CoreEditorMessageDraft } from '@core/editor/classes/message-draft';
import { CoreUserProvider } from '@core/user/providers/user';
import { CoreScreen } from '@navigation/screen';
import { CoreEventsProvider } from '@providers/events';
import { CoreSitesProvider } from '@providers/sites';
import { CoreSitesReadingStrategy } from '@providers/sites/records';
import type { CoreOutboxDraft } from '@providers/sync/outbox';
import { CoreTextUtilsProvider } from '@providers/utils/text';
import { CoreUtilsProvider } from '@providers/utils/utils';

import { AddonMessagesProvider } from '../providers/messages';
import { AddonMessagesOfflineProvider } from '../providers/messages-offline';
import { AddonMessagesSyncProvider } from '../providers/messages-sync';
import type { AddonMessagesConversation, AddonMessagesDiscussionMessage, AddonMessagesMember } from '../providers/records';
import { getFooter, hasAsked } from './footer';
import { findListedConversation, getNewestMessages } from './listed-conversation';
import { AddonMessagesReadMarks } from './read-marks';
import {
    AddonMessagesConversationSource,
    AddonMessagesDiscussionSource,
    AddonMessagesSource,
    AddonMessagesSourcePage,
} from './sources';
import { AddonMessagesShownMessage, AddonMessagesTimeline } from './timeline';

/** How many pages are read again to see what has changed on them. */
const WATCHED_PAGES = 3;

/** The conversation that a screen shows, as far as it is known, and the way to the rest. To be made in a field of the screen. */
export class AddonMessagesOpenConversation {
    private readonly events = inject(CoreEventsProvider);
    private readonly messages = inject(AddonMessagesProvider);
    private readonly offline = inject(AddonMessagesOfflineProvider);
    private readonly screen = new CoreScreen();
    private readonly sites = inject(CoreSitesProvider);
    private readonly sync = inject(AddonMessagesSyncProvider);
    private readonly texts = inject(CoreTextUtilsProvider);
    private readonly users = inject(CoreUserProvider);
    private readonly utils = inject(CoreUtilsProvider);

    readonly currentUserId = this.sites.getCurrentSiteUserId();
    readonly hasConversations = this.messages.isGroupMessagingEnabled();
    readonly timeline = new AddonMessagesTimeline();
    readonly readMarks = new AddonMessagesReadMarks();

    readonly conversation = signal<AddonMessagesConversation | undefined>(undefined);
    /** The one whom the user talks to, if it is one. */
    readonly userId = signal<number | undefined>(undefined);
    /** What the site says of them. Only on sites with conversations. */
    readonly otherMember = signal<AddonMessagesMember | undefined>(undefined);
    /** Everybody met here so far. */
    readonly members = signal<ReadonlyMap<number, AddonMessagesMember>>(new Map());
    readonly canLoadMore = signal(false);

    readonly isGroup = computed(() => this.conversation()?.type === AddonMessagesProvider.MESSAGE_CONVERSATION_TYPE_GROUP);
    readonly isSelf = computed(() => this.userId() === this.currentUserId);
    /** As far as anything is known of them. */
    readonly person = computed(
        () => this.otherMember() ?? this.conversation()?.otherUser ?? this.members().get(this.userId() ?? 0),
    );
    readonly title = computed(() => this.texts.readName(this.conversation()?.name) || this.person()?.fullname || '');
    readonly footer = computed(() => getFooter(this.otherMember(), this.currentUserId));
    /** Whether the user may ask them to become a contact, and has not done so yet. */
    readonly canAskForContact = computed(() => {
        const member = this.otherMember();

        return !!member && !member.iscontact && this.footer() === 'message' && !hasAsked(member, this.currentUserId, member.id);
    });

    /** Under which ids refused messages are kept: the first ones may have gone to the user, before there was a conversation. */
    readonly refusedIds = computed(() => {
        const [conversationId, userId] = [this.conversation()?.id, this.userId()];

        return [
            ...(conversationId ? [this.sync.getSyncId(conversationId)] : []),
            ...(userId ? [this.sync.getSyncId(undefined, userId)] : []),
        ];
    });

    /** Tells it from others, also before two people have a conversation. */
    readonly key = computed(() => this.refusedIds().at(-1) ?? '');

    private source?: AddonMessagesSource;
    private pagesLoaded = 1;
    /** How often messages were sent or deleted here, or came: what was asked before that is old. */
    private changes = 0;
    private sendingCount = 0;
    private reading?: Promise<void>;
    /** The record of the conversation while it is on its way. Only that tells what is unread now. */
    private finding?: Promise<AddonMessagesConversation>;
    private lastMessage = { text: '', timecreated: 0 };

    /** @param isSeen Whether somebody is looking, so that what is shown is read. */
    constructor(
        private readonly siteId: string,
        private readonly isSeen = () => true,
    ) {}

    isAbout(conversationId?: number, userId?: number): boolean {
        return conversationId ? conversationId === this.conversation()?.id : !!userId && userId === this.userId();
    }

    /** Shows what the device knows, without asking the site. Gives whether that is anything. */
    async showStored(conversationId?: number, userId?: number): Promise<boolean> {
        this.userId.set(userId);
        const strategy = CoreSitesReadingStrategy.OnlyCache;
        if (this.hasConversations) {
            const stored =
                (await this.findConversation(conversationId, strategy).catch(() => undefined)) ??
                (await findListedConversation(this.messages, { conversationId, userId }, this.siteId));
            if (stored) {
                this.take(stored);
                const messages = getNewestMessages(stored);
                this.show({ messages, canLoadMore: messages.length > 0 });
            } else if (conversationId) {
                this.source = new AddonMessagesConversationSource(this.messages, conversationId, this.siteId);
            }
        } else {
            this.source = new AddonMessagesDiscussionSource(this.messages, userId!, this.siteId);
        }
        const [page] = await Promise.all([
            this.source?.readNewest(1, strategy).catch(() => undefined),
            // Nobody should begin to write where they cannot.
            this.hasConversations && this.showMember(strategy),
        ]);
        if (page) {
            this.show(page);
        }
        await this.showWaiting();

        return this.timeline.messages().length > 0;
    }

    /** Sends what waits, and reads all anew. */
    async load(): Promise<void> {
        await this.utils.ignoreErrors(this.sync.syncDiscussion(this.getId(), this.userId(), this.siteId));
        if (!this.hasConversations) {
            await Promise.all([this.refresh(true), this.loadPerson()]);

            return;
        }

        // Both are on their way before either has come, where it is known what to ask for.
        this.finding = this.findConversation(this.getId());
        const early = this.source && this.refresh(true);
        early?.catch(() => undefined);
        try {
            this.take(await this.finding);
        } catch (error) {
            if (this.source || !this.isNew(error)) {
                throw error;
            }
        }
        // Without one, the site has just said that there is nothing to read.
        await Promise.all([early ?? (this.source ? this.refresh(true) : this.showWaiting()), this.loadMember()]);
    }

    /** Shows what a slow site has told after all, also how much of it is unread. */
    async takeOver(): Promise<void> {
        if (this.source && this.hasConversations) {
            const { OnlyCache } = CoreSitesReadingStrategy;
            const stored = await this.findConversation(this.getId(), OnlyCache).catch(() => undefined);
            if (stored) {
                this.take(stored);
            }
        }
        await this.refresh();
    }

    /** Looks for what is new. One look at a time: whoever asks meanwhile gets that one. */
    refresh(mustTell = false): Promise<void> {
        this.reading ??= this.readNewest().finally(() => (this.reading = undefined));

        return mustTell ? this.reading : this.reading.catch(() => undefined);
    }

    /** The same when something new is there, of which a look that is under way may not know yet. */
    lookForNews(): Promise<void> {
        this.changes++;

        return this.refresh();
    }

    async loadOlder(): Promise<void> {
        await this.reading?.catch(() => undefined);
        const { siteCount } = this.timeline;
        const page = await this.source!.readOlder(siteCount, (id) => this.timeline.has(id));
        this.pagesLoaded++;
        this.addMembers(page);
        this.timeline.showOlder(page.messages);
        this.canLoadMore.set(page.canLoadMore);
    }

    /** Shows a message, and sends it or keeps it. Fails if the site refuses it. */
    async send(text: string, draft: CoreEditorMessageDraft): Promise<void> {
        const shown = this.timeline.startSending(text, this.currentUserId);
        let newConversationId: number | undefined;
        this.sendingCount++;
        try {
            newConversationId = await draft.send(text, (storedDraft) => this.deliver(shown, storedDraft));
        } catch (error) {
            this.timeline.endSending(shown);
            throw error;
        } finally {
            this.changes++;
            this.sendingCount--;
            if (newConversationId && !this.conversation()) {
                this.source = new AddonMessagesConversationSource(this.messages, newConversationId, this.siteId);
                void this.utils.ignoreErrors(this.load());
            } else if (!this.sendingCount) {
                void this.refresh();
            }
        }
        this.announceNewest();
    }

    /** Takes away what was deleted. */
    remove(message: AddonMessagesShownMessage): void {
        this.changes++;
        this.timeline.remove(message);
        this.announceNewest();
        void this.refresh();
    }

    clear(): void {
        this.changes++;
        this.timeline.clear();
        this.canLoadMore.set(false);
        this.announceNewest();
    }

    /** Gives the conversation that began with the message, if one did. */
    private async deliver(shown: AddonMessagesShownMessage, draft: CoreOutboxDraft): Promise<number | undefined> {
        const { text } = shown;
        const id = this.getId();
        const conversation = this.conversation() ?? (id ? { id } : undefined);
        const isWaiting = () => !this.screen.isGone;
        const result = conversation
            ? await this.messages.sendMessageToConversation(conversation, text, this.siteId, isWaiting, draft)
            : await this.messages.sendMessage(this.userId()!, text, this.siteId, isWaiting, draft);
        if (!result.sent) {
            const row = result.message;
            this.timeline.endSending(shown, this.toWaiting({ ...row, text }));

            return undefined;
        }
        const answer = result.message;
        const isToUser = 'msgid' in answer;
        this.timeline.endSending(shown, {
            id: isToUser ? answer.msgid : answer.id,
            useridfrom: this.currentUserId,
            text: answer.text ?? text,
            timecreated: answer.timecreated ? answer.timecreated * 1000 : shown.timecreated,
        });

        return isToUser && this.hasConversations ? answer.conversationid : undefined;
    }

    private getId(): number | undefined {
        return this.source instanceof AddonMessagesConversationSource ? this.source.conversationId : undefined;
    }

    private async findConversation(
        conversationId?: number,
        readingStrategy = CoreSitesReadingStrategy.PreferNetwork,
    ): Promise<AddonMessagesConversation> {
        const { messages, siteId } = this;
        const options = { includePrivacyInfo: true, siteId, readingStrategy };
        if (conversationId) {
            return messages.getConversation(conversationId, options);
        }
        const userId = this.userId()!;
        if (userId === this.currentUserId && messages.isSelfConversationEnabled()) {
            return messages.getSelfConversation(options);
        }

        return messages.getConversationBetweenUsers(userId, options);
    }

    private take(conversation: AddonMessagesConversation): void {
        this.conversation.set(conversation);
        if (!this.isGroup()) {
            this.userId.set(conversation.userid);
        }
        if (this.getId() !== conversation.id) {
            this.source = new AddonMessagesConversationSource(this.messages, conversation.id, this.siteId);
        }
    }

    /** Whether two people have not talked yet, or nobody knows but the device has what the user wrote. */
    private isNew(error: unknown): boolean {
        const code = (error as { errorcode?: string } | undefined)?.errorcode;

        return code === 'errorconversationdoesnotexist' || this.timeline.messages().length > 0;
    }

    private async loadMember(): Promise<void> {
        const userId = this.userId();
        if (userId) {
            await this.utils.ignoreErrors(this.messages.invalidateMemberInfo(userId, this.siteId));
        }
        await this.showMember();
    }

    private async showMember(readingStrategy?: CoreSitesReadingStrategy): Promise<void> {
        const userId = this.isGroup() ? undefined : this.userId();
        const member = userId
            ? await this.messages.getMemberInfo(userId, this.siteId, undefined, readingStrategy).catch(() => undefined)
            : undefined;
        const { otherUser } = this.conversation() ?? {};
        // The record of a conversation tells less, but it does tell who is blocked.
        this.otherMember.set(member ?? (otherUser?.isblocked ? otherUser : undefined));
    }

    private async loadPerson(): Promise<void> {
        const { fullname, profileimageurl } = await this.users.getProfile(this.userId()!, undefined, true, this.siteId);
        this.addMembers({ members: [{ id: this.userId()!, fullname, profileimageurl }] });
    }

    private async readNewest(): Promise<void> {
        if (!this.source && this.hasConversations) {
            // The other one may have begun to talk.
            await this.utils.ignoreErrors(this.findConversation().then((conversation) => this.take(conversation)));
        }
        const { source } = this;
        if (!source) {
            return this.showWaiting();
        }
        for (;;) {
            await this.sync.waitForSyncConversation(this.getId(), this.userId(), this.siteId);
            const { changes } = this;
            const pages = Math.min(WATCHED_PAGES, this.pagesLoaded);
            // What is stored is no newer than what is shown.
            const { OnlyNetwork, PreferNetwork } = CoreSitesReadingStrategy;
            const page = await source.readNewest(pages, this.timeline.siteCount ? OnlyNetwork : PreferNetwork);
            if (this.screen.isGone || this.sendingCount || source !== this.source) {
                // The end of the sending looks again.
                return;
            }
            if (changes === this.changes && !this.sync.isSyncing(this.sync.getSyncId(this.getId(), this.userId()), this.siteId)) {
                this.show(page);
                await this.showWaiting();
                this.announceNewest();
                await this.markRead(page.messages);

                return;
            }
        }
    }

    private show(page: AddonMessagesSourcePage): void {
        this.addMembers(page);
        const isNewBeginning = this.timeline.showNewest(page);
        if (isNewBeginning || this.pagesLoaded <= WATCHED_PAGES) {
            this.canLoadMore.set(page.canLoadMore);
        }
        this.pagesLoaded = isNewBeginning ? 1 : this.pagesLoaded;
    }

    private async showWaiting(): Promise<void> {
        const [id, userId] = [this.getId(), this.userId()];
        const [toConversation, toUser] = await Promise.all([
            id ? this.offline.getConversationMessages(id, this.siteId) : [],
            userId && !this.isGroup() ? this.offline.getMessages(userId, this.siteId) : [],
        ]);
        this.timeline.showWaiting([
            ...toUser.map((row) => this.toWaiting({ ...row, text: row.smallmessage })),
            ...toConversation.map((row) => this.toWaiting(row)),
        ]);
    }

    private toWaiting(row: Omit<AddonMessagesDiscussionMessage, 'useridfrom'>): AddonMessagesDiscussionMessage {
        return { ...row, useridfrom: this.currentUserId, pending: true };
    }

    private addMembers({ members = [] }: Pick<AddonMessagesSourcePage, 'members'>): void {
        const known = this.members();
        const isNews = ({ id, fullname, profileimageurl }: AddonMessagesMember) => {
            const member = known.get(Number(id));

            return member?.fullname !== fullname || (!!profileimageurl && !member.profileimageurl);
        };
        if (members.some(isNews)) {
            this.members.set(new Map([...known, ...members.map((member) => [Number(member.id), member] as const)]));
        }
    }

    /** Tells the lists beside when another message is the newest one. */
    private announceNewest(): void {
        const { text = '', timecreated = 0, useridfrom, pending } = this.timeline.messages().at(-1) ?? {};
        if (text === this.lastMessage.text && timecreated === this.lastMessage.timecreated) {
            return;
        }
        this.lastMessage = { text, timecreated };
        const { id: conversationId, isfavourite, type } = this.conversation() ?? {};
        const data = {
            conversationId,
            userId: this.userId(),
            message: text,
            timecreated,
            useridfrom,
            pending,
            isfavourite,
            type,
        };
        this.events.trigger(AddonMessagesProvider.NEW_MESSAGE_EVENT, data, this.siteId);
    }

    private async markRead(page: readonly AddonMessagesDiscussionMessage[]): Promise<void> {
        await this.finding?.catch(() => undefined);
        const conversation = this.conversation();
        if (!this.isSeen()) {
            return;
        }
        if (await this.readMarks.mark(page, conversation ?? this.userId()!, this.siteId)) {
            this.conversation.update((current) => current && { ...current, unreadcount: 0 });
            const data = { conversationId: conversation?.id, userId: this.userId() };
            this.events.trigger(AddonMessagesProvider.READ_CHANGED_EVENT, data, this.siteId);
        }
    }
}
