import { ChangeDetectionStrategy, Component, inject, signal, viewChild } from '@angular/core';
import { IonButton } from '@ionic/angular/ion-button';
import { IonButtons } from '@ionic/angular/ion-buttons';
import { IonContent } from '@ionic/angular/ion-content';
import { IonHeader } from '@ionic/angular/ion-header';
import { IonTitle } from '@ionic/angular/ion-title';
import { IonToolbar } from '@ionic/angular/ion-toolbar';
import { TranslatePipe } from '@ngx-translate/core';

import { CoreBackButtonComponent } from '@components/back-button/back-button';
import { CoreEmptyBoxComponent } from '@components/empty-box/empty-box';
import { CoreInfiniteLoadingComponent } from '@components/infinite-loading/infinite-loading';
import { CoreLoadErrorComponent } from '@components/load-error/load-error';
import { CoreLoadingComponent } from '@components/loading/loading';
import { CoreSplitViewComponent } from '@components/split-view/split-view';
import { CoreOngoingSearch } from '@core/search/classes/ongoing-search';
import { CoreSearchBoxComponent } from '@core/search/components/search-box/search-box';
import { CoreContentScreen } from '@navigation/screen';
import { CoreAppProvider } from '@providers/app';
import { CoreSitesProvider } from '@providers/sites';
import { CoreDomUtilsProvider } from '@providers/utils/dom';

import { AddonMessagesRowComponent } from '../../components/row/row';
import { AddonMessagesProvider } from '../../providers/messages';
import type { AddonMessagesFoundMessage, AddonMessagesMember } from '../../providers/records';

type Result = AddonMessagesMember | AddonMessagesFoundMessage;
type ResultType = 'contacts' | 'noncontacts' | 'messages';

/** Results of one kind. */
class ResultGroup<Found extends Result> {
    readonly results = signal<readonly Found[]>([]);
    readonly canLoadMore = signal(false);
    readonly loadingMore = signal(false);
    readonly loadMoreError = signal(false);

    constructor(
        readonly type: ResultType,
        readonly titleString: string,
    ) {}

    /** @param isNew Whether they take the place of those found before. */
    add(found: readonly Found[], canLoadMore: boolean, isNew: boolean): void {
        this.results.update((earlier) => (isNew ? found : [...earlier, ...found]));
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
    protected readonly query = signal('');
    protected readonly newSearch = new CoreOngoingSearch();
    protected readonly displayResults = signal(false);
    /** The key of the result opened last. */
    protected readonly selectedResult = signal<string | undefined>(undefined);
    protected readonly contacts = new ResultGroup<AddonMessagesMember>('contacts', 'addon.messages.contacts');
    protected readonly nonContacts = new ResultGroup<AddonMessagesMember>('noncontacts', 'addon.messages.noncontacts');
    protected readonly messages = new ResultGroup<AddonMessagesFoundMessage>('messages', 'addon.messages.messages');
    protected readonly people = [this.contacts, this.nonContacts];
    private readonly groups = [...this.people, this.messages];

    private readonly app = inject(CoreAppProvider);
    private readonly domUtils = inject(CoreDomUtilsProvider);
    private readonly provider = inject(AddonMessagesProvider);
    protected readonly screen = new CoreContentScreen(() => undefined);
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

    /** @param loadMore Of which kind to find more, in place of a new search. */
    async search(query: string, loadMore?: ResultType, infiniteComplete?: () => void): Promise<void> {
        const { contacts, nonContacts, messages, provider, siteId } = this;
        const isNew = !loadMore;
        const extended = this.groups.find(({ type }) => type === loadMore);
        const first = extended?.results().length ?? 0;
        if (isNew) {
            this.app.closeKeyboard();
            this.query.set(query);
            this.displayResults.set(false);
            this.screen.loadError.set('');
        }
        extended?.loadingMore.set(true);
        extended?.loadMoreError.set(false);
        try {
            const limit = isNew ? AddonMessagesProvider.LIMIT_INITIAL_USER_SEARCH : AddonMessagesProvider.LIMIT_SEARCH;
            const answers = Promise.all([
                extended === messages ? undefined : provider.searchUsers(query, first, limit, siteId),
                isNew || extended === messages ? provider.searchMessages(query, undefined, first, undefined, siteId) : undefined,
            ]);
            const [users, found] = await (isNew ? this.newSearch.run(answers) : answers);
            if (extended && (query !== this.query() || extended.results().length !== first)) {
                // Something else was searched meanwhile, or a second tap asked for the same.
                return;
            }
            if (users && extended !== nonContacts) {
                contacts.add(users.contacts, users.canLoadMoreContacts, isNew);
            }
            if (users && extended !== contacts) {
                nonContacts.add(users.nonContacts, users.canLoadMoreNonContacts, isNew);
            }
            if (found) {
                messages.add(found.messages, found.canLoadMore, isNew);
            }
            if (isNew) {
                this.displayResults.set(true);
                this.openFirst();
            }
        } catch (error) {
            if (!this.domUtils.isCanceledError(error)) {
                this.screen.showLoadError(error, 'addon.messages.errorwhileretrievingusers', !isNew);
            }
            extended?.loadMoreError.set(true);
        } finally {
            extended?.loadingMore.set(false);
            infiniteComplete?.();
        }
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
        this.newSearch.cancel();
        this.displayResults.set(false);
        this.screen.loadError.set('');
    }

    protected getKey(result: Result): string {
        return 'messageid' in result ? `message ${result.messageid}` : `user ${result.id}`;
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
