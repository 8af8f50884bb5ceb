import {
    ChangeDetectionStrategy,
    Component,
    computed,
    effect,
    inject,
    input,
    OnInit,
    signal,
    untracked,
    viewChild,
} from '@angular/core';
import { IonAvatar } from '@ionic/angular/ion-avatar';
import { IonContent } from '@ionic/angular/ion-content';
import { IonItem } from '@ionic/angular/ion-item';
import { IonLabel } from '@ionic/angular/ion-label';
import { IonList } from '@ionic/angular/ion-list';
import { TranslatePipe } from '@ngx-translate/core';

import { CoreEmptyBoxComponent } from '@components/empty-box/empty-box';
import { CoreInfiniteLoadingComponent } from '@components/infinite-loading/infinite-loading';
import { CoreLoadErrorComponent } from '@components/load-error/load-error';
import { CoreLoadingComponent } from '@components/loading/loading';
import { CoreRefresherComponent } from '@components/refresher/refresher';
import { CoreSplitViewComponent } from '@components/split-view/split-view';
import { CoreUserAvatarComponent } from '@components/user-avatar/user-avatar';
import { CoreSearchBoxComponent } from '@core/search/components/search-box/search-box';
import { CoreScreen } from '@navigation/screen';
import { CoreTimeAgoPipe } from '@pipes/time-ago';
import { CoreAppProvider } from '@providers/app';
import { CoreSitesProvider } from '@providers/sites';
import { CoreUtilsProvider } from '@providers/utils/utils';

import { CoreUserParticipants, CoreUserProfile } from '../../providers/records';
import { CoreUserProvider } from '../../providers/user';

/** Who takes part in a course. */
@Component({
    selector: 'core-user-participants',
    templateUrl: './participants.html',
    styleUrl: './participants.scss',
    changeDetection: ChangeDetectionStrategy.OnPush,
    imports: [
        CoreEmptyBoxComponent,
        CoreInfiniteLoadingComponent,
        CoreLoadErrorComponent,
        CoreLoadingComponent,
        CoreRefresherComponent,
        CoreSearchBoxComponent,
        CoreSplitViewComponent,
        CoreTimeAgoPipe,
        CoreUserAvatarComponent,
        IonAvatar,
        IonContent,
        IonItem,
        IonLabel,
        IonList,
        TranslatePipe,
    ],
})
export class CoreUserParticipantsComponent implements OnInit {
    readonly courseId = input.required({ transform: Number });

    protected readonly participants = signal<CoreUserProfile[]>([]);
    protected readonly canLoadMore = signal(false);
    protected readonly loadMoreError = signal(false);
    protected readonly participantsLoaded = signal(false);
    protected readonly displaySearchResults = signal(false);
    protected readonly disableSearch = computed(() => this.displaySearchResults() && !this.participantsLoaded());
    protected readonly participantId = signal<number | undefined>(undefined);
    protected readonly canSearch: boolean;
    /** What stands in place of an empty list. */
    protected readonly emptyMessage = computed(() =>
        this.displaySearchResults() ? 'core.user.nobodyfound' : 'core.user.noparticipants',
    );

    private readonly app = inject(CoreAppProvider);
    protected readonly screen = new CoreScreen();
    private readonly siteId = inject(CoreSitesProvider).getCurrentSiteId();
    private readonly splitView = viewChild.required(CoreSplitViewComponent);
    private readonly users = inject(CoreUserProvider);
    private readonly utils = inject(CoreUtilsProvider);
    private searchQuery = '';
    /** How many pages of the list are shown. */
    private pageCount = 0;
    /** Changes with each new list, so that answers for the one before are dropped. */
    private listNumber = 0;

    constructor() {
        this.canSearch = this.users.canSearchParticipantsInSite();
        // Beside the list there is always someone to look at, also when a phone is turned.
        effect(() => {
            if (this.splitView().isOn() && this.participantsLoaded()) {
                untracked(() => this.showFirst());
            }
        });
    }

    async ngOnInit(): Promise<void> {
        await this.fetchData(true);
        void this.utils.ignoreErrors(this.users.logParticipantsView(this.courseId(), this.siteId));
    }

    async fetchData(refresh = false): Promise<void> {
        const first = refresh ? 0 : this.participants().length;
        await this.load(refresh, 'core.user.errorloadparticipants', () =>
            this.users.getParticipants(this.courseId(), first, undefined, this.siteId),
        );
    }

    async refreshData(): Promise<void> {
        if (this.displaySearchResults()) {
            await this.search(this.searchQuery);
        } else {
            await this.utils.ignoreErrors(this.users.invalidateParticipantsList(this.courseId(), this.siteId));
            await this.fetchData(true);
        }
    }

    async loadMoreData(infiniteComplete?: () => void): Promise<void> {
        await (this.displaySearchResults() ? this.search(this.searchQuery, true) : this.fetchData());
        infiniteComplete?.();
    }

    async search(query: string, loadMore = false): Promise<void> {
        if (!loadMore) {
            this.app.closeKeyboard();
            this.participantsLoaded.set(false);
            this.searchQuery = query;
            this.displaySearchResults.set(true);
        }
        const page = loadMore ? this.pageCount : 0;
        await this.load(!loadMore, 'core.user.errorsearchusers', () =>
            this.users.searchParticipants(this.courseId(), query, true, page, undefined, this.siteId),
        );
    }

    async clearSearch(): Promise<void> {
        if (this.displaySearchResults()) {
            this.displaySearchResults.set(false);
            this.participantsLoaded.set(false);
            this.participants.set([]);
            await this.fetchData(true);
        }
    }

    gotoParticipant(participantId: number): void {
        this.participantId.set(participantId);
        void this.splitView().push('CoreUserProfilePage', { userId: participantId, courseId: this.courseId() });
    }

    /** @param isNewList Whether what comes takes the place of what is there. */
    private async load(isNewList: boolean, errorMessage: string, read: () => Promise<CoreUserParticipants>): Promise<void> {
        const listNumber = isNewList ? ++this.listNumber : this.listNumber;
        const { pageCount } = this;
        this.loadMoreError.set(false);
        try {
            const { participants, canLoadMore } = await read();
            // A list that became shorter meanwhile goes on elsewhere.
            if (listNumber !== this.listNumber || (!isNewList && pageCount !== this.pageCount)) {
                return;
            }
            const shown = isNewList ? [] : this.participants();
            const ids = new Set(shown.map(({ id }) => id));
            // Who joined meanwhile moves the others on.
            this.participants.set([...shown, ...participants.filter(({ id }) => !ids.has(id))]);
            this.canLoadMore.set(canLoadMore);
            this.pageCount = isNewList ? 1 : this.pageCount + 1;
            this.screen.loadError.set('');
        } catch (error) {
            if (listNumber !== this.listNumber) {
                return;
            }
            if (isNewList && this.displaySearchResults()) {
                this.participants.set([]);
            }
            this.screen.showLoadError(error, errorMessage, this.participants().length > 0);
            this.loadMoreError.set(true);
        }
        this.participantsLoaded.set(true);
    }

    private showFirst(): void {
        const participants = this.participants();
        if (!participants.length) {
            this.participantId.set(undefined);
            this.splitView().emptyDetails();
        } else if (!participants.some(({ id }) => id === this.participantId())) {
            this.gotoParticipant(participants[0].id);
        }
    }
}
