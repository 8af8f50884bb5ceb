import { ChangeDetectionStrategy, Component, computed, inject, viewChild } from '@angular/core';

import { CoreBlockBaseComponent } from '@core/block/classes/base-block-component';
import { CoreBlockDelegate } from '@core/block/providers/delegate';

import { CoreSitePluginsProvider } from '../../providers/siteplugins';
import { CoreSitePluginsPluginContentComponent } from '../plugin-content/plugin-content';

/** A block that a plug-in brings: all of it, its title too, comes from its template. */
@Component({
    selector: 'core-site-plugins-block',
    template: `
        @if (handler(); as shown) {
            @if (shown.handlerSchema.method) {
                <core-site-plugins-plugin-content
                    [component]="shown.plugin.component"
                    [method]="shown.handlerSchema.method"
                    [args]="args()"
                    [initResult]="shown.initResult"
                />
            }
        }
    `,
    changeDetection: ChangeDetectionStrategy.OnPush,
    imports: [CoreSitePluginsPluginContentComponent],
})
export class CoreSitePluginsBlockComponent extends CoreBlockBaseComponent {
    protected readonly handler = computed(() =>
        this.sitePlugins.getSitePluginHandler(this.delegate.getHandlerName(this.block().name)),
    );
    protected readonly args = computed(() => ({
        contextlevel: this.contextLevel(),
        instanceid: this.instanceId(),
        blockid: this.blockId(),
    }));

    private readonly blockId = computed(() => this.block().instanceid);
    private readonly content = viewChild(CoreSitePluginsPluginContentComponent);
    private readonly delegate = inject(CoreBlockDelegate);
    private readonly sitePlugins = inject(CoreSitePluginsProvider);

    constructor() {
        super('CoreSitePluginsBlockComponent');
    }

    override async invalidateContent(): Promise<void> {
        const { plugin, handlerSchema } = this.handler() ?? {};
        if (plugin && handlerSchema?.method) {
            await this.sitePlugins.invalidateContent(plugin.component, handlerSchema.method, this.args());
        }
    }

    protected override async fetchContent(refresh?: boolean): Promise<void> {
        if (refresh) {
            await this.content()?.refreshContent(false);
        }
    }
}
