import { inject } from '@angular/core';

import type { CoreWSExternalFile } from '@providers/ws/records';

import { AddonModAssignProvider } from '../providers/assign';
import type { AddonModAssignAssign, AddonModAssignPlugin, AddonModAssignSubmission } from '../providers/records';
import type { AddonModAssignFeedbackHandler } from './feedback-handler';

/** Base of the handlers for feedback that consists of files, which the app only shows. */
export abstract class AddonModAssignFeedbackFilesHandler implements AddonModAssignFeedbackHandler {
    abstract readonly name: string;
    abstract readonly type: string;

    private readonly assignments = inject(AddonModAssignProvider);

    isEnabled(): boolean {
        return true;
    }

    getComponent() {
        return import('../components/feedback-files/feedback-files').then((m) => m.AddonModAssignFeedbackFilesComponent);
    }

    getPluginFiles(
        _assign: AddonModAssignAssign,
        _submission: AddonModAssignSubmission,
        plugin: AddonModAssignPlugin,
    ): CoreWSExternalFile[] {
        return this.assignments.getSubmissionPluginAttachments(plugin);
    }
}
