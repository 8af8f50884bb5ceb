import { ChangeDetectionStrategy, Component, input, output } from '@angular/core';
import { IonContent } from '@ionic/angular/ion-content';

import { CoreEmptyBoxComponent } from '@components/empty-box/empty-box';
import { CoreInfiniteLoadingComponent } from '@components/infinite-loading/infinite-loading';
import { CoreLoadErrorComponent } from '@components/load-error/load-error';
import { CoreLoadingComponent } from '@components/loading/loading';
import { CoreLongListComponent } from '@components/long-list/long-list';
import { CoreRefresherComponent } from '@components/refresher/refresher';
import type { CoreListContent } from '@navigation/list-content';

import type { AddonMessagesMember } from '../../providers/records';
import { AddonMessagesRowComponent } from '../row/row';

/** A list of people to choose one from. */
@Component({
    selector: 'addon-messages-people-list',
    template: `
        @let list = content().list;
        <ion-content>
            <core-refresher [disabled]="!content().isLoaded()" (refresh)="$event(content().refresh!())" />
            <core-loading [hideUntil]="content().isLoaded()">
                @if (content().loadError(); as message) {
                    <core-load-error [message]="message" (retry)="$event(content().refresh!())" />
                } @else {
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
                }
            </core-loading>
        </ion-content>
    `,
    styles: `
        :host {
            display: contents;
        }
    `,
    changeDetection: ChangeDetectionStrategy.OnPush,
    imports: [
        AddonMessagesRowComponent,
        CoreEmptyBoxComponent,
        CoreInfiniteLoadingComponent,
        CoreLoadErrorComponent,
        CoreLoadingComponent,
        CoreLongListComponent,
        CoreRefresherComponent,
        IonContent,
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
