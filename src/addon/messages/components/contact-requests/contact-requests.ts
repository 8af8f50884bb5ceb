import { ChangeDetectionStrategy, Component } from '@angular/core';
import { TranslatePipe } from '@ngx-translate/core';

import type { CoreListPart } from '@classes/paged-list';
import type { CoreSitesReadingStrategy } from '@providers/sites/records';

import { AddonMessagesProvider } from '../../providers/messages';
import type { AddonMessagesMember } from '../../providers/records';
import { AddonMessagesPeopleChoice } from '../people-list/people-choice';
import { AddonMessagesPeopleListComponent } from '../people-list/people-list';

/** Those who ask the user to become a contact. They get their answer in the conversation with them. */
@Component({
    selector: 'addon-messages-contact-requests',
    template: `
        <addon-messages-people-list
            [content]="content"
            [selectedUserId]="selectedUserId()"
            [note]="'addon.messages.wouldliketocontactyou' | translate"
            [emptyMessage]="'addon.messages.nocontactrequests' | translate"
            (choose)="selectUser($event)"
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
                    this.people.remove(({ id }) => id === userId);
                }
            },
            this.siteId,
        );
    }

    protected async readPart(
        from: number,
        readingStrategy?: CoreSitesReadingStrategy,
    ): Promise<CoreListPart<AddonMessagesMember>> {
        const { requests, canLoadMore } = await this.messages.getContactRequests(from, undefined, this.siteId, readingStrategy);

        return { entries: requests, canLoadMore };
    }

    protected invalidate(): Promise<void> {
        // Whoever shows their number is told of it.
        this.messages.refreshContactRequestsCount(this.siteId).catch(() => undefined);

        return this.messages.invalidateContactRequestsCache(this.siteId);
    }
}
