import { ChangeDetectionStrategy, Component, computed, inject } from '@angular/core';

import { AddonModAssignFeedbackPluginComponentBase } from '../../classes/feedback-plugin-component';
import { AddonModAssignProvider } from '../../providers/assign';
import { AddonModAssignPluginContentsComponent } from '../plugin-contents/plugin-contents';

/** Feedback that consists of files. They can only be changed in a browser. */
@Component({
    selector: 'addon-mod-assign-feedback-files',
    template: `
        @if (files().length) {
            <addon-mod-assign-plugin-contents [assign]="assign()" [name]="plugin().name" [files]="files()" />
        }
    `,
    changeDetection: ChangeDetectionStrategy.OnPush,
    imports: [AddonModAssignPluginContentsComponent],
})
export class AddonModAssignFeedbackFilesComponent extends AddonModAssignFeedbackPluginComponentBase {
    private readonly assignments = inject(AddonModAssignProvider);

    protected readonly files = computed(() => this.assignments.getSubmissionPluginAttachments(this.plugin()));
}
