/*
 * Turns flat lists of arguments into the calls that the assignment and offline providers take, and
 * keeps no state of its own. Submitting goes through the assignment provider unless the caller
 * forces it offline; then only the offline provider is called. Both ways of grading pack their
 * arguments into one object with `toGrading` before they hand it on.
 */
import { inject, Service } from '@angular/core';

import { AddonModAssignProvider } from './assign';
import { AddonModAssignOfflineProvider } from './assign-offline';
import { toGrading } from './assign-offline-for-scripts';
import type { AddonModAssignGradeValue, AddonModAssignPluginData } from './records';

/** What scripts of sites find in `AddonModAssignProvider` in another form than the app. */
@Service()
export class AddonModAssignProviderForScripts {
    private readonly assignments = inject(AddonModAssignProvider);
    private readonly offline = inject(AddonModAssignOfflineProvider);

    /** @param forceOffline Whether it is to wait for the next synchronisation, also with a connection. */
    async submitForGrading(
        assignId: number,
        courseId: number,
        isStatementAccepted: boolean,
        timemodified: number,
        forceOffline = false,
        siteId?: string,
    ): Promise<boolean> {
        if (!forceOffline) {
            return this.assignments.submitForGrading(assignId, courseId, isStatementAccepted, timemodified, siteId);
        }
        // The connection is not looked at here. The `undefined` holds a place, so that `siteId`
        // lands in its own position.
        await this.offline.markSubmitted(assignId, courseId, true, isStatementAccepted, timemodified, undefined, siteId);

        // Reached only once the entry is stored: a failure to store rejects instead of giving
        // false.
        return false;
    }

    /** Gives whether the site has the grade, or fails when it refuses it. */
    submitGradingForm(
        assignId: number,
        userId: number,
        courseId: number,
        grade: AddonModAssignGradeValue,
        attemptNumber: number,
        addAttempt: boolean,
        workflowState: string,
        applyToAll: boolean,
        outcomes: Record<string, number | string>,
        pluginData: AddonModAssignPluginData,
        siteId?: string,
    ): Promise<boolean> {
        // Follows the order in which `toGrading` takes them after the three ids. `as const` makes
        // this a tuple; a plain array could not be spread into fixed parameters.
        const given = [grade, attemptNumber, addAttempt, workflowState, applyToAll, outcomes, pluginData] as const;

        return this.assignments.submitGradingForm(toGrading(assignId, userId, courseId, ...given), {}, siteId);
    }

    submitGradingFormOnline(
        assignId: number,
        userId: number,
        grade: AddonModAssignGradeValue,
        attemptNumber: number,
        addAttempt: boolean,
        workflowState: string,
        applyToAll: boolean,
        outcomes: Record<string, number | string>,
        pluginData: AddonModAssignPluginData,
        siteId?: string,
    ): Promise<void> {
        const given = [grade, attemptNumber, addAttempt, workflowState, applyToAll, outcomes, pluginData] as const;

        // Callers give no course here, so 0 fills its position and keeps `given` aligned.
        return this.assignments.submitGradingFormOnline(toGrading(assignId, userId, 0, ...given), siteId);
    }
}
