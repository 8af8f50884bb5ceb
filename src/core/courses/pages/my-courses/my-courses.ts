import { ChangeDetectionStrategy, Component, inject } from '@angular/core';
import { IonButton } from '@ionic/angular/ion-button';
import { IonButtons } from '@ionic/angular/ion-buttons';
import { IonContent } from '@ionic/angular/ion-content';
import { IonHeader } from '@ionic/angular/ion-header';
import { IonTitle } from '@ionic/angular/ion-title';
import { IonToolbar } from '@ionic/angular/ion-toolbar';
import { TranslatePipe } from '@ngx-translate/core';

import { CoreRefresherComponent } from '@components/refresher/refresher';
import { NavController } from '@navigation/nav-controller';
import { CoreBackButtonComponent } from '@components/back-button/back-button';
import { CoreIconComponent } from '@components/icon/icon';

import { CoreCoursesListMenuComponent } from '../../components/list-menu/list-menu';
import { CoreCoursesMyCoursesComponent } from '../../components/my-courses/my-courses';

/** All courses of the user. */
@Component({
    selector: 'page-core-courses-my-courses',
    templateUrl: './my-courses.html',
    changeDetection: ChangeDetectionStrategy.OnPush,
    imports: [
        CoreBackButtonComponent,
        CoreCoursesListMenuComponent,
        CoreCoursesMyCoursesComponent,
        CoreIconComponent,
        CoreRefresherComponent,
        IonButton,
        IonButtons,
        IonContent,
        IonHeader,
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
