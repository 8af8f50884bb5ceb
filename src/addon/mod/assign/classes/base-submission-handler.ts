import type { TranslateService } from '@ngx-translate/core';

import type { CoreWSExternalFile } from '@providers/ws/records';

import type {
    AddonModAssignAssign,
    AddonModAssignPlugin,
    AddonModAssignPluginData,
    AddonModAssignSubmission,
} from '../providers/records';
import { getTranslatedPluginName } from './plugin-name';
import type {
    AddonModAssignPluginComponentType,
    AddonModAssignSubmissionHandler,
    AddonModAssignWaitingSubmission,
    Awaitable,
} from './submission-handler';

/**
 * Answers for plug-ins of which nothing is known but their name. Handlers that are made while the app runs, for the plug-ins of a
 * site, put operations of their own in the place of these.
 */
export class AddonModAssignBaseSubmissionHandler implements AddonModAssignSubmissionHandler {
    name = 'AddonModAssignBaseSubmissionHandler';
    type = 'base';

    constructor(protected readonly translate: TranslateService) {}

    canEditOffline(): Awaitable<boolean> {
        return false;
    }

    clearTmpData(): Awaitable<unknown> {
        return undefined;
    }

    copySubmissionData(): Awaitable<unknown> {
        return undefined;
    }

    deleteOfflineData(): Awaitable<unknown> {
        return undefined;
    }

    getComponent(): Awaitable<AddonModAssignPluginComponentType | undefined> {
        return undefined;
    }

    getPluginFiles(): Awaitable<CoreWSExternalFile[]> {
        return [];
    }

    getPluginName(plugin: AddonModAssignPlugin): string | undefined {
        return getTranslatedPluginName(this.translate, 'submission', plugin);
    }

    getSizeForCopy(): Awaitable<number> {
        return 0;
    }

    getSizeForEdit(): Awaitable<number> {
        return 0;
    }

    hasDataChanged(): Awaitable<boolean> {
        return false;
    }

    isEmpty(_assign: AddonModAssignAssign, { fileareas = [], editorfields = [] }: AddonModAssignPlugin): boolean {
        return !fileareas.some(({ files }) => files?.length) && !editorfields.some(({ text }) => text);
    }

    isEnabled(): Awaitable<boolean> {
        return true;
    }

    isEnabledForEdit(): Awaitable<boolean> {
        return false;
    }

    prefetch(): Awaitable<unknown> {
        return undefined;
    }

    prepareSubmissionData(): Awaitable<unknown> {
        return undefined;
    }

    /** What authors do not prepare for later, they have made as the site takes it. */
    prepareSyncData(
        _assign: AddonModAssignAssign,
        _submission: AddonModAssignSubmission,
        { type }: AddonModAssignPlugin,
        { plugindata, sources }: AddonModAssignWaitingSubmission,
        pluginData: AddonModAssignPluginData,
    ): Awaitable<unknown> {
        for (const name of sources?.[type] ?? []) {
            pluginData[name] = plugindata[name];
        }

        return undefined;
    }
}
