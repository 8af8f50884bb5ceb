import { ChangeDetectionStrategy, Component, computed, inject, signal, viewChild } from '@angular/core';
import { IonButton } from '@ionic/angular/ion-button';
import { IonContent } from '@ionic/angular/ion-content';
import { TranslatePipe } from '@ngx-translate/core';

import { CoreListPart, CoreListPlace, CorePagedList } from '@classes/paged-list';
import { CoreEmptyBoxComponent } from '@components/empty-box/empty-box';
import { CoreHeaderComponent } from '@components/header/header';
import { CoreInfiniteLoadingComponent } from '@components/infinite-loading/infinite-loading';
import { CoreLoadErrorComponent } from '@components/load-error/load-error';
import { CoreLoadingComponent } from '@components/loading/loading';
import { CoreSplitViewComponent } from '@components/split-view/split-view';
import { CoreSearchBoxComponent } from '@core/search/components/search-box/search-box';
import { CorePageContent } from '@navigation/page-content';
import { CoreScreen } from '@navigation/screen';
import { CoreAppProvider } from '@providers/app';
import { CoreSitesProvider } from '@providers/sites';

import { AddonMessagesRowComponent } from '../../components/row/row';
import { AddonMessagesProvider } from '../../providers/messages';
import type { AddonMessagesFoundMessage, AddonMessagesMember } from '../../providers/records';

type Result = AddonMessagesMember | AddonMessagesFoundMessage;

const ERROR = 'addon.messages.errorwhileretrievingusers';

const getKey = (result: Result): string => ('messageid' in result ? `message ${result.messageid}` : `user ${result.id}`);

/** Results of one kind. */
class ResultGroup<Found extends Result> extends CorePagedList<Found> {
    readonly loadingMore = signal(false);

    /**
     * @param read Finds those from a place on.
     * @param tellError Hears why no more came.
     */
    constructor(
        readonly titleString: string,
        read: (place: CoreListPlace) => Promise<CoreListPart<Found>>,
        tellError: (error: unknown) => void,
    ) {
        super(read, getKey, tellError);
    }

    markBlocked(userId: number, isblocked: boolean): void {
        this.entries.update((results) => results.map((result) => (result.id === userId ? { ...result, isblocked } : result)));
    }
}

/** Finds people by their names, and messages by their words. */
@Component({
    selector: 'page-addon-messages-search',
    templateUrl: './search.html',
    styleUrl: './search.scss',
    changeDetection: ChangeDetectionStrategy.OnPush,
    imports: [
        AddonMessagesRowComponent,
        CoreEmptyBoxComponent,
        CoreHeaderComponent,
        CoreInfiniteLoadingComponent,
        CoreLoadErrorComponent,
        CoreLoadingComponent,
        CoreSearchBoxComponent,
        CoreSplitViewComponent,
        IonButton,
        IonContent,
        TranslatePipe,
    ],
})
export class AddonMessagesSearchPage {
    /** What is looked for; empty before a search. */
    protected readonly query = signal('');
    protected readonly found = new CorePageContent(() => Promise.all(this.groups.map((group) => group.load())), ERROR);
    protected readonly isSearching = computed(() => !!this.query() && !this.found.isLoaded());
    protected readonly getKey = getKey;
    /** The key of the result opened last. */
    protected readonly selectedResult = signal<string | undefined>(undefined);
    protected readonly contacts = new ResultGroup(
        'addon.messages.contacts',
        async ({ from }) => (await this.findPeople(from)).contacts,
        (error) => this.tellError(error),
    );
    protected readonly nonContacts = new ResultGroup(
        'addon.messages.noncontacts',
        async ({ from }) => (await this.findPeople(from)).nonContacts,
        (error) => this.tellError(error),
    );
    protected readonly messages = new ResultGroup(
        'addon.messages.messages',
        ({ from }) => this.findMessages(from),
        (error) => this.tellError(error),
    );
    protected readonly people = [this.contacts, this.nonContacts];
    private readonly groups = [...this.people, this.messages];

    private readonly app = inject(CoreAppProvider);
    private readonly provider = inject(AddonMessagesProvider);
    private readonly screen = new CoreScreen();
    private readonly siteId = inject(CoreSitesProvider).getCurrentSiteId();
    private readonly splitView = viewChild.required(CoreSplitViewComponent);

    constructor() {
        this.screen.on(
            AddonMessagesProvider.OPEN_CONVERSATION_EVENT,
            ({ userId }) => this.screen.isOnScreen() && this.open({ userId }),
            this.siteId,
        );
        this.screen.on(
            AddonMessagesProvider.MEMBER_INFO_CHANGED_EVENT,
            ({ userId, userBlocked, userUnblocked }) => {
                if (userBlocked || userUnblocked) {
                    this.groups.forEach((group) => group.markBlocked(userId, !!userBlocked));
                }
            },
            this.siteId,
        );
    }

    async search(query: string): Promise<void> {
        this.app.closeKeyboard();
        this.reset(query);
        await this.found.load();
        if (query === this.query()) {
            this.openFirst();
        }
    }

    async loadMore<Found extends Result>(group: ResultGroup<Found>, done: () => void = () => undefined): Promise<void> {
        group.loadingMore.set(true);
        await group.loadMore(done);
        group.loadingMore.set(false);
    }

    /** @param onInit Whether nobody has chosen it, so that it opens only beside the results. */
    openConversation(result: Result, onInit = false): void {
        if (onInit && !this.splitView().isOn()) {
            return;
        }
        const conversationId = ('conversationid' in result && result.conversationid) || undefined;
        this.selectedResult.set(getKey(result));
        this.open(conversationId ? { conversationId } : { userId: result.id });
    }

    protected clear(): void {
        this.reset('');
    }

    private reset(query: string): void {
        this.found.reset();
        this.groups.forEach((group) => group.reset());
        this.query.set(query);
    }

    private async findPeople(from: number): Promise<Record<'contacts' | 'nonContacts', CoreListPart<AddonMessagesMember>>> {
        const limit = from ? undefined : AddonMessagesProvider.LIMIT_INITIAL_USER_SEARCH;
        const found = await this.provider.searchUsers(this.query(), from, limit, this.siteId);

        return {
            contacts: { entries: found.contacts, canLoadMore: found.canLoadMoreContacts },
            nonContacts: { entries: found.nonContacts, canLoadMore: found.canLoadMoreNonContacts },
        };
    }

    private async findMessages(from: number): Promise<CoreListPart<AddonMessagesFoundMessage>> {
        const { messages, canLoadMore } = await this.provider.searchMessages(
            this.query(),
            undefined,
            from,
            undefined,
            this.siteId,
        );

        return { entries: messages, canLoadMore };
    }

    private tellError(error: unknown): void {
        if (this.screen.isOnScreen()) {
            this.screen.showError(error, ERROR);
        }
    }

    private open(talk: { conversationId: number } | { userId: number }): void {
        void this.splitView().push('AddonMessagesDiscussionPage', talk);
    }

    private openFirst(): void {
        const [result] = this.groups.flatMap((group): readonly Result[] => group.entries());
        if (result) {
            this.openConversation(result, true);
        }
    }
}
