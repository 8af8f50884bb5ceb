import { ChangeDetectionStrategy, Component, computed, inject, input } from '@angular/core';

import type { AddonModAssignAssign, AddonModAssignPlugin, AddonModAssignSubmission } from '@addon/mod/assign/providers/records';
import { AddonModAssignSubmissionDelegate } from '@addon/mod/assign/providers/submission-delegate';
import { CoreCompileHtmlComponent } from '@core/compile/components/compile-html/compile-html';
import { COMPILE_INIT_TEMPLATE, CoreSitePluginsCompileInitComponent } from '@core/siteplugins/classes/compile-init-component';

/** A part of what students hand in, of a type that a plug-in brings. While it is edited it stands in a form. */
@Component({
    selector: 'core-site-plugins-assign-submission',
    template: COMPILE_INIT_TEMPLATE,
    changeDetection: ChangeDetectionStrategy.OnPush,
    imports: [CoreCompileHtmlComponent],
})
export class CoreSitePluginsAssignSubmissionComponent extends CoreSitePluginsCompileInitComponent {
    readonly assign = input<AddonModAssignAssign>();
    readonly submission = input<AddonModAssignSubmission>();
    readonly plugin = input<AddonModAssignPlugin>();
    /** Settings that the plug-in has in this assignment. */
    readonly configs = input<Record<string, string>>();
    readonly edit = input<boolean>();
    readonly allowOffline = input<boolean>();

    protected readonly inputs = computed(() => ({
        assign: this.assign(),
        submission: this.submission(),
        plugin: this.plugin(),
        configs: this.configs(),
        edit: this.edit(),
        allowOffline: this.allowOffline(),
    }));
    /** Nobody loses what they write. The app gives the plug-in another name. */
    protected override readonly shown = computed(() => (this.edit() ? '' : JSON.stringify({ ...this.plugin(), name: '' })));
    protected readonly handlerName = computed(() => this.delegate.getHandlerName(this.plugin()?.type ?? ''));

    private readonly delegate = inject(AddonModAssignSubmissionDelegate);
}
