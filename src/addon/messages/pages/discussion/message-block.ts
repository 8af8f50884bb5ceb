import { ChangeDetectionStrategy, Component, input, output } from '@angular/core';
import { TranslatePipe } from '@ngx-translate/core';

import { CoreFormatDatePipe } from '@pipes/format-date';

import type { AddonMessagesRow, AddonMessagesShownMessage } from '../../classes/timeline';
import type { AddonMessagesMember } from '../../providers/records';
import { AddonMessagesMessageComponent } from './message';

/** Messages that follow each other. A component of their own, so that others that come leave them alone: there may be thousands. */
@Component({
    selector: 'addon-messages-block',
    template: `
        @for (row of rows(); track row.message.key) {
            <div class="addon-messages-row" role="listitem" [attr.data-key]="row.message.key">
                @if (row.showDate) {
                    <h2 class="addon-messages-day core-date-title">
                        {{ row.message.timecreated | coreFormatDate: 'core.strftimedayshort' }}
                    </h2>
                }
                @if (unreadFrom() && row.message.id === unreadFrom()) {
                    <p class="addon-messages-unread">{{ 'addon.messages.newmessages' | translate }}</p>
                }
                <addon-messages-message
                    [row]="row"
                    [siteId]="siteId()"
                    [isMine]="isMine(row)"
                    [author]="members().get(+row.message.useridfrom)"
                    [isGroup]="isGroup()"
                    [canDelete]="canDelete()"
                    (delete)="delete.emit(row.message)"
                />
            </div>
        }
    `,
    styleUrl: './message-block.scss',
    changeDetection: ChangeDetectionStrategy.OnPush,
    imports: [AddonMessagesMessageComponent, CoreFormatDatePipe, TranslatePipe],
})
export class AddonMessagesBlockComponent {
    readonly rows = input.required<readonly AddonMessagesRow[]>();
    readonly siteId = input.required<string>();
    readonly userId = input.required<number>();
    readonly members = input.required<ReadonlyMap<number, AddonMessagesMember>>();
    readonly isGroup = input(false);
    readonly canDelete = input(false);
    readonly unreadFrom = input<number>();
    readonly delete = output<AddonMessagesShownMessage>();

    protected isMine({ message }: AddonMessagesRow): boolean {
        return Number(message.useridfrom) === this.userId();
    }
}
