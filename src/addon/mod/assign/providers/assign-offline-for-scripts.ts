import { inject, Service } from '@angular/core';

import { AddonModAssignProvider } from './assign';
import { type AddonModAssignGrading, AddonModAssignOfflineProvider } from './assign-offline';
import type { AddonModAssignGradeValue, AddonModAssignPluginData } from './records';

/** A grade as scripts hand it on: one value after the other. */
export function toGrading(
    assignid: number,
    userid: number,
    courseid: number,
    grade: AddonModAssignGradeValue,
    attemptnumber: number,
    addAttempt: boolean,
    workflowstate: string,
    applyToAll: boolean,
    outcomes: Record<string, number | string> = {},
    plugindata: AddonModAssignPluginData = {},
): AddonModAssignGrading {
    const flags = { addattempt: Number(addAttempt), applytoall: Number(applyToAll) };

    return { assignid, userid, courseid, grade, attemptnumber, workflowstate, outcomes, plugindata, ...flags };
}

/** What scripts of sites find in `AddonModAssignOfflineProvider` besides its own operations. */
@Service()
export class AddonModAssignOfflineProviderForScripts {
    private readonly assignments = inject(AddonModAssignProvider);
    private readonly offline = inject(AddonModAssignOfflineProvider);

    /** Keeps a grade that the app sends with its next synchronisation, in the place of one that waits for the same student. */
    async submitGradingForm(
        assignId: number,
        userId: number,
        courseId: number,
        grade: AddonModAssignGradeValue,
        attemptNumber: number,
        addAttempt: boolean,
        workflowState: string,
        applyToAll: boolean,
        outcomes?: Record<string, number | string>,
        pluginData?: AddonModAssignPluginData,
        siteId?: string,
    ): Promise<void> {
        const given = [grade, attemptNumber, addAttempt, workflowState, applyToAll, outcomes, pluginData] as const;
        const seen = await this.assignments.getSeenDates(assignId, userId, siteId);
        await this.offline.grades.put(this.offline.createGrade(toGrading(assignId, userId, courseId, ...given), seen), siteId);
    }

    /** Ids of the assignments of which something waits. */
    async getAllAssigns(siteId?: string): Promise<number[]> {
        const rows = await Promise.all([this.offline.getAllSubmissions(siteId), this.offline.getAllSubmissionsGrade(siteId)]);

        return [...new Set(rows.flat().map(({ assignid }) => assignid))];
    }

    async hasAssignOfflineData(assignId: number, siteId?: string): Promise<boolean> {
        const rows = await Promise.all([
            this.offline.getAssignSubmissions(assignId, siteId),
            this.offline.getAssignSubmissionsGrade(assignId, siteId),
        ]).catch(() => []);

        return rows.flat().length > 0;
    }

    async saveSubmission(...submission: Parameters<AddonModAssignOfflineProvider['createSubmission']>): Promise<void> {
        await this.offline.submissions.put(await this.offline.createSubmission(...submission), submission[6]);
    }
}
