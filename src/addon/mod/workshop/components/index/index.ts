import { ChangeDetectionStrategy, Component, computed, DestroyRef, inject, linkedSignal, signal } from '@angular/core';
import { IonButton } from '@ionic/angular/ion-button';
import { IonList } from '@ionic/angular/ion-list';
import { Platform } from '@ionic/angular/platform';
import { TranslatePipe } from '@ngx-translate/core';

import { CoreCourseModuleMainActivityComponent } from '@core/activity/classes/module-main-activity-component';
import { CoreCourseShownChoice } from '@core/activity/classes/shown-choice';
import { CoreCourseActivityComponent } from '@core/activity/components/activity/activity';
import { CoreGroupChoiceComponent } from '@core/activity/components/group-choice/group-choice';
import { CoreGroupInfo, CoreGroupsProvider } from '@core/course/providers/groups';
import { CoreFormatTextDirective } from '@directives/format-text';
import { CoreSitesProvider } from '@providers/sites';

import { AddonModWorkshopWork, canAssess, canSubmit, rowToWork, toWork } from '../../classes/work';
import { REPORT_PAGE_SIZE, WorkshopPhase } from '../../constants';
import type {
    AddonModWorkshopAccess,
    AddonModWorkshopAssessment,
    AddonModWorkshopData,
    AddonModWorkshopGrades,
    AddonModWorkshopPhases,
    AddonModWorkshopTask,
} from '../../providers/records';
import { AddonModWorkshopProvider } from '../../providers/workshop';
import { AddonModWorkshopHelperProvider, AddonModWorkshopOwnAssessment } from '../../providers/workshop-helper';
import { AddonModWorkshopOfflineProvider, AddonModWorkshopOfflineSubmission } from '../../providers/workshop-offline';
import { AddonModWorkshopSyncProvider } from '../../providers/workshop-sync';
import { AddonModWorkshopAssessmentComponent } from '../assessment/assessment';
import { AddonModWorkshopSubmissionComponent } from '../submission/submission';
import { AddonModWorkshopTasksComponent } from '../tasks/tasks';

/** A page of what everybody has handed in. */
interface Report {
    works: AddonModWorkshopWork[];
    page: number;
    hasNextPage: boolean;
}

/** A workshop: what is to be done now, and the works and assessments that the user may see in this phase. */
@Component({
    selector: 'addon-mod-workshop-index',
    templateUrl: './index.html',
    styleUrl: './index.scss',
    changeDetection: ChangeDetectionStrategy.OnPush,
    imports: [
        AddonModWorkshopAssessmentComponent,
        AddonModWorkshopSubmissionComponent,
        AddonModWorkshopTasksComponent,
        CoreCourseActivityComponent,
        CoreFormatTextDirective,
        CoreGroupChoiceComponent,
        IonButton,
        IonList,
        TranslatePipe,
    ],
})
export class AddonModWorkshopIndexComponent extends CoreCourseModuleMainActivityComponent<AddonModWorkshopData> {
    private readonly groups = inject(CoreGroupsProvider);
    private readonly helper = inject(AddonModWorkshopHelperProvider);
    private readonly offline = inject(AddonModWorkshopOfflineProvider);
    private readonly workshops = inject(AddonModWorkshopProvider);
    protected readonly records = this.workshops.records;
    protected readonly offlineWork = inject(AddonModWorkshopSyncProvider);
    protected override readonly rulings = [
        'mod_workshop_get_workshops_by_courses',
        'mod_workshop_get_workshop_access_information',
        'mod_workshop_get_user_plan',
        'mod_workshop_get_submissions',
        'mod_workshop_get_reviewer_assessments',
        'mod_workshop_get_grades_report',
    ];

    protected readonly access = signal<AddonModWorkshopAccess | undefined>(undefined);
    protected readonly phases = signal<AddonModWorkshopPhases>({});
    protected readonly isAuthor = signal(false);
    /** What the user has handed in. */
    protected readonly work = signal<AddonModWorkshopWork | undefined>(undefined);
    protected readonly report = signal<Report | undefined>(undefined);
    protected readonly groupInfo = signal<CoreGroupInfo | undefined>(undefined);
    /** The part of the report that is shown, or on its way. */
    protected readonly part = linkedSignal(() => ({ groupId: this.group() ?? 0, page: 0 }));
    /** What the user has to assess; nothing for who assesses nothing. */
    protected readonly assessments = signal<AddonModWorkshopOwnAssessment[] | undefined>(undefined);
    protected readonly userGrades = signal<AddonModWorkshopGrades | undefined>(undefined);
    protected readonly published = signal<AddonModWorkshopWork[]>([]);

    protected readonly phase = computed(() => this.phases()[this.activity()?.phase ?? 0]);
    /** Whether the user can hand in something, or change it, now. */
    protected readonly canSubmitNow = computed(() => {
        const [access, work] = [this.access(), this.work()];

        return (
            this.isAuthor() &&
            !work?.isDeleted &&
            !!(work && work.id! > 0 ? access?.modifyingsubmissionallowed : access?.creatingsubmissionallowed)
        );
    });
    /** What authors or reviewers have to know now. */
    protected readonly instructions = computed(() => {
        const { phase, instructauthors, instructreviewers } = this.activity()!;

        return phase === WorkshopPhase.submission
            ? instructauthors
            : phase === WorkshopPhase.assessment
              ? instructreviewers
              : undefined;
    });

    private readonly sites = inject(CoreSitesProvider);
    private readonly userId = this.sites.getCurrentSiteUserId();
    private waiting: AddonModWorkshopOfflineSubmission[] = [];
    private readonly shownPart = new CoreCourseShownChoice(this.screen, this.part);

    constructor() {
        super();
        // Much of a workshop is done on the site, for which the user leaves the app.
        const subscription = inject(Platform).resume.subscribe(() => void this.loadWhenSeen());
        inject(DestroyRef).onDestroy(() => subscription.unsubscribe());
        const { ASSESSMENT_SAVED, SUBMISSION_CHANGED } = AddonModWorkshopProvider;
        for (const name of [SUBMISSION_CHANGED, ASSESSMENT_SAVED] as const) {
            this.screen.on(
                name,
                ({ workshopId }) => Number(workshopId) === Number(this.module()?.instance) && void this.loadWhenSeen(),
                this.sites.getCurrentSiteId(),
            );
        }
    }

    protected async loadActivity(workshop: AddonModWorkshopData): Promise<void> {
        const { id, coursemodule, phase } = workshop;
        const options = { cmId: coursemodule, siteId: this.siteId };
        const [access, phases, waiting] = await Promise.all([
            this.workshops.getWorkshopAccessInformation(id, options),
            this.workshops.getUserPlanPhases(id, options),
            this.offline.submissions.getAll({ workshopid: id }, this.siteId),
        ]);
        this.waiting = waiting;
        const isAuthor = canSubmit(workshop, access, phases[WorkshopPhase.submission]?.tasks ?? []);
        const isClosed = phase === WorkshopPhase.closed;
        const [work, assessments, grades, published] = await Promise.all([
            isAuthor ? this.helper.getUserWork(workshop, waiting, options) : undefined,
            canAssess(workshop, access) ? this.helper.getOwnAssessments(id, options) : undefined,
            isClosed ? this.workshops.getGrades(id, options) : undefined,
            isClosed && access.canviewpublishedsubmissions ? this.workshops.getSubmissions(id, options) : [],
            access.canviewallsubmissions && phase >= WorkshopPhase.submission && this.loadReport(workshop),
        ]);
        const addLinks = (task: AddonModWorkshopTask) => {
            if (!task.link && ['examples', 'prepareexamples'].includes(task.code)) {
                // Only the site itself can show them.
                task.link = this.externalUrl();
            }
        };
        Object.values(phases).forEach(({ tasks }) => tasks.forEach(addLinks));

        this.access.set(access);
        this.phases.set(phases);
        this.isAuthor.set(isAuthor);
        this.work.set(work);
        this.assessments.set(assessments);
        this.userGrades.set(grades?.submissionlongstrgrade || grades?.assessmentlongstrgrade ? grades : undefined);
        this.published.set(
            published.filter((submission) => submission.published).map((submission) => toWork(submission, workshop)),
        );
    }

    /** Shows another page of the report, or that of another group. */
    protected async showReport(page: number, groupId = this.part().groupId): Promise<void> {
        this.part.set({ groupId, page });
        try {
            await this.updateReport(this.activity()!);
        } catch (error) {
            this.screen.showError(error, this.fetchContentDefaultError);
        }
    }

    protected async viewPhaseInfo(): Promise<void> {
        const wantsToSubmit = await this.modals.open('AddonModWorkshopPhaseInfoPage', {
            phases: Object.values(this.phases()),
            workshopPhase: this.activity()!.phase,
            showSubmit: this.canSubmitNow(),
            moduleId: this.module()!.id,
            courseId: this.courseId(),
        });
        if (wantsToSubmit) {
            this.gotoSubmit();
        }
    }

    protected runTask({ code, link }: AddonModWorkshopTask): void {
        if (code === 'submit') {
            this.gotoSubmit();
        } else if (link) {
            void this.sites.getCurrentSite()?.openInBrowserWithAutoLoginIfSameSite(link);
        }
    }

    protected gotoSubmit(): void {
        if (this.canSubmitNow()) {
            void this.navCtrl?.push('AddonModWorkshopEditSubmissionPage', {
                module: this.module()!,
                courseId: this.courseId(),
                submissionId: this.work()?.id,
            });
        }
    }

    protected openWork(submissionId: number): void {
        void this.navCtrl?.push('AddonModWorkshopSubmissionPage', {
            module: this.module()!,
            courseId: this.courseId(),
            submissionId,
        });
    }

    /** Beside the work while it can be assessed; later with what the teacher made of it. */
    protected openAssessment({ id, submissionid }: AddonModWorkshopAssessment): void {
        const page = this.access()!.assessingallowed ? 'AddonModWorkshopSubmissionPage' : 'AddonModWorkshopAssessmentPage';
        void this.navCtrl?.push(page, {
            module: this.module()!,
            courseId: this.courseId(),
            submissionId: submissionid,
            assessmentId: id,
        });
    }

    private applyOwnChanges(work: AddonModWorkshopWork): AddonModWorkshopWork {
        const isOwn = Number(work.authorid) === this.userId;

        return (isOwn && this.helper.applyOwnChanges(work.id ? work : undefined, this.waiting, this.userId)) || work;
    }

    private async loadReport(workshop: AddonModWorkshopData): Promise<void> {
        const info = await this.groups.getActivityGroupInfo(workshop.coursemodule, false, undefined, this.siteId);
        this.groupInfo.set(info);
        this.part.update(({ groupId, page }) => ({ groupId: this.groups.validateGroupId(groupId, info), page }));
        await this.updateReport(workshop);
    }

    private updateReport(workshop: AddonModWorkshopData): Promise<void> {
        const { id, coursemodule: cmId } = workshop;

        return this.shownPart.load(
            async ({ groupId, page }) => {
                const options = { groupId, page, cmId, siteId: this.siteId };
                const { grades, totalcount } = await this.workshops.getGradesReport(id, options);
                const works = grades.map((row) => this.applyOwnChanges(rowToWork(row, workshop)));

                return {
                    works: await this.helper.applyGrades(works, id, this.siteId),
                    page,
                    hasNextPage: grades.length >= REPORT_PAGE_SIZE && (page + 1) * REPORT_PAGE_SIZE < totalcount,
                };
            },
            (report) => this.report.set(report),
        );
    }
}
