import {
    ChangeDetectionStrategy,
    Component,
    computed,
    inject,
    input,
    linkedSignal,
    OnInit,
    signal,
    viewChild,
} from '@angular/core';
import { IonAvatar } from '@ionic/angular/ion-avatar';
import { IonItem } from '@ionic/angular/ion-item';
import { IonLabel } from '@ionic/angular/ion-label';
import { IonList } from '@ionic/angular/ion-list';
import { TranslatePipe, TranslateService } from '@ngx-translate/core';

import { CoreLoads } from '@classes/loads';
import { CoreContentComponent } from '@components/content/content';
import { CoreEmptyBoxComponent } from '@components/empty-box/empty-box';
import { CoreHeaderComponent } from '@components/header/header';
import { CoreLongListComponent } from '@components/long-list/long-list';
import { CoreRefusedWorkComponent } from '@components/refused-work/refused-work';
import { CoreSplitViewComponent } from '@components/split-view/split-view';
import { CoreUserAvatarComponent } from '@components/user-avatar/user-avatar';
import { CoreCourseShownChoice } from '@core/activity/classes/shown-choice';
import { CoreGroupInfo, CoreGroupsProvider } from '@core/course/providers/groups';
import { CoreFormatTextDirective } from '@directives/format-text';
import { toPageState } from '@navigation/page-content';
import { CoreContentScreen, CoreReads } from '@navigation/screen';
import { CoreNamePipe } from '@pipes/name';
import { CoreUnsentPipe } from '@pipes/unsent';
import { CoreSitesProvider, CoreSitesReadingStrategy } from '@providers/sites';
import { CoreUtilsProvider } from '@providers/utils/utils';

import { AddonModAssignProvider } from '../../providers/assign';
import { AddonModAssignSyncProvider } from '../../providers/assign-sync';
import type { AddonModAssignAssign, AddonModAssignListedSubmission, AddonModAssignSubmission } from '../../providers/records';
import { AddonModAssignSubmissionRows } from '../../providers/submission-rows';

/** Who has handed in something for an assignment, and whose work waits for a grade. The work itself opens beside the list. */
@Component({
    selector: 'page-addon-mod-assign-submission-list',
    templateUrl: './submission-list.html',
    styleUrl: './submission-list.scss',
    changeDetection: ChangeDetectionStrategy.OnPush,
    imports: [
        CoreContentComponent,
        CoreEmptyBoxComponent,
        CoreFormatTextDirective,
        CoreHeaderComponent,
        CoreLongListComponent,
        CoreNamePipe,
        CoreRefusedWorkComponent,
        CoreSplitViewComponent,
        CoreUnsentPipe,
        CoreUserAvatarComponent,
        IonAvatar,
        IonItem,
        IonLabel,
        IonList,
        TranslatePipe,
    ],
})
export class AddonModAssignSubmissionListPage implements OnInit {
    readonly courseId = input.required<number>();
    readonly moduleId = input.required<number>();
    /** The group that is shown first; 0 for all. */
    readonly groupId = input(0);
    /** Shows only submissions of this status, or those that need a grade. */
    readonly status = input<string>();
    /** How many of that status there are, as the assignment has just told. */
    readonly count = input<number>();

    protected readonly component = AddonModAssignProvider.COMPONENT;
    protected readonly assign = signal<AddonModAssignAssign | undefined>(undefined);
    protected readonly groupInfo = signal<CoreGroupInfo | undefined>(undefined);
    protected readonly shownGroupId = linkedSignal(() => this.groupId());
    protected readonly rows = signal<AddonModAssignListedSubmission[]>([]);
    /** Whether the site can tell who takes part. */
    protected readonly haveAllParticipants = signal(true);
    protected readonly loaded = signal(false);

    private readonly assignments = inject(AddonModAssignProvider);
    private readonly groups = inject(CoreGroupsProvider);
    private readonly loads = new CoreLoads();
    private readonly rowsProvider = inject(AddonModAssignSubmissionRows);
    protected readonly screen = new CoreContentScreen(() => this.fetchAssignment(false));
    protected readonly content = toPageState(this.screen, this.loaded, () => this.refreshAllData(true));
    private readonly sites = inject(CoreSitesProvider);
    protected readonly siteId = this.sites.getCurrentSiteId();
    private readonly sync = inject(AddonModAssignSyncProvider);
    private readonly translate = inject(TranslateService);
    private readonly utils = inject(CoreUtilsProvider);
    private readonly splitView = viewChild.required(CoreSplitViewComponent);

    /** Whose work is open. Another tap does not change that if the grader stays with a grade that is not given yet. */
    protected readonly selectedId = computed(() => this.splitView().getDetailsNav().active()?.params['submitId']);

    protected readonly filterName = computed(() => {
        const status = this.status();
        const key =
            status === AddonModAssignProvider.NEED_GRADING
                ? 'numberofsubmissionsneedgrading'
                : status
                  ? `submissionstatus_${status}`
                  : 'numberofparticipants';

        return `addon.mod_assign.${key}`;
    });
    protected readonly trackRow = ({ submitid }: AddonModAssignListedSubmission) => submitid;

    private submissions: AddonModAssignSubmission[] = [];
    /** What `findChanged` gave. */
    private changed: ReadonlyMap<number, boolean> = new Map();
    private readonly shownGroup = new CoreCourseShownChoice(this.screen, this.shownGroupId);

    async ngOnInit(): Promise<void> {
        const userId = this.sites.getCurrentSiteUserId();
        const { AUTO_SYNCED, MANUAL_SYNCED } = AddonModAssignSyncProvider;
        const reload = (isOther: boolean) => {
            if (isOther && this.loaded() && this.assign()) {
                // Whoever tells of a change has entered it into the stored lists.
                void this.fetchAssignment(false, CoreSitesReadingStrategy.PreferCache);
            }
        };
        const isThis = (assignId: unknown) => Number(assignId) === this.assign()?.id;
        this.screen.on(
            AddonModAssignProvider.GRADED_EVENT,
            (data) => reload(isThis(data.assignmentId) && data.userId === userId),
            this.siteId,
        );
        this.screen.on(AUTO_SYNCED, ({ activityId }) => reload(isThis(activityId)), this.siteId);
        this.screen.on(
            MANUAL_SYNCED,
            ({ assignId, context }) => reload(isThis(assignId) && context !== 'submission-list'),
            this.siteId,
        );

        await this.fetchAssignment(true);
        const lists = ['mod_assign_get_submissions', 'mod_assign_list_participants', 'mod_assign_get_grades'];
        await this.screen.renewOld(this.isOld() ? lists : []);
        this.loaded.set(true);
    }

    protected loadSubmission({ submitid, blindid }: AddonModAssignListedSubmission): void {
        if (submitid === this.selectedId() && this.splitView().isOn()) {
            return;
        }
        void this.splitView().push('AddonModAssignSubmissionReviewPage', {
            courseId: this.courseId(),
            moduleId: this.moduleId(),
            submitId: submitid!,
            blindId: blindid,
        });
    }

    protected async chooseGroup(groupId: number): Promise<void> {
        this.shownGroupId.set(groupId);
        try {
            await this.loadRows();
        } catch (error) {
            this.screen.showError(error, 'addon.mod_assign.errorgetassign');
        }
    }

    /** Never fails: an error is shown, and the rows stay. */
    @CoreReads()
    protected async fetchAssignment(sync: boolean, readingStrategy?: CoreSitesReadingStrategy): Promise<void> {
        let load = this.loads.begin();
        try {
            const assign = await this.assignments.getAssignment(this.courseId(), this.moduleId(), { siteId: this.siteId });
            if (sync) {
                await this.sync.syncForScreen(assign.id, this.siteId, { context: 'submission-list' });
                // Others that began while it sent may not know of that.
                load = this.loads.begin();
            }
            const options = { cmId: assign.cmid, siteId: this.siteId };
            const [result, info] = await Promise.all([
                this.assignments.getSubmissions(assign.id, { ...options, readingStrategy }),
                this.groups.getActivityGroupInfo(assign.cmid, false, undefined, this.siteId),
            ]);
            if (!result.canviewsubmissions) {
                throw this.translate.instant('addon.mod_assign.cannotviewsubmissions');
            }
            const { submissions = [] } = result;
            const changed = await this.utils.ignoreErrors(
                this.rowsProvider.findChanged(assign, submissions, this.siteId, readingStrategy),
            );
            if (!this.loads.show(load)) {
                return;
            }
            this.submissions = submissions;
            this.changed = changed ?? this.changed;
            this.groupInfo.set(info);
            this.assign.set(assign);
            this.shownGroupId.update((groupId) => this.groups.validateGroupId(groupId, info));
            await this.loadRows(readingStrategy);
            this.screen.loadError.set('');
        } catch (error) {
            if (this.loads.isOutdated(load)) {
                return;
            }
            this.screen.showLoadError(error, 'addon.mod_assign.errorgetassign', this.rows().length > 0);
        }
        // Rows that came in between would move those that people are about to tap.
        this.loaded.update((isLoaded) => isLoaded || !this.isOld() || !!this.screen.loadError());
    }

    /** Whether the site has others by now. Without a number, an empty list may be old. */
    private isOld(): boolean {
        const { length } = this.rows();

        return this.count() === undefined ? !length : this.count() !== length;
    }

    private loadRows(readingStrategy?: CoreSitesReadingStrategy): Promise<void> {
        const isKnown = !!this.sites.getCurrentSite()?.wsAvailable('mod_assign_list_participants');

        return this.shownGroup.load(
            async (groupId) =>
                isKnown
                    ? this.rowsProvider.getRows(
                          this.assign()!,
                          this.submissions,
                          groupId,
                          this.status(),
                          this.siteId,
                          this.changed,
                          readingStrategy,
                      )
                    : [],
            (rows) => {
                this.haveAllParticipants.set(isKnown);
                this.rows.set(rows);
            },
        );
    }

    protected async refreshAllData(sync: boolean): Promise<void> {
        const id = this.assign()?.id;
        await Promise.allSettled([
            this.assignments.invalidateAssignmentData(this.courseId(), this.siteId),
            this.groups.invalidateActivityGroupInfo(this.moduleId(), undefined, this.siteId),
            ...(id
                ? [
                      this.assignments.invalidateAllSubmissionData(id, this.siteId),
                      this.assignments.invalidateAssignmentUserMappingsData(id, this.siteId),
                      this.assignments.invalidateAssignmentGradesData(id, this.siteId),
                      this.assignments.invalidateListParticipantsData(id, this.siteId),
                  ]
                : []),
        ]);
        await this.fetchAssignment(sync);
    }
}
