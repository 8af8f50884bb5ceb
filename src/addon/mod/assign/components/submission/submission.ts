import {
    afterNextRender,
    ChangeDetectionStrategy,
    Component,
    computed,
    DestroyRef,
    ElementRef,
    inject,
    Injector,
    input,
    linkedSignal,
    OnInit,
    output,
    signal,
    viewChild,
    viewChildren,
} from '@angular/core';
import { NgTemplateOutlet } from '@angular/common';
import { IonAvatar } from '@ionic/angular/ion-avatar';
import { IonButton } from '@ionic/angular/ion-button';
import { TranslatePipe, TranslateService } from '@ngx-translate/core';

import { CoreLoads } from '@classes/loads';
import { CoreIconComponent } from '@components/icon/icon';
import { CoreLoadErrorComponent } from '@components/load-error/load-error';
import { CoreLoadingComponent } from '@components/loading/loading';
import { CoreKeptWork, CoreRefusedWorkComponent } from '@components/refused-work/refused-work';
import { CoreTabComponent } from '@components/tabs/tab';
import { CoreTabsComponent } from '@components/tabs/tabs';
import { CoreUserAvatarComponent } from '@components/user-avatar/user-avatar';
import { CoreCourseActivitySender, CoreCourseActivityWork } from '@core/activity/providers/activity-sender';
import { CoreGroupsProvider } from '@core/course/providers/groups';
import { CoreEditorBegunChanges } from '@core/editor/providers/begun-changes';
import { isSameText } from '@core/editor/providers/editor-offline';
import { CoreFileUploaderHelperProvider } from '@core/fileuploader/providers/fileuploader-helper';
import type { CoreUserProfile } from '@core/user/providers/records';
import { CoreUserProvider } from '@core/user/providers/user';
import { CoreFormatTextDirective } from '@directives/format-text';
import { CoreModalRef, CoreModals } from '@navigation/modals';
import { NavController } from '@navigation/nav-controller';
import { CoreContentScreen, CoreReads } from '@navigation/screen';
import { CoreFormatDatePipe } from '@pipes/format-date';
import { CoreNamePipe } from '@pipes/name';
import { CoreAppProvider } from '@providers/app';
import { CoreEventsProvider } from '@providers/events';
import { CorePassingTime } from '@providers/passing-time';
import { CoreSiteClock } from '@providers/site-clock';
import { CoreSitesProvider, CoreSitesReadingStrategy } from '@providers/sites';
import { askSite } from '@providers/sync/arrival';
import { CoreWorkUnderWay } from '@providers/sync/under-way';
import { CoreDomUtilsProvider } from '@providers/utils/dom';
import { CoreTimeUtilsProvider } from '@providers/utils/time';
import { CoreUtilsProvider } from '@providers/utils/utils';
import { CoreWSError } from '@providers/ws';
import { readFlag } from '@singletons/flag';
import { leadTo } from '@singletons/lead-to';

import { AddonModAssignProvider } from '../../providers/assign';
import { AddonModAssignHelperProvider } from '../../providers/assign-helper';
import { AddonModAssignOfflineProvider, AddonModAssignOfflineSubmissionEntry } from '../../providers/assign-offline';
import { AddonModAssignSyncProvider } from '../../providers/assign-sync';
import { AddonModAssignOriginalTexts } from '../../providers/original-texts';
import { AddonModAssignGradeDrafts } from '../../providers/grade-drafts';
import type {
    AddonModAssignAssign,
    AddonModAssignPlugin,
    AddonModAssignSubmission,
    AddonModAssignSubmissionStatus,
} from '../../providers/records';
import { getFeedbackOfEarlier, getStudentKey, isBlindMarking, isGiven, SubmissionStatus } from '../../providers/statuses';
import { AddonModAssignSubmissionDelegate } from '../../providers/submission-delegate';
import { AddonModAssignFeedbackPluginComponent } from '../feedback-plugin/feedback-plugin';
import { AddonModAssignGradeForms } from '../grading/grade-form';
import { AddonModAssignGradingComponent } from '../grading/grading';
import { AddonModAssignSubmissionPluginComponent } from '../submission-plugin/submission-plugin';
import { describeStanding, describeTimeLeft, findFeedback, findPrevious, getShownGrade, toParts } from './standing';

const { ATTEMPT_REOPEN_METHOD_NONE, UNLIMITED_ATTEMPTS } = AddonModAssignProvider;

/** What somebody has handed in for an assignment: how it stands, what it holds, and what can be done with it. */
@Component({
    selector: 'addon-mod-assign-submission',
    templateUrl: './submission.html',
    styleUrl: './submission.scss',
    changeDetection: ChangeDetectionStrategy.OnPush,
    imports: [
        CoreNamePipe,
        AddonModAssignFeedbackPluginComponent,
        AddonModAssignGradingComponent,
        AddonModAssignSubmissionPluginComponent,
        CoreFormatDatePipe,
        CoreFormatTextDirective,
        CoreIconComponent,
        CoreLoadErrorComponent,
        CoreLoadingComponent,
        CoreRefusedWorkComponent,
        CoreTabComponent,
        CoreTabsComponent,
        CoreUserAvatarComponent,
        IonAvatar,
        IonButton,
        NgTemplateOutlet,
        TranslatePipe,
    ],
})
export class AddonModAssignSubmissionComponent implements OnInit {
    readonly courseId = input.required<number>();
    readonly moduleId = input.required<number>();
    /** Of the student whom a grader looks at, or the blind id. Without it the user's own work is shown. */
    readonly submitId = input<number>();
    readonly blindId = input<number>();
    /** Whether to begin with the grade. */
    readonly showGrade = input(false, { transform: readFlag });
    /** The grader is done with the grade, and wants to give it. */
    readonly gradeDone = output<void>();

    /** Whether that is a blind id. Some sites do not hide who it is. */
    private readonly isBlindId = computed(() => !!this.submitId() && this.submitId() === this.blindId());
    /** The same, but the student's own id where names were revealed since the list was read. */
    protected readonly studentId = linkedSignal(() => this.submitId());

    readonly loaded = signal(false);
    readonly assign = signal<AddonModAssignAssign | undefined>(undefined);
    private readonly studentKey = computed(() => getStudentKey(this.assign() ?? {}, this.studentId() ?? 0));
    readonly status = signal<AddonModAssignSubmissionStatus>({});
    /** Whose work a grader looks at, unless nobody may know. */
    protected readonly user = signal<CoreUserProfile | undefined>(undefined);
    /** What is on this device and not on the site. */
    protected readonly waiting = signal<AddonModAssignOfflineSubmissionEntry | undefined>(undefined);
    /** Whether the grade that a grader gave is on this device and not on the site. */
    private readonly isGradeWaiting = signal(false);
    /** What the student had begun, and cannot hand in now. */
    protected readonly begun = signal<CoreKeptWork | undefined>(undefined);
    protected readonly unsupportedPlugins = signal<string[]>([]);
    protected readonly groupName = signal('');
    protected readonly membersToSubmit = signal<string[]>([]);
    protected readonly graderName = signal('');
    protected readonly isStatementAccepted = signal(false);
    /** Whether work and grade have room beside each other, and beside the list. */
    protected readonly isRoomy = signal(false);

    private readonly app = inject(CoreAppProvider);
    private readonly underWay = inject(CoreWorkUnderWay);
    private readonly host = inject<ElementRef<HTMLElement>>(ElementRef).nativeElement;
    private readonly injector = inject(Injector);
    /** Whether the next loading tells what came of "Submit for grading". */
    private isJustSubmitted = false;
    private readonly assignments = inject(AddonModAssignProvider);
    private readonly begunChanges = inject(CoreEditorBegunChanges);
    private readonly domUtils = inject(CoreDomUtilsProvider);
    private readonly events = inject(CoreEventsProvider);
    private readonly gradeForms = inject(AddonModAssignGradeForms);
    private readonly gradeDrafts = inject(AddonModAssignGradeDrafts);
    private readonly groups = inject(CoreGroupsProvider);
    private readonly helper = inject(AddonModAssignHelperProvider);
    private readonly loads = new CoreLoads();
    private readonly nav = inject(NavController, { optional: true });
    private readonly offline = inject(AddonModAssignOfflineProvider);
    private readonly originals = inject(AddonModAssignOriginalTexts);
    protected readonly screen = new CoreContentScreen(
        () => this.loadData(),
        ({ component }) => component === this.component,
    );
    private readonly passingTime = inject(CorePassingTime);
    private readonly sender = inject(CoreCourseActivitySender);
    private readonly siteId = inject(CoreSitesProvider).getCurrentSiteId();
    protected readonly currentUserId = inject(CoreSitesProvider).getCurrentSiteUserId();
    private readonly sync = inject(AddonModAssignSyncProvider);
    private readonly modals = inject(CoreModals);
    private readonly times = inject(CoreTimeUtilsProvider);
    private readonly translate = inject(TranslateService);
    private readonly uploads = inject(CoreFileUploaderHelperProvider);
    private readonly users = inject(CoreUserProvider);
    private readonly utils = inject(CoreUtilsProvider);
    private readonly submissionPlugins = inject(AddonModAssignSubmissionDelegate);
    private readonly pluginHosts = viewChildren(AddonModAssignSubmissionPluginComponent);
    /** What comes in above the buttons later would take the tap that was meant for them. */
    protected readonly areContentsPlaced = computed(() => this.pluginHosts().every((host) => host.loaded()));

    private readonly grading = viewChild(AddonModAssignGradingComponent);
    private readonly tabs = viewChild(CoreTabsComponent);

    protected readonly component = AddonModAssignProvider.COMPONENT;
    /** What a grader is writing belongs to the last attempt, and must not stand in the feedback to the one before. */
    protected readonly nobody = 0;
    protected readonly statusNew = SubmissionStatus.new;
    protected readonly selectedTab = computed(() => Number(this.showGrade()));
    /** Whether a grader looks at the work of somebody else. */
    protected readonly isOthers = computed(() => !!this.submitId());
    protected readonly lastAttempt = computed(() => this.status().lastattempt);
    /** What the student was given. Graders see it where they write it, and here what was said of the attempt before. */
    protected readonly feedback = computed(() => {
        const previous = this.previous();
        const feedback = !this.isOthers() ? findFeedback(this.status()) : previous && getFeedbackOfEarlier(previous);

        return feedback && isGiven(feedback)
            ? { ...feedback, shownGrade: getShownGrade(feedback), graderName: this.isOthers() ? '' : this.graderName() }
            : undefined;
    });
    protected readonly submission = computed(
        () => this.assign() && this.assignments.getSubmissionObjectFromAttempt(this.assign()!, this.lastAttempt()),
    );
    protected readonly previous = computed(() => findPrevious(this.status()));
    /** Whether a new attempt may be begun, and nothing of it is written yet. */
    protected readonly isReopened = computed(
        () => this.submission()?.status === SubmissionStatus.reopened && !this.hasOfflineContent(),
    );
    protected readonly standing = computed(() => {
        const assign = this.assign()!;
        const isSending = this.underWay.tell('', AddonModAssignProvider.COMPONENT, assign.id) !== '';

        return describeStanding(assign, this.status(), this.waiting(), isSending);
    });
    protected readonly timeLeft = computed(() => {
        this.passingTime.minute();

        return describeTimeLeft(this.assign()!, this.status(), this.translate, this.times);
    });
    /** When work is taken, if that is still to come. */
    protected readonly opening = computed(() => {
        this.passingTime.minute();
        const { allowsubmissionsfromdate: time = 0 } = this.assign()!;

        return time > CoreSiteClock.instance.getLastSecond(this.siteId, time) ? time : undefined;
    });
    protected readonly gradingStatus = computed(() =>
        this.isGradeWaiting()
            ? this.underWay.tell('addon.mod_assign.gradenotsynced', AddonModAssignProvider.COMPONENT, this.assign()!.id)
            : this.assignments.getSubmissionGradingStatusTranslationId(this.lastAttempt()?.gradingstatus),
    );

    protected readonly hasOfflineContent = computed(() => Object.keys(this.waiting()?.plugindata ?? {}).length > 0);
    protected readonly canSubmit = computed(() => {
        const isSubmittable =
            !!this.lastAttempt()?.cansubmit ||
            (this.hasOfflineContent() && this.assignments.canSubmitOffline(this.assign()!, this.status()));

        return !this.isOthers() && !this.waiting()?.submitted && isSubmittable;
    });
    protected readonly canEdit = computed(
        () =>
            !this.isOthers() && !!this.lastAttempt()?.canedit && (!this.waiting()?.submitted || !this.assign()!.submissiondrafts),
    );
    protected readonly isStatementMissing = computed(() => {
        const { requiresubmissionstatement, submissionstatement } = this.assign()!;

        return !!requiresubmissionstatement && submissionstatement === undefined;
    });
    protected readonly statement = computed(() => {
        const { requiresubmissionstatement, submissiondrafts, submissionstatement } = this.assign()!;

        return requiresubmissionstatement && submissiondrafts && !this.isOthers() ? submissionstatement : undefined;
    });

    protected readonly attempt = computed(() => {
        const { attemptreopenmethod, maxattempts = UNLIMITED_ATTEMPTS } = this.assign()!;
        const submission = this.submission();
        if (!submission || !attemptreopenmethod || attemptreopenmethod === ATTEMPT_REOPEN_METHOD_NONE) {
            return '';
        }
        const number = submission.attemptnumber + 1;
        const params = { $a: { number, all: maxattempts } };

        return maxattempts === UNLIMITED_ATTEMPTS
            ? String(number)
            : (this.translate.instant('addon.mod_assign.attemptofmany', params) as string);
    });

    /** The submission whose plug-ins are shown: until a new attempt is begun, the one before. */
    protected readonly shown = computed((): AddonModAssignSubmission | undefined => {
        const { teamsubmission, preventsubmissionnotingroup } = this.assign()!;
        if (teamsubmission && preventsubmissionnotingroup && !this.lastAttempt()?.submissiongroup) {
            return undefined;
        }
        const before = this.previous()?.submission;

        return this.isReopened() && before?.plugins?.length ? before : this.submission();
    });

    /** The work of the attempt before, where a newer one is shown. */
    protected readonly earlier = computed(() => {
        const before = this.previous()?.submission;

        return before && before !== this.shown() && isGiven(before) ? before : undefined;
    });
    protected readonly isEarlierOpen = signal(false);

    /** How often people have asked for all anew. */
    private readonly refreshes = signal(0);
    protected readonly shownParts = computed(() => toParts(this.shown(), this.shown()?.id, this.waiting(), this.refreshes()));
    protected readonly earlierParts = computed(() => toParts(this.earlier(), this.earlier()?.id, this.refreshes()));
    protected readonly feedbackParts = computed(() => toParts(this.feedback(), this.submission()?.id, this.refreshes()));

    constructor() {
        const media = window.matchMedia('(min-width: 1200px)');
        const isInModal = !!inject(CoreModalRef, { optional: true });
        const update = () => this.isRoomy.set(media.matches && !isInModal);
        update();
        media.addEventListener('change', update);
        inject(DestroyRef).onDestroy(() => media.removeEventListener('change', update));
    }

    async ngOnInit(): Promise<void> {
        const { AUTO_SYNCED, MANUAL_SYNCED } = AddonModAssignSyncProvider;
        this.screen.on(AUTO_SYNCED, ({ activityId }) => void this.showSynced(Number(activityId)), this.siteId);
        this.screen.on(
            MANUAL_SYNCED,
            ({ assignId, gradesBlocked, context, submitId }) => {
                const isOwn = context === 'submission' && submitId === this.submitId();
                if (!isOwn && !gradesBlocked.includes(this.studentKey())) {
                    void this.showSynced(assignId);
                }
            },
            this.siteId,
        );
        this.screen.on(CoreEventsProvider.SITE_PLUGINS_LOADED, () => void this.takeInPlugins(), this.siteId);
        await this.loadData(this.isOthers());
    }

    /** Loads everything anew. Never fails. */
    async invalidateAndRefresh(sync: boolean): Promise<void> {
        const assign = this.assign();
        await Promise.allSettled([
            this.assignments.invalidateAssignmentData(this.courseId(), this.siteId),
            ...(assign
                ? [
                      this.assignments.invalidateSubmissionStatusData(
                          assign.id,
                          this.studentId(),
                          undefined,
                          this.isOthers() && isBlindMarking(assign),
                          this.siteId,
                      ),
                      // What tells of all students is long, and a grade changes nothing there.
                      ...(sync
                          ? [
                                this.assignments.invalidateAssignmentUserMappingsData(assign.id, this.siteId),
                                this.assignments.invalidateListParticipantsData(assign.id, this.siteId),
                            ]
                          : []),
                  ]
                : []),
            this.groups.invalidateActivityGroupInfo(this.moduleId(), undefined, this.siteId),
            this.invalidatePlugins(),
            this.grading()?.invalidate(),
        ]);
        this.refreshes.update((count) => count + 1);
        await this.loadData(sync);
    }

    /** Makes old what the plug-ins have read of the site themselves. */
    async invalidatePlugins(): Promise<void> {
        await Promise.allSettled(this.pluginHosts().map((host) => host.invalidate()));
    }

    /** Gives whether the grade was given, or there was nothing to give. */
    async submitGrade(): Promise<boolean> {
        const grading = this.grading();
        if (grading || !this.isOthers()) {
            return (await grading?.submitGrade()) ?? true;
        }
        // Nobody has looked at the grade since it was begun, so it is shown before it is given.
        const isBegun = !!this.assign() && (await this.gradeDrafts.has(this.assign()!.id, this.studentKey(), this.siteId));
        if (isBegun) {
            this.tabs()?.selectTab(1);
        }

        return !isBegun;
    }

    async hasDataToSave(): Promise<boolean> {
        return (await this.grading()?.hasDataToSave()) ?? false;
    }

    /** Asks the grader before changes are given up. */
    async canLeave(): Promise<boolean> {
        return (await this.grading()?.canLeave()) ?? true;
    }

    protected showGraded(isNewAttempt: boolean): void {
        this.tabs()?.selectTab(0);
        if (isNewAttempt) {
            // What is changed in the form of the attempt before would go to the new one.
            this.loaded.set(false);
        }
        void this.invalidateAndRefresh(false);
    }

    /** Never fails. @param sync Whether to send first what waits. */
    @CoreReads()
    async loadData(sync = false): Promise<void> {
        let load = this.loads.begin();
        try {
            const { PreferNetwork } = CoreSitesReadingStrategy;
            const assign = await this.assignments.getAssignment(this.courseId(), this.moduleId(), {
                siteId: this.siteId,
                // Once names are revealed the site takes a blind id for that of somebody else.
                readingStrategy: this.blindId() ? PreferNetwork : undefined,
            });
            assign.hasBlindId = this.isBlindId() && isBlindMarking(assign);
            const studentId = await this.getStudentId(assign);
            if (sync) {
                await this.sync.syncForScreen(assign.id, this.siteId, { context: 'submission', submitId: this.submitId() });
                // Others that began while it sent may not know of that.
                load = this.loads.begin();
            }
            if (studentId) {
                this.gradeForms.readAhead(assign, studentId, this.siteId);
                await this.utils.ignoreErrors(this.gradeDrafts.follow(assign, this.siteId));
            }
            const [status, waiting, user, isGradeWaiting] = await Promise.all([
                this.assignments.getSubmissionStatus(assign.id, {
                    userId: studentId,
                    isBlind: !!studentId && isBlindMarking(assign),
                    cmId: assign.cmid,
                    siteId: this.siteId,
                }),
                // What waits on this device is the user's own.
                this.isOthers()
                    ? undefined
                    : this.offline.getSubmission(assign.id, undefined, this.siteId).catch(() => undefined),
                this.getUser(assign, studentId),
                !!studentId &&
                    this.helper
                        .getWaitingGrades(assign.id, this.siteId)
                        .then((grades) => grades.has(getStudentKey(assign, studentId))),
            ]);
            const submission = this.assignments.getSubmissionObjectFromAttempt(assign, status.lastattempt);
            const [begun, unsupported, team, graderName] = await Promise.all([
                this.isOthers() || status.lastattempt?.canedit ? undefined : this.findBegun(assign, submission),
                this.assignments.getUnsupportedEditPlugins(submission?.plugins ?? []),
                this.getTeam(assign, status, submission),
                this.getGraderName(status),
            ]);
            if (!this.loads.show(load)) {
                return;
            }
            this.begun.set(begun);
            this.unsupportedPlugins.set(unsupported);
            this.groupName.set(team.name);
            this.membersToSubmit.set(team.membersToSubmit);
            this.graderName.set(graderName);
            this.user.set(user);
            this.waiting.set(waiting);
            this.isGradeWaiting.set(isGradeWaiting);
            this.status.set(status);
            this.studentId.set(studentId);
            this.assign.set(assign);
            this.screen.loadError.set('');
            if (this.isOthers()) {
                void this.utils.ignoreErrors(this.sync.correctList(assign, status, this.submitId()!, this.siteId));
            } else if (submission) {
                void this.originals.store(assign, status, this.siteId);
            } else if (status.lastattempt?.canedit) {
                // The site has begun it only now.
                void this.utils.ignoreErrors(this.assignments.getSubmissionStatusWithRetry(assign, { siteId: this.siteId }));
            }
        } catch (error) {
            if (this.loads.isOutdated(load)) {
                return;
            }
            this.screen.showLoadError(error, 'addon.mod_assign.errorgetassign', !!this.assign());
        }
        this.loaded.set(true);
        if (this.isJustSubmitted) {
            this.isJustSubmitted = false;
            afterNextRender(() => this.leadToStanding(), { injector: this.injector });
        }
    }

    /** Nothing is left of what somebody without a pointer has pressed, or of what stood around it. */
    private leadToStanding(): void {
        if (document.activeElement === document.body) {
            leadTo(this.host.querySelector<HTMLElement>('.addon-mod-assign-standing'));
        }
    }

    private async findBegun(
        { cmid }: AddonModAssignAssign,
        submission?: AddonModAssignSubmission,
    ): Promise<CoreKeptWork | undefined> {
        const draft = { userid: this.currentUserId, action: 'editsubmission' };
        const begun = await this.begunChanges.find(draft, cmid, this.siteId).catch(() => undefined);
        // It may have been handed in on another device.
        const isOnSite = (plugin: AddonModAssignPlugin) =>
            isSameText(begun?.text, this.assignments.getSubmissionPluginText(plugin));
        if (!begun || (!begun.files.length && submission?.plugins?.some(isOnSite))) {
            return undefined;
        }
        const forget = async () => {
            await begun.forget();
            this.begun.set(undefined);
        };

        return { ...begun, forget };
    }

    /** What seemed to be beyond the app may be what they bring. */
    private async takeInPlugins(): Promise<void> {
        await this.submissionPlugins.updateHandlers();
        await Promise.all([this.loadData(), ...this.pluginHosts().map((host) => host.load())]);
    }

    protected goToEdit(): void {
        const params = { moduleId: this.moduleId(), courseId: this.courseId(), blindId: this.blindId() };
        void this.nav?.push('AddonModAssignEditPage', params);
    }

    /** Begins a new attempt with what the last one held. */
    protected async copyPrevious(): Promise<void> {
        const assign = this.assign()!;
        const before = this.previous()?.submission;
        if (!this.app.isOnline()) {
            void this.domUtils.showErrorModal('core.networkerrormsg', true);

            return;
        }
        if (!before) {
            this.goToEdit();

            return;
        }
        let isBegun = false;
        const isDone = await this.send({
            confirm: async () =>
                this.uploads.confirmUploadFile(await this.helper.getSubmissionSizeForCopy(assign, before).catch(() => -1), true),
            send: async () => {
                // As it was written: what is shown has gone through filters.
                const options = { ...askSite(this.siteId), cmId: assign.cmid };
                const status = await this.assignments.getSubmissionStatus(assign.id, options);
                const current = this.assignments.getSubmissionObjectFromAttempt(assign, status.lastattempt);
                isBegun = current?.status !== SubmissionStatus.reopened;
                if (isBegun) {
                    // By somebody else of the group, or on another device.
                    throw CoreWSError.refused(this.translate.instant('addon.mod_assign.warningsubmissionmodified'));
                }
                await this.helper.copyPreviousAttempt(assign, findPrevious(status)?.submission ?? before, this.siteId);

                return true;
            },
            errorMessage: 'core.error',
        });
        if (isDone) {
            this.goToEdit();
        }
        if (isBegun || (isDone && assign.submissiondrafts)) {
            await this.invalidateAndRefresh(false);
        } else if (isDone) {
            this.announceSubmitted();
        }
    }

    protected async submitForGrading(): Promise<void> {
        const assign = this.assign()!;
        const isAccepted = this.isStatementAccepted() || !this.statement();
        if (!isAccepted) {
            void this.domUtils.showErrorModal('addon.mod_assign.acceptsubmissionstatement', true);

            return;
        }
        let wasTried = false;
        const isDone = await this.send({
            confirm: () => this.domUtils.showConfirm(this.translate.instant('addon.mod_assign.confirmsubmission')),
            send: () => {
                wasTried = true;
                const timemodified = this.submission()?.timemodified ?? 0;

                return this.assignments.submitForGrading(assign.id, this.courseId(), isAccepted, timemodified, this.siteId);
            },
            errorMessage: 'core.error',
        });
        if (isDone) {
            this.isStatementAccepted.set(false);
            this.isJustSubmitted = true;
            // The screen around this one loads everything anew.
            this.announceSubmitted();
        } else if (wasTried) {
            // After a refusal the site may know more than the screen.
            await this.invalidateAndRefresh(false);
        }
    }

    protected showAdvancedGrade(): void {
        const { advancedgrade, gradefordisplay = '' } = this.feedback() ?? {};
        if (advancedgrade) {
            void this.modals.viewText(this.translate.instant('core.grades.grade'), gradefordisplay, {
                component: this.component,
                componentId: this.moduleId(),
            });
        }
    }

    private async getStudentId(assign: AddonModAssignAssign): Promise<number | undefined> {
        const submitId = this.submitId();
        const isJustRevealed = this.isBlindId() && !isBlindMarking(assign) && this.studentId() === submitId;

        return isJustRevealed ? this.assignments.getRevealedUser(assign.id, submitId!, this.siteId) : this.studentId();
    }

    /** Shows a grader what has changed on the site. The user's own work is loaded by the screen around it. */
    private async showSynced(assignId: number): Promise<void> {
        const isShown = this.isOthers() && this.loaded() && assignId === this.assign()?.id;
        if (isShown && !(await this.grading()?.hasDataToSave())) {
            await this.invalidateAndRefresh(false);
        }
    }

    private send(work: CoreCourseActivityWork): Promise<boolean> {
        return this.sender.send(work, { id: this.assign()!.cmid, modname: 'assign' }, this.courseId(), this.siteId);
    }

    private announceSubmitted(): void {
        this.events.trigger(
            AddonModAssignProvider.SUBMITTED_FOR_GRADING_EVENT,
            { assignmentId: this.assign()!.id, submissionId: this.submission()?.id, userId: this.currentUserId },
            this.siteId,
        );
    }

    /** The group's name, and who of it still has to submit. Names that cannot be read now are left out. */
    private async getTeam(
        assign: AddonModAssignAssign,
        { lastattempt }: AddonModAssignSubmissionStatus,
        submission: AddonModAssignSubmission | undefined,
    ): Promise<{ name: string; membersToSubmit: string[] }> {
        const groupId = lastattempt?.submissiongroup;
        // Who is in no group hands in with all others like them.
        const isBegun = !!assign.teamsubmission && !!submission && submission.status !== SubmissionStatus.new;
        const members = (isBegun && lastattempt?.submissiongroupmemberswhoneedtosubmit) || [];
        const { groups = [] } = groupId
            ? await this.groups.getActivityAllowedGroups(assign.cmid, undefined, this.siteId).catch(() => ({ groups: [] }))
            : {};
        const names = await Promise.all(members.map((id) => this.getMemberName(assign, id).catch(() => undefined)));

        return {
            name: groups.find(({ id }) => Number(id) === groupId)?.name ?? '',
            membersToSubmit: names.filter((name) => !!name) as string[],
        };
    }

    private async getMemberName(assign: AddonModAssignAssign, userId: number): Promise<string> {
        if (isBlindMarking(assign)) {
            const options = { cmId: assign.cmid, siteId: this.siteId };
            const blindId = await this.assignments.getAssignmentUserMappings(assign.id, userId, options);

            return this.translate.instant('addon.mod_assign.participant', { $a: blindId }) as string;
        }

        return (await this.users.getProfile(userId, this.courseId(), false, this.siteId)).fullname;
    }

    private async getUser(assign: AddonModAssignAssign, userId?: number): Promise<CoreUserProfile | undefined> {
        return userId && !isBlindMarking(assign)
            ? this.utils.ignoreErrors(this.users.getProfile(userId, this.courseId(), false, this.siteId))
            : undefined;
    }

    private async getGraderName(status: AddonModAssignSubmissionStatus): Promise<string> {
        const graderId = findFeedback(status)?.grade?.grader ?? 0;
        const profile = await (graderId > 0 &&
            this.utils.ignoreErrors(this.users.getProfile(graderId, this.courseId(), false, this.siteId)));

        return profile ? profile.fullname : '';
    }
}
