import { inject, Service } from '@angular/core';

import { AddonModAssignProvider } from './assign';
import { AddonModAssignOfflineProvider } from './assign-offline';
import type { AddonModAssignGradeValue, AddonModAssignPluginData } from './records';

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
        const { gradedDate, workDate } = await this.assignments.getSeenDates(assignId, userId, siteId);
        const row = this.offline.createGrade(
            assignId,
            userId,
            courseId,
            grade,
            attemptNumber,
            addAttempt,
            workflowState,
            applyToAll,
            outcomes,
            pluginData,
            gradedDate,
            [],
            workDate,
        );
        await this.offline.grades.put(row, siteId);
    }
}
