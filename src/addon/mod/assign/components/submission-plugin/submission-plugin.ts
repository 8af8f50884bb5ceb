import { ChangeDetectionStrategy, Component, inject, Injector, input, OnInit, signal, viewChild } from '@angular/core';

import { CoreDynamicComponent } from '@components/dynamic-component/dynamic-component';
import { CoreLoadingComponent } from '@components/loading/loading';
import type { CoreWSExternalFile } from '@providers/ws/records';

import type { AddonModAssignPluginComponentType } from '../../classes/submission-handler';
import { AddonModAssignProvider } from '../../providers/assign';
import { AddonModAssignHelperProvider } from '../../providers/assign-helper';
import type { AddonModAssignAssign, AddonModAssignPlugin, AddonModAssignSubmission } from '../../providers/records';
import { AddonModAssignSubmissionDelegate } from '../../providers/submission-delegate';
import { AddonModAssignPluginContentsComponent } from '../plugin-contents/plugin-contents';

/** Shows one plug-in of a submission, or lets the student edit it. What the app does not know is shown as text and files. */
@Component({
    selector: 'addon-mod-assign-submission-plugin',
    template: `
        @if (pluginComponent(); as component) {
            <core-dynamic-component [component]="component" [data]="data" />
        } @else if (!loaded()) {
            <core-loading [hideUntil]="false" />
        } @else if (text() || files().length) {
            <addon-mod-assign-plugin-contents [assign]="assign()" [name]="plugin().name" [text]="text()" [files]="files()" />
        }
    `,
    changeDetection: ChangeDetectionStrategy.OnPush,
    imports: [AddonModAssignPluginContentsComponent, CoreDynamicComponent, CoreLoadingComponent],
})
export class AddonModAssignSubmissionPluginComponent implements OnInit {
    readonly assign = input.required<AddonModAssignAssign>();
    readonly submission = input.required<AddonModAssignSubmission>();
    readonly plugin = input.required<AddonModAssignPlugin>();
    readonly edit = input(false);
    readonly allowOffline = input(false);

    protected readonly pluginComponent = signal<AddonModAssignPluginComponentType | undefined>(undefined);
    protected readonly loaded = signal(false);
    protected readonly text = signal('');
    protected readonly files = signal<CoreWSExternalFile[]>([]);
    protected data: Record<string, unknown> = {};

    private readonly assignments = inject(AddonModAssignProvider);
    private readonly delegate = inject(AddonModAssignSubmissionDelegate);
    private readonly dynamic = viewChild(CoreDynamicComponent);
    private readonly helper = inject(AddonModAssignHelperProvider);
    private readonly injector = inject(Injector);

    async ngOnInit(): Promise<void> {
        const [assign, plugin, edit] = [this.assign(), this.plugin(), this.edit()];
        plugin.name = this.delegate.getPluginName(plugin) ?? plugin.type;
        this.data = {
            assign,
            submission: this.submission(),
            plugin,
            configs: this.helper.getPluginConfig(assign, 'assignsubmission', plugin.type),
            edit,
            allowOffline: this.allowOffline(),
        };
        const component = await this.delegate.getComponentForPlugin(this.injector, plugin, edit).catch(() => undefined);
        if (!component && !edit) {
            this.text.set(this.assignments.getSubmissionPluginText(plugin));
            this.files.set(this.assignments.getSubmissionPluginAttachments(plugin));
        }
        this.pluginComponent.set(component);
        this.loaded.set(true);
    }

    /** Makes old what the plug-in has read of the site. */
    async invalidate(): Promise<void> {
        await this.dynamic()?.callComponentFunction('invalidate');
    }
}
