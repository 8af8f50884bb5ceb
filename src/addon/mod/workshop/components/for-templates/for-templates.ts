import {
    ChangeDetectionStrategy,
    Component,
    computed,
    Directive,
    inject,
    input,
    resource,
    signal,
    viewChild,
} from '@angular/core';

import type { CoreCourseModuleData } from '@core/course/providers/records';
import { NavController } from '@navigation/nav-controller';
import { CoreSitesProvider } from '@providers/sites';
import { readFlag } from '@singletons/flag';

import { rowToWork, toWork } from '../../classes/work';
import type {
    AddonModWorkshopAccess,
    AddonModWorkshopAssessment,
    AddonModWorkshopData,
    AddonModWorkshopReportRow,
    AddonModWorkshopSubmission,
} from '../../providers/records';
import { AddonModWorkshopHelperProvider } from '../../providers/workshop-helper';
import { AddonModWorkshopOfflineProvider } from '../../providers/workshop-offline';
import { AddonModWorkshopAssessmentComponent } from '../assessment/assessment';
import { AddonModWorkshopAssessmentStrategyComponent } from '../assessment-strategy/assessment-strategy';
import { AddonModWorkshopSubmissionComponent } from '../submission/submission';

/** What templates of sites give to the rows of workshops, which open their pages by themselves there. */
@Directive()
abstract class RowForTemplates {
    readonly module = input.required<CoreCourseModuleData>();
    readonly workshop = input.required<AddonModWorkshopData>();
    readonly access = input<AddonModWorkshopAccess>();
    readonly courseId = input.required<number>();
    readonly summary = input(false, { transform: readFlag });

    protected readonly helper = inject(AddonModWorkshopHelperProvider);
    protected readonly nav = inject(NavController, { optional: true });
    protected readonly offline = inject(AddonModWorkshopOfflineProvider);
    protected readonly site = inject(CoreSitesProvider).getCurrentSite()!;
}

@Component({
    selector: 'addon-mod-workshop-submission',
    template: `
        <addon-mod-workshop-submission-row
            [work]="shown.value() ?? work()"
            [workshop]="workshop()"
            [courseId]="courseId()"
            (open)="openWork($event)"
        />
    `,
    changeDetection: ChangeDetectionStrategy.OnPush,
    imports: [AddonModWorkshopSubmissionComponent],
})
export class AddonModWorkshopSubmissionForTemplatesComponent extends RowForTemplates {
    /** Or a row of the report of grades. */
    readonly submission = input.required<AddonModWorkshopSubmission | AddonModWorkshopReportRow>();
    readonly assessment = input<AddonModWorkshopAssessment>();

    protected readonly work = computed(() => {
        const submission = this.submission();

        return 'authorid' in submission ? toWork(submission, this.workshop()) : rowToWork(submission, this.workshop());
    });
    /** With what waits. */
    protected readonly shown = resource({
        params: () => this.work(),
        loader: async ({ params }) => {
            const { id } = this.workshop();
            const [[work], waiting] = await Promise.all([
                this.helper.applyGrades([params], id, this.site.getId()),
                this.offline.submissions.getAll({ workshopid: id }, this.site.getId()),
            ]);

            return work.id ? this.helper.applyOwnChanges(work, waiting, work.authorid) : work;
        },
    });

    protected openWork(submissionId: number): void {
        const place = { module: this.module(), courseId: this.courseId() };
        void this.nav?.push('AddonModWorkshopSubmissionPage', { ...place, submissionId });
    }
}

@Component({
    selector: 'addon-mod-workshop-assessment',
    template: `
        @if (summary() && access(); as rights) {
            @let row = shown.value() ?? assessment();
            <addon-mod-workshop-assessment-row
                [assessment]="row"
                [workshop]="workshop()"
                [access]="rights"
                [courseId]="courseId()"
                [isOwn]="row.reviewerid === site.getUserId()"
                [isWaiting]="!!shown.value()?.isWaiting"
                (open)="openAssessment($event)"
            />
        }
    `,
    changeDetection: ChangeDetectionStrategy.OnPush,
    imports: [AddonModWorkshopAssessmentComponent],
})
export class AddonModWorkshopAssessmentForTemplatesComponent extends RowForTemplates {
    readonly assessment = input.required<AddonModWorkshopAssessment>();
    readonly submission = input<AddonModWorkshopSubmission>();

    /** With what waits. */
    protected readonly shown = resource({
        params: () => this.assessment(),
        loader: async ({ params }) => {
            const [[assessment], waiting] = await Promise.all([
                this.helper.applyAssessmentGrades([params], this.workshop(), this.site.getId()),
                this.offline.assessments.getAll({ workshopid: this.workshop().id }, this.site.getId()),
            ]);
            const isOwnWaiting = waiting.some(({ assessmentid }) => assessmentid === params.id);

            return { ...assessment, isWaiting: assessment.isWaiting || isOwnWaiting };
        },
    });

    protected openAssessment({ id, reviewerid, submissionid }: AddonModWorkshopAssessment): void {
        const isOpen = reviewerid === this.site.getUserId() && this.access()!.assessingallowed;
        void this.nav?.push(isOpen ? 'AddonModWorkshopSubmissionPage' : 'AddonModWorkshopAssessmentPage', {
            module: this.module(),
            courseId: this.courseId(),
            submissionId: submissionid,
            assessmentId: id,
        });
    }
}

/** The form of an assessment, or what a reviewer has entered there. The script of the template has it saved. */
@Component({
    // Both have the name by which style sheets know them.
    selector: 'addon-mod-workshop-assessment-strategy:not([isPart])',
    template: `
        @for (form of forms(); track form) {
            <addon-mod-workshop-assessment-strategy
                [workshop]="workshop()!"
                [assessmentId]="assessmentId()!"
                [edit]="edit()"
                [isPart]="true"
            />
        }
    `,
    changeDetection: ChangeDetectionStrategy.OnPush,
    imports: [AddonModWorkshopAssessmentStrategyComponent],
})
export class AddonModWorkshopAssessmentStrategyForTemplatesComponent {
    readonly workshop = input<AddonModWorkshopData>();
    readonly assessmentId = input<number>();
    readonly edit = input(false, { transform: readFlag });

    // The form finds these by itself.
    readonly access = input<AddonModWorkshopAccess>();
    readonly strategy = input<string>();
    readonly userId = input<number>();

    private readonly form = viewChild(AddonModWorkshopAssessmentStrategyComponent);
    private readonly savedCount = signal(0);
    /** Its place is taken a moment later. */
    private savedForm?: AddonModWorkshopAssessmentStrategyComponent;
    /** One, made anew for what was saved. */
    protected readonly forms = computed(() => {
        const [workshop, assessmentId] = [this.workshop(), this.assessmentId()];

        return workshop && assessmentId ? [`${workshop.id} ${assessmentId} ${this.savedCount()}`] : [];
    });

    hasDataChanged(): boolean {
        const form = this.form();

        return !!form && form !== this.savedForm && form.hasChanges();
    }

    /** Fails without an error where people have been told why. */
    async saveAssessment(): Promise<void> {
        const form = this.form();
        if (!(await form?.save())) {
            throw undefined;
        }
        this.savedForm = form;
        this.savedCount.update((count) => count + 1);
    }
}
