import { ChangeDetectionStrategy, Component, inject } from '@angular/core';
import {
    IonButton,
    IonButtons,
    IonContent,
    IonHeader,
    IonRefresher,
    IonRefresherContent,
    IonTitle,
    IonToolbar,
} from '@ionic/angular';
import { TranslatePipe } from '@ngx-translate/core';

import { NavController } from '@app/nav/nav-controller';
import { CoreBackButtonComponent } from '@components/back-button/back-button';
import { CoreIconComponent } from '@components/icon/icon';

import { CoreCoursesMyCoursesComponent } from '../../components/my-courses/my-courses';

/** All courses of the user. */
@Component({
    selector: 'page-core-courses-my-courses',
    templateUrl: './my-courses.html',
    changeDetection: ChangeDetectionStrategy.OnPush,
    imports: [
        CoreBackButtonComponent,
        CoreCoursesMyCoursesComponent,
        CoreIconComponent,
        IonButton,
        IonButtons,
        IonContent,
        IonHeader,
        IonRefresher,
        IonRefresherContent,
        IonTitle,
        IonToolbar,
        TranslatePipe,
    ],
})
export class CoreCoursesMyCoursesPage {
    private readonly nav = inject(NavController);

    protected openSearch(): void {
        void this.nav.push('CoreCoursesSearchPage');
    }
}
