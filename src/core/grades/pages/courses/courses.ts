import { ChangeDetectionStrategy, Component, inject, OnInit, signal, viewChild } from '@angular/core';
import { IonBadge } from '@ionic/angular/ion-badge';
import { IonItem } from '@ionic/angular/ion-item';
import { IonLabel } from '@ionic/angular/ion-label';
import { IonList } from '@ionic/angular/ion-list';
import { TranslatePipe } from '@ngx-translate/core';

import { CoreContentComponent } from '@components/content/content';
import { CoreEmptyBoxComponent } from '@components/empty-box/empty-box';
import { CoreHeaderComponent } from '@components/header/header';
import { openFirst } from '@components/split-view/open-first';
import { CoreSplitViewComponent } from '@components/split-view/split-view';
import { CoreFormatTextDirective } from '@directives/format-text';
import { toPageState } from '@navigation/page-content';
import { CoreContentScreen, CoreReads } from '@navigation/screen';
import { CoreNamePipe } from '@pipes/name';
import { CoreSitesProvider } from '@providers/sites';
import { CoreUtilsProvider } from '@providers/utils/utils';

import { CoreGradesProvider } from '../../providers/grades';
import { CoreGradesHelperProvider } from '../../providers/grades-helper';
import { CoreGradesCourseGrade } from '../../providers/records';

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
    readonly grades = signal<CoreGradesCourseGrade[]>([]);
    readonly gradesLoaded = signal(false);

    protected readonly courseId = signal<number | undefined>(undefined);

    private readonly gradesHelper = inject(CoreGradesHelperProvider);
    private readonly gradesProvider = inject(CoreGradesProvider);
    protected readonly screen = new CoreContentScreen(() => this.fetchData());
    protected readonly content = toPageState(this.screen, this.gradesLoaded, () => this.refreshGrades());
    private readonly siteId = inject(CoreSitesProvider).getCurrentSiteId();
    private readonly splitView = viewChild.required(CoreSplitViewComponent);
    private readonly utils = inject(CoreUtilsProvider);

    constructor() {
        openFirst({
            splitView: this.splitView,
            items: this.grades,
            isLoaded: this.gradesLoaded,
            shown: this.courseId,
            open: ({ courseid }) => this.gotoCourseGrades(courseid),
        });
    }

    async ngOnInit(): Promise<void> {
        await this.fetchData();
        this.gradesLoaded.set(true);
        await this.utils.ignoreErrors(this.gradesProvider.logCoursesGradesView(undefined, this.siteId));
    }

    /** Never fails: what went wrong is shown. */
    @CoreReads()
    async fetchData(): Promise<void> {
        try {
            const grades = await this.gradesProvider.getCoursesGrades(this.siteId);
            this.grades.set(await this.gradesHelper.getGradesCourseData(grades));
            this.screen.loadError.set('');
        } catch (error) {
            this.screen.showLoadError(error, 'core.grades.errorloadinggrades', this.grades().length > 0);
        }
    }

    async refreshGrades(): Promise<void> {
        await this.utils.ignoreErrors(this.gradesProvider.invalidateCoursesGradesData(this.siteId));
        await this.fetchData();
    }

    gotoCourseGrades(courseId: number): void {
        this.courseId.set(courseId);
        void this.splitView().push('CoreGradesCoursePage', { courseId });
    }
}
