/*
 * Fills a long list in parts with made-up people, and fails once on the way to show how an error
 * looks. The infinite loading component calls for each part, and the number of people already
 * there decides what comes next. After 16 people the first call only reports a failure, the
 * following one brings the third part, and at 32 the loading is switched off.
 */
import { ChangeDetectionStrategy, Component, inject, signal } from '@angular/core';
import { IonContent } from '@ionic/angular/ion-content';
import { IonItem } from '@ionic/angular/ion-item';
import { IonLabel } from '@ionic/angular/ion-label';
import { IonList } from '@ionic/angular/ion-list';

import { CoreComponentsModule } from '@components/components.module';
import { CoreHeaderComponent } from '@components/header/header';
import { CoreUserAvatarUser } from '@components/user-avatar/user-avatar';
import { CoreSitesProvider } from '@providers/sites';

const PAGE_LENGTH = 8;
const PAGES = 4;

/**
 * One name is long enough to test the room in a row, and the last is written from right to left.
 */
const names = ['Amina Okafor', 'Jonas Weber', 'María del Carmen Fernández de la Torre y Villanueva', 'Li Wei', 'נועה כהן'];

@Component({
    selector: 'page-core-examples-people',
    template: `
        <core-header heading="People and long lists" />
        <ion-content>
            <ion-list>
                @for (user of people(); track user.id) {
                    <ion-item>
                        <ion-avatar slot="start" core-user-avatar [user]="user" [checkOnline]="true" />
                        <ion-label>
                            <h2>{{ user.fullname }}</h2>
                            <p>Number {{ user.id }}</p>
                        </ion-label>
                    </ion-item>
                }
            </ion-list>
            <core-infinite-loading [enabled]="canLoadMore()" [error]="hasFailed()" (action)="load($event)" />
        </ion-content>
    `,
    changeDetection: ChangeDetectionStrategy.OnPush,
    imports: [CoreComponentsModule, CoreHeaderComponent, IonContent, IonItem, IonLabel, IonList],
})
export class CoreExamplesPeoplePage {
    protected readonly people = signal<CoreUserAvatarUser[]>([]);
    protected readonly canLoadMore = signal(true);
    protected readonly hasFailed = signal(false);

    private readonly site = inject(CoreSitesProvider).getCurrentSite();

    /**
     * The delay stands in for a request to a server, so that the loading state can be seen.
     */
    protected load(complete: () => void): void {
        setTimeout(() => {
            const start = this.people().length;
            // The third part comes only when it is asked for again.
            if (start === 2 * PAGE_LENGTH && !this.hasFailed()) {
                // Nothing is added, and canLoadMore stays true, so that the user can try again.
                // That next call finds this flag set and takes the other branch.
                this.hasFailed.set(true);
            } else {
                this.hasFailed.set(false);
                this.people.update((people) => [...people, ...this.makePeople(start)]);
                // Must follow the update, since it reads the new length: 8, 16 and 24 leave it
                // true, 32 makes it false.
                this.canLoadMore.set(this.people().length < PAGES * PAGE_LENGTH);
            }
            // Called after the failure too, because the load has ended in both cases.
            complete();
        }, 400);
    }

    /**
     * Numbers go on from the people already there: a start of 8 gives the ids 9 to 16, which keeps
     * them unique for the tracking in the list. The names repeat after five, so that part begins
     * with the fourth name. In each part the people at 0, 3 and 6 are online, and those at odd
     * places get the picture of the current user, if there is one.
     */
    private makePeople(start: number): CoreUserAvatarUser[] {
        return Array.from({ length: PAGE_LENGTH }, (_, index) => ({
            id: start + index + 1,
            fullname: names[(start + index) % names.length],
            isonline: index % 3 === 0,
            profileimageurl: index % 2 ? this.site?.getInfo()?.userpictureurl : undefined,
        }));
    }
}
