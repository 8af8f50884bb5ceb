import { ChangeDetectionStrategy, Component, computed, inject, input, OnInit, signal } from '@angular/core';
import { IonContent } from '@ionic/angular/ion-content';
import { TranslatePipe } from '@ngx-translate/core';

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
import { CoreSite } from '@providers/site';
import { CoreSitesProvider } from '@providers/sites';

import { AddonMessagesProvider } from '../../providers/messages';
import type { AddonMessagesMember } from '../../providers/records';
import { AddonMessagesRowComponent } from '../row/row';

type ContactType = 'online' | 'offline' | 'blocked' | 'strangers';

/** The order in which the groups are shown, and the one in which somebody is looked for to open at first. */
const SHOWN: readonly ContactType[] = ['online', 'offline', 'blocked', 'strangers'];
const OPENED: readonly ContactType[] = ['online', 'offline', 'strangers', 'blocked'];

const byName = (one: AddonMessagesMember, other: AddonMessagesMember): number => one.fullname.localeCompare(other.fullname);

/** Whom the user may want to write to, on sites that know only messages from one person to another. */
@Component({
    selector: 'addon-messages-contacts',
    templateUrl: './contacts.html',
    styleUrl: './contacts.scss',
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
export class AddonMessagesContactsComponent implements OnInit {
    /** The user whose discussion is open. */
    readonly discussionUserId = input<number>();

    protected readonly contacts = signal<Partial<Record<ContactType, readonly AddonMessagesMember[]>>>({});
    /** What is looked for; empty while the contacts are shown. */
    protected readonly searchString = signal('');
    protected readonly found = new CorePageContent<readonly AddonMessagesMember[]>(
        async () => (await this.messages.searchContacts(this.searchString(), undefined, this.site.getId())).toSorted(byName),
        'addon.messages.errorwhileretrievingcontacts',
    );
    protected readonly isSearching = computed(() => !!this.searchString() && !this.found.isLoaded());
    protected readonly loaded = signal(false);
    protected readonly groups = computed(() =>
        SHOWN.map((type) => ({ type, people: this.contacts()[type] ?? [] })).filter(({ people }) => people.length),
    );

    private readonly app = inject(CoreAppProvider);
    private readonly events = inject(CoreEventsProvider);
    private readonly messages = inject(AddonMessagesProvider);
    protected readonly screen = new CoreContentScreen(() => this.fetchData());
    private readonly site: CoreSite = inject(CoreSitesProvider).getCurrentSite()!;

    constructor() {
        this.screen.on(
            AddonMessagesProvider.MEMBER_INFO_CHANGED_EVENT,
            ({ contactRequestConfirmed }) => {
                if (contactRequestConfirmed) {
                    void this.refreshData();
                }
            },
            this.site.getId(),
        );
    }

    async ngOnInit(): Promise<void> {
        await this.fetchData();
        const first = OPENED.flatMap((type) => this.contacts()[type] ?? []).at(0);
        if (first && !this.discussionUserId() && !this.screen.isGone) {
            this.gotoDiscussion(first.id, true);
        }
    }

    @CoreReads()
    async fetchData(): Promise<void> {
        try {
            const contacts = await this.messages.getAllContacts(this.site.getId());
            this.contacts.set(Object.fromEntries(SHOWN.map((type) => [type, contacts[type].toSorted(byName)])));
            this.screen.loadError.set('');
        } catch (error) {
            this.screen.showLoadError(error, 'addon.messages.errorwhileretrievingcontacts', this.groups().length > 0);
        }
        this.loaded.set(true);
    }

    async refreshData(): Promise<void> {
        await this.messages.invalidateAllContactsCache(this.site.getUserId(), this.site.getId()).catch(() => undefined);
        await this.fetchData();
    }

    async performSearch(query: string): Promise<void> {
        this.app.closeKeyboard();
        this.found.reset();
        this.searchString.set(query);
        await this.found.load();
    }

    clearSearch(): void {
        this.found.reset();
        this.searchString.set('');
    }

    gotoDiscussion(userId: number, onlyWithSplitView = false): void {
        const request = { discussion: userId, onlyWithSplitView };
        this.events.trigger(AddonMessagesProvider.SPLIT_VIEW_LOAD_EVENT, request, this.site.getId());
    }
}
