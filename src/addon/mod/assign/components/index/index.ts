import { ChangeDetectionStrategy, Component, computed, inject, linkedSignal, signal, viewChild } from '@angular/core';
import { IonItem } from '@ionic/angular/ion-item';
import { IonLabel } from '@ionic/angular/ion-label';
import { IonList } from '@ionic/angular/ion-list';
import { TranslatePipe } from '@ngx-translate/core';
import { CorePassingTime } from '@providers/passing-time';
import { CoreSiteClock } from '@providers/site-clock';

import { CoreFilesComponent } from '@components/files/files';
import { CoreIconComponent } from '@components/icon/icon';
import { CoreCourseModuleMainActivityComponent } from '@core/activity/classes/module-main-activity-component';
import { CoreCourseShownChoice } from '@core/activity/classes/shown-choice';
import { CoreCourseActivityComponent } from '@core/activity/components/activity/activity';
import { CoreGroupInfo, CoreGroupsProvider } from '@core/course/providers/groups';
import { CoreTimeUtilsProvider } from '@providers/utils/time';

import { AddonModAssignProvider } from '../../providers/assign';
import { AddonModAssignSyncProvider } from '../../providers/assign-sync';
import type { AddonModAssignEventData } from '../../providers/events';
import type { AddonModAssignAssign, AddonModAssignGradingSummary, AddonModAssignSubmissionStatus } from '../../providers/records';
import { AddonModAssignSubmissionComponent } from '../submission/submission';

const { NEED_GRADING, SUBMISSION_STATUS_DRAFT, SUBMISSION_STATUS_SUBMITTED, WARN_GROUPS_OPTIONAL, WARN_GROUPS_REQUIRED } =
    AddonModAssignProvider;

/** An assignment: for students their own work, for graders how many have handed in something. */
@Component({
    selector: 'addon-mod-assign-index',
    templateUrl: './index.html',
    styleUrl: './index.scss',
    changeDetection: ChangeDetectionStrategy.OnPush,
    imports: [
        AddonModAssignSubmissionComponent,
        CoreCourseActivityComponent,
        CoreFilesComponent,
        CoreIconComponent,
        IonItem,
        IonLabel,
        IonList,
        TranslatePipe,
    ],
})
export class AddonModAssignIndexComponent extends CoreCourseModuleMainActivityComponent<AddonModAssignAssign> {
    protected override fetchContentDefaultError = 'addon.mod_assign.errorgetassign';

    private readonly assignments = inject(AddonModAssignProvider);
    private readonly groups = inject(CoreGroupsProvider);
    private readonly passingTime = inject(CorePassingTime);
    private readonly times = inject(CoreTimeUtilsProvider);
    private readonly submission = viewChild(AddonModAssignSubmissionComponent);

    protected readonly records = this.assignments.records;
    protected readonly offlineWork = inject(AddonModAssignSyncProvider);
    protected override readonly rulings = ['mod_assign_get_assignments', 'mod_assign_get_submission_status'];

    protected readonly canViewAllSubmissions = signal(false);
    protected readonly canViewOwnSubmission = signal(false);
    protected readonly groupInfo = signal<CoreGroupInfo | undefined>(undefined);
    /** The group whose numbers are shown, or on their way; 0 for all. */
    protected readonly groupId = linkedSignal(() => this.group() ?? 0);
    protected readonly summary = signal<AddonModAssignGradingSummary | undefined>(undefined);
    private readonly now = computed(() => {
        this.passingTime.minute();
        const { cutoffdate, duedate } = this.activity()!;

        return CoreSiteClock.instance.getLastSecond(this.siteId, 0, cutoffdate || duedate);
    });

    /** Older sites count for all groups together. */
    protected readonly showNumbers = computed(() => !this.groupInfo()?.groups.length || this.isSiteFrom('3.5'));
    protected readonly groupWarning = computed(() => {
        const { warnofungroupedusers: warning } = this.summary() ?? {};
        if (warning === true || warning === 1 || warning === WARN_GROUPS_REQUIRED) {
            return 'addon.mod_assign.ungroupedusers';
        }

        return warning === WARN_GROUPS_OPTIONAL ? 'addon.mod_assign.ungroupedusersoptional' : '';
    });
    /** The lists that a grader can open. */
    protected readonly lists = computed(() => {
        const { activity, summary } = this;
        const numbers = summary();
        if (!numbers) {
            return [];
        }
        const isTeam = !!activity()!.teamsubmission;
        const handedIn = [
            { status: SUBMISSION_STATUS_DRAFT, text: 'numberofdraftsubmissions', count: numbers.submissiondraftscount },
            {
                status: SUBMISSION_STATUS_SUBMITTED,
                text: 'numberofsubmittedassignments',
                count: numbers.submissionssubmittedcount,
            },
            { status: NEED_GRADING, text: 'numberofsubmissionsneedgrading', count: numbers.submissionsneedgradingcount },
        ].filter(
            ({ status, count }) =>
                (status !== SUBMISSION_STATUS_DRAFT || !!activity()!.submissiondrafts || count > 0) &&
                (status !== NEED_GRADING || this.isSiteFrom('3.2')),
        );

        return [
            { status: undefined, text: isTeam ? 'numberofteams' : 'numberofparticipants', count: numbers.participantcount },
            ...(numbers.submissionsenabled ? handedIn : []),
        ];
    });
    protected readonly timeRemaining = computed(() => {
        const remaining = this.activity()!.duedate - this.now();

        return remaining > 0
            ? this.times.formatAnyDuration(remaining, 3)
            : (this.translate.instant('addon.mod_assign.assignmentisdue') as string);
    });
    protected readonly lateSubmissions = computed(() => {
        const { duedate, cutoffdate } = this.activity()!;
        if (duedate <= this.now() || !cutoffdate) {
            return '';
        }

        return cutoffdate > this.now()
            ? (this.translate.instant('addon.mod_assign.latesubmissionsaccepted', {
                  $a: this.times.userDate(cutoffdate * 1000),
              }) as string)
            : (this.translate.instant('addon.mod_assign.nomoresubmissionsaccepted') as string);
    });

    private readonly shownGroup = new CoreCourseShownChoice(this.screen, this.groupId);

    override async ngOnInit(): Promise<void> {
        const siteId = this.sitesProvider.getCurrentSiteId();
        const userId = this.sitesProvider.getCurrentSiteUserId();
        const isOwn = (data: AddonModAssignEventData) => data.assignmentId === this.activity()?.id && data.userId === userId;
        const { GRADED_EVENT, SUBMISSION_SAVED_EVENT, SUBMITTED_FOR_GRADING_EVENT } = AddonModAssignProvider;
        for (const name of [GRADED_EVENT, SUBMISSION_SAVED_EVENT, SUBMITTED_FOR_GRADING_EVENT] as const) {
            this.screen.on(
                name,
                (data) => {
                    if (!isOwn(data)) {
                        return;
                    }
                    if (name === SUBMITTED_FOR_GRADING_EVENT) {
                        this.courseProvider.checkModuleCompletion(this.courseId(), this.module()!.completiondata, siteId);
                    }
                    void this.refreshContent(false);
                },
                siteId,
            );
        }
        await super.ngOnInit();
    }

    protected override invalidateContent(): Promise<unknown> {
        return Promise.all([super.invalidateContent(), this.submission()?.invalidatePlugins()]);
    }

    protected override async refreshContent(sync = false, showErrors = false): Promise<void> {
        if (sync || !this.canViewAllSubmissions()) {
            return super.refreshContent(sync, showErrors);
        }
        // A grade that was given makes the numbers old by itself. The lists of all students are long, and stay as they are.
        await this.loadContent(true, false, showErrors);
    }

    protected override async loadActivity(assign: AddonModAssignAssign, refresh: boolean): Promise<void> {
        const own = await this.readOwn(assign);
        // Only graders are told how all stand. Who has no work here to look at may grade all the same.
        const isGrader = own ? !!own.gradingsummary : await this.canViewAll(assign);
        if (isGrader) {
            const info = await this.groups.getActivityGroupInfo(assign.cmid, false, undefined, this.siteId);
            this.groupInfo.set(info);
            this.groupId.set(this.groups.validateGroupId(this.groupId(), info));
            await this.loadSummary(assign);
        } else {
            this.canViewOwnSubmission.set(!!own);
        }
        this.canViewAllSubmissions.set(isGrader);
        if (refresh) {
            await this.submission()?.loadData();
        }
    }

    protected override getOpening({ allowsubmissionsfromdate }: AddonModAssignAssign): number | undefined {
        return allowsubmissionsfromdate;
    }

    protected override async logActivityView(id: number, name: string): Promise<void> {
        await this.assignments.logView(id, name, this.siteId);
        const log = this.canViewAllSubmissions()
            ? this.assignments.logGradingView(id, name, this.siteId)
            : this.canViewOwnSubmission() && this.assignments.logSubmissionView(id, name, this.siteId);
        await this.utils.ignoreErrors(Promise.resolve(log));
    }

    protected async chooseGroup(groupId: number): Promise<void> {
        this.groupId.set(groupId);
        try {
            await this.loadSummary(this.activity()!);
        } catch (error) {
            this.screen.showError(error, this.fetchContentDefaultError);
        }
    }

    protected goToSubmissionList(status: string | undefined, count: number): void {
        const module = this.module();
        if (module && (!status || count || !this.showNumbers())) {
            void this.navCtrl?.push('AddonModAssignSubmissionListPage', {
                courseId: this.courseId(),
                groupId: this.groupId(),
                moduleId: module.id,
                status,
                // A row may be one of a team, which counts once.
                count: status && this.showNumbers() && !this.activity()!.teamsubmission ? count : undefined,
            });
        }
    }

    private loadSummary({ id, cmid: cmId }: AddonModAssignAssign): Promise<void> {
        return this.shownGroup.load(
            (groupId) => this.assignments.getSubmissionStatus(id, { groupId, cmId, siteId: this.siteId }),
            ({ gradingsummary }) => this.summary.set(gradingsummary),
        );
    }

    /** Gives nothing if the user may not see it. */
    private async readOwn({ id, cmid: cmId }: AddonModAssignAssign): Promise<AddonModAssignSubmissionStatus | undefined> {
        try {
            return await this.assignments.getSubmissionStatus(id, { cmId, siteId: this.siteId });
        } catch (error) {
            if ((error as { errorcode?: string } | undefined)?.errorcode === 'nopermission') {
                return undefined;
            }
            throw error;
        }
    }

    private async canViewAll({ id, cmid: cmId }: AddonModAssignAssign): Promise<boolean> {
        return (await this.assignments.getSubmissions(id, { cmId, siteId: this.siteId })).canviewsubmissions;
    }

    private isSiteFrom(release: string): boolean {
        return !!this.sitesProvider.getCurrentSite()?.isVersionGreaterEqualThan(release);
    }
}
