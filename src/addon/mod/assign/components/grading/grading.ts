import { ChangeDetectionStrategy, Component, computed, DestroyRef, effect, inject, input, output, signal } from '@angular/core';
import { NgTemplateOutlet } from '@angular/common';
import { IonButton } from '@ionic/angular/ion-button';
import { TranslatePipe, TranslateService } from '@ngx-translate/core';
import { getStudentKey, isBlindMarking, isNewerWork, isOfLastAttempt } from '../../providers/statuses';

import { CoreIconComponent } from '@components/icon/icon';
import { CoreLoadingComponent } from '@components/loading/loading';
import { CoreCourseActivitySender } from '@core/activity/providers/activity-sender';
import { CoreFormatTextDirective } from '@directives/format-text';
import { CoreModals } from '@navigation/modals';
import { CoreScreen } from '@navigation/screen';
import { CoreFormatDatePipe } from '@pipes/format-date';
import { CoreNamePipe } from '@pipes/name';
import { CoreUnsentPipe } from '@pipes/unsent';
import { CoreEventsProvider } from '@providers/events';
import { CoreSitesProvider, CoreSitesReadingStrategy } from '@providers/sites';
import { CoreSyncEditing } from '@providers/sync/base-sync';
import { CoreWorkUnderWay } from '@providers/sync/under-way';
import { CoreDomUtilsProvider } from '@providers/utils/dom';
import { CoreUtilsProvider } from '@providers/utils/utils';

import { AddonModAssignProvider } from '../../providers/assign';
import { AddonModAssignHelperProvider } from '../../providers/assign-helper';
import { AddonModAssignSyncProvider } from '../../providers/assign-sync';
import { AddonModAssignFeedbackDelegate } from '../../providers/feedback-delegate';
import { AddonModAssignGradeDrafts } from '../../providers/grade-drafts';
import type { AddonModAssignAssign, AddonModAssignFeedback, AddonModAssignSubmissionStatus } from '../../providers/records';
import { AddonModAssignSiteGrading } from '../../providers/site-grading';
import { AddonModAssignFeedbackPluginComponent } from '../feedback-plugin/feedback-plugin';
import { getShownGrade, toParts } from '../submission/standing';
import { AddonModAssignFeedbackCommentsHandler } from '../../feedback/comments/providers/handler';
import {
    AddonModAssignGradeForm,
    AddonModAssignGradeForms,
    AddonModAssignGradeValues,
    getGradeChanges,
    mergeGrade,
    WORKFLOW_STATES,
} from './grade-form';

const { ATTEMPT_REOPEN_METHOD_MANUAL, GRADED_EVENT, UNLIMITED_ATTEMPTS } = AddonModAssignProvider;

/** What a grader has begun, and when the student was graded, and changed the work, before that. */
type GradeDraft = Partial<AddonModAssignGradeValues> & { gradedDate?: number; workDate?: number };

/** Where a grader gives a student a grade, and comments. */
@Component({
    selector: 'addon-mod-assign-grading',
    templateUrl: './grading.html',
    styleUrl: './grading.scss',
    changeDetection: ChangeDetectionStrategy.OnPush,
    imports: [
        AddonModAssignFeedbackPluginComponent,
        CoreFormatDatePipe,
        CoreFormatTextDirective,
        CoreIconComponent,
        CoreLoadingComponent,
        CoreNamePipe,
        CoreUnsentPipe,
        IonButton,
        NgTemplateOutlet,
        TranslatePipe,
    ],
})
export class AddonModAssignGradingComponent {
    readonly assign = input.required<AddonModAssignAssign>();
    /** Of the student, or the blind id. */
    readonly submitId = input.required<number>();
    readonly status = input.required<AddonModAssignSubmissionStatus>();
    /** Who graded the student last, if that is known. */
    readonly graderName = input('');
    /** The site has the grade, or it waits to be sent. Gives whether the student gets another attempt with it. */
    readonly graded = output<boolean>();
    /** The site refused the grade, and knows more of the student than is shown. */
    readonly outdated = output<void>();
    /** The grader has entered the grade, and wants to give it. */
    readonly done = output<void>();

    private readonly studentKey = computed(() => getStudentKey(this.assign(), this.submitId()));

    protected readonly form = signal<AddonModAssignGradeForm | undefined>(undefined);
    protected readonly values = signal<AddonModAssignGradeValues | undefined>(undefined);
    /** Whether the work gets no grade, or the site does not tell how: that it tells only some who may grade. */
    protected readonly isUngraded = signal(false);
    protected readonly loaded = signal(false);
    /** Whether the form shows what the grader began earlier. */
    protected readonly isDraft = signal(false);
    /** Whether the work is not the one for which the grader began that. */
    protected readonly isWorkNewer = signal(false);
    protected readonly states = WORKFLOW_STATES;

    private readonly assignments = inject(AddonModAssignProvider);
    private readonly underWay = inject(CoreWorkUnderWay);
    private readonly comments = inject(AddonModAssignFeedbackCommentsHandler);
    private readonly domUtils = inject(CoreDomUtilsProvider);
    private readonly drafts = inject(AddonModAssignGradeDrafts);
    private readonly events = inject(CoreEventsProvider);
    private readonly feedbackPlugins = inject(AddonModAssignFeedbackDelegate);
    private readonly forms = inject(AddonModAssignGradeForms);
    private readonly helper = inject(AddonModAssignHelperProvider);
    private readonly screen = new CoreScreen();
    private readonly sender = inject(CoreCourseActivitySender);
    private readonly siteGrading = inject(AddonModAssignSiteGrading);
    private readonly sites = inject(CoreSitesProvider);
    private readonly siteId = this.sites.getCurrentSiteId();
    private readonly sync = inject(AddonModAssignSyncProvider);
    private readonly modals = inject(CoreModals);
    private readonly translate = inject(TranslateService);
    private readonly utils = inject(CoreUtilsProvider);

    protected readonly component = AddonModAssignProvider.COMPONENT;
    /** Work without a grade may have no feedback yet: a comment can be written all the same. */
    protected readonly feedback = computed<AddonModAssignFeedback>(() => {
        const { feedback } = this.status();
        const enabled = () =>
            this.helper.getPluginsEnabled(this.assign(), 'assignfeedback').map(({ type }) => ({ type, name: type }));

        return {
            // The rest may still tell of the attempt before.
            ...(feedback && isOfLastAttempt(feedback) ? feedback : {}),
            plugins: feedback?.plugins?.length ? feedback.plugins : enabled(),
        };
    });
    protected readonly shownGrade = computed(() => getShownGrade(this.feedback()));
    protected readonly submission = computed(() =>
        this.assignments.getSubmissionObjectFromAttempt(this.assign(), this.status().lastattempt),
    );
    protected readonly parts = computed(() => {
        const { id, timemodified } = this.submission() ?? {};

        return toParts(this.feedback(), id, timemodified, this.round);
    });
    protected readonly canAddAttempt = computed(() => {
        const { attemptreopenmethod, maxattempts = UNLIMITED_ATTEMPTS } = this.assign();
        const attempts = (this.submission()?.attemptnumber ?? 0) + 1;

        return (
            attemptreopenmethod === ATTEMPT_REOPEN_METHOD_MANUAL && (maxattempts === UNLIMITED_ATTEMPTS || attempts < maxattempts)
        );
    });

    /** Counts what changes on this device for the plug-ins: a grade was given, sent or refused, or the grader wants all anew. */
    private round = 0;
    /** Keeps a grade that waits from being sent while it is changed. */
    private editing?: CoreSyncEditing;
    /** When the student was graded before the grader began. A newer grade is not to be overwritten unseen. */
    private gradedDate?: number;
    /** When the work had been changed last before the grader began. What was meant for that version must not be given to the next unseen. */
    private workDate?: number;
    /** Whether the site refused what the form holds, so that it is nowhere else. */
    private wasRefused = false;

    /** Whether the drafts go with the form. Until then it stays whole: another part of the page may keep the grader here. */
    private isGivenUp = false;

    constructor() {
        effect(() => void this.load(this.assign(), this.submitId(), this.status()));
        inject(DestroyRef).onDestroy(() => this.isGivenUp && void this.discardDrafts());
    }

    /** Makes old what the form shows besides the status. */
    async invalidate(): Promise<void> {
        this.round++;
        await this.forms.invalidate(this.assign(), this.submitId(), this.siteId);
    }

    /** Whether the grader has changed anything. What waits unchanged keeps its place among the grades that were given since. */
    async hasDataToSave(): Promise<boolean> {
        const [form, values] = [this.form(), this.values()];
        if (!form?.canSave || !values) {
            return false;
        }
        if (this.wasRefused || this.hasChangedValues()) {
            return true;
        }
        const feedback = this.feedback();

        return (
            !!feedback.plugins?.length &&
            this.helper.hasFeedbackDataChanged(this.assign(), this.submission(), feedback, this.submitId())
        );
    }

    /** Asks the grader before changes are given up. */
    async canLeave(): Promise<boolean> {
        if (!(await this.hasDataToSave())) {
            return true;
        }
        const isSure = this.domUtils.showConfirm(this.translate.instant('core.confirmcanceledit'));
        this.isGivenUp = await this.utils.promiseWorks(isSure);

        return this.isGivenUp;
    }

    /** Gives whether the grade was given, or there was nothing to give. What fails is shown, and the form stays as it is. */
    async submitGrade(): Promise<boolean> {
        for (const finish of this.drafts.openForms) {
            if (!(await finish())) {
                return false;
            }
        }
        if (!(await this.hasDataToSave())) {
            return true;
        }
        this.isGivenUp = false;
        const assign = this.assign();
        const userId = this.submitId();
        const isDone = await this.sender.send(
            {
                confirm: () => this.confirmForNewerWork(),
                send: () => this.sendGrade(assign, userId),
                errorMessage: 'core.error',
                showResult: async (isSent) => {
                    const kept = this.underWay.tell('addon.mod_assign.gradenotsentyet', this.component, assign.id, this.siteId);
                    // The page may close behind it.
                    this.domUtils.showToast(isSent ? `addon.mod_assign.${this.getGivenText()}` : kept, true, 3000, '', false);
                    await this.settle();
                },
            },
            { id: assign.cmid, modname: 'assign' },
            assign.course,
            this.siteId,
        );
        if (isDone) {
            this.events.trigger(
                GRADED_EVENT,
                { assignmentId: assign.id, submissionId: userId, userId: this.sites.getCurrentSiteUserId() },
                this.siteId,
            );
        }

        return isDone;
    }

    private async confirmForNewerWork(): Promise<void> {
        // The work may have changed while the comment was being written.
        const comment = await this.comments.getUngiven(this.assign().id, this.studentKey(), this.siteId);
        if ([this.workDate, comment?.workDate].some((date) => isNewerWork(this.submission(), date))) {
            const [question, news] = ['core.areyousure', 'addon.mod_assign.warningsubmissionmodified'];
            await this.domUtils.showConfirm(this.translate.instant(news), this.translate.instant(question));
            this.workDate = this.submission()!.timemodified;
            await this.comments.changeGround(this.assign().id, this.studentKey(), { workDate: this.workDate }, this.siteId);
            this.isWorkNewer.set(false);
        }
    }

    private getGivenText(): string {
        const { points, scaleId, addAttempt } = this.values()!;

        return points.trim() || scaleId ? 'gradegiven' : addAttempt ? 'attemptgiven' : 'changesgiven';
    }

    /** The form holds nothing any more that was not given. */
    private async settle(): Promise<void> {
        this.wasRefused = false;
        await this.discardDrafts();
        this.endEditing();
        this.gradedDate = undefined;
        const values = this.values()!;
        this.form.update((form) => form && { ...form, values });
        this.graded.emit(values.addAttempt);
    }

    protected change(values: Partial<AddonModAssignGradeValues>): void {
        this.isGivenUp = false;
        this.startEditing();
        this.values.update((current) => current && { ...current, ...values });
        this.keepDraft();
    }

    protected changeOutcome(id: string, value: number): void {
        this.change({ outcomes: { ...this.values()!.outcomes, [id]: value } });
    }

    protected openInBrowser(): void {
        void this.siteGrading.open(this.assign(), this.submitId(), this.siteId);
    }

    protected showAdvancedGrade(): void {
        void this.modals.viewText(this.translate.instant('core.grades.grade'), this.feedback().gradefordisplay ?? '', {
            component: this.component,
            componentId: this.assign().cmid,
        });
    }

    /** Shows how the student is graded now. What the grader has changed stays. */
    private async load(assign: AddonModAssignAssign, userId: number, status: AddonModAssignSubmissionStatus): Promise<void> {
        try {
            const [form, draft, comment] = await Promise.all([
                this.forms.create(assign, userId, status, this.siteId),
                this.drafts.get<GradeDraft>(this.getDraftKey(), this.siteId),
                this.comments.getUngiven(assign.id, getStudentKey(assign, userId), this.siteId),
            ]);
            // A comment may have been begun.
            const isBegun = this.gradedDate !== undefined && (await this.hasDataToSave());
            if (this.status() === status && !this.editing) {
                const { gradedDate, workDate, ...changes } = draft ?? {};
                const begun = isBegun ? { gradedDate: this.gradedDate, workDate: this.workDate } : comment;
                this.gradedDate = gradedDate ?? begun?.gradedDate ?? form?.gradedDate;
                this.workDate = workDate ?? begun?.workDate ?? form?.workDate;
                this.form.set(form);
                this.isUngraded.set(!form);
                this.values.set(form && mergeGrade(form.values, changes));
                if (form?.canSave && this.hasChangedValues()) {
                    this.isDraft.set(true);
                    this.startEditing();
                }
            }
            if (this.status() === status) {
                this.isWorkNewer.set(isNewerWork(this.submission(), this.workDate));
            }
        } catch (error) {
            this.screen.showError(error, 'addon.mod_assign.errorgetassign');
        }
        this.loaded.set(true);
    }

    private async sendGrade(assign: AddonModAssignAssign, userId: number): Promise<boolean> {
        const [form, values, feedback] = [this.form()!, this.values()!, this.feedback()];
        const grade = form.scale ? values.scaleId || -1 : this.utils.unformatFloat(values.points, true);
        if (grade === false || (!form.scale && (Number(grade) < 0 || Number(grade) > form.max))) {
            throw this.translate.instant('core.grades.badgrade');
        }
        const changes = getGradeChanges(form.values, values);
        const isGradeUntouched = changes.points === undefined && changes.scaleId === undefined;
        const isToAll = !!assign.teamsubmission && values.applyToAll;
        const isNone = grade === '' || grade === -1;
        // An empty field would erase grades that nobody here can see: that of the student, or those of others in the group. Sites that
        // take no outcomes want a grade each time.
        const mayErase = !form.isGradeKnown || (isToAll && isNone && !form.isWaiting && this.assignments.isOutcomesEditEnabled());
        const outcomes = form.outcomes.flatMap(({ id, itemNumber }) =>
            itemNumber === undefined || changes.outcomes[id] === undefined ? [] : [[itemNumber, changes.outcomes[id]]],
        );
        const studentKey = getStudentKey(assign, userId);
        const pluginData = feedback.plugins?.length
            ? await this.helper.prepareFeedbackPluginData(assign.id, studentKey, feedback, this.siteId)
            : {};
        try {
            return await this.assignments.submitGradingForm(
                {
                    assignid: assign.id,
                    userid: studentKey,
                    courseid: assign.course,
                    grade: isGradeUntouched && mayErase ? null : grade,
                    attemptnumber: this.submission()?.attemptnumber ?? -1,
                    addattempt: Number(values.addAttempt),
                    workflowstate: assign.markingworkflow ? values.workflowState : '',
                    applytoall: Number(isToAll),
                    outcomes: { ...form.waitingOutcomes, ...(Object.fromEntries(outcomes) as Record<string, number>) },
                    plugindata: pluginData,
                },
                { gradedDate: this.gradedDate, workDate: this.workDate },
                this.siteId,
                await this.drafts.handOver(assign.id, studentKey, this.siteId),
            );
        } catch (error) {
            this.wasRefused = true;
            this.round++;
            if (this.utils.isWebServiceError(error)) {
                await this.utils.ignoreErrors(
                    this.showCurrent(assign, userId).then(() =>
                        this.comments.keepRefused(
                            assign,
                            userId,
                            pluginData,
                            { gradedDate: this.gradedDate, workDate: this.workDate },
                            this.siteId,
                        ),
                    ),
                );
            }
            throw error;
        }
    }

    /** Shows below the grader's changes what the site has now. Who has seen that may replace it. */
    private async showCurrent(assign: AddonModAssignAssign, userId: number): Promise<void> {
        const { course, id } = assign;
        const now = await this.assignments.getAssignmentById(course, id, { siteId: this.siteId });
        if (isBlindMarking(now) !== isBlindMarking(assign)) {
            // By this id the site would show somebody else.
            return;
        }
        await this.forms.invalidate(assign, userId, this.siteId);
        const status = await this.assignments.getSubmissionStatus(assign.id, {
            userId,
            isBlind: isBlindMarking(assign),
            cmId: assign.cmid,
            siteId: this.siteId,
            readingStrategy: CoreSitesReadingStrategy.PreferNetwork,
        });
        const form = await this.forms.create(assign, userId, status, this.siteId);
        const [shown, written] = [this.form(), this.values()];
        if (form && shown && written) {
            this.values.set(mergeGrade(form.values, getGradeChanges(shown.values, written)));
            this.form.set(form);
            this.gradedDate = form.gradedDate;
            this.workDate = form.workDate;
            this.isWorkNewer.set(false);
            this.keepDraft();
        }
        this.outdated.emit();
    }

    private keepDraft(): void {
        if (!this.hasChangedValues()) {
            void this.utils.ignoreErrors(this.drafts.discard(this.getDraftKey(), this.siteId));

            return;
        }
        const draft: GradeDraft = {
            ...getGradeChanges(this.form()!.values, this.values()!),
            gradedDate: this.gradedDate,
            workDate: this.workDate,
        };
        void this.drafts.put(this.getDraftKey(), draft, this.siteId);
    }

    private hasChangedValues(): boolean {
        return JSON.stringify(this.values()) !== JSON.stringify(this.form()?.values);
    }

    private startEditing(): void {
        const id = this.sync.getGradeSyncId(this.assign().id, this.studentKey());
        this.editing ??= this.screen.hold(() => this.sync.startEditing(id, this.siteId));
    }

    private endEditing(): void {
        this.editing?.end();
        this.editing = undefined;
    }

    private getDraftKey() {
        return { assignid: this.assign().id, userid: this.studentKey(), part: 'grade' };
    }

    private async discardDrafts(): Promise<void> {
        this.isDraft.set(false);
        await Promise.allSettled([
            this.drafts.discard(this.getDraftKey(), this.siteId),
            ...(this.feedback().plugins ?? []).map((plugin) =>
                this.feedbackPlugins.discardPluginFeedbackData(this.assign().id, this.studentKey(), plugin, this.siteId),
            ),
        ]);
    }
}
