import { ChangeDetectionStrategy, Component, computed, inject, OnInit } from '@angular/core';
import { IonList } from '@ionic/angular/ion-list';
import { TranslatePipe } from '@ngx-translate/core';

import { CoreEmptyBoxComponent } from '@components/empty-box/empty-box';
import { CorePageComponent } from '@components/page/page';
import { CorePageContent } from '@navigation/page-content';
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
        CoreCoursesCourseListItemComponent,
        CoreCoursesListEndComponent,
        CoreEmptyBoxComponent,
        CorePageComponent,
        IonList,
        TranslatePipe,
    ],
})
export class CoreCoursesAvailableCoursesPage implements OnInit {
    protected readonly content = new CorePageContent(
        () => this.read(),
        'core.courses.errorloadcourses',
        () => this.invalidate(),
    );
    protected readonly list = new CoreCoursesGrowingList(computed(() => this.content.value() ?? []));

    private readonly coursesProvider = inject(CoreCoursesProvider);
    private readonly sites = inject(CoreSitesProvider);
    private readonly siteId = this.sites.getCurrentSiteId();

    async ngOnInit(): Promise<void> {
        await this.content.load();
    }

    private async read(): Promise<CoreCoursesCatalogueCourse[]> {
        const siteHomeId = this.sites.getCurrentSiteHomeId();
        const courses = await this.coursesProvider.getCoursesByField('', '', this.siteId);

        return courses.filter(({ id }) => id !== siteHomeId);
    }

    private invalidate(): Promise<unknown> {
        return Promise.allSettled([
            this.coursesProvider.invalidateUserCourses(this.siteId),
            this.coursesProvider.invalidateCoursesByField('', '', this.siteId),
        ]);
    }
}
