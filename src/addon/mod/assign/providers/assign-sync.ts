import { inject, Service } from '@angular/core';

import { CoreCourseActivitySyncBaseProvider } from '@core/activity/classes/activity-sync-base';
import { CoreUserProvider } from '@core/user/providers/user';
import { CoreEventsProvider } from '@providers/events';
import { CoreSitesReadingStrategy } from '@providers/sites';
import { mergeShownText } from '@providers/sites/read-original';
import { askSite, CoreOutboxQuestion } from '@providers/sync/arrival';
import { CoreSyncBlockedError, CoreSyncResult } from '@providers/sync/base-sync';
import { CoreOutboxSending } from '@providers/sync/outbox';
import { inParts } from '@providers/utils/promises';
import { CoreWSError } from '@providers/ws';
import { makeSingleton } from '@singletons/core.singletons';

import { AddonModAssignFeedbackCommentsHandler } from '../feedback/comments/providers/handler';
import { AddonModAssignProvider, withoutShown } from './assign';
import { AddonModAssignHelperProvider } from './assign-helper';
import {
    AddonModAssignOfflineGradeEntry,
    AddonModAssignOfflineProvider,
    AddonModAssignOfflineSubmissionEntry,
} from './assign-offline';
import { AddonModAssignGradeDrafts, WORK } from './grade-drafts';
import type { AddonModAssignSyncEventData, AddonModAssignSyncResult } from './events';
import type {
    AddonModAssignAssign,
    AddonModAssignFeedback,
    AddonModAssignKnownGrade,
    AddonModAssignStanding,
    AddonModAssignSubmission,
    AddonModAssignSubmissionStatus,
} from './records';
import {
    getFeedbackOfEarlier,
    getGradedDate,
    getOwner,
    isBlindMarking,
    isGiven,
    isNewerWork,
    SubmissionStatus,
} from './statuses';
import { AddonModAssignSubmissionSender, isText } from './submission-sender';

/** Who is graded before anything was handed in is in the first attempt. */
const getGradedAttempt = ({ attemptnumber }: AddonModAssignOfflineGradeEntry): number => Math.max(attemptnumber, 0);

/** Sends what was handed in and graded offline. */
@Service()
export class AddonModAssignSyncProvider extends CoreCourseActivitySyncBaseProvider {
    static readonly AUTO_SYNCED = 'addon_mod_assign_autom_synced';
    /** For the screens of an assignment: one of them has sent what waited. */
    static readonly MANUAL_SYNCED = 'addon_mod_assign_manual_synced';

    private readonly assignments = inject(AddonModAssignProvider);
    private readonly comments = inject(AddonModAssignFeedbackCommentsHandler);
    private readonly events = inject(CoreEventsProvider);
    private readonly gradeDrafts = inject(AddonModAssignGradeDrafts);
    private readonly helper = inject(AddonModAssignHelperProvider);
    private readonly offline = inject(AddonModAssignOfflineProvider);
    private readonly sender = inject(AddonModAssignSubmissionSender);
    private readonly users = inject(CoreUserProvider);

    readonly submissions = this.createActivityOutbox<AddonModAssignOfflineSubmissionEntry, void>({
        table: this.offline.submissions,
        getItemId: ({ assignid }) => assignid,
        getActivityId: ({ assignid }) => assignid,
        send: (row, sending) => this.sender.send(row, sending),
        // Whoever submits for grading what is still on its way changes nothing in it.
        getContent: (row) => ({ ...row, submitted: 0, submissionstatement: 0 }),
        hasArrived: (row, siteId, wasTaken) => this.sender.hasArrived(row, siteId, wasTaken),
        readBack: (row, siteId) => this.sender.readBack(row, siteId),
        describe: async (row, siteId) => ({
            name: await this.getActivityName(row.assignid, siteId),
            text: this.sender.getText(row),
            folder: await this.offline.getSubmissionFolder(row.assignid, row.userid, siteId),
        }),
        cleanUp: (row, siteId) => this.sender.cleanUp(row, siteId),
        refresh: (rows, siteId) => this.refresh(rows, siteId),
        getEventData: () => ({ gradesBlocked: [] }),
    });

    readonly grades = this.createActivityOutbox<AddonModAssignOfflineGradeEntry, AddonModAssignStanding[] | void>({
        table: this.offline.grades,
        getItemId: ({ assignid, userid }) => this.getGradeSyncId(assignid, userid),
        getActivityId: ({ assignid }) => assignid,
        send: (row, sending) => this.sendGrade(row, sending),
        hasArrived: (row, siteId) => this.hasGraded(row, siteId),
        readBack: (row, siteId) => this.readGrade(row, siteId),
        updateStored: ({ assignid }, { answer, change }) => this.assignments.enterIntoLists(assignid, answer ?? [], change),
        // All else that is known of the assignment, above all its long lists, is as true as before.
        getChange: ({ assignid, courseid }) => ({
            courseId: courseid,
            cacheKeys: [this.assignments.getStatusesKey(assignid)],
        }),
        describe: async (row, siteId) => ({
            name: await this.getActivityName(row.assignid, siteId),
            text: `<p>${await this.describeGrade(row, siteId)}</p>${this.sender.getText(row)}`,
        }),
        refresh: ([{ courseid }], siteId) => this.assignments.invalidateGradebook(courseid, siteId),
        getEventData: () => ({ gradesBlocked: [] }),
    });

    constructor() {
        super('AddonModAssignSyncProvider', AddonModAssignProvider.COMPONENT, 'assign');
    }

    protected override hasOtherWork(siteId: string): Promise<boolean> {
        return this.gradeDrafts.hasAny(siteId);
    }

    /** Names the grade of one student, as `getStudentKey` gives it: while somebody works on it, the others are sent. */
    getGradeSyncId(assignId: number, studentKey: number): string {
        return `grade#${assignId}#${studentKey}`;
    }

    syncAssign(assignId: number, siteId?: string): Promise<AddonModAssignSyncResult> {
        return this.syncActivity(assignId, siteId);
    }

    /** Sends what waits before a screen shows the assignment, and tells the others. Never fails: there is something to show anyway. */
    async syncForScreen(
        assignId: number,
        siteId: string,
        screen: Pick<AddonModAssignSyncEventData, 'context' | 'submitId'>,
    ): Promise<void> {
        const result = await this.utils.ignoreErrors(this.syncAssign(assignId, siteId));
        if (result?.updated) {
            this.events.trigger(AddonModAssignSyncProvider.MANUAL_SYNCED, { ...result, ...screen, assignId }, siteId);
        }
    }

    /** Who opens a submission learns more than the list of them knew, which may be older. Then screens show the list anew. */
    async correctList(
        assign: AddonModAssignAssign,
        status: AddonModAssignSubmissionStatus,
        submitId: number,
        siteId: string,
    ): Promise<void> {
        const { lastattempt } = status;
        const submission = this.assignments.getSubmissionObjectFromAttempt(assign, lastattempt);
        const stored = { cmId: assign.cmid, siteId, readingStrategy: CoreSitesReadingStrategy.OnlyCache };
        const { submissions = [] } = await this.assignments.getSubmissions(assign.id, stored);
        if (!submission?.id || submission.status === SubmissionStatus.new) {
            return;
        }
        const own = submissions.find((entry) => getOwner(entry) === submitId);
        const listed = own ?? submissions.find(({ id }) => id === submission.id);
        const isOld =
            listed?.status !== submission.status ||
            Number(listed.timemodified) < Number(submission.timemodified) ||
            // What is listed once for a whole group does not say how each member is graded.
            (own?.gradingstatus ?? lastattempt?.gradingstatus) !== lastattempt?.gradingstatus;
        if (isOld) {
            await this.enterStandings(assign.id, [{ userId: submitId, isBlind: isBlindMarking(assign), status }], siteId);
            const news = { assignId: assign.id, context: 'submission', submitId } as const;
            const result = { warnings: [], updated: true, gradesBlocked: [] };
            this.events.trigger(AddonModAssignSyncProvider.MANUAL_SYNCED, { ...result, ...news }, siteId);
        }
    }

    override async syncActivity(
        assignId: number,
        siteId = this.sitesProvider.getCurrentSiteId(),
    ): Promise<AddonModAssignSyncResult> {
        await this.logHelper.syncIfNeeded(this.itemComponent, assignId, siteId);
        const gradesBlocked: number[] = [];
        const syncGrade = async ({ userid }: AddonModAssignOfflineGradeEntry): Promise<CoreSyncResult> => {
            try {
                return await this.grades.sync(this.getGradeSyncId(assignId, userid), siteId);
            } catch (error) {
                if (!(error instanceof CoreSyncBlockedError)) {
                    throw error;
                }
                gradesBlocked.push(userid);

                return { warnings: [], updated: false, remains: true };
            }
        };
        const grades = await this.offline.getAssignSubmissionsGrade(assignId, siteId);
        const results = await Promise.all([this.submissions.sync(assignId, siteId), ...grades.map(syncGrade)]);

        return {
            warnings: [...new Set(results.flatMap(({ warnings }) => warnings))],
            updated: results.some(({ updated }) => updated),
            remains: results.some(({ remains }) => remains),
            gradesBlocked,
        };
    }

    /**
     * Fails if the student has handed in something else since the grader looked at it, or somebody has given another grade, unless the site
     * has this one already.
     */
    async sendGrade(
        row: AddonModAssignOfflineGradeEntry,
        { siteId, wasTaken }: Pick<CoreOutboxSending<AddonModAssignOfflineGradeEntry>, 'siteId' | 'wasTaken'>,
    ): Promise<void> {
        await this.sendEarlier(row, siteId);
        const { addattempt, attemptnumber } = await this.checkGrade(row, siteId, wasTaken);
        const { assign, userId } = await this.assignments.findStudent(row, siteId);
        await this.assignments.submitGradingFormOnline({ ...row, userid: userId, attemptnumber, addattempt }, siteId);
        if (assign.markingworkflow || isBlindMarking(assign)) {
            // The site has the grade, whatever becomes of this.
            await this.utils.ignoreErrors(this.keepGiven(row, siteId));
        }
    }

    private async keepGiven(row: AddonModAssignOfflineGradeEntry, siteId: string): Promise<void> {
        const { assignid, grade, onlinetimemodified: version } = row;
        const mates = row.applytoall ? await this.helper.findTeamMates(row, siteId) : [];
        for (const userid of [row.userid, ...mates]) {
            await this.gradeDrafts.keepGiven({ assignid, userid, part: WORK }, { version }, getGradedAttempt(row), siteId);
            await this.comments.keepGiven(row, userid, getGradedAttempt(row), siteId);
            if (grade !== null) {
                await this.gradeDrafts.keepGiven({ assignid, userid, part: 'grade' }, { grade }, getGradedAttempt(row), siteId);
            }
        }
    }

    /**
     * Gives what is to be sent: the student may have got another attempt meanwhile, which is not the one that was graded, and needs no
     * further one.
     */
    private async checkGrade(
        row: AddonModAssignOfflineGradeEntry,
        siteId: string,
        wasTaken: boolean,
    ): Promise<AddonModAssignOfflineGradeEntry> {
        const { known, feedback, isOver, standing, work } = await this.readStatus(row, askSite(siteId));
        const refuse = async (reason: string): Promise<never> => {
            // The lists know nothing yet of what was in its way.
            await this.utils.ignoreErrors(this.enterStandings(row.assignid, [standing], siteId));
            throw CoreWSError.refused(this.translate.instant(`addon.mod_assign.${reason}`));
        };
        if (!wasTaken && isNewerWork(work, row.onlinetimemodified)) {
            // The grade would be newer than work that nobody has looked at, which would then count as graded.
            return refuse('warningsubmissionmodified');
        }
        const isNewer = (known?.gradeddate ?? 0) > row.onlinegradeddate;
        const isOwn =
            (this.hasGrade(known, row) && this.findComments(feedback, row) === true) ||
            row.groupgrades.some((given) => this.hasGrade(known, given) && this.findComments(feedback, given));
        const isLost = isNewer && !isOwn;
        if (!wasTaken && (isLost || this.hasMore(feedback, row))) {
            return refuse('warningsubmissiongrademodified');
        }

        return isOver ? { ...row, attemptnumber: getGradedAttempt(row), addattempt: 0 } : row;
    }

    /** What a whole group gets replaces the grades of its members, so that these keep their place before or after it. */
    private async sendEarlier(row: AddonModAssignOfflineGradeEntry, siteId: string): Promise<void> {
        const waiting = await this.offline.getAssignSubmissionsGrade(row.assignid, siteId);
        const earlier = waiting.filter(
            ({ applytoall, timemodified }) => (applytoall || row.applytoall) && timemodified < row.timemodified,
        );
        await Promise.all(earlier.map(({ userid }) => this.grades.sync(this.getGradeSyncId(row.assignid, userid), siteId)));
    }

    /**
     * Has a grade that waits for a whole group go on waiting as that of another member, since its own row is about to hold what one
     * alone is given. Who was given a grade of their own later does not miss it.
     */
    async handOnGroupGrade(row: AddonModAssignOfflineGradeEntry, isNewAttempt: boolean, siteId: string): Promise<void> {
        const [others, waiting] = await Promise.all([
            this.helper.findTeamMates(row, siteId),
            this.offline.getAssignSubmissionsGrade(row.assignid, siteId),
        ]);
        const getOwn = (id: number) => waiting.find(({ userid }) => userid === id);
        const concerned = others.filter((id) => (getOwn(id)?.timemodified ?? 0) <= row.timemodified);
        const userid = concerned.find((id) => !getOwn(id)) ?? concerned[0];
        if (userid) {
            const own = getOwn(userid);
            const handedOn = {
                ...row,
                userid,
                // Only one of both begins it.
                addattempt: isNewAttempt ? 0 : row.addattempt,
                outcomes: own?.outcomes ?? {},
                plugindata: withoutShown(row.plugindata),
                onlinegradeddate: row.timemodified,
            };
            await this.offline.grades.put(handedOn, siteId);
        }
    }

    /**
     * Whether the site has a grade already. One that is corrected since would be taken for somebody else's, and one with which the student
     * may try again would begin another attempt. Comments that the site does not show, and what nobody can compare, are sent again.
     */
    private async hasGraded(row: AddonModAssignOfflineGradeEntry, siteId: string): Promise<boolean | 'partly'> {
        const { known, feedback, isOver } = await this.readStatus(row, askSite(siteId));
        const isNewer = (known?.gradeddate ?? 0) > row.onlinegradeddate;
        const isThere = isNewer && this.hasGrade(known, row) && !!this.findComments(feedback, row);
        if (isOver || row.addattempt) {
            return isOver && isThere;
        }

        // A correction of comments may be no more than a space.
        return isThere && Object.keys(row.plugindata).length > 0 ? 'partly' : isThere;
    }

    /** Who corrects this grade, or gives one of its group another, must not be told that somebody else has changed it. */
    private async readGrade(row: AddonModAssignOfflineGradeEntry, siteId: string): Promise<AddonModAssignStanding[]> {
        const { OnlyNetwork, Original } = CoreSitesReadingStrategy;
        const fresh = { siteId, readingStrategy: OnlyNetwork };
        const [{ standing }] = await Promise.all([
            this.readStatus(row, fresh),
            // A comment that is corrected begins as it was written.
            Object.keys(row.plugindata).length && this.readStanding(row, { siteId, readingStrategy: Original }),
        ]);
        const mates = row.applytoall ? await this.helper.findTeamMates(row, siteId) : [];
        const others = await inParts(mates, (userid) => this.readStanding({ ...row, userid }, fresh));

        return [standing, ...others.map((other) => other.standing)];
    }

    /** Does for a grade that was sent without being stored what is done for the others when they leave this device. */
    async enterGrade(row: AddonModAssignOfflineGradeEntry, siteId: string): Promise<void> {
        await this.assignments.invalidateSubmissionStatuses(row.assignid, siteId);
        await this.enterStandings(row.assignid, await this.readGrade(row, siteId), siteId);
    }

    private async enterStandings(assignId: number, standings: AddonModAssignStanding[], siteId: string): Promise<void> {
        const site = await this.sitesProvider.getSite(siteId);
        const entering: Promise<void>[] = [];
        this.assignments.enterIntoLists(
            assignId,
            standings,
            (cacheKey, change) => void entering.push(site.changeStored(cacheKey, change)),
        );
        await Promise.all(entering);
    }

    /** Asks the site itself how the student stands who was graded here. */
    private async readStanding(
        row: AddonModAssignOfflineGradeEntry,
        how: CoreOutboxQuestion,
    ): Promise<{ assign: AddonModAssignAssign; standing: AddonModAssignStanding }> {
        const { assign, userId } = await this.assignments.findStudent(row, how.siteId);
        const isBlind = isBlindMarking(assign);
        const status = await this.assignments.getSubmissionStatus(assign.id, { ...how, cmId: assign.cmid, userId, isBlind });

        return { assign, standing: { userId, isBlind, status } };
    }

    /** Asks the site itself how the attempt is graded that was graded here. */
    private async readStatus(
        row: AddonModAssignOfflineGradeEntry,
        how: CoreOutboxQuestion,
    ): Promise<{
        standing: AddonModAssignStanding;
        known?: AddonModAssignKnownGrade;
        feedback?: AddonModAssignFeedback;
        isOver: boolean;
        /** Unless the attempt is over: then nobody can change it any more. */
        work?: AddonModAssignSubmission;
    }> {
        const { assign, standing } = await this.readStanding(row, how);
        const { status, userId } = standing;
        const graded = getGradedAttempt(row);
        const work = this.assignments.getSubmissionObjectFromAttempt(assign, status.lastattempt);
        const last = work?.attemptnumber;
        if (last === undefined || last <= graded) {
            const known = await this.assignments.getKnownGrade(assign, userId, status, how);

            return { standing, known, feedback: status.feedback, isOver: false, work };
        }
        const earlier = status.previousattempts?.find(({ attemptnumber }) => attemptnumber === graded);
        const feedback = getFeedbackOfEarlier(earlier ?? { attemptnumber: graded });
        const gradeddate = isGiven(feedback) ? getGradedDate(feedback) : 0;

        return { standing, known: { grade: feedback.grade?.grade, gradeddate }, feedback, isOver: true };
    }

    private hasGrade(known: { grade?: string } | undefined, { grade }: Pick<AddonModAssignOfflineGradeEntry, 'grade'>): boolean {
        return grade === null || Number(known?.grade ?? -1) === (grade === '' ? -1 : grade);
    }

    /** Whether the site has what belongs to a grade: "partly" if all that can be compared is there. */
    private findComments(
        { grade, plugins = [] }: AddonModAssignFeedback = {},
        { plugindata }: Pick<AddonModAssignOfflineGradeEntry, 'plugindata'>,
    ): boolean | 'partly' {
        const found = Object.entries(plugindata).map(([name, data]) => {
            const plugin = plugins.find(({ type }) => name.startsWith(`assignfeedback${type}`));

            // Plug-ins of the site name and form their data as they like, and comments of grades that are not released yet are hidden.
            return grade && plugin?.editorfields && isText(data) ? this.sender.hasLinkedText(plugin, data) : 'partly';
        });

        return !found.includes(false) && (found.includes('partly') ? 'partly' : true);
    }

    /** Whether the site has more of a comment, such as other languages, than the grader could see. */
    private hasMore(
        { plugins = [] }: AddonModAssignFeedback = {},
        { plugindata, groupgrades }: AddonModAssignOfflineGradeEntry,
    ): boolean {
        return plugins.some((plugin) => {
            const name = `assignfeedback${plugin.type}_editor`;
            const data = plugindata[name] as { text: string; shown?: string } | undefined;
            const original = this.assignments.getSubmissionPluginText(plugin, true);
            const isOfGroup = () => groupgrades.some((given) => this.sender.hasLinkedText(plugin, given.plugindata[name]));

            return (
                typeof data?.shown === 'string' && mergeShownText(data.text, data.shown, original) === undefined && !isOfGroup()
            );
        });
    }

    /** Whose grade it was, and which, as HTML. */
    private async describeGrade(row: AddonModAssignOfflineGradeEntry, siteId: string): Promise<string> {
        const { assignid, courseid, grade: value, userid } = row;
        const assign = await this.assignments.getAssignmentById(courseid, assignid, { siteId }).catch(() => undefined);
        const student = await this.utils.ignoreErrors(this.assignments.findStudent(row, siteId));
        const getScale = async () =>
            (assign && (await this.courseProvider.getModuleBasicGradeInfo(assign.cmid, siteId))) || undefined;
        const [info, profile] = await Promise.all([
            this.utils.ignoreErrors(getScale()),
            // Whose work it is may be a secret; of an assignment that is gone nobody can tell.
            !student || isBlindMarking(student.assign)
                ? undefined
                : this.utils.ignoreErrors(this.users.getProfile(student.userId, courseid, true, siteId)),
        ]);
        const isNone = value === null || value === '' || value < 0;
        const grade = isNone
            ? this.translate.instant('core.nograde')
            : (info?.scale || '').split(',')[value - 1]?.trim() || this.utils.formatFloat(value);
        const user = profile?.fullname ?? this.translate.instant('addon.mod_assign.participant', { $a: Math.abs(userid) });

        return this.textUtils.escapeHTML(this.translate.instant('addon.mod_assign.gradeofuser', { user, grade }));
    }

    private async refresh(rows: { assignid: number; courseid: number }[], siteId: string): Promise<void> {
        for (const { assignid, courseid } of rows.slice(0, 1)) {
            const { cmid } = await this.assignments.getAssignmentById(courseid, assignid, { siteId });
            await this.assignments.invalidateContent(cmid, courseid, siteId);
        }
    }
}

export class AddonModAssignSync extends makeSingleton(AddonModAssignSyncProvider) {}
