import { inject, Service } from '@angular/core';

import { unlessRefused } from '@core/course/downloads/lost-requests';
import { CoreCourseActivityDownload, CoreCourseDownloadOptions } from '@core/activity/downloads/activity-download';
import { CoreGroupsProvider } from '@core/course/providers/groups';
import { CoreCourseModuleData } from '@core/course/providers/records';
import { CoreGradesHelperProvider } from '@core/grades/providers/grades-helper';
import { CoreUserProvider } from '@core/user/providers/user';
import { inParts } from '@providers/utils/promises';
import type { CoreWSExternalFile } from '@providers/ws/records';

import { AddonModAssignProvider } from './assign';
import { AddonModAssignHelperProvider } from './assign-helper';
import { AddonModAssignFeedbackDelegate } from './feedback-delegate';
import { AddonModAssignOriginalTexts } from './original-texts';
import type {
    AddonModAssignAssign,
    AddonModAssignListedSubmission,
    AddonModAssignPlugin,
    AddonModAssignSubmission,
    AddonModAssignSubmissionsResult,
    AddonModAssignSubmissionStatus,
} from './records';
import { getSubmissionObjectFromAttempt, isBlindMarking, SubmissionStatus } from './statuses';
import { AddonModAssignSubmissionDelegate } from './submission-delegate';

/** How many students' work is asked for together. */
const AT_ONCE = 10;

interface Whose {
    userId: number;
    groupId?: number;
    isBlind: boolean;
}

/** Downloads assignments: for students their own work, for graders that of everybody whom they may see. */
@Service()
export class AddonModAssignPrefetchHandler extends CoreCourseActivityDownload<AddonModAssignAssign> {
    override readonly updatesNames = /^(configuration|submissions|grades|gradeitems|outcomes|comments|.*files)$/;

    private readonly assignments = inject(AddonModAssignProvider);
    private readonly feedbackPlugins = inject(AddonModAssignFeedbackDelegate);
    private readonly grades = inject(CoreGradesHelperProvider);
    private readonly groups = inject(CoreGroupsProvider);
    private readonly helper = inject(AddonModAssignHelperProvider);
    private readonly originals = inject(AddonModAssignOriginalTexts);
    private readonly submissionPlugins = inject(AddonModAssignSubmissionDelegate);
    private readonly users = inject(CoreUserProvider);

    constructor() {
        super(inject(AddonModAssignProvider).records);
    }

    /** What others hand in is no change that the site tells a grader of. */
    async canUseCheckUpdates(module: CoreCourseModuleData, courseId: number, siteId?: string): Promise<boolean> {
        try {
            const options = { cmId: module.id, siteId };
            const { id } = await this.assignments.getAssignment(courseId, module.id, { siteId });

            return !(await this.assignments.getSubmissionStatus(id, options)).gradingsummary;
        } catch {
            return false;
        }
    }

    /** Gives none if it cannot be found out. What graders gave back is left out for them, or each student would take a request. */
    override async getFiles(
        module: CoreCourseModuleData,
        courseId: number,
        _single?: boolean,
        siteId = this.sitesProvider.getCurrentSiteId(),
    ): Promise<CoreWSExternalFile[]> {
        try {
            const options = { cmId: module.id, siteId };
            const assign = await this.assignments.getAssignment(courseId, module.id, { siteId });
            const result = await this.assignments.getSubmissions(assign.id, options);
            const readOwn = async () =>
                this.assignments.getSubmissionStatusWithRetry(assign, { ...options, ...(await this.getOwn(siteId)) });
            const files = result.canviewsubmissions
                ? await Promise.all(
                      (await this.helper.getSubmissionsUserData(assign, result.submissions, 0, options)).map((submission) =>
                          this.getSubmissionFiles(assign, submission, siteId),
                      ),
                  )
                : [await this.getStatusFiles(assign, (await this.ifPermitted(readOwn)) ?? {}, siteId)];

            return [...this.getOwnFiles(module, assign), ...files.flat()];
        } catch {
            return [];
        }
    }

    protected async downloadAnswers(
        assign: AddonModAssignAssign,
        options: CoreCourseDownloadOptions,
        module: CoreCourseModuleData,
    ): Promise<CoreWSExternalFile[]> {
        const { siteId } = options;
        const [result, { groups }, own] = await Promise.all([
            this.assignments.getSubmissions(assign.id, options),
            this.groups.getActivityGroupInfo(assign.cmid, false, undefined, siteId),
            this.getOwn(siteId),
            isBlindMarking(assign) && unlessRefused(this.assignments.getAssignmentUserMappings(assign.id, -1, options)),
        ]);
        const files = await Promise.all([
            this.downloadStatus(assign, own, options),
            this.downloadGrades(assign, [own], siteId),
            ...(result.canviewsubmissions
                ? [this.downloadAll(assign, result, groups.length ? groups.map(({ id }) => id) : [0], own, options)]
                : []),
        ]);

        return [...this.getOwnFiles(module, assign), ...files.flat()];
    }

    /** What a grader sees: each group with its numbers, and the work of everybody in it. */
    private async downloadAll(
        assign: AddonModAssignAssign,
        { submissions = [] }: AddonModAssignSubmissionsResult,
        groupIds: number[],
        own: Whose,
        options: CoreCourseDownloadOptions,
    ): Promise<CoreWSExternalFile[]> {
        const lists = await Promise.all(
            groupIds.map((groupId) => this.helper.getSubmissionsUserData(assign, submissions, groupId, options)),
        );
        // Some may be in several groups.
        const rows = new Map(lists.flat().map((row) => [row.submitid, row]));
        const others = [...rows.values()].map(toOwner).filter(({ userId, isBlind }) => isBlind || userId !== own.userId);
        const handedIn = others.filter(({ userId }) => rows.get(userId)?.status !== SubmissionStatus.new);
        const grades = this.assignments.getAssignmentGrades(assign.id, options);
        const [files] = await Promise.all([
            inParts(others, (who) => this.downloadStatus(assign, who, options), AT_ONCE),
            ...groupIds.filter(Boolean).map((groupId) => this.downloadStatus(assign, { ...own, groupId }, options)),
            this.downloadGrades(assign, others, options.siteId, handedIn),
            // Only they tell of grades that are not released yet.
            assign.markingworkflow ? unlessRefused(grades) : grades,
            this.utils.ignoreErrors(this.users.prefetchUserAvatars([...rows.values()], 'userprofileimageurl', options.siteId)),
        ]);

        return files.flat();
    }

    /**
     * What graders find in their form besides the submission. By a blind id the gradebook would tell of somebody else. An answer is long,
     * as it tells of the whole course, so it serves the other assignments too.
     */
    private async downloadGrades(
        { cmid, course }: AddonModAssignAssign,
        whose: Whose[],
        siteId: string,
        handedIn = whose,
    ): Promise<[]> {
        const info = await this.courseProvider.getModuleBasicGradeInfo(cmid, siteId);
        if (info) {
            const read = ({ userId }: Whose) => this.grades.getGradeModuleItems(course, cmid, userId, undefined, siteId);
            // Without them nobody can choose outcomes. Nothing else needs them, so nobody waits for them.
            const isNeeded = !!info.outcomes && info.outcomes.length > 0;
            const named = (isNeeded ? whose : handedIn).filter(({ isBlind }) => !isBlind);
            const reading = inParts(named, (who) => unlessRefused(read(who)), AT_ONCE);
            if (isNeeded) {
                await reading;
            } else {
                void this.utils.ignoreErrors(reading);
            }
        }

        return [];
    }

    /** Whatever the app shows of one submission. Nothing of those that the user may not see. */
    private async downloadStatus(
        assign: AddonModAssignAssign,
        who: Whose,
        options: CoreCourseDownloadOptions,
    ): Promise<CoreWSExternalFile[]> {
        const { siteId, courseId } = options;
        const status = await this.ifPermitted(() =>
            this.assignments.getSubmissionStatusWithRetry(assign, { ...options, ...who }),
        );
        if (!status) {
            return [];
        }
        const { lastattempt, feedback } = status;
        const submission = getSubmissionObjectFromAttempt(assign, lastattempt) ?? this.helper.createEmptySubmission();
        const people = [
            ...(isBlindMarking(assign)
                ? []
                : [...(lastattempt?.submissiongroupmemberswhoneedtosubmit ?? []), submission.userid ?? 0]),
            feedback?.grade?.grader ?? 0,
        ];
        await Promise.all([
            !who.isBlind && who.userId === (await this.getOwn(siteId)).userId && this.originals.store(assign, status, siteId),
            ...(submission.id ? (submission.plugins ?? []) : []).map((plugin) =>
                this.submissionPlugins.prefetch(assign, submission, plugin, siteId),
            ),
            ...(feedback?.plugins ?? []).map((plugin) => this.feedbackPlugins.prefetch(assign, submission, plugin, siteId)),
            this.users.prefetchProfiles(people, courseId, siteId),
        ]);

        return this.utils.ignoreErrors(this.getStatusFiles(assign, status, siteId), []);
    }

    private async getStatusFiles(
        assign: AddonModAssignAssign,
        { lastattempt, feedback, previousattempts = [] }: AddonModAssignSubmissionStatus,
        siteId: string,
    ): Promise<CoreWSExternalFile[]> {
        const submission = getSubmissionObjectFromAttempt(assign, lastattempt) ?? this.helper.createEmptySubmission();
        const attempts = [
            { submission, feedbackplugins: feedback?.plugins },
            // Of one that was reopened people see what they had handed in, and what was said to it.
            ...previousattempts,
        ];
        const files = await Promise.all(
            attempts.flatMap(({ submission: work = submission, feedbackplugins = [] }) => [
                this.getSubmissionFiles(assign, work, siteId),
                ...feedbackplugins.map(async (plugin) =>
                    this.addShown(plugin, await this.feedbackPlugins.getPluginFiles(assign, work, plugin, siteId)),
                ),
            ]),
        );

        return files.flat();
    }

    private async getSubmissionFiles(
        assign: AddonModAssignAssign,
        submission: AddonModAssignSubmission,
        siteId: string,
    ): Promise<CoreWSExternalFile[]> {
        const { plugins = [] } = submission;
        const files = plugins.map(async (plugin) =>
            this.addShown(plugin, await this.submissionPlugins.getPluginFiles(assign, submission, plugin, siteId)),
        );

        return (await Promise.all(files)).flat();
    }

    /** Texts also show what is no file of theirs, such as formulas. */
    private addShown({ editorfields = [] }: AddonModAssignPlugin, files: CoreWSExternalFile[]): CoreWSExternalFile[] {
        return this.fileTexts.getFilesOfText(editorfields.map(({ text }) => text).join(''), files);
    }

    private getOwnFiles(module: CoreCourseModuleData, assign: AddonModAssignAssign): CoreWSExternalFile[] {
        return [...(assign.introattachments ?? []), ...this.getIntroFilesFromInstance(module, assign)];
    }

    private async getOwn(siteId: string): Promise<Whose> {
        return { userId: (await this.sitesProvider.getSite(siteId)).getUserId(), isBlind: false };
    }

    /** Gives nothing if the site says that the user may not see it. */
    private async ifPermitted<T>(read: () => Promise<T>): Promise<T | undefined> {
        try {
            return await read();
        } catch (error) {
            if ((error as { errorcode?: string } | undefined)?.errorcode === 'nopermission') {
                return undefined;
            }
            throw error;
        }
    }
}

const toOwner = ({ submitid = 0, blindid }: AddonModAssignListedSubmission): Whose => ({
    userId: submitid,
    isBlind: !!blindid,
});
