import { ChangeDetectionStrategy, Component, input, output } from '@angular/core';

import { CoreContentComponent } from '@components/content/content';
import { CoreEmptyBoxComponent } from '@components/empty-box/empty-box';
import { CoreInfiniteLoadingComponent } from '@components/infinite-loading/infinite-loading';
import { CoreLongListComponent } from '@components/long-list/long-list';
import type { CoreListContent } from '@navigation/list-content';

import type { AddonMessagesMember } from '../../providers/records';
import { AddonMessagesRowComponent } from '../row/row';

/** A list of people to choose one from. */
@Component({
    selector: 'addon-messages-people-list',
    template: `
        @let list = content().list;
        <core-content [state]="content()">
            <div class="core-page">
                @if (list.entries().length) {
                    <core-long-list [items]="list.entries()" trackBy="id">
                        <ng-template let-person>
                            <addon-messages-row
                                [name]="person.fullname"
                                [person]="person"
                                [message]="person.iscontact ? '' : note()"
                                [isBlocked]="!!person.isblocked"
                                [isSelected]="person.id === selectedUserId()"
                                (choose)="choose.emit(person.id)"
                            />
                        </ng-template>
                    </core-long-list>
                } @else {
                    <core-empty-box icon="person-outline" [message]="emptyMessage()"><ng-content /></core-empty-box>
                }
            </div>
            <core-infinite-loading
                [enabled]="list.canLoadMore()"
                [error]="list.loadMoreError()"
                (action)="list.loadMore($event)"
            />
        </core-content>
    `,
    styles: `
        :host {
            display: contents;
        }
    `,
    changeDetection: ChangeDetectionStrategy.OnPush,
    imports: [
        AddonMessagesRowComponent,
        CoreContentComponent,
        CoreEmptyBoxComponent,
        CoreInfiniteLoadingComponent,
        CoreLongListComponent,
    ],
})
export class AddonMessagesPeopleListComponent {
    readonly content = input.required<CoreListContent<AddonMessagesMember>>();
    readonly emptyMessage = input.required<string>();
    /** What stands below the names of those who are no contacts. */
    readonly note = input('');
    readonly selectedUserId = input<number>();

    readonly choose = output<number>();
}
