import { ChangeDetectionStrategy, Component, computed, inject, input, OnInit, signal } from '@angular/core';
import { IonContent } from '@ionic/angular/ion-content';
import { TranslatePipe } from '@ngx-translate/core';

import { CoreLoads } from '@classes/loads';
import { CoreEmptyBoxComponent } from '@components/empty-box/empty-box';
import { CoreLoadErrorComponent } from '@components/load-error/load-error';
import { CoreLoadingComponent } from '@components/loading/loading';
import { CoreLongListComponent } from '@components/long-list/long-list';
import { CoreRefresherComponent } from '@components/refresher/refresher';
import { CoreSearchBoxComponent } from '@core/search/components/search-box/search-box';
import { CorePageContent } from '@navigation/page-content';
import { CoreContentScreen, CoreReads } from '@navigation/screen';
import { CoreAppProvider } from '@providers/app';
import { CoreEventsProvider } from '@providers/events';
import { CoreSitesProvider } from '@providers/sites';
import { CoreSitesReadingStrategy } from '@providers/sites/records';
import { CoreUtilsProvider } from '@providers/utils/utils';

import { AddonMessagesProvider } from '../../providers/messages';
import { AddonMessagesSyncProvider } from '../../providers/messages-sync';
import type {
    AddonMessagesDiscussion,
    AddonMessagesDiscussions,
    AddonMessagesFoundMessage,
    AddonMessagesMember,
} from '../../providers/records';
import { onNews } from '../news';
import { AddonMessagesRowComponent } from '../row/row';

/** A discussion with the person it is with. */
interface ListedDiscussion extends Omit<AddonMessagesDiscussion, 'unread'> {
    userId: number;
    unread: boolean;
    person: AddonMessagesMember;
}

/** With whom the user has talked, on sites that know only messages from one person to another. */
@Component({
    selector: 'addon-messages-discussions',
    templateUrl: './discussions.html',
    changeDetection: ChangeDetectionStrategy.OnPush,
    imports: [
        AddonMessagesRowComponent,
        CoreEmptyBoxComponent,
        CoreLoadErrorComponent,
        CoreLoadingComponent,
        CoreLongListComponent,
        CoreRefresherComponent,
        CoreSearchBoxComponent,
        IonContent,
        TranslatePipe,
    ],
})
export class AddonMessagesDiscussionsComponent implements OnInit {
    /** The user whose discussion is open, or is to be opened at first. */
    readonly discussionUserId = input<number>();

    protected readonly discussions = signal<readonly ListedDiscussion[] | undefined>(undefined);
    protected readonly loaded = signal(false);
    /** What is looked for; empty while the discussions are shown. */
    protected readonly query = signal('');
    protected readonly found = new CorePageContent<readonly AddonMessagesFoundMessage[]>(
        async () => (await this.messages.searchMessages(this.query(), undefined, undefined, undefined, this.siteId)).messages,
        'addon.messages.errorwhileretrievingmessages',
    );
    protected readonly isSearching = computed(() => !!this.query() && !this.found.isLoaded());

    private readonly app = inject(CoreAppProvider);
    private readonly events = inject(CoreEventsProvider);
    private readonly messages = inject(AddonMessagesProvider);
    protected readonly screen = new CoreContentScreen(() => this.load());
    private readonly siteId = inject(CoreSitesProvider).getCurrentSiteId();
    private readonly utils = inject(CoreUtilsProvider);
    /** How often something new was read or written: what the site was asked before that is old. */
    private changes = 0;
    private readonly loads = new CoreLoads();

    protected readonly canSearch = this.messages.isSearchMessagesEnabled();

    constructor() {
        const { screen, siteId } = this;
        onNews(siteId, (reason) => this.refreshQuietly(reason !== 'push'));
        screen.on(AddonMessagesSyncProvider.AUTO_SYNCED, () => this.refreshQuietly(false), siteId);
        screen.on(
            AddonMessagesProvider.NEW_MESSAGE_EVENT,
            ({ userId, message, timecreated, pending = false }) => {
                if (userId && this.discussions()?.some((discussion) => discussion.userId === userId)) {
                    this.change(userId, { message: { user: userId, message, timecreated, pending } });
                } else if (userId && message) {
                    this.refreshQuietly();
                }
            },
            siteId,
        );
        screen.on(
            AddonMessagesProvider.READ_CHANGED_EVENT,
            ({ userId }) => userId && this.change(userId, { unread: false }),
            siteId,
        );
    }

    async ngOnInit(): Promise<void> {
        const asked = this.discussionUserId();
        if (asked) {
            this.gotoDiscussion(asked);
        }
        // What is stored shows at once.
        await this.utils.ignoreErrors(this.load(CoreSitesReadingStrategy.OnlyCache));
        this.openFirst();
        await this.refreshData();
        this.openFirst();
    }

    async fetchData(): Promise<void> {
        try {
            await Promise.all([this.load(), this.messages.getUnreadConversationCounts(this.siteId)]);
            this.screen.loadError.set('');
        } catch (error) {
            this.screen.showLoadError(error, 'addon.messages.errorwhileretrievingdiscussions', !!this.discussions()?.length);
        }
        this.loaded.set(true);
    }

    async refreshData(refreshUnreadCounts = true): Promise<void> {
        await this.invalidate(refreshUnreadCounts);
        await this.fetchData();
    }

    async searchMessage(query: string): Promise<void> {
        this.app.closeKeyboard();
        this.found.reset();
        this.query.set(query);
        await this.found.load();
    }

    protected clearSearch(): void {
        this.found.reset();
        this.query.set('');
    }

    gotoDiscussion(userId: number, onlyWithSplitView = false): void {
        const request = { discussion: userId, onlyWithSplitView };
        this.events.trigger(AddonMessagesProvider.SPLIT_VIEW_LOAD_EVENT, request, this.siteId);
    }

    private openFirst(): void {
        const first = this.discussions()?.[0];
        if (first && !this.discussionUserId() && !this.screen.isGone) {
            this.gotoDiscussion(first.userId, true);
        }
    }

    @CoreReads()
    private async load(readingStrategy?: CoreSitesReadingStrategy): Promise<void> {
        const load = this.loads.begin();
        const { changes } = this;
        const discussions = await this.messages.getDiscussions(this.siteId, readingStrategy);
        if (changes !== this.changes) {
            await this.invalidate(false);

            return this.load(readingStrategy);
        }
        if (this.loads.show(load)) {
            this.discussions.set(toList(discussions));
        }
        this.loaded.set(true);
    }

    private async invalidate(unreadCounts: boolean): Promise<void> {
        await Promise.allSettled([
            this.messages.invalidateDiscussionsCache(this.siteId),
            unreadCounts && this.messages.invalidateUnreadConversationCounts(this.siteId),
        ]);
    }

    private refreshQuietly(refreshUnreadCounts = true): void {
        if (this.loaded()) {
            void this.utils.ignoreErrors(this.invalidate(refreshUnreadCounts).then(() => this.load()));
        }
    }

    private change(userId: number, changes: Partial<ListedDiscussion>): void {
        this.changes++;
        this.discussions.update((discussions) =>
            discussions?.map((discussion) => (discussion.userId === userId ? { ...discussion, ...changes } : discussion)),
        );
    }
}

/** Newest first. */
function toList(discussions: AddonMessagesDiscussions): ListedDiscussion[] {
    return Object.entries(discussions)
        .map(([id, discussion]) => {
            const { fullname, profileimageurl, unread = false } = discussion;
            const userId = Number(id);

            return { ...discussion, userId, unread, person: { id: userId, fullname, profileimageurl } };
        })
        .sort((one, other) => (other.message?.timecreated ?? 0) - (one.message?.timecreated ?? 0) || one.userId - other.userId);
}
