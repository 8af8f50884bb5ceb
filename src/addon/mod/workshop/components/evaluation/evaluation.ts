import {
    ChangeDetectionStrategy,
    Component,
    computed,
    ElementRef,
    inject,
    input,
    OnInit,
    signal,
    viewChild,
} from '@angular/core';
import { FormControl, FormGroup, ReactiveFormsModule } from '@angular/forms';
import { IonButton } from '@ionic/angular/ion-button';
import { TranslatePipe, TranslateService } from '@ngx-translate/core';

import { CoreIconComponent } from '@components/icon/icon';
import { CoreLoadErrorComponent } from '@components/load-error/load-error';
import { CoreLoadingComponent } from '@components/loading/loading';
import { CoreCourseActivityForm } from '@core/activity/classes/activity-form';
import type { CoreCourseModuleData } from '@core/course/providers/records';
import { CoreEditorComponentsModule } from '@core/editor/components/components.module';
import { CoreGradesHelperProvider } from '@core/grades/providers/grades-helper';
import type { CoreGradesMenuItem } from '@core/grades/providers/records';
import { CoreTextUtilsProvider } from '@providers/utils/text';
import { getLastSecond } from '@providers/utils/time';
import { CoreUtilsProvider } from '@providers/utils/utils';

import { toPoints } from '../../classes/work';
import { MAX_WEIGHT } from '../../constants';
import type {
    AddonModWorkshopAccess,
    AddonModWorkshopAssessment,
    AddonModWorkshopData,
    AddonModWorkshopSubmission,
} from '../../providers/records';
import { AddonModWorkshopProvider } from '../../providers/workshop';
import {
    AddonModWorkshopOfflineAssessmentEvaluation,
    AddonModWorkshopOfflineProvider,
    AddonModWorkshopOfflineSubmissionEvaluation,
} from '../../providers/workshop-offline';
import { AddonModWorkshopSyncProvider } from '../../providers/workshop-sync';

type Row = AddonModWorkshopOfflineSubmissionEvaluation | AddonModWorkshopOfflineAssessmentEvaluation;

const NOT_OVERRIDDEN = -1;
const WEIGHTS = Array.from({ length: MAX_WEIGHT + 1 }, (_, weight) => weight);

/** What a teacher makes of a work, or of an assessment: another grade, and a word to its author. */
@Component({
    selector: 'addon-mod-workshop-evaluation',
    templateUrl: './evaluation.html',
    styleUrl: '../assessment-strategy/assessment-strategy.scss',
    changeDetection: ChangeDetectionStrategy.OnPush,
    imports: [
        CoreEditorComponentsModule,
        CoreIconComponent,
        CoreLoadErrorComponent,
        CoreLoadingComponent,
        IonButton,
        ReactiveFormsModule,
        TranslatePipe,
    ],
})
export class AddonModWorkshopEvaluationComponent implements OnInit {
    readonly workshop = input.required<AddonModWorkshopData>();
    readonly access = input.required<AddonModWorkshopAccess>();
    readonly module = input.required<CoreCourseModuleData>();
    readonly submission = input.required<Pick<AddonModWorkshopSubmission, 'id'>>();
    /** The assessment that is evaluated; the work itself if there is none. */
    readonly assessment = input<Pick<AddonModWorkshopAssessment, 'id'>>();

    protected readonly component = AddonModWorkshopProvider.COMPONENT;
    protected readonly weights = WEIGHTS;
    /** The page below may have such a form too. */
    protected readonly id = `addon-mod-workshop-evaluation-${inject(CoreUtilsProvider).getUniqueId('AddonModWorkshopEvaluation')}`;
    protected readonly form = new FormGroup({
        published: new FormControl(false, { nonNullable: true }),
        weight: new FormControl(1, { nonNullable: true }),
        grade: new FormControl(NOT_OVERRIDDEN, { nonNullable: true }),
        text: new FormControl<string | null>(''),
    });
    protected readonly grades = signal<CoreGradesMenuItem[]>([]);
    protected readonly hasOffline = signal(false);
    protected readonly draft = computed(() => {
        const assessment = this.assessment();

        return assessment ? { assessment: assessment.id } : { submission: this.submission().id };
    });

    private readonly formElement = viewChild<ElementRef<HTMLFormElement>>('formElement');
    private readonly gradesHelper = inject(CoreGradesHelperProvider);
    private readonly offline = inject(AddonModWorkshopOfflineProvider);
    private readonly sync = inject(AddonModWorkshopSyncProvider);
    private readonly textUtils = inject(CoreTextUtilsProvider);
    private readonly translate = inject(TranslateService);
    private readonly workshops = inject(AddonModWorkshopProvider);
    /** When what is evaluated was changed last on the site, as the teacher knows it. */
    private siteModified = 0;

    protected readonly work = new CoreCourseActivityForm<Row>({
        control: this.form,
        element: this.formElement,
        outbox: {
            edit: (row, siteId) =>
                'assessmentid' in row
                    ? this.sync.assessmentEvaluations.edit(row, siteId)
                    : this.sync.submissionEvaluations.edit(row, siteId),
            submit: (row, ...args) =>
                'assessmentid' in row
                    ? this.sync.assessmentEvaluations.submit(row, ...args)
                    : this.sync.submissionEvaluations.submit(row, ...args),
        },
    });

    async ngOnInit(): Promise<void> {
        await this.work.open(await this.getWaiting(), (row) => this.load(row));
    }

    /** Asks whether what the teacher has entered may be lost. */
    canLeave(): Promise<boolean> {
        return this.work.canLeave();
    }

    protected async save(): Promise<void> {
        const { id, course } = this.workshop();
        const { published, weight, grade, text } = this.form.getRawValue();
        const common = {
            workshopid: id,
            courseid: course,
            feedbacktext: this.textUtils.formatHtmlLines(text ?? ''),
            sitemodified: this.siteModified,
            timemodified: getLastSecond(),
        };
        const assessment = this.assessment();
        const row = assessment
            ? { ...common, assessmentid: assessment.id, weight: Number(weight), gradinggradeover: Number(grade) }
            : { ...common, submissionid: this.submission().id, published: Number(published), gradeover: Number(grade) };
        await this.work.send(row, {
            module: this.module(),
            courseId: course,
            errorMessage: 'addon.mod_workshop.cannotsaveevaluation',
        });
    }

    private async getWaiting(): Promise<Row | undefined> {
        const { siteId } = this.work;
        const assessment = this.assessment();
        if (assessment) {
            await this.sync.assessmentEvaluations.waitForItem(`assessmentevaluation${assessment.id}`, siteId);

            return this.offline.assessmentEvaluations.get({ assessmentid: assessment.id }, siteId).catch(() => undefined);
        }
        const { id } = this.submission();
        await this.sync.submissionEvaluations.waitForItem(`evaluation${id}`, siteId);

        return this.offline.submissionEvaluations.get({ submissionid: id }, siteId).catch(() => undefined);
    }

    private async load(row?: Row): Promise<void> {
        const { id, grade: most, gradinggrade: mostForAssessing, coursemodule: cmId } = this.workshop();
        const options = { cmId, siteId: this.work.siteId };
        const assessment = this.assessment();
        const label: string = this.translate.instant('addon.mod_workshop.notoverridden');
        const points = assessment ? mostForAssessing : most;
        this.grades.set(await this.gradesHelper.makeGradesMenu(points, undefined, label, NOT_OVERRIDDEN));

        // A menu has whole points only.
        const choose = (percent: number | null | undefined) => toPoints(percent, points) ?? NOT_OVERRIDDEN;
        let known;
        if (assessment) {
            const found = await this.workshops.getAssessment(id, assessment.id, options);
            this.siteModified = Number(found.timemodified);
            known = { weight: Number(found.weight ?? 1), grade: choose(found.gradinggradeover), text: found.feedbackreviewer };
        } else {
            const found = await this.workshops.getSubmission(id, this.submission().id, options);
            this.siteModified = Number(found.timemodified);
            known = { published: !!found.published, grade: choose(found.gradeover), text: found.feedbackauthor };
        }
        this.form.reset({ ...known, text: known.text ?? '' });
        if (row) {
            this.siteModified = row.sitemodified;
            this.form.patchValue(
                'assessmentid' in row
                    ? { weight: row.weight, grade: row.gradinggradeover, text: row.feedbacktext }
                    : { published: !!row.published, grade: row.gradeover, text: row.feedbacktext },
            );
        }
        this.hasOffline.set(!!row);
    }
}
