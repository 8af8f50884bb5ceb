import { Directive, inject, input } from '@angular/core';

import { CoreModals } from '@navigation/modals';
import { CoreAppProvider } from '@providers/app';

import type { AddonModAssignAssign, AddonModAssignPlugin, AddonModAssignSubmission } from '../providers/records';
import type { AddonModAssignInputData } from './submission-handler';

/** Base of the components that show, or edit, a plug-in of the feedback to a submission. */
@Directive()
export abstract class AddonModAssignFeedbackPluginComponentBase {
    readonly assign = input.required<AddonModAssignAssign>();
    readonly submission = input<AddonModAssignSubmission>();
    readonly plugin = input.required<AddonModAssignPlugin>();
    /** Of the student, or the blind id. */
    readonly userId = input.required<number>();
    /** Settings of the plug-in, by name. */
    readonly configs = input<Record<string, string>>({});
    /** Whether the user may change this feedback. */
    readonly canEdit = input(false);
    /** Whether it stands in the form that changes it. It stays what it was at first. */
    readonly edit = input(false);

    private readonly app = inject(CoreAppProvider);
    private readonly modals = inject(CoreModals);

    /** Makes old what the component has read of the site. */
    invalidate(): Promise<unknown> {
        return Promise.resolve();
    }

    /**
     * Lets the grader change this feedback. Gives nothing if they went back, or may not do it.
     *
     * @param read Gives the plug-in as the form is to begin with it, if that is not as it is shown. The form waits for it.
     * @param save Keeps what the form holds. The form stays until that is done, so that no grade is given without it.
     */
    protected async editFeedback(
        read?: () => Promise<AddonModAssignPlugin>,
        save?: (inputData: AddonModAssignInputData) => Promise<void>,
    ): Promise<AddonModAssignInputData | undefined> {
        if (!this.canEdit()) {
            return undefined;
        }

        const [assign, submission, plugin, userId] = [this.assign(), this.submission(), this.plugin(), this.userId()];
        const params = { assign, submission, plugin, userId, read, save };
        // The work that it is about can still be read.
        const beside = this.app.isWide() ? { lateral: true, beside: true } : {};

        return this.modals.open('AddonModAssignEditFeedbackModalPage', params, beside);
    }
}
