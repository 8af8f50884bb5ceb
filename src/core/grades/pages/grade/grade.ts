import { ChangeDetectionStrategy, Component, computed, inject, input, OnInit } from '@angular/core';
import { IonButton } from '@ionic/angular/ion-button';
import { TranslatePipe } from '@ngx-translate/core';

import { CorePageComponent } from '@components/page/page';
import { CorePageContent } from '@navigation/page-content';
import { CoreEmptyBoxComponent } from '@components/empty-box/empty-box';
import { CoreFormatTextDirective } from '@directives/format-text';
import { CoreLinkDirective } from '@directives/link';
import { CoreTextUtilsProvider } from '@providers/utils/text';

import { CoreGradesItemIconComponent } from '../../components/item-icon/item-icon';
import { CoreGradesProvider } from '../../providers/grades';
import { CoreGradesHelperProvider } from '../../providers/grades-helper';
import { CORE_GRADES_COLUMNS } from '../../providers/records';

/** What everybody looks for comes first. */
const SHOWN = ['grade', ...CORE_GRADES_COLUMNS.filter((column) => column !== 'gradeitem' && column !== 'grade')] as const;

/** The grade of one user for one thing, with all that the site tells of it. */
@Component({
    selector: 'page-core-grades-grade',
    templateUrl: './grade.html',
    styleUrl: './grade.scss',
    changeDetection: ChangeDetectionStrategy.OnPush,
    imports: [
        CorePageComponent,
        CoreEmptyBoxComponent,
        CoreFormatTextDirective,
        CoreGradesItemIconComponent,
        CoreLinkDirective,
        IonButton,
        TranslatePipe,
    ],
})
export class CoreGradesGradePage implements OnInit {
    readonly courseId = input.required<number>();
    /** The current user when absent. */
    readonly userId = input<number>();
    readonly gradeId = input.required<number>();

    protected readonly content = new CorePageContent(
        async () =>
            (await this.gradesHelper.getGradeItem(Number(this.courseId()), Number(this.gradeId()), this.userId())) || undefined,
        'core.grades.errorloadinggradeitem',
        () => this.grades.invalidateCourseGradesData(Number(this.courseId()), this.userId()),
    );
    protected readonly grade = this.content.value;

    /** Pictures of the feedback are kept under it. */
    protected readonly component = 'core_grades';
    protected readonly name = computed(() => this.textUtils.toLine(this.grade()?.itemname ?? ''));
    protected readonly values = computed(() => {
        const grade = this.grade() ?? {};

        return SHOWN.filter((column) => grade[column]).map((column) =>
            column === 'feedback' ? { column, html: grade[column] } : { column, text: this.textUtils.toLine(grade[column]!) },
        );
    });

    private readonly grades = inject(CoreGradesProvider);
    private readonly gradesHelper = inject(CoreGradesHelperProvider);
    private readonly textUtils = inject(CoreTextUtilsProvider);

    ngOnInit(): Promise<void> {
        return this.content.load();
    }
}
