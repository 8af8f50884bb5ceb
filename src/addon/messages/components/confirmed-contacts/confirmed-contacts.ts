import { ChangeDetectionStrategy, Component } from '@angular/core';
import { TranslatePipe } from '@ngx-translate/core';

import type { CoreSitesReadingStrategy } from '@providers/sites/records';

import { AddonMessagesProvider } from '../../providers/messages';
import type { AddonMessagesPeoplePage } from '../people-list/paged-people';
import { AddonMessagesPeopleChoice } from '../people-list/people-choice';
import { AddonMessagesPeopleListComponent } from '../people-list/people-list';

/** The contacts of the user. */
@Component({
    selector: 'addon-messages-confirmed-contacts',
    template: `
        <addon-messages-people-list
            [list]="list"
            [selectedUserId]="selectedUserId()"
            [emptyMessage]="'addon.messages.nocontactsgetstarted' | translate"
            (choose)="selectUser($event)"
            (refresh)="$event(refreshData())"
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
                    this.list.change(userId, { isblocked: !!userBlocked });
                } else if (contactRemoved) {
                    this.list.remove(userId);
                } else if (contactRequestConfirmed) {
                    void this.refreshData();
                }
            },
            this.siteId,
        );
    }

    protected async readPage(first: number, readingStrategy?: CoreSitesReadingStrategy): Promise<AddonMessagesPeoplePage> {
        const { contacts, canLoadMore } = await this.messages.getUserContacts(first, undefined, this.siteId, readingStrategy);

        return { people: contacts, canLoadMore };
    }

    protected invalidate(): Promise<void> {
        return this.messages.invalidateUserContacts(this.siteId);
    }
}
