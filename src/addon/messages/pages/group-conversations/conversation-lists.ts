import { computed, inject, Signal, signal, WritableSignal } from '@angular/core';

import { CoreUserProvider } from '@core/user/providers/user';
import { CoreSitesReadingStrategy } from '@providers/sites/records';

import { AddonMessagesProvider } from '../../providers/messages';
import { AddonMessagesOfflineProvider } from '../../providers/messages-offline';
import { sortConversations } from '../../providers/orders';
import type {
    AddonMessagesConversation,
    AddonMessagesConversationCounts,
    AddonMessagesConversationType,
    AddonMessagesMember,
} from '../../providers/records';
import { AddonMessagesListedConversation, AddonMessagesWaitingMessage, addWaiting } from './waiting';

const { MESSAGE_CONVERSATION_TYPE_GROUP: GROUP, MESSAGE_CONVERSATION_TYPE_INDIVIDUAL: INDIVIDUAL } = AddonMessagesProvider;

/** One of the lists among which the conversations are divided. */
export interface AddonMessagesConversationOption {
    /** Key of its name. */
    title: string;
    icon: string;
    /** Which conversations the site is asked for; any type if absent. */
    type?: AddonMessagesConversationType;
    favourites: boolean;
    conversations: Signal<readonly AddonMessagesListedConversation[]>;
    /** How many the site has, and how many of them are unread. */
    count: Signal<number>;
    unread: Signal<number>;
    canLoadMore: WritableSignal<boolean>;
    loadMoreError: WritableSignal<boolean>;
}

const describe = (id: number, fullname = String(id), profileimageurl?: string): AddonMessagesMember => ({
    id,
    fullname,
    profileimageurl,
});

/** With a message of a group the site tells who wrote it. */
function nameWriter(conversation: AddonMessagesConversation): AddonMessagesListedConversation {
    const { type, members, messages, lastmessage, sentfromcurrentuser } = conversation;
    const last = messages?.at(-1);
    if (type !== GROUP || sentfromcurrentuser || last?.text !== lastmessage) {
        return conversation;
    }

    return { ...conversation, writer: members?.find(({ id }) => id === last?.useridfrom)?.fullname };
}

/** The conversations of an account as lists show them: what the site told of them, with what waits to be sent. */
export class AddonMessagesConversationLists {
    private readonly messages = inject(AddonMessagesProvider);
    private readonly offline = inject(AddonMessagesOfflineProvider);
    private readonly users = inject(CoreUserProvider);

    private readonly counts = signal<AddonMessagesConversationCounts | undefined>(undefined);
    private readonly unreadCounts = signal<AddonMessagesConversationCounts | undefined>(undefined);
    /** What the site told, of all lists. */
    private readonly known = signal<readonly AddonMessagesConversation[]>([]);
    private readonly waiting = signal<readonly AddonMessagesWaitingMessage[]>([]);
    private readonly all = computed(() => addWaiting(this.known().map(nameWriter), this.waiting()));
    /** Changes with each new first page of a list, so that answers for the one before are dropped. */
    private readonly listNumbers = new Map<AddonMessagesConversationOption, number>();
    /** How often the user has read, muted or deleted a conversation, or the like: what the site was asked before that is old. */
    private changes = 0;
    /** Which of these changes was the last of a conversation, and before which each list was asked for. */
    private readonly changed = new Map<number, number>();
    private readonly askedAt = new Map<AddonMessagesConversationOption, number>();
    /** Lists of which more than the first part is shown. */
    private readonly extended = new Set<AddonMessagesConversationOption>();

    readonly favourites = this.createOption('addon.messages.favourites', 'star-outline', ['favourites']);
    readonly group = this.createOption('addon.messages.groups', 'people-outline', ['group'], GROUP);
    readonly individual = this.createOption('addon.messages.private', 'person-outline', ['individual', 'self'], INDIVIDUAL);
    readonly options = [this.favourites, this.group, this.individual];

    constructor(private readonly siteId: string) {}

    getConversationOption(
        conversation: Pick<AddonMessagesListedConversation, 'isfavourite' | 'type'>,
    ): AddonMessagesConversationOption {
        if (conversation.isfavourite) {
            return this.favourites;
        }

        return conversation.type === GROUP ? this.group : this.individual;
    }

    /** Without a conversation's id, finds the one with the user alone. */
    findConversation(conversationId?: number, userId?: number): AddonMessagesListedConversation | undefined {
        return this.all().find(({ id, userid }) => (conversationId ? id === conversationId : !!userId && userid === userId));
    }

    /** The list to open first: one where something is unread, people before groups, or else the first that is not empty. */
    chooseOption(): AddonMessagesConversationOption {
        const { favourites, group, individual } = this;
        if (favourites.count() && !group.unread() && !individual.unread()) {
            return favourites;
        }

        return group.count() && !individual.unread() ? group : individual;
    }

    /** Shows how many there are as far as that is stored, or fails. */
    async showStoredCounts(): Promise<void> {
        const { OnlyCache } = CoreSitesReadingStrategy;
        const [counts, unreadCounts] = await Promise.all([
            this.messages.getConversationCounts(this.siteId, OnlyCache),
            this.messages.getUnreadConversationCounts(this.siteId, OnlyCache),
        ]);
        this.counts.set(counts);
        this.unreadCounts.set(unreadCounts);
    }

    async fetchCounts(): Promise<void> {
        await this.messages.invalidateConversationCounts(this.siteId).catch(() => undefined);
        this.counts.set(await this.messages.getConversationCounts(this.siteId));
    }

    setUnreadCounts(counts: AddonMessagesConversationCounts): void {
        this.unreadCounts.set(counts);
    }

    /** How many of the conversations listed are unread. */
    countUnread(option?: AddonMessagesConversationOption | null): number | undefined {
        return option?.conversations().filter(({ unreadcount }) => unreadcount).length;
    }

    /** Shows what is stored of a list, or fails. */
    async showStored(option: AddonMessagesConversationOption): Promise<void> {
        const { OnlyCache } = CoreSitesReadingStrategy;
        const [{ conversations, canLoadMore }] = await Promise.all([this.read(option, 0, OnlyCache), this.loadWaiting()]);
        this.replace(option, conversations);
        option.canLoadMore.set(canLoadMore);
    }

    /** Shows what was stored since, too. What is listed further down stays. */
    async takeOver(option?: AddonMessagesConversationOption | null): Promise<void> {
        await this.showStoredCounts();
        if (option) {
            const { conversations } = await this.read(option, 0, CoreSitesReadingStrategy.OnlyCache);
            // The answer knows nothing of what the user has done since.
            const askedAt = this.askedAt.get(option) ?? 0;
            this.add(conversations.filter(({ id }) => (this.changed.get(id) ?? 0) <= askedAt));
        }
    }

    /** Has what is read next take the place of whole lists: for people who want to see them anew, from their top. */
    startOver(): void {
        this.extended.clear();
    }

    /** Reads the beginning of a list, or goes on with it. What was loaded further down stays, so that nobody loses their place. */
    async load(option: AddonMessagesConversationOption, loadingMore = false): Promise<void> {
        const listNumber = (this.listNumbers.get(option) ?? 0) + (loadingMore ? 0 : 1);
        this.listNumbers.set(option, listNumber);
        option.loadMoreError.set(false);
        const first = loadingMore ? this.countKnown(option) : 0;
        const { changes } = this;
        this.askedAt.set(option, changes);
        await this.messages.invalidateConversations(this.siteId).catch(() => undefined);
        const [{ conversations, canLoadMore }] = await Promise.all([
            this.read(option, first),
            loadingMore ? undefined : this.loadWaiting(),
        ]);
        // A list that became shorter meanwhile goes on elsewhere.
        if (listNumber !== this.listNumbers.get(option) || first > this.countKnown(option)) {
            return;
        }
        if (changes !== this.changes) {
            return this.load(option, loadingMore);
        }
        if (loadingMore) {
            this.add(conversations);
            this.extended.add(option);
        } else {
            const rest = canLoadMore ? this.findRest(option, conversations) : [];
            this.replace(option, [...conversations, ...rest]);
            if (rest.length) {
                return;
            }
        }
        option.canLoadMore.set(canLoadMore);
    }

    /** Reads what waits to be sent. */
    async loadWaiting(): Promise<void> {
        const rows = await this.offline.getAllMessages(this.siteId);
        const waiting = rows.map(async (row): Promise<AddonMessagesWaitingMessage> => {
            const { timecreated } = row;
            if ('conversationid' in row) {
                const { isfavourite, type = INDIVIDUAL, ...shown } = row.conversation;
                const conversation = { ...shown, id: row.conversationid, isfavourite: !!isfavourite, type };
                const otherUser = type === GROUP ? undefined : describe(0, shown.name, shown.imageurl);

                return { text: row.text, timecreated, conversation: { ...conversation, otherUser } };
            }
            const { touserid: userid, smallmessage: text } = row;
            const user = await this.users.getProfile(userid, undefined, true, this.siteId).catch(() => undefined);
            const otherUser = describe(userid, user?.fullname, user?.profileimageurl);

            return { text, timecreated, conversation: { userid, name: otherUser.fullname, type: INDIVIDUAL, otherUser } };
        });
        this.waiting.set(await Promise.all(waiting));
    }

    /** Changes what is known of some conversations. */
    change(
        isMeant: (conversation: AddonMessagesConversation) => boolean,
        changes: Partial<Omit<AddonMessagesConversation, 'id'>>,
    ): void {
        this.changes++;
        this.known()
            .filter(isMeant)
            .forEach(({ id }) => this.changed.set(id, this.changes));
        this.known.update((known) =>
            known.map((conversation) => (isMeant(conversation) ? { ...conversation, ...changes } : conversation)),
        );
    }

    remove(conversationId: number): void {
        this.changed.set(conversationId, ++this.changes);
        this.known.update((known) => known.filter(({ id }) => id !== conversationId));
        this.waiting.update((waiting) => waiting.filter(({ conversation }) => conversation.id !== conversationId));
    }

    /** What is known to follow a new beginning of a list; nothing if there may be a gap between them. */
    private findRest(
        option: AddonMessagesConversationOption,
        beginning: readonly AddonMessagesConversation[],
    ): AddonMessagesConversation[] {
        const last = beginning.at(-1);
        const known = this.known().filter((conversation) => this.getConversationOption(conversation) === option);
        if (!last || !this.extended.has(option) || !known.some(({ id }) => id === last.id)) {
            this.extended.delete(option);

            return [];
        }
        const ids = new Set(beginning.map(({ id }) => id));
        const sorted = sortConversations([last, ...known.filter(({ id }) => !ids.has(id))]);

        return sorted.slice(sorted.indexOf(last) + 1);
    }

    private countKnown(option: AddonMessagesConversationOption): number {
        return this.known().filter((conversation) => this.getConversationOption(conversation) === option).length;
    }

    private read(
        { type, favourites }: AddonMessagesConversationOption,
        first: number,
        readingStrategy?: CoreSitesReadingStrategy,
    ): Promise<{ conversations: AddonMessagesConversation[]; canLoadMore: boolean }> {
        const { siteId } = this;

        return this.messages.getConversations(type, favourites, first, siteId, undefined, false, false, readingStrategy);
    }

    private replace(option: AddonMessagesConversationOption, conversations: readonly AddonMessagesConversation[]): void {
        this.known.update((known) => known.filter((conversation) => this.getConversationOption(conversation) !== option));
        this.add(conversations);
    }

    /** What the site says last of a conversation takes the place of what it said before, in whatever list. */
    private add(conversations: readonly AddonMessagesConversation[]): void {
        const ids = new Set(conversations.map(({ id }) => id));
        this.known.update((known) => [...known.filter(({ id }) => !ids.has(id)), ...conversations]);
    }

    /** @param counted The kinds of conversations that stand in it. */
    private createOption(
        title: string,
        icon: string,
        counted: (keyof AddonMessagesConversationCounts)[],
        type?: AddonMessagesConversationType,
    ): AddonMessagesConversationOption {
        const sum = (counts?: AddonMessagesConversationCounts) =>
            counted.reduce((total, name) => total + (counts?.[name] ?? 0), 0);
        const option: AddonMessagesConversationOption = {
            title,
            icon,
            type,
            favourites: !type,
            conversations: computed(() =>
                this.all().filter((conversation) => this.getConversationOption(conversation) === option),
            ),
            count: computed(() => sum(this.counts())),
            unread: computed(() => sum(this.unreadCounts())),
            canLoadMore: signal(false),
            loadMoreError: signal(false),
        };

        return option;
    }
}
