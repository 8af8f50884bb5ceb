import { ChangeDetectionStrategy, Component, inject } from '@angular/core';
import { IonButton } from '@ionic/angular/ion-button';
import { IonContent } from '@ionic/angular/ion-content';
import { TranslatePipe } from '@ngx-translate/core';

import { CoreHeaderComponent } from '@components/header/header';
import { CoreRefresherComponent } from '@components/refresher/refresher';
import { NavController } from '@navigation/nav-controller';
import { CoreIconComponent } from '@components/icon/icon';

import { CoreCoursesListMenuComponent } from '../../components/list-menu/list-menu';
import { CoreCoursesMyCoursesComponent } from '../../components/my-courses/my-courses';

/** All courses of the user. */
@Component({
    selector: 'page-core-courses-my-courses',
    templateUrl: './my-courses.html',
    changeDetection: ChangeDetectionStrategy.OnPush,
    imports: [
        CoreCoursesListMenuComponent,
        CoreCoursesMyCoursesComponent,
        CoreHeaderComponent,
        CoreIconComponent,
        CoreRefresherComponent,
        IonButton,
        IonContent,
        TranslatePipe,
    ],
})
export class CoreCoursesMyCoursesPage {
    private readonly nav = inject(NavController);

    protected openSearch(): void {
        void this.nav.push('CoreCoursesSearchPage');
    }
}
