import { ChangeDetectionStrategy, Component, computed, inject, input, OnInit } from '@angular/core';
import { IonAvatar } from '@ionic/angular/ion-avatar';
import { IonButton } from '@ionic/angular/ion-button';
import { IonList } from '@ionic/angular/ion-list';
import { TranslatePipe, TranslateService } from '@ngx-translate/core';

import { CoreFilesComponent } from '@components/files/files';
import { CoreIconComponent } from '@components/icon/icon';
import { CorePageComponent } from '@components/page/page';
import { CoreUserAvatarComponent } from '@components/user-avatar/user-avatar';
import { CoreCourseActivitySender } from '@core/activity/providers/activity-sender';
import { CoreCourseProvider } from '@core/course/providers/course';
import type { CoreCourseModuleData } from '@core/course/providers/records';
import type { CoreAttachment } from '@core/fileuploader/providers/fileuploader';
import { CoreFormatTextDirective } from '@directives/format-text';
import { NAV_PAGE, NavController } from '@navigation/nav-controller';
import { CorePageContent } from '@navigation/page-content';
import { CoreScreen } from '@navigation/screen';
import { CoreTimeAgoPipe } from '@pipes/time-ago';
import { CoreUnsentPipe } from '@pipes/unsent';
import { CoreSitesProvider, CoreSitesReadingStrategy } from '@providers/sites';
import { CoreDomUtilsProvider } from '@providers/utils/dom';
import { getLastSecond } from '@providers/utils/time';
import { CoreUtilsProvider } from '@providers/utils/utils';

import { injectProfile } from '../../classes/profile';
import { AddonModWorkshopWork, getFeedback, toWork } from '../../classes/work';
import { WorkshopPhase } from '../../constants';
import { AddonModWorkshopAssessmentStrategyComponent } from '../../components/assessment-strategy/assessment-strategy';
import { AddonModWorkshopAssessmentComponent } from '../../components/assessment/assessment';
import { AddonModWorkshopEvaluationComponent } from '../../components/evaluation/evaluation';
import { AddonModWorkshopGradeComponent } from '../../components/grade/grade';
import type {
    AddonModWorkshopAccess,
    AddonModWorkshopAssessment,
    AddonModWorkshopData,
    AddonModWorkshopSubmission,
} from '../../providers/records';
import { AddonModWorkshopProvider } from '../../providers/workshop';
import { AddonModWorkshopHelperProvider, AddonModWorkshopShownAssessment } from '../../providers/workshop-helper';
import { AddonModWorkshopOfflineProvider, AddonModWorkshopOfflineSubmission } from '../../providers/workshop-offline';
import { AddonModWorkshopSyncProvider } from '../../providers/workshop-sync';

interface Content {
    workshop: AddonModWorkshopData;
    access: AddonModWorkshopAccess;
    work: AddonModWorkshopWork;
    /** What the site has; nothing for a work that waits to be sent. */
    submission?: AddonModWorkshopSubmission;
    text: string;
    files: CoreAttachment[];
    /** Whether the text is one that waits to be sent. */
    isChanged: boolean;
    /** Nothing if they did not come, though the user may see them. */
    assessments?: AddonModWorkshopShownAssessment[];
    /** The assessment that the user gives the work here. */
    ownAssessmentId?: number;
}

/** A work, and what the user may do with it: assess it, look at its assessments, or, as a teacher, give it another grade. */
@Component({
    selector: 'page-addon-mod-workshop-submission',
    templateUrl: './submission.html',
    styleUrl: './submission.scss',
    changeDetection: ChangeDetectionStrategy.OnPush,
    imports: [
        AddonModWorkshopAssessmentComponent,
        AddonModWorkshopAssessmentStrategyComponent,
        AddonModWorkshopEvaluationComponent,
        AddonModWorkshopGradeComponent,
        CoreFilesComponent,
        CoreFormatTextDirective,
        CoreIconComponent,
        CorePageComponent,
        CoreTimeAgoPipe,
        CoreUnsentPipe,
        CoreUserAvatarComponent,
        IonAvatar,
        IonButton,
        IonList,
        TranslatePipe,
    ],
})
export class AddonModWorkshopSubmissionPage implements OnInit {
    readonly module = input.required<CoreCourseModuleData>();
    readonly courseId = input.required<number>();
    /** Negative for a work that waits to be sent. */
    readonly submissionId = input.required<number>();
    /** The user's own assessment of it. */
    readonly assessmentId = input<number>();

    private readonly courses = inject(CoreCourseProvider);
    private readonly domUtils = inject(CoreDomUtilsProvider);
    private readonly helper = inject(AddonModWorkshopHelperProvider);
    private readonly nav = inject(NavController);
    private readonly offline = inject(AddonModWorkshopOfflineProvider);
    private readonly page = inject(NAV_PAGE);
    private readonly screen = new CoreScreen();
    private readonly sender = inject(CoreCourseActivitySender);
    private readonly sites = inject(CoreSitesProvider);
    private readonly sync = inject(AddonModWorkshopSyncProvider);
    private readonly translate = inject(TranslateService);
    private readonly utils = inject(CoreUtilsProvider);
    private readonly workshops = inject(AddonModWorkshopProvider);

    private readonly siteId = this.sites.getCurrentSiteId();
    private readonly userId = this.sites.getCurrentSiteUserId();
    protected readonly component = AddonModWorkshopProvider.COMPONENT;
    protected readonly getFeedback = getFeedback;
    protected readonly content = new CorePageContent(
        () => this.read(),
        'core.course.errorgetmodule',
        () => this.workshops.refreshAssessments(Number(this.module().instance), this.siteId),
    );
    protected readonly isClosed = computed(() => this.content.value()?.workshop.phase === WorkshopPhase.closed);
    /** Whether the user may change it, or take it back. */
    protected readonly canEdit = computed(() => {
        const { work, access } = this.content.value()!;

        return (
            Number(work.authorid) === this.userId &&
            !work.isDeleted &&
            access.cansubmit &&
            (work.id! > 0 ? access.modifyingsubmissionallowed : access.creatingsubmissionallowed)
        );
    });
    protected readonly profile = injectProfile(
        () => this.content.value()?.work.authorid,
        () => this.courseId(),
    );

    /** Who gave the work another grade. */
    protected readonly evaluator = injectProfile(
        () => this.content.value()?.submission?.gradeoverby,
        () => this.courseId(),
    );

    private waiting: AddonModWorkshopOfflineSubmission[] = [];

    constructor() {
        const { ASSESSMENT_SAVED, SUBMISSION_CHANGED } = AddonModWorkshopProvider;
        for (const name of [SUBMISSION_CHANGED, ASSESSMENT_SAVED, AddonModWorkshopSyncProvider.AUTO_SYNCED] as const) {
            this.screen.on(
                name,
                ({ workshopId }) => void this.reloadOrLeave(Number(workshopId) === Number(this.module().instance)),
                this.siteId,
            );
        }
    }

    async ngOnInit(): Promise<void> {
        await this.content.load();
        const { instance, name, completiondata } = this.module();
        const id = this.submissionId();
        if (
            id > 0 &&
            this.content.value() &&
            (await this.utils.promiseWorks(this.workshops.logViewSubmission(id, Number(instance), name, this.siteId)))
        ) {
            this.courses.checkModuleCompletion(this.courseId(), completiondata, this.siteId);
        }
    }

    protected edit(): void {
        void this.nav.push('AddonModWorkshopEditSubmissionPage', {
            module: this.module(),
            courseId: this.courseId(),
            submissionId: this.submissionId(),
        });
    }

    protected openAssessment({ id }: AddonModWorkshopAssessment): void {
        void this.nav.push('AddonModWorkshopAssessmentPage', {
            module: this.module(),
            courseId: this.courseId(),
            submissionId: this.submissionId(),
            assessmentId: id,
        });
    }

    protected async deleteSubmission(): Promise<void> {
        const work = {
            confirm: () => this.domUtils.showDeleteConfirm('addon.mod_workshop.submissiondeleteconfirm'),
            send: () => this.delete(),
            errorMessage: 'addon.mod_workshop.cannotdeletesubmission',
            showResult: async () => {
                await this.nav.leave(this.page);
                this.announce();
            },
        };
        await this.sender.send(work, this.module(), this.courseId(), this.siteId);
    }

    /** Keeps what was to be deleted once there is a connection. */
    protected async undoDeleteSubmission(): Promise<void> {
        const key = { workshopid: Number(this.module().instance), submissionid: this.submissionId(), action: 'delete' as const };
        const [deletion] = await this.offline.submissions.getAll(key, this.siteId);
        try {
            await this.sync.submissions.discard(deletion, this.siteId);
        } catch (error) {
            this.screen.showError(error, 'core.unexpectederror');
        }
        this.announce();
    }

    private async read(): Promise<Content> {
        const submissionid = this.submissionId();
        const options = { cmId: this.module().id, siteId: this.siteId };
        const workshop = await this.workshops.getWorkshop(this.courseId(), this.module().id, options);
        const { id: workshopid } = workshop;
        const [access, submission, assessments, rows] = await Promise.all([
            this.workshops.getWorkshopAccessInformation(workshopid, options),
            submissionid > 0 ? this.workshops.getSubmission(workshopid, submissionid, options) : undefined,
            submissionid > 0 && !this.assessmentId()
                ? this.workshops
                      .getSubmissionAssessments(workshopid, submissionid, options)
                      .catch((error) => (this.utils.isWebServiceError(error) ? [] : undefined))
                : [],
            this.offline.submissions.getAll({ workshopid, submissionid }, this.siteId),
        ]);
        if (submission && Number(submission.authorid) === this.userId && access.modifyingsubmissionallowed) {
            // The form needs the text as it was written, also without a connection.
            const readingStrategy = CoreSitesReadingStrategy.Original;
            void this.workshops.getSubmission(workshopid, submissionid, { ...options, readingStrategy }).catch(() => undefined);
        }
        const changed = rows.find(({ action }) => action !== 'delete');
        const known = submission && toWork(submission, workshop);
        const changedWork = this.helper.applyOfflineData(known, rows, this.userId);
        if (!changedWork) {
            throw this.translate.instant('addon.mod_workshop.submissiongone');
        }
        const [work] = await this.helper.applyGrades([changedWork], workshopid, this.siteId);
        this.waiting = rows;
        // Most people may not see them before the workshop is closed.
        const isOpenToAuthor = workshop.phase === WorkshopPhase.closed && Number(work.authorid) === this.userId;
        const shownAssessments = assessments ?? (access.canviewallsubmissions || isOpenToAuthor ? undefined : []);
        const ownAssessmentId =
            this.assessmentId() ??
            // Somebody may be writing it, also when the time for that has ended.
            this.content.value()?.ownAssessmentId ??
            (access.assessingallowed ? await this.findOwnAssessment(workshopid) : undefined);
        const others = shownAssessments?.filter(({ id }) => id !== ownAssessmentId);

        return {
            workshop,
            access,
            work,
            submission,
            text: changed?.content ?? submission?.content ?? '',
            files: changed ? await this.offline.submissionFiles.read(changed, this.siteId) : (submission?.attachmentfiles ?? []),
            isChanged: !!changed,
            assessments: others && (await this.helper.applyAssessmentGrades(others, workshop, this.siteId)),
            ownAssessmentId,
        };
    }

    /** Reviewers also come from lists, which do not know who assesses what. */
    private async findOwnAssessment(workshopId: number): Promise<number | undefined> {
        const reading = this.workshops.getReviewerAssessments(workshopId, { cmId: this.module().id, siteId: this.siteId });
        const own = await this.utils.ignoreErrors(reading);

        return own?.find(({ submissionid }) => submissionid === this.submissionId())?.id;
    }

    private async delete(): Promise<boolean> {
        const submissionid = this.submissionId();
        const { workshop } = this.content.value()!;
        let { submission } = this.content.value()!;
        if (submissionid < 0) {
            const [waiting] = this.waiting;
            if (waiting && (await this.sync.submissions.withdraw(waiting, this.siteId))) {
                // The site has never heard of it.
                return false;
            }
            const readingStrategy = CoreSitesReadingStrategy.OnlyNetwork;
            submission = await this.helper.getUserSubmission(workshop.id, { siteId: this.siteId, readingStrategy });
            if (!submission) {
                return true;
            }
        }
        const { sent } = await this.sync.submissions.submit(
            {
                workshopid: workshop.id,
                submissionid: submission!.id,
                action: 'delete',
                courseid: this.courseId(),
                title: '',
                content: '',
                files: { online: [], offline: 0 },
                sitemodified: Number(submission!.timemodified),
                timemodified: getLastSecond(),
                shown: null,
            },
            this.siteId,
        );

        return sent;
    }

    private announce(): void {
        const { id, instance } = this.module();
        this.workshops.announceSubmission(Number(instance), id, this.submissionId(), this.siteId);
    }

    /** A work that waited has another id once the site has it. */
    private async reloadOrLeave(isThis: boolean): Promise<void> {
        if (!isThis) {
            return;
        }
        const key = { workshopid: Number(this.module().instance), submissionid: this.submissionId() };
        if (this.submissionId() < 0 && !(await this.offline.submissions.getAll(key, this.siteId)).length) {
            await this.nav.leave(this.page);
        } else {
            await this.content.refresh!();
        }
    }
}
