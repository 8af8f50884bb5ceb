import { Directive, input } from '@angular/core';

import type { AddonModAssignAssign, AddonModAssignPlugin, AddonModAssignSubmission } from '../providers/records';

/** Base of the components that show, or edit, a plug-in of a submission. */
@Directive()
export abstract class AddonModAssignSubmissionPluginComponent {
    readonly assign = input.required<AddonModAssignAssign>();
    readonly submission = input.required<AddonModAssignSubmission>();
    readonly plugin = input.required<AddonModAssignPlugin>();
    /** Settings of the plug-in, by name. */
    readonly configs = input<Record<string, string>>({});
    /** Whether it stands in the form of the submission. It stays what it was at first. */
    readonly edit = input(false);
    /** Whether what is edited may wait for a connection. */
    readonly allowOffline = input(false);

    /** Makes old what the component has read of the site. */
    invalidate(): Promise<unknown> {
        return Promise.resolve();
    }
}
