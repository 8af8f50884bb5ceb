import type { ComponentRef, Injector, Type } from '@angular/core';

import type { CoreDelegateHandler } from '@providers/delegate';
import type { CoreOutboxSending } from '@providers/sync/outbox';
import type { CoreWSExternalFile } from '@providers/ws/records';

import type {
    AddonModAssignAssign,
    AddonModAssignPlugin,
    AddonModAssignPluginData,
    AddonModAssignSubmission,
} from '../providers/records';

/** What the controls of a form hold, by their names. */
export type AddonModAssignInputData = Record<string, unknown>;

/** What plug-ins need to know of a submission that waits to be sent. */
export interface AddonModAssignWaitingSubmission {
    /** Of the student. */
    userid: number;
    /** What the plug-ins stored. */
    plugindata: AddonModAssignPluginData;
    sources?: AddonModAssignPluginSources;
    /** Whether the site has an earlier version of it. */
    wasTaken?: boolean;
}

/** Which names in the data of a submission come from which type of plug-in. */
export type AddonModAssignPluginSources = Record<string, string[]>;

/** The component that shows a plug-in: its class, or one that a site's own plug-in has made already. */
export type AddonModAssignPluginComponentType = Type<unknown> | ComponentRef<unknown>;

export type Awaitable<T> = T | Promise<T>;

/**
 * A part of what students hand in, such as a text or files. What a handler lacks, the default handler answers. The data that
 * plug-ins add to a submission stands under names that the site's plug-in knows.
 */
export interface AddonModAssignSubmissionHandler extends CoreDelegateHandler {
    /** The type of the plug-ins that it serves. */
    type: string;

    /**
     * Whether `prepareSubmissionData` changes stored files. Then it is asked last, when all others have agreed: what waits must stay
     * whole if the form cannot be saved.
     */
    keepsFiles?: boolean;

    /** Whether what the site has already can be changed without a connection. */
    canEditOffline?(
        assign: AddonModAssignAssign,
        submission: AddonModAssignSubmission,
        plugin: AddonModAssignPlugin,
    ): Awaitable<boolean>;

    /** Drops what was only kept for the form. */
    clearTmpData?(
        assign: AddonModAssignAssign,
        submission: AddonModAssignSubmission,
        plugin: AddonModAssignPlugin,
        inputData: AddonModAssignInputData,
    ): Awaitable<unknown>;

    /** Adds what an earlier attempt held to the data of a new one, as the site takes it. */
    copySubmissionData?(
        assign: AddonModAssignAssign,
        plugin: AddonModAssignPlugin,
        pluginData: AddonModAssignPluginData,
        userId?: number,
        siteId?: string,
    ): Awaitable<unknown>;

    /** Removes what was stored beside a submission that waited, once that is gone. */
    deleteOfflineData?(
        assign: AddonModAssignAssign,
        submission: AddonModAssignSubmission,
        plugin: AddonModAssignPlugin,
        offlineData: AddonModAssignWaitingSubmission,
        siteId?: string,
    ): Awaitable<unknown>;

    /** Gives nothing if there is nothing to show, or to edit. */
    getComponent?(
        injector: Injector,
        plugin: AddonModAssignPlugin,
        edit?: boolean,
    ): Awaitable<AddonModAssignPluginComponentType | undefined>;

    /** The files that a download of the assignment fetches. */
    getPluginFiles?(
        assign: AddonModAssignAssign,
        submission: AddonModAssignSubmission,
        plugin: AddonModAssignPlugin,
        siteId?: string,
    ): Awaitable<CoreWSExternalFile[]>;

    getPluginName?(plugin: AddonModAssignPlugin): string | undefined;

    /** How many bytes copying an earlier attempt sends. Fails if nobody can tell. */
    getSizeForCopy?(assign: AddonModAssignAssign, plugin: AddonModAssignPlugin): Awaitable<number>;

    /** How many bytes saving the form sends. Fails if nobody can tell. */
    getSizeForEdit?(
        assign: AddonModAssignAssign,
        submission: AddonModAssignSubmission,
        plugin: AddonModAssignPlugin,
        inputData: AddonModAssignInputData,
    ): Awaitable<number>;

    /** Whether the form holds something else than what waits to be sent or, if nothing does, than what the site has. */
    hasDataChanged?(
        assign: AddonModAssignAssign,
        submission: AddonModAssignSubmission,
        plugin: AddonModAssignPlugin,
        inputData: AddonModAssignInputData,
    ): Awaitable<boolean>;

    isEmpty?(assign: AddonModAssignAssign, plugin: AddonModAssignPlugin): boolean;

    /** Whether the app can edit it on the current site. */
    isEnabledForEdit?(): Awaitable<boolean>;

    /** Reads what the plug-in shows, for later. Its files come from `getPluginFiles`. */
    prefetch?(
        assign: AddonModAssignAssign,
        submission: AddonModAssignSubmission,
        plugin: AddonModAssignPlugin,
        siteId?: string,
    ): Awaitable<unknown>;

    /**
     * Adds what the form holds to the data of the submission. Fails with a text for the user if it cannot be saved like this.
     *
     * @param offline Whether the data is stored, for `prepareSyncData` to send it. Otherwise it goes to the site as it is.
     */
    prepareSubmissionData?(
        assign: AddonModAssignAssign,
        submission: AddonModAssignSubmission,
        plugin: AddonModAssignPlugin,
        inputData: AddonModAssignInputData,
        pluginData: AddonModAssignPluginData,
        offline?: boolean,
        userId?: number,
        siteId?: string,
    ): Awaitable<unknown>;

    /**
     * Makes, of what was stored, what the site gets; without it that is sent as it is. It fails rather than leave anything out.
     *
     * @param once Keeps files from being uploaded again when what comes after them failed.
     */
    prepareSyncData?(
        assign: AddonModAssignAssign,
        submission: AddonModAssignSubmission,
        plugin: AddonModAssignPlugin,
        offlineData: AddonModAssignWaitingSubmission,
        pluginData: AddonModAssignPluginData,
        siteId?: string,
        once?: CoreOutboxSending<unknown>['once'],
    ): Awaitable<unknown>;
}
