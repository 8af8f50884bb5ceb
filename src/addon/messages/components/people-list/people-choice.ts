import { Directive, inject, OnInit, output, signal } from '@angular/core';

import { CoreScreen } from '@navigation/screen';
import { CoreSitesProvider } from '@providers/sites';
import { CoreSitesReadingStrategy } from '@providers/sites/records';

import { AddonMessagesProvider } from '../../providers/messages';
import { AddonMessagesPagedPeople, AddonMessagesPeoplePage } from './paged-people';

/** Whom a list of people has selected. */
export interface AddonMessagesSelectedUser {
    userId: number;
    /** Whether the list did so by itself, when it was first there. */
    onInit: boolean;
}

/** What lists of people have in common from which the page around opens one. */
@Directive()
export abstract class AddonMessagesPeopleChoice implements OnInit {
    // eslint-disable-next-line @angular-eslint/no-output-on-prefix -- templates of sites use this name
    readonly onUserSelected = output<AddonMessagesSelectedUser>();

    protected readonly selectedUserId = signal<number | undefined>(undefined);
    protected readonly messages = inject(AddonMessagesProvider);
    protected readonly screen = new CoreScreen();
    protected readonly siteId = inject(CoreSitesProvider).getCurrentSiteId();
    protected readonly list = new AddonMessagesPagedPeople(this.screen, {
        readStored: () => this.readPage(0, CoreSitesReadingStrategy.OnlyCache),
        read: async (first) => {
            if (!first) {
                await this.invalidate().catch(() => undefined);
            }

            return this.readPage(first);
        },
        errorMessage: 'addon.messages.errorwhileretrievingcontacts',
    });

    async ngOnInit(): Promise<void> {
        await this.list.start();
        const [first] = this.list.people();
        if (first && !this.selectedUserId() && !this.screen.isGone) {
            this.selectUser(first.id, true);
        }
    }

    async refreshData(): Promise<void> {
        await this.list.load(true);
    }

    selectUser(userId: number, onInit = false): void {
        this.selectedUserId.set(userId);
        this.onUserSelected.emit({ userId, onInit });
    }

    protected abstract readPage(first: number, readingStrategy?: CoreSitesReadingStrategy): Promise<AddonMessagesPeoplePage>;

    protected abstract invalidate(): Promise<void>;
}
