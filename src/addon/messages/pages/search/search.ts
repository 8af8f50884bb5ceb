import { ChangeDetectionStrategy, Component, computed, inject, linkedSignal, signal, viewChild } from '@angular/core';
import { IonButton } from '@ionic/angular/ion-button';
import { IonButtons } from '@ionic/angular/ion-buttons';
import { IonContent } from '@ionic/angular/ion-content';
import { IonHeader } from '@ionic/angular/ion-header';
import { IonTitle } from '@ionic/angular/ion-title';
import { IonToolbar } from '@ionic/angular/ion-toolbar';
import { TranslatePipe } from '@ngx-translate/core';

import type { CoreListPart } from '@classes/paged-list';
import { CoreBackButtonComponent } from '@components/back-button/back-button';
import { CoreEmptyBoxComponent } from '@components/empty-box/empty-box';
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

/** Results of one kind. */
class ResultGroup<Found extends Result> {
    readonly results = linkedSignal(() => this.getFirst()?.entries ?? []);
    readonly canLoadMore = linkedSignal(() => !!this.getFirst()?.canLoadMore);
    readonly loadingMore = signal(false);
    readonly loadMoreError = signal(false);

    /**
     * @param getFirst Gives what a new search has found.
     * @param read Finds more, from a place on.
     */
    constructor(
        readonly titleString: string,
        private readonly getFirst: () => CoreListPart<Found> | undefined,
        readonly read: (from: number) => Promise<CoreListPart<Found>>,
    ) {}

    add({ entries, canLoadMore }: CoreListPart<Found>): void {
        this.results.update((earlier) => [...earlier, ...entries]);
        this.canLoadMore.set(canLoadMore);
    }

    markBlocked(userId: number, isblocked: boolean): void {
        this.results.update((results) => results.map((result) => (result.id === userId ? { ...result, isblocked } : result)));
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
        CoreBackButtonComponent,
        CoreEmptyBoxComponent,
        CoreInfiniteLoadingComponent,
        CoreLoadErrorComponent,
        CoreLoadingComponent,
        CoreSearchBoxComponent,
        CoreSplitViewComponent,
        IonButton,
        IonButtons,
        IonContent,
        IonHeader,
        IonTitle,
        IonToolbar,
        TranslatePipe,
    ],
})
export class AddonMessagesSearchPage {
    /** What is looked for; empty before a search. */
    protected readonly query = signal('');
    protected readonly found = new CorePageContent(async () => {
        const [people, messages] = await Promise.all([
            this.findPeople(0, AddonMessagesProvider.LIMIT_INITIAL_USER_SEARCH),
            this.findMessages(0),
        ]);

        return { ...people, messages };
    }, ERROR);
    protected readonly isSearching = computed(() => !!this.query() && !this.found.isLoaded());
    /** The key of the result opened last. */
    protected readonly selectedResult = signal<string | undefined>(undefined);
    protected readonly contacts = new ResultGroup(
        'addon.messages.contacts',
        () => this.found.value()?.contacts,
        async (from) => (await this.findPeople(from)).contacts,
    );
    protected readonly nonContacts = new ResultGroup(
        'addon.messages.noncontacts',
        () => this.found.value()?.nonContacts,
        async (from) => (await this.findPeople(from)).nonContacts,
    );
    protected readonly messages = new ResultGroup(
        'addon.messages.messages',
        () => this.found.value()?.messages,
        (from) => this.findMessages(from),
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
        this.found.reset();
        this.query.set(query);
        await this.found.load();
        if (query === this.query()) {
            this.openFirst();
        }
    }

    async loadMore<Found extends Result>(group: ResultGroup<Found>, done?: () => void): Promise<void> {
        const query = this.query();
        const from = group.results().length;
        // Something else may be searched meanwhile, or a second tap ask for the same.
        const isWanted = () => query === this.query() && from === group.results().length;
        group.loadingMore.set(true);
        group.loadMoreError.set(false);
        try {
            const part = await group.read(from);
            if (isWanted()) {
                group.add(part);
            }
        } catch (error) {
            if (isWanted()) {
                group.loadMoreError.set(true);
                if (this.screen.isOnScreen()) {
                    this.screen.showError(error, ERROR);
                }
            }
        }
        group.loadingMore.set(false);
        done?.();
    }

    /** @param onInit Whether nobody has chosen it, so that it opens only beside the results. */
    openConversation(result: Result, onInit = false): void {
        if (onInit && !this.splitView().isOn()) {
            return;
        }
        const conversationId = ('conversationid' in result && result.conversationid) || undefined;
        this.selectedResult.set(this.getKey(result));
        this.open(conversationId ? { conversationId } : { userId: result.id });
    }

    protected clear(): void {
        this.found.reset();
        this.query.set('');
    }

    protected getKey(result: Result): string {
        return 'messageid' in result ? `message ${result.messageid}` : `user ${result.id}`;
    }

    private async findPeople(
        from: number,
        limit?: number,
    ): Promise<Record<'contacts' | 'nonContacts', CoreListPart<AddonMessagesMember>>> {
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

    private open(talk: { conversationId: number } | { userId: number }): void {
        void this.splitView().push('AddonMessagesDiscussionPage', talk);
    }

    private openFirst(): void {
        const [result] = this.groups.flatMap((group): readonly Result[] => group.results());
        if (result) {
            this.openConversation(result, true);
        }
    }
}
