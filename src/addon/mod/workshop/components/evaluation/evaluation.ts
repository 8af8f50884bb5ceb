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
import { CoreUnsentPipe } from '@pipes/unsent';
import { readOriginal } from '@providers/sites/read-original';
import { findChanges } from '@providers/utils/changes';
import { CoreTextUtilsProvider } from '@providers/utils/text';
import { getLastSecond } from '@providers/utils/time';
import { CoreUtilsProvider } from '@providers/utils/utils';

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
    type AddonModWorkshopShownEvaluation,
} from '../../providers/workshop-offline';
import { AddonModWorkshopSyncProvider } from '../../providers/workshop-sync';

type Row = AddonModWorkshopOfflineSubmissionEvaluation | AddonModWorkshopOfflineAssessmentEvaluation;

/** What the form holds. */
interface Values {
    published: boolean;
    weight: number;
    grade: number;
    text: string | null;
}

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
        CoreUnsentPipe,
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
    /** With what it began, or what waits did. */
    private ground: Row['shown'] = null;
    private shown: Values = { published: false, weight: 1, grade: NOT_OVERRIDDEN, text: '' };
    /** The grade that the site has, which the menu rounds. */
    private exactGrade = NOT_OVERRIDDEN;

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
        choices: {
            names: ['published', 'weight', 'grade'],
            getDraft: () => ({ contextLevel: 'module', contextInstanceId: this.module().id, extraParams: this.draft() }),
        },
        takeCurrent: async () => {
            const [shown, written] = [this.shown, this.form.getRawValue()];
            this.shown = await this.readValues();
            this.form.setValue(findChanges(shown, written, this.shown).merged);
        },
    });

    async ngOnInit(): Promise<void> {
        await this.work.open(await this.getWaiting(), (row) => this.load(row));
    }

    protected async save(): Promise<void> {
        await this.work.allBack();
        const { id, course } = this.workshop();
        const { published, weight, grade: chosen, text } = this.form.getRawValue();
        const grade = Number(chosen) === this.shown.grade ? this.exactGrade : Number(chosen);
        const common = {
            workshopid: id,
            courseid: course,
            feedbacktext: this.textUtils.formatChangedLines(text, this.shown.text ?? ''),
            sitemodified: this.siteModified,
            timemodified: getLastSecond(),
            shown: this.ground,
        };
        const assessment = this.assessment();
        const row = assessment
            ? { ...common, assessmentid: assessment.id, weight: Number(weight), gradinggradeover: grade }
            : { ...common, submissionid: this.submission().id, published: Number(published), gradeover: grade };
        await this.work.send(row, {
            module: this.module(),
            courseId: course,
            errorMessage: 'addon.mod_workshop.cannotsaveevaluation',
            announce: () =>
                assessment
                    ? this.workshops.announceAssessment(id, assessment.id, this.work.siteId)
                    : this.workshops.announceSubmission(id, this.module().id, this.submission().id, this.work.siteId),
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
        const label: string = this.translate.instant('addon.mod_workshop.notoverridden');
        this.grades.set(await this.gradesHelper.makeGradesMenu(this.getMostPoints(), undefined, label, NOT_OVERRIDDEN));
        this.shown = await this.readValues();
        this.form.reset(this.shown);
        if (row) {
            this.siteModified = row.sitemodified;
            this.ground = row.shown;
            this.form.patchValue(
                'assessmentid' in row
                    ? { weight: row.weight, grade: row.gradinggradeover, text: row.feedbacktext }
                    : { published: !!row.published, grade: row.gradeover, text: row.feedbacktext },
            );
        }
        this.hasOffline.set(!!row);
    }

    private getMostPoints(): number {
        const { grade, gradinggrade } = this.workshop();

        return this.assessment() ? gradinggrade : grade;
    }

    /** What the site has, with the text as it was written. */
    private async readValues(): Promise<Values> {
        const { id: workshopid, course: courseid, coursemodule: cmId } = this.workshop();
        const assessment = this.assessment();
        const found = await readOriginal<AddonModWorkshopShownEvaluation & { timemodified: number }>(
            (readingStrategy) => {
                const options = { cmId, siteId: this.work.siteId, readingStrategy };

                return assessment
                    ? this.sync.readAssessmentEvaluation({ workshopid, courseid, assessmentid: assessment.id }, options)
                    : this.sync.readSubmissionEvaluation({ workshopid, courseid, submissionid: this.submission().id }, options);
            },
            ({ text }) => [text],
        );
        const { text, choices } = found;
        const { published = 0, weight = 1, gradeover, gradinggradeover } = choices;
        this.siteModified = found.timemodified;
        this.ground = { text, choices };
        this.exactGrade = gradinggradeover ?? gradeover ?? NOT_OVERRIDDEN;

        // A menu has whole points only.
        return { published: !!published, weight, grade: Math.round(this.exactGrade), text };
    }
}
