import { inject, Service } from '@angular/core';

import { CoreFileProvider } from '@providers/file';
import { CoreSitesProvider } from '@providers/sites';
import { CoreOfflineColumn, CoreOfflineRow, CoreOfflineTable, integer, json, real, text } from '@providers/sync/offline-table';
import { promiseWorks } from '@providers/utils/promises';
import { getLastSecond } from '@providers/utils/time';

import type { AddonModAssignPluginSources } from '../classes/submission-handler';
import type { AddonModAssignGradeValue, AddonModAssignPluginData, AddonModAssignSubmission } from './records';

/** A submission that waits to be sent. Times are seconds. */
export type AddonModAssignOfflineSubmissionEntry = CoreOfflineRow<AddonModAssignOfflineProvider['submissions']>;
export type AddonModAssignOfflineGradeEntry = CoreOfflineRow<AddonModAssignOfflineProvider['grades']>;

/** What a grader gives a student. */
export type AddonModAssignGrading = Omit<
    AddonModAssignOfflineGradeEntry,
    'timemodified' | 'onlinegradeddate' | 'groupgrades' | 'onlinetimemodified'
>;

/** What the grader saw when giving it: when the student had been graded, and when the work had been changed last. */
export interface AddonModAssignSeenDates {
    gradedDate?: number;
    workDate?: number | null;
}

export type AddonModAssignGivenGrade = { grade: AddonModAssignGradeValue; plugindata: AddonModAssignPluginData };

/** Keeps what was handed in and graded until the site has it: one row for each student of an assignment. */
@Service()
export class AddonModAssignOfflineProvider {
    static readonly SUBMISSIONS_TABLE = 'addon_mod_assign_submissions';
    static readonly SUBMISSIONS_GRADES_TABLE = 'addon_mod_assign_submissions_grading';

    readonly submissions = new CoreOfflineTable(
        AddonModAssignOfflineProvider.SUBMISSIONS_TABLE,
        {
            assignid: integer,
            courseid: integer,
            userid: integer,
            plugindata: json<AddonModAssignPluginData>(),
            sources: json<AddonModAssignPluginSources>(),
            /** When the submission had last been changed on the site, as far as the student knew. */
            onlinetimemodified: integer,
            timecreated: integer,
            timemodified: integer,
            /** 1 if it is to be submitted for grading, too. */
            submitted: integer,
            /** 1 if the student accepted the statement. */
            submissionstatement: integer,
            /** The submission as the student knew it then. Nothing where that is not known. */
            seen: json<AddonModAssignSubmission | null>(),
        },
        ['assignid', 'userid'],
        {
            name: 'AddonModAssignOfflineProvider',
            version: 2,
            migrate: async (db) => {
                const table = AddonModAssignOfflineProvider.SUBMISSIONS_TABLE;
                // A new table has it, and so has one whose migration was stopped.
                if (!(await promiseWorks(db.execute(`SELECT seen FROM ${table} LIMIT 1`)))) {
                    await db.execute(`ALTER TABLE ${table} ADD COLUMN seen TEXT DEFAULT 'null'`);
                }
            },
        },
    );

    readonly grades = new CoreOfflineTable(
        AddonModAssignOfflineProvider.SUBMISSIONS_GRADES_TABLE,
        {
            assignid: integer,
            courseid: integer,
            /** As `getStudentKey` gives it. */
            userid: integer,
            /** -1 for no grade of a scale; empty for no points. */
            grade: real as CoreOfflineColumn<AddonModAssignGradeValue>,
            attemptnumber: integer,
            addattempt: integer,
            workflowstate: text,
            applytoall: integer,
            /** The chosen values, by the numbers of the outcomes. */
            outcomes: json<Record<string, number | string>>(),
            plugindata: json<AddonModAssignPluginData>(),
            timemodified: integer,
            /** When the site had last taken a grade, as far as the grader knew; 0 for never. */
            onlinegradeddate: integer,
            /** What the grader had given before, to the student or to a whole group: it is no change that the grader has not seen. */
            groupgrades: json<AddonModAssignGivenGrade[]>(),
            /** When the work had last been changed on the site, as far as the grader knew. Nothing where that is not known. */
            onlinetimemodified: json<number | null>(),
        },
        ['assignid', 'userid'],
        { name: 'AddonModAssignOfflineGrades', version: 1 },
    );

    private readonly files = inject(CoreFileProvider);
    private readonly sites = inject(CoreSitesProvider);

    getAllSubmissions(siteId?: string): Promise<AddonModAssignOfflineSubmissionEntry[]> {
        return this.submissions.getAll({}, siteId);
    }

    getAllSubmissionsGrade(siteId?: string): Promise<AddonModAssignOfflineGradeEntry[]> {
        return this.grades.getAll({}, siteId);
    }

    getAssignSubmissions(assignid: number, siteId?: string): Promise<AddonModAssignOfflineSubmissionEntry[]> {
        return this.submissions.getAll({ assignid }, siteId);
    }

    getAssignSubmissionsGrade(assignid: number, siteId?: string): Promise<AddonModAssignOfflineGradeEntry[]> {
        return this.grades.getAll({ assignid }, siteId);
    }

    /** Fails when nothing waits. */
    async getSubmission(assignId: number, userId?: number, siteId?: string): Promise<AddonModAssignOfflineSubmissionEntry> {
        return this.submissions.get(await this.getKey(assignId, userId, siteId), siteId);
    }

    /** Fails when nothing waits. */
    async getSubmissionGrade(assignId: number, userId?: number, siteId?: string): Promise<AddonModAssignOfflineGradeEntry> {
        return this.grades.get(await this.getKey(assignId, userId, siteId), siteId);
    }

    /** Where plug-ins keep the files of a submission that waits: each in a folder of its own. */
    async getSubmissionFolder(assignId: number, userId?: number, siteId?: string): Promise<string> {
        const site = await this.sites.getSite(siteId);

        return `${this.files.getSiteFolder(site.getId())}/offlineassign/${assignId}/${userId || site.getUserId()}`;
    }

    /** A submission as it is to be stored. It is still to be sent after a change on the site that the student has not seen. */
    async createSubmission(
        assignId: number,
        courseId: number,
        pluginData: AddonModAssignPluginData | undefined,
        onlineTimemodified: number,
        isSubmitted: boolean,
        userId?: number,
        siteId?: string,
        sources: AddonModAssignPluginSources = {},
    ): Promise<AddonModAssignOfflineSubmissionEntry> {
        const key = await this.getKey(assignId, userId, siteId);
        const earlier = await this.submissions.get(key, siteId).catch(() => undefined);

        return {
            ...key,
            courseid: courseId,
            plugindata: pluginData ?? {},
            sources,
            // What waits was begun on an older version, and nobody has looked at a newer one since.
            onlinetimemodified: earlier?.onlinetimemodified ?? onlineTimemodified,
            timecreated: getLastSecond(),
            timemodified: getLastSecond(),
            submitted: Number(isSubmitted),
            submissionstatement: 0,
            seen: earlier?.seen ?? null,
        };
    }

    /** What waits, or nothing but this wish, to be submitted for grading. */
    async createSubmitted(
        assignId: number,
        courseId: number,
        isSubmitted: boolean,
        isStatementAccepted: boolean,
        onlineTimemodified: number,
        userId?: number,
        siteId?: string,
    ): Promise<AddonModAssignOfflineSubmissionEntry> {
        const earlier = await this.getSubmission(assignId, userId, siteId).catch(() => undefined);
        const row =
            earlier ??
            (await this.createSubmission(assignId, courseId, undefined, onlineTimemodified, isSubmitted, userId, siteId));

        return { ...row, submitted: Number(isSubmitted), submissionstatement: Number(isStatementAccepted) };
    }

    async markSubmitted(...submission: Parameters<AddonModAssignOfflineProvider['createSubmitted']>): Promise<void> {
        await this.submissions.put(await this.createSubmitted(...submission), submission[6]);
    }

    /** The row of a grade that was given with this in view. */
    createGrade(
        grading: AddonModAssignGrading,
        { gradedDate = 0, workDate = null }: AddonModAssignSeenDates = {},
        groupgrades: AddonModAssignGivenGrade[] = [],
    ): AddonModAssignOfflineGradeEntry {
        return {
            ...grading,
            timemodified: getLastSecond(),
            onlinegradeddate: gradedDate,
            groupgrades,
            onlinetimemodified: workDate,
        };
    }

    async deleteSubmission(assignId: number, userId?: number, siteId?: string): Promise<void> {
        await this.submissions.delete(await this.getKey(assignId, userId, siteId), siteId);
    }

    async deleteSubmissionGrade(assignId: number, userId?: number, siteId?: string): Promise<void> {
        await this.grades.delete(await this.getKey(assignId, userId, siteId), siteId);
    }

    private async getKey(assignid: number, userId?: number, siteId?: string) {
        return { assignid, userid: userId || (await this.sites.getSite(siteId)).getUserId() };
    }
}
