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
import { IonItem } from '@ionic/angular/ion-item';
import { IonLabel } from '@ionic/angular/ion-label';
import { IonList } from '@ionic/angular/ion-list';
import { TranslatePipe } from '@ngx-translate/core';

import type { CoreListPart } from '@classes/paged-list';
import { CoreContentComponent } from '@components/content/content';
import { CoreEmptyBoxComponent } from '@components/empty-box/empty-box';
import { CoreInfiniteLoadingComponent } from '@components/infinite-loading/infinite-loading';
import { CoreLongListComponent } from '@components/long-list/long-list';
import { CoreSplitViewComponent } from '@components/split-view/split-view';
import { CoreUserAvatarComponent } from '@components/user-avatar/user-avatar';
import { CoreSearchBoxComponent } from '@core/search/components/search-box/search-box';
import { CoreListContent } from '@navigation/list-content';
import { CoreTimeAgoPipe } from '@pipes/time-ago';
import { CoreAppProvider } from '@providers/app';
import { CoreSitesProvider } from '@providers/sites';
import { CoreUtilsProvider } from '@providers/utils/utils';

import { CoreUserParticipants, CoreUserProfile } from '../../providers/records';
import { CoreUserProvider } from '../../providers/user';

const getId = ({ id }: CoreUserProfile): number => id;

const toPart = ({ participants, canLoadMore }: CoreUserParticipants): CoreListPart<CoreUserProfile> => ({
    entries: participants,
    canLoadMore,
});

/** Who takes part in a course. */
@Component({
    selector: 'core-user-participants',
    templateUrl: './participants.html',
    changeDetection: ChangeDetectionStrategy.OnPush,
    imports: [
        CoreContentComponent,
        CoreEmptyBoxComponent,
        CoreInfiniteLoadingComponent,
        CoreLongListComponent,
        CoreSearchBoxComponent,
        CoreSplitViewComponent,
        CoreTimeAgoPipe,
        CoreUserAvatarComponent,
        IonAvatar,
        IonItem,
        IonLabel,
        IonList,
        TranslatePipe,
    ],
})
export class CoreUserParticipantsComponent implements OnInit {
    readonly courseId = input.required({ transform: Number });

    private readonly everybody = new CoreListContent<CoreUserProfile>(
        async ({ from }) => toPart(await this.users.getParticipants(this.courseId(), from, undefined, this.siteId)),
        getId,
        'core.user.errorloadparticipants',
        () => this.users.invalidateParticipantsList(this.courseId(), this.siteId),
    );
    private readonly found = new CoreListContent<CoreUserProfile>(
        async ({ page }) => toPart(await this.searchPage(page)),
        getId,
        'core.user.errorsearchusers',
        // Searches are not stored.
        async () => undefined,
    );
    protected readonly displaySearchResults = signal(false);
    protected readonly content = computed(() => (this.displaySearchResults() ? this.found : this.everybody));
    protected readonly disableSearch = computed(() => this.displaySearchResults() && !this.found.isLoaded());
    protected readonly participantId = signal<number | undefined>(undefined);
    protected readonly canSearch: boolean;
    /** What stands in place of an empty list. */
    protected readonly emptyMessage = computed(() =>
        this.displaySearchResults() ? 'core.user.nobodyfound' : 'core.user.noparticipants',
    );

    private readonly app = inject(CoreAppProvider);
    private readonly siteId = inject(CoreSitesProvider).getCurrentSiteId();
    private readonly splitView = viewChild.required(CoreSplitViewComponent);
    private readonly users = inject(CoreUserProvider);
    private readonly utils = inject(CoreUtilsProvider);
    private searchQuery = '';

    constructor() {
        this.canSearch = this.users.canSearchParticipantsInSite();
        // Beside the list that has just come there is someone to look at. Who turns a phone later has opened nobody.
        effect(() => {
            if (this.content().isLoaded()) {
                untracked(() => this.showFirst());
            }
        });
    }

    async ngOnInit(): Promise<void> {
        await this.everybody.load();
        void this.utils.ignoreErrors(this.users.logParticipantsView(this.courseId(), this.siteId));
    }

    async search(query: string): Promise<void> {
        this.app.closeKeyboard();
        this.searchQuery = query;
        this.found.reset();
        this.displaySearchResults.set(true);
        await this.found.load();
    }

    clearSearch(): void {
        this.displaySearchResults.set(false);
    }

    gotoParticipant(participantId: number): void {
        this.participantId.set(participantId);
        void this.splitView().push('CoreUserProfilePage', { userId: participantId, courseId: this.courseId() });
    }

    private searchPage(page: number): Promise<CoreUserParticipants> {
        return this.users.searchParticipants(this.courseId(), this.searchQuery, true, page, undefined, this.siteId);
    }

    private showFirst(): void {
        if (!this.splitView().isOn()) {
            return;
        }
        const participants = this.content().list.entries();
        if (!participants.length) {
            this.participantId.set(undefined);
            this.splitView().emptyDetails();
        } else if (!participants.some(({ id }) => id === this.participantId())) {
            this.gotoParticipant(participants[0].id);
        }
    }
}
