import { ChangeDetectionStrategy, Component } from '@angular/core';
import { TranslatePipe } from '@ngx-translate/core';

import type { CoreSitesReadingStrategy } from '@providers/sites/records';

import { AddonMessagesProvider } from '../../providers/messages';
import type { AddonMessagesPeoplePage } from '../people-list/paged-people';
import { AddonMessagesPeopleChoice } from '../people-list/people-choice';
import { AddonMessagesPeopleListComponent } from '../people-list/people-list';

/** Those who ask the user to become a contact. They get their answer in the conversation with them. */
@Component({
    selector: 'addon-messages-contact-requests',
    template: `
        <addon-messages-people-list
            [list]="list"
            [selectedUserId]="selectedUserId()"
            [note]="'addon.messages.wouldliketocontactyou' | translate"
            [emptyMessage]="'addon.messages.nocontactrequests' | translate"
            (choose)="selectUser($event)"
            (refresh)="$event(refreshData())"
        />
    `,
    changeDetection: ChangeDetectionStrategy.OnPush,
    imports: [AddonMessagesPeopleListComponent, TranslatePipe],
})
export class AddonMessagesContactRequestsComponent extends AddonMessagesPeopleChoice {
    constructor() {
        super();
        this.screen.on(
            AddonMessagesProvider.MEMBER_INFO_CHANGED_EVENT,
            ({ userId, contactRequestConfirmed, contactRequestDeclined }) => {
                if (contactRequestConfirmed || contactRequestDeclined) {
                    this.list.remove(userId);
                }
            },
            this.siteId,
        );
    }

    override async refreshData(): Promise<void> {
        // Whoever shows their number is told of it.
        await this.messages.refreshContactRequestsCount(this.siteId).catch(() => undefined);
        await super.refreshData();
    }

    protected async readPage(first: number, readingStrategy?: CoreSitesReadingStrategy): Promise<AddonMessagesPeoplePage> {
        const { requests, canLoadMore } = await this.messages.getContactRequests(first, undefined, this.siteId, readingStrategy);

        return { people: requests, canLoadMore };
    }

    protected invalidate(): Promise<void> {
        return this.messages.invalidateContactRequestsCache(this.siteId);
    }
}
