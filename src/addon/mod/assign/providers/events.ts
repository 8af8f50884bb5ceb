import type { CoreEventSiteData } from '@providers/events';
import type { CoreSyncResult } from '@providers/sync/base-sync';

/** Whose work something was done with, and by whom. */
export interface AddonModAssignEventData extends CoreEventSiteData {
    assignmentId: number;
    /** Id of the submission; of the student, or the blind id, when a grade was given. */
    submissionId?: number;
    /** Who did it. */
    userId: number;
}

export interface AddonModAssignSyncResult extends CoreSyncResult {
    /** The students, as `getStudentKey` gives them, whose grades were left alone, because somebody is working on them. */
    gradesBlocked: number[];
}

export type AddonModAssignSyncEventData = CoreEventSiteData &
    AddonModAssignSyncResult & {
        assignId: number;
        /** The screen that asked for it. */
        context?: 'submission' | 'submission-list';
        /** Whose submission that screen shows. */
        submitId?: number;
    };

declare module '@providers/events' {
    interface CoreEventsData {
        addon_mod_assign_submission_saved: AddonModAssignEventData;
        addon_mod_assign_submitted_for_grading: AddonModAssignEventData;
        addon_mod_assign_graded: AddonModAssignEventData;
        addon_mod_assign_manual_synced: AddonModAssignSyncEventData;
    }
}
