import { ChangeDetectionStrategy, Component, computed, inject, input, OnInit, signal } from '@angular/core';
import { IonButton } from '@ionic/angular/ion-button';
import { IonButtons } from '@ionic/angular/ion-buttons';
import { IonContent } from '@ionic/angular/ion-content';
import { IonHeader } from '@ionic/angular/ion-header';
import { IonTitle } from '@ionic/angular/ion-title';
import { IonToolbar } from '@ionic/angular/ion-toolbar';
import { TranslatePipe } from '@ngx-translate/core';

import { CoreBackButtonComponent } from '@components/back-button/back-button';
import { CoreEmptyBoxComponent } from '@components/empty-box/empty-box';
import { CoreLoadingComponent } from '@components/loading/loading';
import { CoreLoadErrorComponent } from '@components/load-error/load-error';
import { CoreRefresherComponent } from '@components/refresher/refresher';
import { CoreFormatTextDirective } from '@directives/format-text';
import { CoreLinkDirective } from '@directives/link';
import { CoreScreen } from '@navigation/screen';
import { CoreTextUtilsProvider } from '@providers/utils/text';
import { CoreUtilsProvider } from '@providers/utils/utils';

import { toPlainText } from '../../components/course/report';
import { CoreGradesItemIconComponent } from '../../components/item-icon/item-icon';
import { CoreGradesProvider } from '../../providers/grades';
import { CoreGradesHelperProvider } from '../../providers/grades-helper';
import { CORE_GRADES_COLUMNS, CoreGradesFormattedRow } from '../../providers/records';

/** What everybody looks for comes first. */
const SHOWN = ['grade', ...CORE_GRADES_COLUMNS.filter((column) => column !== 'gradeitem' && column !== 'grade')] as const;

/** The grade of one user for one thing, with all that the site tells of it. */
@Component({
    selector: 'page-core-grades-grade',
    templateUrl: './grade.html',
    styleUrl: './grade.scss',
    changeDetection: ChangeDetectionStrategy.OnPush,
    imports: [
        CoreLoadErrorComponent,
        CoreBackButtonComponent,
        CoreEmptyBoxComponent,
        CoreFormatTextDirective,
        CoreGradesItemIconComponent,
        CoreLinkDirective,
        CoreLoadingComponent,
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
export class CoreGradesGradePage implements OnInit {
    readonly courseId = input.required<number>();
    /** The current user when absent. */
    readonly userId = input<number>();
    readonly gradeId = input.required<number>();

    readonly grade = signal<CoreGradesFormattedRow | undefined>(undefined);
    readonly gradeLoaded = signal(false);

    /** Pictures of the feedback are kept under it. */
    protected readonly component = 'core_grades';
    protected readonly name = computed(() => toPlainText(this.grade()?.itemname ?? '', this.textUtils));
    protected readonly values = computed(() => {
        const grade = this.grade() ?? {};

        return SHOWN.filter((column) => grade[column]).map((column) =>
            column === 'feedback'
                ? { column, html: grade[column] }
                : { column, text: toPlainText(grade[column]!, this.textUtils) },
        );
    });

    private readonly grades = inject(CoreGradesProvider);
    private readonly gradesHelper = inject(CoreGradesHelperProvider);
    protected readonly screen = new CoreScreen();
    private readonly textUtils = inject(CoreTextUtilsProvider);
    private readonly utils = inject(CoreUtilsProvider);

    async ngOnInit(): Promise<void> {
        await this.fetchData();
        this.gradeLoaded.set(true);
    }

    /** Never fails: what went wrong is shown. */
    async fetchData(): Promise<void> {
        try {
            const grade = await this.gradesHelper.getGradeItem(Number(this.courseId()), Number(this.gradeId()), this.userId());
            this.grade.set(grade || undefined);
            this.screen.loadError.set('');
        } catch (error) {
            this.screen.showLoadError(error, 'core.grades.errorloadinggradeitem', !!this.grade());
        }
    }

    async refreshGrade(): Promise<void> {
        await this.utils.ignoreErrors(this.grades.invalidateCourseGradesData(Number(this.courseId()), this.userId()));
        await this.fetchData();
    }
}
