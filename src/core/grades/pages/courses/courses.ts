import { ChangeDetectionStrategy, Component, inject, OnInit, signal, viewChild } from '@angular/core';
import { IonBadge } from '@ionic/angular/ion-badge';
import { IonButtons } from '@ionic/angular/ion-buttons';
import { IonContent } from '@ionic/angular/ion-content';
import { IonHeader } from '@ionic/angular/ion-header';
import { IonItem } from '@ionic/angular/ion-item';
import { IonLabel } from '@ionic/angular/ion-label';
import { IonList } from '@ionic/angular/ion-list';
import { IonTitle } from '@ionic/angular/ion-title';
import { IonToolbar } from '@ionic/angular/ion-toolbar';
import { TranslatePipe } from '@ngx-translate/core';

import { CoreBackButtonComponent } from '@components/back-button/back-button';
import { CoreEmptyBoxComponent } from '@components/empty-box/empty-box';
import { CoreLoadErrorComponent } from '@components/load-error/load-error';
import { CoreLoadingComponent } from '@components/loading/loading';
import { CoreRefresherComponent } from '@components/refresher/refresher';
import { openFirst } from '@components/split-view/open-first';
import { CoreSplitViewComponent } from '@components/split-view/split-view';
import { CoreFormatTextDirective } from '@directives/format-text';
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
        CoreNamePipe,
        CoreBackButtonComponent,
        CoreEmptyBoxComponent,
        CoreFormatTextDirective,
        CoreLoadErrorComponent,
        CoreLoadingComponent,
        CoreRefresherComponent,
        CoreSplitViewComponent,
        IonBadge,
        IonButtons,
        IonContent,
        IonHeader,
        IonItem,
        IonLabel,
        IonList,
        IonTitle,
        IonToolbar,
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
