import { inject, Injector } from '@angular/core';

import { CoreBlockOnlyTitleComponent } from '@core/block/components/only-title-block/only-title-block';
import { CoreBlockPreRenderedComponent } from '@core/block/components/pre-rendered-block/pre-rendered-block';
import { CoreBlockDelegate, CoreBlockHandler } from '@core/block/providers/delegate';
import type { CoreBlockHandlerData, CoreCourseBlock } from '@core/block/providers/records';
import { CoreLoggerProvider } from '@providers/logger';

import { CoreSitePluginsBaseHandler } from './base-handler';
import { getPluginPageParams } from './plugin-page';

/** A type of block. */
export class CoreSitePluginsBlockHandler extends CoreSitePluginsBaseHandler implements CoreBlockHandler {
    readonly blockName = this.origin.key;

    private readonly delegate = inject(CoreBlockDelegate);
    private readonly logger = inject(CoreLoggerProvider).getInstance('CoreSitePluginsBlockHandler');
    /** Blocks that another type shows. Types that name each other would ask in a circle, for ever. */
    private readonly handedOn = new WeakSet<CoreCourseBlock>();

    async getDisplayData(
        injector: Injector,
        block: CoreCourseBlock,
        contextLevel: string,
        instanceId: number,
    ): Promise<CoreBlockHandlerData> {
        const { title, schema } = this.origin;
        const data = { title, class: schema.displaydata?.class || `block_${block.name}` };

        if (schema.displaydata?.type === 'title') {
            const args = { contextlevel: contextLevel, instanceid: instanceId };

            return {
                ...data,
                component: CoreBlockOnlyTitleComponent,
                link: 'CoreSitePluginsPluginPage',
                linkParams: getPluginPageParams(this.origin, args),
            };
        }
        if (schema.displaydata?.type === 'prerendered') {
            return { ...data, component: CoreBlockPreRenderedComponent };
        }
        if (schema.fallback && !schema.method) {
            return { ...data, ...(await this.getFallback(schema.fallback, injector, block, contextLevel, instanceId)) };
        }
        const { CoreSitePluginsBlockComponent } = await import('../../components/block/block');

        return { ...data, component: CoreSitePluginsBlockComponent };
    }

    private async getFallback(
        fallback: string,
        injector: Injector,
        block: CoreCourseBlock,
        contextLevel: string,
        instanceId: number,
    ): Promise<Pick<CoreBlockHandlerData, 'component' | 'componentData'>> {
        const { name } = block;
        // The component that shows it looks for the type that it knows.
        block.name = fallback;
        const isCircle = this.handedOn.has(block);
        this.handedOn.add(block);
        const data = isCircle ? undefined : await this.delegate.getBlockDisplayData(injector, block, contextLevel, instanceId);
        if (!data) {
            this.logger.error(`Error using fallback "${fallback}" for block "${name}", maybe it doesn't exist or isn't enabled.`);
            throw new Error(`There is no block '${fallback}'.`);
        }
        this.logger.debug(`Using fallback "${fallback}" for block "${name}"`);

        return { component: data.component, componentData: data.componentData };
    }
}
