import { ChangeDetectionStrategy, Component } from '@angular/core';
import { TranslatePipe } from '@ngx-translate/core';

import type { CoreListPart } from '@classes/paged-list';
import type { CoreSitesReadingStrategy } from '@providers/sites/records';

import { AddonMessagesProvider } from '../../providers/messages';
import type { AddonMessagesMember } from '../../providers/records';
import { AddonMessagesPeopleChoice } from '../people-list/people-choice';
import { AddonMessagesPeopleListComponent } from '../people-list/people-list';

/** The contacts of the user. */
@Component({
    selector: 'addon-messages-confirmed-contacts',
    template: `
        <addon-messages-people-list
            [content]="content"
            [selectedUserId]="selectedUserId()"
            [emptyMessage]="'addon.messages.nocontactsgetstarted' | translate"
            (choose)="selectUser($event)"
        />
    `,
    changeDetection: ChangeDetectionStrategy.OnPush,
    imports: [AddonMessagesPeopleListComponent, TranslatePipe],
})
export class AddonMessagesConfirmedContactsComponent extends AddonMessagesPeopleChoice {
    constructor() {
        super();
        this.screen.on(
            AddonMessagesProvider.MEMBER_INFO_CHANGED_EVENT,
            ({ userId, userBlocked, userUnblocked, contactRemoved, contactRequestConfirmed }) => {
                if (userBlocked || userUnblocked) {
                    this.people.entries.update((people) =>
                        people.map((person) => (person.id === userId ? { ...person, isblocked: !!userBlocked } : person)),
                    );
                } else if (contactRemoved) {
                    this.people.remove(({ id }) => id === userId);
                } else if (contactRequestConfirmed) {
                    void this.content.refresh!();
                }
            },
            this.siteId,
        );
    }

    protected async readPart(
        from: number,
        readingStrategy?: CoreSitesReadingStrategy,
    ): Promise<CoreListPart<AddonMessagesMember>> {
        const { contacts, canLoadMore } = await this.messages.getUserContacts(from, undefined, this.siteId, readingStrategy);

        return { entries: contacts, canLoadMore };
    }

    protected invalidate(): Promise<void> {
        return this.messages.invalidateUserContacts(this.siteId);
    }
}
