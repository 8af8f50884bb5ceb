import { ChangeDetectionStrategy, Component, computed, inject, Injector, input, OnInit, signal, viewChild } from '@angular/core';
import { TranslatePipe } from '@ngx-translate/core';

import { CoreDynamicComponent } from '@components/dynamic-component/dynamic-component';
import { CoreLoadingComponent } from '@components/loading/loading';

import type { AddonModAssignPluginComponentType } from '../../classes/submission-handler';
import { AddonModAssignProvider } from '../../providers/assign';
import { AddonModAssignHelperProvider } from '../../providers/assign-helper';
import { AddonModAssignFeedbackDelegate } from '../../providers/feedback-delegate';
import type { AddonModAssignAssign, AddonModAssignPlugin, AddonModAssignSubmission } from '../../providers/records';
import { AddonModAssignPluginContentsComponent } from '../plugin-contents/plugin-contents';

/** Templates of sites write "false". */
const isTrue = (value: unknown): boolean => !!value && value !== 'false';

/**
 * Shows one plug-in of the feedback to a submission, or lets a grader edit it. What the app does not know is shown as text and files.
 */
@Component({
    selector: 'addon-mod-assign-feedback-plugin',
    template: `
        @if (pluginComponent(); as component) {
            <core-dynamic-component [component]="component" [data]="data()" />
        } @else if (!pluginLoaded()) {
            <core-loading [hideUntil]="false" />
        } @else if (named() && (text() || files().length)) {
            <addon-mod-assign-plugin-contents
                [assign]="assign()"
                [name]="plugin()!.name"
                [note]="notSupported() ? ('addon.mod_assign.feedbacknotsupported' | translate) : ''"
                [text]="text()"
                [files]="files()"
            />
        }
    `,
    changeDetection: ChangeDetectionStrategy.OnPush,
    imports: [AddonModAssignPluginContentsComponent, CoreDynamicComponent, CoreLoadingComponent, TranslatePipe],
})
export class AddonModAssignFeedbackPluginComponent implements OnInit {
    readonly assign = input.required<AddonModAssignAssign>();
    readonly submission = input<AddonModAssignSubmission>();
    readonly plugin = input<AddonModAssignPlugin>();
    /** Of the student, or the blind id. */
    readonly userId = input.required<number>();
    readonly canEdit = input(false, { transform: isTrue });
    readonly edit = input(false, { transform: isTrue });

    protected readonly pluginComponent = signal<AddonModAssignPluginComponentType | undefined>(undefined);
    protected readonly pluginLoaded = signal(false);
    protected readonly notSupported = signal(false);
    /** Whoever has the record, such as the form that edits it, uses this name too. A plug-in without one is not shown. */
    protected readonly named = computed(() => {
        const plugin = this.plugin();
        const name = plugin && this.delegate.getPluginName(plugin);

        return name ? Object.assign(plugin, { name }) : undefined;
    });
    protected readonly text = computed(() => this.assignments.getSubmissionPluginText(this.plugin()!));
    protected readonly files = computed(() => this.assignments.getSubmissionPluginAttachments(this.plugin()!));
    protected readonly data = computed(() => ({
        assign: this.assign(),
        submission: this.submission(),
        plugin: this.named() ?? this.plugin(),
        userId: this.userId(),
        configs: this.helper.getPluginConfig(this.assign(), 'assignfeedback', this.plugin()?.type ?? ''),
        edit: this.edit(),
        // The form that allows it may come later.
        canEdit: this.canEdit(),
    }));

    private readonly assignments = inject(AddonModAssignProvider);
    private readonly delegate = inject(AddonModAssignFeedbackDelegate);
    private readonly dynamic = viewChild(CoreDynamicComponent);
    private readonly helper = inject(AddonModAssignHelperProvider);
    private readonly injector = inject(Injector);

    async ngOnInit(): Promise<void> {
        const plugin = this.named();
        if (plugin) {
            const component = await this.delegate.getComponentForPlugin(this.injector, plugin).catch(() => undefined);
            if (!component) {
                this.notSupported.set(!this.delegate.isPluginSupported(plugin.type));
            }
            this.pluginComponent.set(component);
        }
        this.pluginLoaded.set(true);
    }

    /** Makes old what the plug-in has read of the site. */
    async invalidate(): Promise<void> {
        await this.dynamic()?.callComponentFunction('invalidate');
    }
}
