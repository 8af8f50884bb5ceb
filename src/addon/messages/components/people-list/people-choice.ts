import { Directive, inject, OnInit, output, signal } from '@angular/core';

import type { CoreListPart } from '@classes/paged-list';
import { CoreListContent } from '@navigation/list-content';
import { CoreScreen } from '@navigation/screen';
import { CoreSitesProvider } from '@providers/sites';
import { CoreSitesReadingStrategy } from '@providers/sites/records';

import { AddonMessagesProvider } from '../../providers/messages';
import type { AddonMessagesMember } from '../../providers/records';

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
    protected readonly content = new CoreListContent<AddonMessagesMember>(
        ({ from }) => this.readPart(from, this.readingStrategy),
        ({ id }) => id,
        'addon.messages.errorwhileretrievingcontacts',
        () => this.invalidate(),
    );
    protected readonly people = this.content.list;
    private readingStrategy?: CoreSitesReadingStrategy;

    async ngOnInit(): Promise<void> {
        await this.showStored();
        await this.content.refresh!();
        const [first] = this.people.entries();
        if (first && !this.selectedUserId() && !this.screen.isGone) {
            this.selectUser(first.id, true);
        }
    }

    selectUser(userId: number, onInit = false): void {
        this.selectedUserId.set(userId);
        this.onUserSelected.emit({ userId, onInit });
    }

    protected abstract readPart(
        from: number,
        readingStrategy?: CoreSitesReadingStrategy,
    ): Promise<CoreListPart<AddonMessagesMember>>;

    protected abstract invalidate(): Promise<void>;

    /** People see whom they know at once, and then whom the site knows now. */
    private async showStored(): Promise<void> {
        this.readingStrategy = CoreSitesReadingStrategy.OnlyCache;
        try {
            await this.people.load();
            this.content.isLoaded.set(true);
        } catch {
            // Nothing is stored yet.
        }
        this.readingStrategy = undefined;
    }
}
