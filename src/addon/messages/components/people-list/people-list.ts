import { ChangeDetectionStrategy, Component, input, output } from '@angular/core';
import { IonContent } from '@ionic/angular/ion-content';

import { CoreEmptyBoxComponent } from '@components/empty-box/empty-box';
import { CoreInfiniteLoadingComponent } from '@components/infinite-loading/infinite-loading';
import { CoreLoadErrorComponent } from '@components/load-error/load-error';
import { CoreLoadingComponent } from '@components/loading/loading';
import { CoreRefresherComponent } from '@components/refresher/refresher';

import { AddonMessagesRowComponent } from '../row/row';
import type { AddonMessagesPagedPeople } from './paged-people';

/** A list of people to choose one from. */
@Component({
    selector: 'addon-messages-people-list',
    template: `
        <ion-content>
            <core-refresher [disabled]="!list().loaded()" (refresh)="refresh.emit($event)" />
            <core-loading [hideUntil]="list().loaded()">
                @if (list().screen.loadError()) {
                    <core-load-error [message]="list().screen.loadError()" (retry)="refresh.emit($event)" />
                } @else {
                    <div class="core-page">
                        @for (person of list().people(); track person.id) {
                            <addon-messages-row
                                [name]="person.fullname"
                                [person]="person"
                                [message]="person.iscontact ? '' : note()"
                                [isBlocked]="!!person.isblocked"
                                [isSelected]="person.id === selectedUserId()"
                                (choose)="choose.emit(person.id)"
                            />
                        } @empty {
                            <core-empty-box icon="person-outline" [message]="emptyMessage()"><ng-content /></core-empty-box>
                        }
                    </div>
                    <core-infinite-loading
                        [enabled]="list().canLoadMore()"
                        [error]="list().loadMoreError()"
                        (action)="list().loadMore($event)"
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
        CoreRefresherComponent,
        IonContent,
    ],
})
export class AddonMessagesPeopleListComponent {
    readonly list = input.required<AddonMessagesPagedPeople>();
    readonly emptyMessage = input.required<string>();
    /** What stands below the names of those who are no contacts. */
    readonly note = input('');
    readonly selectedUserId = input<number>();

    readonly choose = output<number>();
    /** Asks to read the list again, and for the work that this is. */
    readonly refresh = output<(work: Promise<unknown>) => void>();
}
