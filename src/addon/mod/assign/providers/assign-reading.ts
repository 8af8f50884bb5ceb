import { inject } from '@angular/core';
import { TranslateService } from '@ngx-translate/core';

import { CoreError } from '@classes/error';
import { CoreCommentsProvider } from '@core/comments/providers/comments';
import { CoreGradesProvider } from '@core/grades/providers/grades';
import { CoreSite } from '@providers/site';
import { CoreSitesProvider, CoreSitesReadingStrategy } from '@providers/sites';
import { CoreActivityWSOptions } from '@providers/sites/records';
import type { CoreOutboxStoredAnswers } from '@providers/sync/outbox';
import { CoreTextUtilsProvider } from '@providers/utils/text';
import { CoreUtilsProvider } from '@providers/utils/utils';
import { CoreWSError } from '@providers/ws';
import type { CoreWSExternalFile, CoreWSExternalWarning } from '@providers/ws/records';

import { AddonModKnownAssignments } from './known-assignments';
import type {
    AddonModAssignAssign,
    AddonModAssignGrade,
    AddonModAssignKnownGrade,
    AddonModAssignListedSubmission,
    AddonModAssignParticipant,
    AddonModAssignPlugin,
    AddonModAssignStanding,
    AddonModAssignSubmission,
    AddonModAssignSubmissionsResult,
    AddonModAssignSubmissionStatus,
    AddonModAssignSubmissionStatusOptions,
} from './records';
import * as statuses from './statuses';
import { AddonModAssignSubmissionDelegate } from './submission-delegate';

const GET_SUBMISSION_STATUS = 'mod_assign_get_submission_status';
const GET_SUBMISSIONS = 'mod_assign_get_submissions';
const GET_GRADES = 'mod_assign_get_grades';
const LIST_PARTICIPANTS = 'mod_assign_list_participants';

interface SubmissionsAnswer {
    assignments: { submissions: AddonModAssignSubmission[] }[];
    warnings?: CoreWSExternalWarning[];
}

interface GradesAnswer {
    assignments: { assignmentid: number; grades: AddonModAssignGrade[] }[];
    warnings?: CoreWSExternalWarning[];
}

/** The site's codes for answers that are empty for a reason. */
const NO_PERMISSION = '1';
const NO_GRADES = '3';

/** Reads assignments, what was handed in, and the grades. */
export abstract class AddonModAssignReading {
    static readonly COMPONENT = 'bvaModAssign';

    readonly records = new AddonModKnownAssignments(AddonModAssignReading.COMPONENT);

    readonly getSubmissionStatusColor = statuses.getSubmissionStatusColor;
    readonly getSubmissionGradingStatusColor = statuses.getSubmissionGradingStatusColor;
    readonly getSubmissionGradingStatusTranslationId = statuses.getSubmissionGradingStatusTranslationId;
    readonly getSubmissionObjectFromAttempt = statuses.getSubmissionObjectFromAttempt;
    readonly isSubmissionOpen = statuses.isSubmissionOpen;
    readonly canSubmitOffline = statuses.canSubmitOffline;

    protected readonly sites = inject(CoreSitesProvider);
    protected readonly utils = inject(CoreUtilsProvider);
    private readonly comments = inject(CoreCommentsProvider);
    protected readonly grades = inject(CoreGradesProvider);
    private readonly textUtils = inject(CoreTextUtilsProvider);
    protected readonly translate = inject(TranslateService);
    private readonly submissionPlugins = inject(AddonModAssignSubmissionDelegate);

    /** Whether a site has assignments. */
    async isPluginEnabled(siteId?: string): Promise<boolean> {
        return this.records.isAvailable(await this.sites.getSite(siteId));
    }

    /** Whether graders can choose outcomes in the app: only one of the two functions that take grades takes those. */
    isOutcomesEditEnabled(): boolean {
        return !!this.sites.getCurrentSite()?.wsAvailable('mod_assign_submit_grading_form');
    }

    /** That of a course module. */
    getAssignment(courseId: number, cmId: number, options?: CoreActivityWSOptions): Promise<AddonModAssignAssign> {
        return this.records.get(courseId, cmId, options);
    }

    getAssignmentById(courseId: number, assignId: number, options?: CoreActivityWSOptions): Promise<AddonModAssignAssign> {
        return this.records.find(courseId, 'id', assignId, options);
    }

    getAssignmentByField(
        courseId: number,
        field: keyof AddonModAssignAssign,
        value: unknown,
        options?: CoreActivityWSOptions,
    ): Promise<AddonModAssignAssign> {
        return this.records.find(courseId, field, value, options);
    }

    /** Gives the blind id of a user; -1 if the list is only to be stored. */
    async getAssignmentUserMappings(assignId: number, userId: number, options?: CoreActivityWSOptions): Promise<number> {
        const { assignments, warnings } = await this.readMappings(assignId, options);
        if (assignments.length && !(userId > 0)) {
            return -1;
        }
        const mappings = assignments[0]?.assignmentid === assignId ? assignments[0].mappings : [];
        const mapping = mappings.find(({ userid }) => userid === userId);
        if (!mapping) {
            throw (!assignments.length && warnings?.[0]) || new CoreError();
        }

        return mapping.id;
    }

    /** The assignment of a grade that was given here, and under which id the site knows the student now. */
    async findStudent(
        { assignid, courseid, userid }: { assignid: number; courseid: number; userid: number },
        siteId: string,
    ): Promise<{ assign: AddonModAssignAssign; userId: number }> {
        if (userid >= 0) {
            return { assign: await this.getAssignmentById(courseid, assignid, { siteId }), userId: userid };
        }
        // Names may have been revealed since.
        const fresh = { siteId, readingStrategy: CoreSitesReadingStrategy.OnlyNetwork };
        const assign = await this.getAssignmentById(courseid, assignid, fresh);
        const userId = statuses.isBlindMarking(assign) ? -userid : await this.getRevealedUser(assignid, -userid, siteId);

        return { assign, userId };
    }

    /** Whom a blind id stood for. Fails where the site does not tell. */
    async getRevealedUser(assignId: number, blindId: number, siteId: string): Promise<number> {
        const userId = (await this.getRevealedUsers(assignId, siteId)).get(blindId);
        if (!userId) {
            throw CoreWSError.refused(this.translate.instant('addon.mod_assign.participantunknown', { $a: blindId }));
        }

        return userId;
    }

    /** Whom the blind ids stood for, as far as the site tells. */
    async getRevealedUsers(assignId: number, siteId: string): Promise<ReadonlyMap<number, number>> {
        // What was stored while names were hidden may lack students.
        const fresh = { siteId, readingStrategy: CoreSitesReadingStrategy.OnlyNetwork };
        const { assignments } = await this.readMappings(assignId, fresh);
        const mappings = assignments.find(({ assignmentid }) => assignmentid === assignId)?.mappings ?? [];

        return new Map(mappings.map(({ id, userid }) => [id, userid]));
    }

    async getAssignmentGrades(assignId: number, options?: CoreActivityWSOptions): Promise<AddonModAssignGrade[]> {
        const { assignments, warnings } = await this.records.read<GradesAnswer>(
            `${assignId}:grades`,
            GET_GRADES,
            { assignmentids: [assignId] },
            { assignments: [{ assignmentid: 0, grades: [{ userid: 0 }] }] },
            options,
        );
        if (assignments[0]?.assignmentid === assignId) {
            return assignments[0].grades;
        }
        const warning = assignments.length ? undefined : warnings?.[0];
        if (String(warning?.warningcode) === NO_GRADES) {
            return [];
        }
        throw warning ?? new CoreError();
    }

    /**
     * How a student's last attempt is graded, also where that is not shown to students yet. Gives nothing where nobody can tell: the
     * list of grades does not know blind ids, and may leave out who has handed in nothing, though their group was graded.
     */
    async getKnownGrade(
        assign: AddonModAssignAssign,
        userId: number,
        { feedback, lastattempt }: AddonModAssignSubmissionStatus,
        options?: CoreActivityWSOptions,
    ): Promise<AddonModAssignKnownGrade | undefined> {
        if (feedback?.grade) {
            return {
                grade: feedback.grade.grade,
                gradeddate: statuses.isOfLastAttempt(feedback) ? statuses.getGradedDate(feedback) : 0,
            };
        }
        const isUngraded = !assign.markingworkflow && lastattempt?.gradingstatus !== statuses.GradingStatus.graded;
        if (isUngraded || statuses.isBlindMarking(assign)) {
            return isUngraded ? { gradeddate: 0 } : undefined;
        }
        const attempt = statuses.getSubmissionObjectFromAttempt(assign, lastattempt)?.attemptnumber;
        const grades = await this.getAssignmentGrades(assign.id, { cmId: assign.cmid, ...options }).catch(() => undefined);
        const own = grades?.filter(({ userid }) => Number(userid) === userId) ?? [];
        const grade = own.find(({ attemptnumber = attempt }) => (attempt ?? attemptnumber) === attemptnumber);

        const isListed = !!grade || (!!grades && !!lastattempt?.submission);

        return isListed
            ? { grade: grade?.grade, gradeddate: statuses.isGrade(grade?.grade) ? grade!.timemodified : 0 }
            : undefined;
    }

    /** All submissions, for who may see them. */
    async getSubmissions(assignId: number, options?: CoreActivityWSOptions): Promise<AddonModAssignSubmissionsResult> {
        const { assignments, warnings } = await this.records.read<SubmissionsAnswer>(
            `${assignId}:submissions`,
            GET_SUBMISSIONS,
            { assignmentids: [assignId] },
            { assignments: [{ submissions: [{ id: 0, status: '' }] }] },
            { updateFrequency: CoreSite.FREQUENCY_OFTEN, ...options },
        );
        if (String(warnings?.[0]?.warningcode) === NO_PERMISSION) {
            return { canviewsubmissions: false };
        }
        if (!assignments.length) {
            throw new CoreError();
        }

        return { canviewsubmissions: true, submissions: assignments[0].submissions };
    }

    /**
     * Enters how some students stand into the stored lists of all, so that nobody has to read those again for them. The lists are old
     * from then on, also where nothing is entered.
     *
     * @param change Changes what is stored under a cache key.
     */
    enterIntoLists(
        assignId: number,
        standings: readonly AddonModAssignStanding[],
        change: CoreOutboxStoredAnswers['change'],
    ): void {
        change<SubmissionsAnswer>(this.records.getAnswerKey(`${assignId}:submissions`, GET_SUBMISSIONS), ({ assignments }) => {
            const submissions = assignments[0]?.submissions;
            if (submissions) {
                standings.forEach((standing) => enterSubmission(submissions, standing));
            }
        });
        const given = standings.flatMap(({ status }) => status.feedback?.grade ?? []);
        change<GradesAnswer>(this.records.getAnswerKey(`${assignId}:grades`, GET_GRADES), (answer) => {
            const { grades } = answer.assignments[0] ?? { grades: [] };
            const isOlder = (one: AddonModAssignGrade) =>
                given.some(({ userid, attemptnumber }) => userid === one.userid && attemptnumber === one.attemptnumber);
            if (given.length) {
                const others = grades.filter((grade) => !isOlder(grade));
                answer.assignments = [{ assignmentid: assignId, grades: [...others, ...given] }];
            }
        });
    }

    /** How far a user is: what was handed in, whether more is taken, and the feedback. */
    async getSubmissionStatus(
        assignId: number,
        options: AddonModAssignSubmissionStatusOptions = {},
    ): Promise<AddonModAssignSubmissionStatus> {
        const { userId, groupId, isBlind, cmId, readingStrategy } = options;
        const filter = (options.filter ?? true) && readingStrategy !== CoreSitesReadingStrategy.Original;
        const site = await this.sites.getSite(options.siteId);
        const who = this.fixSubmissionStatusParams(site, userId, groupId, isBlind);
        const params = { assignid: assignId, userid: who.userId, ...(who.groupId ? { groupid: who.groupId } : {}) };

        return site.read<AddonModAssignSubmissionStatus>(GET_SUBMISSION_STATUS, params, {
            cacheKey: this.getSubmissionStatusCacheKey(assignId, who.userId, who.groupId, who.isBlind),
            getCacheUsingCacheKey: filter,
            filter,
            rewriteurls: filter,
            saveToCache: options.saveToCache,
            component: this.records.component,
            componentId: cmId,
            shape: {},
            ...this.sites.getReadingStrategyPreSets(readingStrategy),
        });
    }

    /**
     * Asks the site once more if it tells of no submission: what is stored may be older than that, and sites begin one when its owner looks
     * for the first time. Without it nobody can write offline.
     */
    async getSubmissionStatusWithRetry(
        assign: AddonModAssignAssign,
        options: AddonModAssignSubmissionStatusOptions = {},
    ): Promise<AddonModAssignSubmissionStatus> {
        const all = { cmId: assign.cmid, ...options };
        const status = await this.getSubmissionStatus(assign.id, all);
        const readingStrategy = CoreSitesReadingStrategy.OnlyNetwork;
        const isOld = options.readingStrategy !== readingStrategy;
        const isMissing = !statuses.getSubmissionObjectFromAttempt(assign, status.lastattempt);
        if (!isMissing || !(isOld || status.lastattempt?.canedit)) {
            return status;
        }

        return this.getSubmissionStatus(assign.id, { ...all, readingStrategy }).catch(() => status);
    }

    /** The key under which a user's status is stored. */
    getSubmissionStatusCacheKey(assignId: number, userId: number, groupId = 0, isBlind = false): string {
        return this.records.getAnswerKey(`${assignId}:status:${userId}:${groupId}:${Number(isBlind)}`, GET_SUBMISSION_STATUS);
    }

    /** Fails on sites that do not list them. */
    async listParticipants(
        assignId: number,
        groupId = 0,
        options: CoreActivityWSOptions = {},
    ): Promise<AddonModAssignParticipant[]> {
        const site = await this.sites.getSite(options.siteId);
        if (!site.wsAvailable(LIST_PARTICIPANTS)) {
            throw new CoreError();
        }

        return this.records.read<AddonModAssignParticipant[]>(
            `${assignId}:participants:${groupId}`,
            LIST_PARTICIPANTS,
            { assignid: assignId, groupid: groupId, filter: '' },
            [{ id: 0 }],
            { updateFrequency: CoreSite.FREQUENCY_OFTEN, ...options },
        );
    }

    /** Whether a submission of the list has no grade, or has changed since. */
    async needsSubmissionToBeGraded(submission: AddonModAssignListedSubmission, assignId: number): Promise<boolean> {
        const { gradingstatus, submitid, blindid, timemodified } = submission;
        const { graded, released } = statuses.GradingStatus;
        if (gradingstatus !== graded && gradingstatus !== released) {
            return true;
        }
        const { feedback } = await this.getSubmissionStatus(assignId, { userId: submitid, isBlind: !!blindid });

        return !feedback?.gradeddate || feedback.gradeddate < timemodified;
    }

    /** The files of a plug-in. */
    getSubmissionPluginAttachments(plugin: AddonModAssignPlugin): CoreWSExternalFile[] {
        const files = (plugin.fileareas ?? []).flatMap((area) => area?.files ?? []);
        for (const file of files) {
            file.filename ||= file.filepath?.replace(/^\//, '');
        }

        return files;
    }

    /** The text of a plug-in. @param keepUrls Whether the places of files stay as they are, for an editor. */
    getSubmissionPluginText({ editorfields = [], fileareas = [] }: AddonModAssignPlugin, keepUrls = false): string {
        const text = editorfields.map((field) => field.text).join('');

        return keepUrls || !fileareas[0] ? text : this.textUtils.replacePluginfileUrls(text, fileareas[0].files);
    }

    /** The names of plug-ins that can be edited in a browser only. */
    async getUnsupportedEditPlugins(plugins: AddonModAssignPlugin[]): Promise<string[]> {
        const supported = await Promise.all(plugins.map(({ type }) => this.submissionPlugins.isPluginSupportedForEdit(type)));

        return plugins.filter((_, index) => !supported[index]).map(({ name }) => name);
    }

    /** Makes old all that the screens of an assignment show. */
    async invalidateContent(moduleId: number, courseId: number, siteId?: string): Promise<void> {
        await this.utils.allPromises([
            this.records.invalidateContent(moduleId, courseId, siteId),
            this.grades.invalidateAllCourseGradesData(courseId, siteId),
            this.comments.invalidateCommentsByInstance('module', moduleId, siteId),
        ]);
    }

    invalidateGradebook(courseId: number, siteId?: string): Promise<void> {
        return this.grades.invalidateAllCourseGradesData(courseId, siteId);
    }

    /** Begins the keys under which it is stored how far each user is. */
    getStatusesKey(assignId: number): string {
        return this.records.getAnswerKey(`${assignId}:status`, '');
    }

    /** With this begin the keys of all that the site has told of an assignment, besides the record itself. */
    getAnswersKey(assignId: number): string {
        return this.records.getAnswerKey(assignId, '');
    }

    invalidateAssignmentData(courseId: number, siteId?: string): Promise<void> {
        return this.records.invalidate(courseId, siteId);
    }

    invalidateAssignmentUserMappingsData(assignId: number, siteId?: string): Promise<void> {
        return this.records.invalidateAnswers(`${assignId}:mappings`, siteId);
    }

    invalidateAssignmentGradesData(assignId: number, siteId?: string): Promise<void> {
        return this.records.invalidateAnswers(`${assignId}:grades`, siteId);
    }

    invalidateSubmissionData(assignId: number, siteId?: string): Promise<void> {
        return this.records.invalidateAnswers(`${assignId}:submissions`, siteId);
    }

    async invalidateSubmissionStatusData(
        assignId: number,
        userId?: number,
        groupId?: number,
        isBlind?: boolean,
        siteId?: string,
    ): Promise<void> {
        const site = await this.sites.getSite(siteId);
        const who = this.fixSubmissionStatusParams(site, userId, groupId, isBlind);
        await site.invalidateWsCacheForKey(this.getSubmissionStatusCacheKey(assignId, who.userId, who.groupId, who.isBlind));
    }

    /** Makes the list, and how far each user is, old. */
    async invalidateAllSubmissionData(assignId: number, siteId?: string): Promise<void> {
        await Promise.all([this.invalidateSubmissionData(assignId, siteId), this.invalidateSubmissionStatuses(assignId, siteId)]);
    }

    invalidateSubmissionStatuses(assignId: number, siteId?: string): Promise<void> {
        return this.records.invalidateAnswers(`${assignId}:status`, siteId);
    }

    invalidateListParticipantsData(assignId: number, siteId?: string): Promise<void> {
        return this.records.invalidateAnswers(`${assignId}:participants`, siteId);
    }

    logView(assignId: number, name?: string, siteId?: string): Promise<void> {
        return this.log('mod_assign_view_assign', assignId, name, siteId);
    }

    /** Tells the site that a grader looked at all submissions. */
    logGradingView(assignId: number, name?: string, siteId?: string): Promise<void> {
        return this.log('mod_assign_view_grading_table', assignId, name, siteId);
    }

    logSubmissionView(assignId: number, name?: string, siteId?: string): Promise<void> {
        return this.log('mod_assign_view_submission_status', assignId, name, siteId);
    }

    private readMappings(assignId: number, options?: CoreActivityWSOptions) {
        return this.records.read<{
            assignments: { assignmentid: number; mappings: { id: number; userid: number }[] }[];
            warnings?: CoreWSExternalWarning[];
        }>(
            `${assignId}:mappings`,
            'mod_assign_get_user_mappings',
            { assignmentids: [assignId] },
            { assignments: [{ assignmentid: 0, mappings: [{ id: 0, userid: 0 }] }] },
            { updateFrequency: CoreSite.FREQUENCY_OFTEN, ...options },
        );
    }

    private log(method: string, assignId: number, name?: string, siteId?: string): Promise<void> {
        return this.records.logView(method, { assignid: assignId }, assignId, name, siteId);
    }

    /** Whose status it is, in one form for the question and for the place where the answer is stored. */
    private fixSubmissionStatusParams(site: CoreSite, userId?: number, groupId?: number, isBlind?: boolean) {
        return {
            userId: userId || site.getUserId(),
            // Older sites know no groups here.
            groupId: site.isVersionGreaterEqualThan('3.5') ? groupId || 0 : 0,
            isBlind: !!userId && !!isBlind,
        };
    }
}

/** Sites list what a group has handed in once, or for each member. Only what belongs to one student says how that one is graded. */
function enterSubmission(
    submissions: AddonModAssignSubmission[],
    { userId, isBlind, status: { lastattempt } }: AddonModAssignStanding,
): void {
    const { submission, teamsubmission, gradingstatus } = lastattempt ?? {};
    const work = teamsubmission ?? submission;
    if (!work?.id) {
        return;
    }
    const isOwn = (entry: AddonModAssignSubmission) => statuses.getOwner(entry) === userId;
    const isOfTeam = (entry: AddonModAssignSubmission) =>
        !!teamsubmission && !statuses.getOwner(entry) && (entry.groupid ?? 0) === (teamsubmission.groupid ?? 0);
    if (!submissions.some((entry) => isOwn(entry) || isOfTeam(entry))) {
        submissions.push({ ...work, ...(isBlind ? { userid: 0, blindid: userId } : { userid: userId }) });
    }
    const own = submissions.find(isOwn);
    const sharedId = teamsubmission && own?.id;
    for (const entry of submissions.filter((other) => other === own || other.id === sharedId || isOfTeam(other))) {
        const { userid, blindid, groupid } = entry;
        Object.assign(entry, work, { userid, blindid, groupid });
    }
    if (own) {
        own.gradingstatus = gradingstatus;
    }
}
