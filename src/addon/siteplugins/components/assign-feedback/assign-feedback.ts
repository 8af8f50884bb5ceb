import { ChangeDetectionStrategy, Component, computed, inject, input } from '@angular/core';

import { AddonModAssignFeedbackDelegate } from '@addon/mod/assign/providers/feedback-delegate';
import type { AddonModAssignAssign, AddonModAssignPlugin, AddonModAssignSubmission } from '@addon/mod/assign/providers/records';
import { CoreCompileHtmlComponent } from '@core/compile/components/compile-html/compile-html';
import { COMPILE_INIT_TEMPLATE, CoreSitePluginsCompileInitComponent } from '@core/siteplugins/classes/compile-init-component';

/** A part of what graders give back, of a type that a plug-in brings. While it is edited it stands in a form. */
@Component({
    selector: 'core-site-plugins-assign-feedback',
    template: COMPILE_INIT_TEMPLATE,
    changeDetection: ChangeDetectionStrategy.OnPush,
    imports: [CoreCompileHtmlComponent],
})
export class CoreSitePluginsAssignFeedbackComponent extends CoreSitePluginsCompileInitComponent {
    readonly assign = input<AddonModAssignAssign>();
    readonly submission = input<AddonModAssignSubmission>();
    readonly plugin = input<AddonModAssignPlugin>();
    /** Of the student, or the blind id. */
    readonly userId = input<number>();
    /** Settings that the plug-in has in this assignment. */
    readonly configs = input<Record<string, string>>();
    readonly canEdit = input<boolean>();
    readonly edit = input<boolean>();

    protected readonly inputs = computed(() => ({
        assign: this.assign(),
        submission: this.submission(),
        plugin: this.plugin(),
        userId: this.userId(),
        configs: this.configs(),
        edit: this.edit(),
        canEdit: this.canEdit(),
    }));
    /** Nobody loses what they write. The app gives the plug-in another name. */
    protected override readonly shown = computed(() => (this.edit() ? '' : JSON.stringify({ ...this.plugin(), name: '' })));
    protected readonly handlerName = computed(() => this.delegate.getHandlerName(this.plugin()?.type ?? ''));

    private readonly delegate = inject(AddonModAssignFeedbackDelegate);
}
