import { ChangeDetectionStrategy, Component, computed, inject, OnInit, signal, viewChild } from '@angular/core';
import { IonBadge } from '@ionic/angular/ion-badge';
import { IonItem } from '@ionic/angular/ion-item';
import { IonLabel } from '@ionic/angular/ion-label';
import { IonList } from '@ionic/angular/ion-list';
import { TranslatePipe } from '@ngx-translate/core';

import { CoreContentComponent } from '@components/content/content';
import { CoreEmptyBoxComponent } from '@components/empty-box/empty-box';
import { CoreHeaderComponent } from '@components/header/header';
import { CoreSplitViewComponent } from '@components/split-view/split-view';
import { CoreFormatTextDirective } from '@directives/format-text';
import { CorePageContent } from '@navigation/page-content';
import { CoreNamePipe } from '@pipes/name';
import { CoreSitesProvider } from '@providers/sites';
import { CoreUtilsProvider } from '@providers/utils/utils';

import { CoreGradesProvider } from '../../providers/grades';
import { CoreGradesHelperProvider } from '../../providers/grades-helper';

/** What the user reached in each of their courses. */
@Component({
    selector: 'page-core-grades-courses',
    templateUrl: './courses.html',
    styleUrl: './courses.scss',
    changeDetection: ChangeDetectionStrategy.OnPush,
    imports: [
        CoreContentComponent,
        CoreEmptyBoxComponent,
        CoreFormatTextDirective,
        CoreHeaderComponent,
        CoreNamePipe,
        CoreSplitViewComponent,
        IonBadge,
        IonItem,
        IonLabel,
        IonList,
        TranslatePipe,
    ],
})
export class CoreGradesCoursesPage implements OnInit {
    protected readonly content = new CorePageContent(
        async () => this.gradesHelper.getGradesCourseData(await this.gradesProvider.getCoursesGrades(this.siteId)),
        'core.grades.errorloadinggrades',
        () => this.gradesProvider.invalidateCoursesGradesData(this.siteId),
    );
    protected readonly grades = computed(() => this.content.value() ?? []);
    protected readonly courseId = signal<number | undefined>(undefined);

    private readonly gradesHelper = inject(CoreGradesHelperProvider);
    private readonly gradesProvider = inject(CoreGradesProvider);
    private readonly siteId = inject(CoreSitesProvider).getCurrentSiteId();
    private readonly splitView = viewChild.required(CoreSplitViewComponent);
    private readonly utils = inject(CoreUtilsProvider);

    async ngOnInit(): Promise<void> {
        await this.content.load();
        void this.content.renewOld(['gradereport_overview_get_course_grades']);
        await this.utils.ignoreErrors(this.gradesProvider.logCoursesGradesView(undefined, this.siteId));
    }

    protected gotoCourseGrades(courseId: number): void {
        this.courseId.set(courseId);
        void this.splitView().push('CoreGradesCoursePage', { courseId });
    }
}
