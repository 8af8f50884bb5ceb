import { afterNextRender, ChangeDetectionStrategy, Component, computed, inject, input, signal, viewChild } from '@angular/core';
import { IonBadge } from '@ionic/angular/ion-badge';
import { IonButton } from '@ionic/angular/ion-button';
import { IonContent } from '@ionic/angular/ion-content';
import { IonSpinner } from '@ionic/angular/ion-spinner';
import { TranslatePipe } from '@ngx-translate/core';

import { CoreEmptyBoxComponent } from '@components/empty-box/empty-box';
import { CoreHeaderComponent } from '@components/header/header';
import { CoreIconComponent } from '@components/icon/icon';
import { CoreInfiniteLoadingComponent } from '@components/infinite-loading/infinite-loading';
import { CoreLoadErrorComponent } from '@components/load-error/load-error';
import { CoreLoadingComponent } from '@components/loading/loading';
import { CoreLongListComponent } from '@components/long-list/long-list';
import { CoreNoticesPermissionComponent } from '@components/notices-permission/notices-permission';
import { CoreRefresherComponent } from '@components/refresher/refresher';
import { CoreSplitViewComponent } from '@components/split-view/split-view';
import { NavController } from '@navigation/nav-controller';
import { CorePages } from '@navigation/pages';
import { CoreContentScreen, CoreReads } from '@navigation/screen';
import type { CoreEventsData } from '@providers/events';
import { CoreSitesProvider } from '@providers/sites';
import { CoreDomUtilsProvider } from '@providers/utils/dom';
import { CoreUtilsProvider } from '@providers/utils/utils';

import { onNews } from '../../components/news';
import { AddonMessagesRowComponent } from '../../components/row/row';
import { AddonMessagesProvider } from '../../providers/messages';
import { AddonMessagesSyncProvider } from '../../providers/messages-sync';
import { AddonMessagesConversationLists, AddonMessagesConversationOption } from './conversation-lists';
import type { AddonMessagesListedConversation } from './waiting';

/** The user's conversations, in three lists of which one is open at a time. */
@Component({
    selector: 'page-addon-messages-group-conversations',
    templateUrl: './group-conversations.html',
    styleUrl: './group-conversations.scss',
    changeDetection: ChangeDetectionStrategy.OnPush,
    imports: [
        AddonMessagesRowComponent,
        CoreEmptyBoxComponent,
        CoreHeaderComponent,
        CoreIconComponent,
        CoreInfiniteLoadingComponent,
        CoreLoadErrorComponent,
        CoreLoadingComponent,
        CoreLongListComponent,
        CoreNoticesPermissionComponent,
        CoreRefresherComponent,
        CoreSplitViewComponent,
        IonBadge,
        IonButton,
        IonContent,
        IonSpinner,
        TranslatePipe,
    ],
})
export class AddonMessagesGroupConversationsPage {
    /** A conversation to open at once. */
    readonly conversationId = input<number>();
    /** A user whose conversation to open at once. */
    readonly discussionUserId = input<number>();

    protected readonly SELF = AddonMessagesProvider.MESSAGE_CONVERSATION_TYPE_SELF;
    private readonly site = inject(CoreSitesProvider).getCurrentSite()!;
    private readonly siteId = this.site.getId();
    protected readonly lists = new AddonMessagesConversationLists(this.siteId);
    /** The open list; null when the user has closed it, undefined until it is known which one to open. */
    protected readonly expanded = signal<AddonMessagesConversationOption | null | undefined>(undefined);
    protected readonly loading = signal<AddonMessagesConversationOption | undefined>(undefined);
    protected readonly loaded = signal(false);
    protected readonly requestsCount = signal(0);
    /** The conversation opened last. */
    protected readonly selected = signal<{ conversationId?: number; userId?: number } | undefined>(undefined);

    private readonly domUtils = inject(CoreDomUtilsProvider);
    private readonly messages = inject(AddonMessagesProvider);
    private readonly nav = inject(NavController);
    protected readonly screen = new CoreContentScreen(() => this.lists.takeOver(this.expanded()));
    private readonly utils = inject(CoreUtilsProvider);
    private readonly content = viewChild.required(IonContent);
    private readonly splitView = viewChild.required(CoreSplitViewComponent);
    private isLoading = false;
    private readonly isAskedForOne = computed(() => !!this.conversationId() || !!this.discussionUserId());

    constructor() {
        void inject(CorePages).loadAhead('AddonMessagesDiscussionPage');
        this.listen();
        afterNextRender(() => {
            if (this.isAskedForOne()) {
                this.gotoConversation(this.conversationId(), this.discussionUserId());
            }
            void this.start();
        });
    }

    async fetchData(refreshUnreadCounts = true): Promise<void> {
        try {
            await this.load(refreshUnreadCounts);
        } catch (error) {
            const hasContent = this.expanded() !== undefined;
            if (hasContent || !(await this.showOtherList())) {
                this.screen.showLoadError(error, 'addon.messages.errorwhileretrievingdiscussions', hasContent);
            }
        }
        this.loaded.set(true);
    }

    async refreshData(refreshUnreadCounts = true): Promise<void> {
        this.lists.startOver();
        await this.fetchData(refreshUnreadCounts);
    }

    async toggle(option: AddonMessagesConversationOption): Promise<void> {
        if (this.expanded() === option) {
            this.expanded.set(null);

            return;
        }
        this.expanded.set(option);
        this.loading.set(option);
        await this.utils.ignoreErrors(this.lists.showStored(option));
        try {
            await this.load();
        } catch (error) {
            this.screen.showError(error, 'addon.messages.errorwhileretrievingdiscussions');
            if (this.expanded() === option && !option.conversations().length) {
                this.expanded.set(null);
            }
        }
        this.loading.update((loading) => (loading === option ? undefined : loading));
    }

    @CoreReads()
    async loadMoreConversations(option: AddonMessagesConversationOption, complete: () => void): Promise<void> {
        try {
            await this.lists.load(option, true);
        } catch (error) {
            this.screen.showError(error, 'addon.messages.errorwhileretrievingdiscussions');
            option.loadMoreError.set(true);
        }
        complete();
    }

    gotoConversation(conversationId?: number, userId?: number): void {
        this.selected.set({ conversationId, userId });
        void this.splitView().push('AddonMessagesDiscussionPage', { conversationId, userId });
    }

    /** Conversations that nothing was said in yet have no number. */
    protected getKey({ id, userid }: AddonMessagesListedConversation): unknown {
        return id ?? `user${userid}`;
    }

    protected isSelected({ id, userid }: AddonMessagesListedConversation): boolean {
        const { conversationId, userId } = this.selected() ?? {};

        return conversationId ? id === conversationId : !!userId && userid === userId;
    }

    protected openSearch(): void {
        void this.nav.push('AddonMessagesSearchPage');
    }

    protected openContacts(): void {
        void this.nav.push('AddonMessagesContactsPage');
    }

    /** What is stored shows at once. */
    private async start(): Promise<void> {
        await this.utils.ignoreErrors(this.showStored());
        const fetching = this.fetchData();
        if (this.expanded() === undefined) {
            const isLate = await this.site.outlasts(fetching);
            if (isLate && this.expanded() === undefined && (await this.showOtherList())) {
                this.loaded.set(true);
            }
        }
        await fetching;
    }

    private async showStored(): Promise<void> {
        await this.lists.showStoredCounts();
        await this.openList((option) => this.lists.showStored(option));
        this.loaded.set(true);
    }

    /** The list that matters most now may never have been read. Gives whether another one was. */
    private async showOtherList(): Promise<boolean> {
        for (const option of this.lists.options) {
            if ((await this.utils.promiseWorks(this.lists.showStored(option))) && option.conversations().length) {
                this.expanded.set(option);

                return true;
            }
        }

        return false;
    }

    @CoreReads()
    private async load(refreshUnreadCounts = true): Promise<void> {
        const { lists, messages, siteId } = this;
        this.isLoading = true;
        void this.utils.ignoreErrors(messages.refreshContactRequestsCount(siteId));
        const counts = [lists.fetchCounts(), refreshUnreadCounts && messages.refreshUnreadConversationCounts(siteId)];
        const expanded = this.expanded();
        try {
            await Promise.all([...counts, expanded && lists.load(expanded)]);
            if (expanded === undefined) {
                await this.openList((option) => lists.load(option));
            }
            this.screen.loadError.set('');
        } finally {
            this.isLoading = false;
        }
    }

    /** Opens the list of the conversation that was asked for, or else the one that matters most now. */
    private async openList(load: (option: AddonMessagesConversationOption) => Promise<void>): Promise<void> {
        const { lists } = this;
        const chosen = lists.chooseOption();
        const listed = this.isAskedForOne() ? lists.options : [chosen];
        await Promise.all(listed.map(load));
        const asked = lists.findConversation(this.conversationId(), this.discussionUserId());
        const opened = this.expanded();
        if (opened === undefined) {
            this.expanded.set(asked ? lists.getConversationOption(asked) : chosen);
        } else if (opened && !listed.includes(opened)) {
            // Meanwhile another one is read, as it was stored if the site was silent.
            await load(opened);
        }
    }

    private refreshQuietly(refreshUnreadCounts = true): void {
        if (this.loaded()) {
            void this.utils.ignoreErrors(this.load(refreshUnreadCounts));
        }
    }

    private listen(): void {
        const { screen, siteId, lists } = this;
        onNews(siteId, (reason) => this.refreshQuietly(reason !== 'push'));
        screen.on(AddonMessagesSyncProvider.AUTO_SYNCED, () => this.refreshQuietly(), siteId);
        screen.on(AddonMessagesProvider.NEW_MESSAGE_EVENT, (data) => void this.messageCame(data), siteId);
        screen.on(
            AddonMessagesProvider.UNREAD_CONVERSATION_COUNTS_EVENT,
            (counts) => {
                const option = this.expanded();
                const unreadBefore = option?.unread();
                lists.setUnreadCounts(counts);
                // Others have the site count too. What is new then is missing here.
                const isNews = option?.unread() !== unreadBefore && option?.unread() !== lists.countUnread(option);
                if (isNews && !this.isLoading) {
                    this.refreshQuietly(false);
                }
            },
            siteId,
        );
        screen.on(
            AddonMessagesProvider.READ_CHANGED_EVENT,
            ({ conversationId }) => lists.change(({ id }) => id === conversationId, { isread: true, unreadcount: null }),
            siteId,
        );
        screen.on(
            AddonMessagesProvider.OPEN_CONVERSATION_EVENT,
            ({ userId }) =>
                // A list above this one, such as that of a search, has the conversation beside it.
                screen.isOnScreen() && this.gotoConversation(lists.findConversation(undefined, userId)?.id, userId),
            siteId,
        );
        screen.on(
            AddonMessagesProvider.UPDATE_CONVERSATION_LIST_EVENT,
            ({ conversationId, action, value }) => {
                if (action === 'delete') {
                    lists.remove(conversationId);
                } else {
                    lists.change(
                        ({ id }) => id === conversationId,
                        action === 'mute' ? { ismuted: value } : { isfavourite: value },
                    );
                }
                void this.utils.ignoreErrors(lists.fetchCounts());
            },
            siteId,
        );
        screen.on(AddonMessagesProvider.CONTACT_REQUESTS_COUNT_EVENT, ({ count }) => this.requestsCount.set(count), siteId);
        screen.on(
            AddonMessagesProvider.MEMBER_INFO_CHANGED_EVENT,
            ({ userId, userBlocked, userUnblocked }) => {
                if (userBlocked || userUnblocked) {
                    lists.change(({ userid }) => userid === userId, { isblocked: !!userBlocked });
                }
            },
            siteId,
        );
    }

    /** The newest message of the open conversation is another one now. */
    private async messageCame({
        conversationId,
        userId,
        message,
        timecreated,
        useridfrom,
    }: CoreEventsData[typeof AddonMessagesProvider.NEW_MESSAGE_EVENT]): Promise<void> {
        await this.lists.loadWaiting();
        const known = this.lists.findConversation(conversationId, userId);
        if (!known) {
            // An empty one is none to list.
            if (message) {
                this.refreshQuietly();
            }

            return;
        }
        const date = timecreated / 1000;
        if (known.lastmessage === message && known.lastmessagedate === date) {
            return;
        }
        this.lists.change(({ id }) => id === known.id, {
            lastmessage: message,
            lastmessagedate: date,
            sentfromcurrentuser: useridfrom === this.site.getUserId(),
        });
        if (date > (known.lastmessagedate ?? 0) && this.lists.getConversationOption(known) === this.expanded()) {
            // Its place is at the top now.
            void this.domUtils.scrollToTop(this.content());
        }
    }
}
