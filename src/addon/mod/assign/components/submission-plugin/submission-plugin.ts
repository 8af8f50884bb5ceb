import { ChangeDetectionStrategy, Component, computed, inject, Injector, input, OnInit, signal, viewChild } from '@angular/core';

import { CoreDynamicComponent } from '@components/dynamic-component/dynamic-component';
import { CoreLoadErrorComponent } from '@components/load-error/load-error';
import { CoreLoadingComponent } from '@components/loading/loading';
import { CoreContentScreen, CoreReads } from '@navigation/screen';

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
            <core-dynamic-component [component]="component" [data]="data()" />
        } @else if (screen.loadError()) {
            <core-load-error inline [message]="screen.loadError()" (retry)="$event(load())" />
        } @else if (!loaded()) {
            <core-loading [hideUntil]="false" />
        } @else if (text() || files().length) {
            <addon-mod-assign-plugin-contents [assign]="assign()" [name]="data().plugin.name" [text]="text()" [files]="files()" />
        }
    `,
    changeDetection: ChangeDetectionStrategy.OnPush,
    imports: [AddonModAssignPluginContentsComponent, CoreDynamicComponent, CoreLoadErrorComponent, CoreLoadingComponent],
})
export class AddonModAssignSubmissionPluginComponent implements OnInit {
    readonly assign = input.required<AddonModAssignAssign>();
    readonly submission = input.required<AddonModAssignSubmission>();
    readonly plugin = input.required<AddonModAssignPlugin>();
    readonly edit = input(false);
    readonly allowOffline = input(false);

    protected readonly pluginComponent = signal<AddonModAssignPluginComponentType | undefined>(undefined);
    readonly loaded = signal(false);
    protected readonly text = computed(() => this.assignments.getSubmissionPluginText(this.plugin()));
    protected readonly files = computed(() => this.assignments.getSubmissionPluginAttachments(this.plugin()));
    protected readonly data = computed(() => {
        const [assign, plugin] = [this.assign(), this.plugin()];
        plugin.name = this.delegate.getPluginName(plugin) ?? plugin.type;

        return {
            assign,
            submission: this.submission(),
            plugin,
            configs: this.helper.getPluginConfig(assign, 'assignsubmission', plugin.type),
            edit: this.edit(),
            allowOffline: this.allowOffline(),
        };
    });

    private readonly assignments = inject(AddonModAssignProvider);
    private readonly delegate = inject(AddonModAssignSubmissionDelegate);
    private readonly dynamic = viewChild(CoreDynamicComponent);
    private readonly helper = inject(AddonModAssignHelperProvider);
    private readonly injector = inject(Injector);
    protected readonly screen = new CoreContentScreen(() => this.load());

    ngOnInit(): Promise<void> {
        return this.load();
    }

    /** Makes old what the plug-in has read of the site. */
    async invalidate(): Promise<void> {
        await this.dynamic()?.callComponentFunction('invalidate');
    }

    @CoreReads()
    async load(): Promise<void> {
        const [plugin, edit] = [this.plugin(), this.edit()];
        try {
            this.pluginComponent.set(await this.delegate.getComponentForPlugin(this.injector, plugin, edit));
        } catch {
            if (edit) {
                // In a dead spot its code has not come. What the student wrote before must not look as if it were gone.
                this.screen.showLoadError(undefined, 'core.networkerrormsg');

                return;
            }
        }
        this.loaded.set(true);
    }
}
