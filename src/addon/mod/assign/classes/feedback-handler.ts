import type { Injector } from '@angular/core';

import type { CoreDelegateHandler } from '@providers/delegate';
import type { CoreWSExternalFile } from '@providers/ws/records';

import type {
    AddonModAssignAssign,
    AddonModAssignPlugin,
    AddonModAssignPluginData,
    AddonModAssignSubmission,
} from '../providers/records';
import type { AddonModAssignInputData, AddonModAssignPluginComponentType, Awaitable } from './submission-handler';

/** A part of what graders give back, such as a comment or files. What a handler lacks, the default handler answers. */
export interface AddonModAssignFeedbackHandler extends CoreDelegateHandler {
    /** The type of the plug-ins that it serves. */
    type: string;

    /** Gives nothing for what has no component of its own: its text and files are listed then. */
    getComponent?(injector: Injector, plugin: AddonModAssignPlugin): Awaitable<AddonModAssignPluginComponentType | undefined>;

    /** The files that a download of the assignment fetches. */
    getPluginFiles?(
        assign: AddonModAssignAssign,
        submission: AddonModAssignSubmission,
        plugin: AddonModAssignPlugin,
        siteId?: string,
    ): Awaitable<CoreWSExternalFile[]>;

    getPluginName?(plugin: AddonModAssignPlugin): string | undefined;

    /**
     * Whether the form holds something else than the grade that waits to be sent or, if none does, than what the site has.
     *
     * @param userId Of the student, or the blind id.
     * @param draft What the form began with instead, if the grader had written that before.
     */
    hasDataChanged?(
        assign: AddonModAssignAssign,
        submission: AddonModAssignSubmission,
        plugin: AddonModAssignPlugin,
        inputData: AddonModAssignInputData,
        userId: number,
        draft?: AddonModAssignPluginData,
    ): Awaitable<boolean>;

    /** Reads what the plug-in shows, for later. Its files come from `getPluginFiles`. */
    prefetch?(
        assign: AddonModAssignAssign,
        submission: AddonModAssignSubmission,
        plugin: AddonModAssignPlugin,
        siteId?: string,
    ): Awaitable<unknown>;

    /** Adds what the grader wrote to the data that goes with a grade. Here and for drafts, `userId` is what `getStudentKey` gives. */
    prepareFeedbackData?(
        assignId: number,
        userId: number,
        plugin: AddonModAssignPlugin,
        pluginData: AddonModAssignPluginData,
        siteId?: string,
    ): Awaitable<unknown>;

    /** What the grader wrote for a student and has not given with a grade yet. */
    getDraft?(assignId: number, userId: number, siteId?: string): Awaitable<AddonModAssignPluginData | undefined>;

    saveDraft?(
        assignId: number,
        userId: number,
        plugin: AddonModAssignPlugin,
        data: AddonModAssignPluginData,
        siteId?: string,
    ): Awaitable<unknown>;

    discardDraft?(assignId: number, userId: number, siteId?: string): Awaitable<unknown>;
}
