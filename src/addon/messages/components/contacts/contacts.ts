import { ChangeDetectionStrategy, Component, computed, inject, input, OnInit, signal } from '@angular/core';
import { TranslatePipe } from '@ngx-translate/core';

import { CoreContentComponent } from '@components/content/content';
import { CoreEmptyBoxComponent } from '@components/empty-box/empty-box';
import { CoreLongListComponent } from '@components/long-list/long-list';
import { CoreSearchBoxComponent } from '@core/search/components/search-box/search-box';
import { CorePageContent } from '@navigation/page-content';
import { CoreScreen } from '@navigation/screen';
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
        CoreContentComponent,
        CoreEmptyBoxComponent,
        CoreLongListComponent,
        CoreSearchBoxComponent,
        TranslatePipe,
    ],
})
export class AddonMessagesContactsComponent implements OnInit {
    /** The user whose discussion is open. */
    readonly discussionUserId = input<number>();

    protected readonly contacts = new CorePageContent<Record<ContactType, readonly AddonMessagesMember[]>>(
        () => this.messages.getAllContacts(this.site.getId()),
        'addon.messages.errorwhileretrievingcontacts',
        () => this.messages.invalidateAllContactsCache(this.site.getUserId(), this.site.getId()),
    );
    /** What is looked for; empty while the contacts are shown. */
    protected readonly searchString = signal('');
    protected readonly found = new CorePageContent<readonly AddonMessagesMember[]>(
        async () => (await this.messages.searchContacts(this.searchString(), undefined, this.site.getId())).toSorted(byName),
        'addon.messages.errorwhileretrievingcontacts',
        // Searches are not stored.
        async () => undefined,
    );
    protected readonly isSearching = computed(() => !!this.searchString() && !this.found.isLoaded());
    protected readonly groups = computed(() => this.getGroups(SHOWN));

    private readonly app = inject(CoreAppProvider);
    private readonly events = inject(CoreEventsProvider);
    private readonly messages = inject(AddonMessagesProvider);
    private readonly screen = new CoreScreen();
    private readonly site: CoreSite = inject(CoreSitesProvider).getCurrentSite()!;

    constructor() {
        this.screen.on(
            AddonMessagesProvider.MEMBER_INFO_CHANGED_EVENT,
            ({ contactRequestConfirmed }) => {
                if (contactRequestConfirmed) {
                    void this.contacts.refresh!();
                }
            },
            this.site.getId(),
        );
    }

    async ngOnInit(): Promise<void> {
        await this.contacts.load();
        const first = this.getGroups(OPENED)[0]?.people[0];
        if (first && !this.discussionUserId() && !this.screen.isGone) {
            this.gotoDiscussion(first.id, true);
        }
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

    private getGroups(types: readonly ContactType[]): { type: ContactType; people: readonly AddonMessagesMember[] }[] {
        return types
            .map((type) => ({ type, people: (this.contacts.value()?.[type] ?? []).toSorted(byName) }))
            .filter(({ people }) => people.length);
    }
}
