import type { TranslateService } from '@ngx-translate/core';

import type { CoreWSExternalFile } from '@providers/ws/records';

import type { AddonModAssignPlugin, AddonModAssignPluginData } from '../providers/records';
import type { AddonModAssignFeedbackHandler } from './feedback-handler';
import { getTranslatedPluginName } from './plugin-name';
import type { AddonModAssignPluginComponentType, Awaitable } from './submission-handler';

/** The same as `AddonModAssignBaseSubmissionHandler`, for feedback. */
export class AddonModAssignBaseFeedbackHandler implements AddonModAssignFeedbackHandler {
    name = 'AddonModAssignBaseFeedbackHandler';
    type = 'base';

    constructor(protected readonly translate: TranslateService) {}

    discardDraft(): Awaitable<unknown> {
        return undefined;
    }

    getComponent(): Awaitable<AddonModAssignPluginComponentType | undefined> {
        return undefined;
    }

    getDraft(): Awaitable<AddonModAssignPluginData | undefined> {
        return undefined;
    }

    getPluginFiles(): Awaitable<CoreWSExternalFile[]> {
        return [];
    }

    getPluginName(plugin: AddonModAssignPlugin): string | undefined {
        return getTranslatedPluginName(this.translate, 'feedback', plugin);
    }

    hasDataChanged(): Awaitable<boolean> {
        return false;
    }

    isEnabled(): Awaitable<boolean> {
        return true;
    }

    prefetch(): Awaitable<unknown> {
        return undefined;
    }

    prepareFeedbackData(): Awaitable<unknown> {
        return undefined;
    }

    saveDraft(): Awaitable<unknown> {
        return undefined;
    }
}
