import { ChangeDetectionStrategy, Component, inject, OnInit, signal } from '@angular/core';
import { IonButtons } from '@ionic/angular/ion-buttons';
import { IonContent } from '@ionic/angular/ion-content';
import { IonHeader } from '@ionic/angular/ion-header';
import { IonList } from '@ionic/angular/ion-list';
import { IonTitle } from '@ionic/angular/ion-title';
import { IonToolbar } from '@ionic/angular/ion-toolbar';
import { TranslatePipe } from '@ngx-translate/core';

import { CoreBackButtonComponent } from '@components/back-button/back-button';
import { CoreEmptyBoxComponent } from '@components/empty-box/empty-box';
import { CoreLoadErrorComponent } from '@components/load-error/load-error';
import { CoreLoadingComponent } from '@components/loading/loading';
import { CoreRefresherComponent } from '@components/refresher/refresher';
import { CoreScreen } from '@navigation/screen';
import { CoreSitesProvider } from '@providers/sites';

import { CoreCoursesCourseListItemComponent } from '../../components/course-list-item/course-list-item';
import { CoreCoursesGrowingList, CoreCoursesListEndComponent } from '../../components/list-end/list-end';
import { CoreCoursesProvider } from '../../providers/courses';
import { CoreCoursesCatalogueCourse } from '../../providers/records';

/** Every course of the site that the user can see. */
@Component({
    selector: 'page-core-courses-available-courses',
    templateUrl: './available-courses.html',
    changeDetection: ChangeDetectionStrategy.OnPush,
    imports: [
        CoreBackButtonComponent,
        CoreCoursesCourseListItemComponent,
        CoreCoursesListEndComponent,
        CoreEmptyBoxComponent,
        CoreLoadErrorComponent,
        CoreLoadingComponent,
        CoreRefresherComponent,
        IonButtons,
        IonContent,
        IonHeader,
        IonList,
        IonTitle,
        IonToolbar,
        TranslatePipe,
    ],
})
export class CoreCoursesAvailableCoursesPage implements OnInit {
    protected readonly courses = signal<CoreCoursesCatalogueCourse[]>([]);
    protected readonly coursesLoaded = signal(false);
    protected readonly list = new CoreCoursesGrowingList(this.courses);

    private readonly coursesProvider = inject(CoreCoursesProvider);
    protected readonly screen = new CoreScreen();
    private readonly sites = inject(CoreSitesProvider);
    private readonly siteId = this.sites.getCurrentSiteId();

    async ngOnInit(): Promise<void> {
        await this.loadCourses();
        this.coursesLoaded.set(true);
    }

    protected async loadCourses(): Promise<void> {
        try {
            const siteHomeId = this.sites.getCurrentSiteHomeId();
            const courses = await this.coursesProvider.getCoursesByField('', '', this.siteId);
            this.courses.set(courses.filter(({ id }) => id !== siteHomeId));
            this.screen.loadError.set('');
        } catch (error) {
            this.screen.showLoadError(error, 'core.courses.errorloadcourses', this.courses().length > 0);
        }
    }

    protected async refreshCourses(): Promise<void> {
        await Promise.allSettled([
            this.coursesProvider.invalidateUserCourses(this.siteId),
            this.coursesProvider.invalidateCoursesByField('', '', this.siteId),
        ]);
        await this.loadCourses();
    }
}
