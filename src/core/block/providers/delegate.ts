import { inject, Injector, Service } from '@angular/core';
import { Observable, Subject } from 'rxjs';

import { CoreDelegate, CoreDelegateHandler } from '@providers/delegate';
import { CoreSite } from '@providers/site';

import { CoreBlockDefaultHandler } from './default-block-handler';
import { CoreBlockHandlerData, CoreCourseBlock } from './records';

/** Shows one type of block. Most extend `CoreBlockBaseHandler`. */
export interface CoreBlockHandler extends CoreDelegateHandler {
    /** The type of block. */
    blockName: string;
    /**
     * Gives nothing for a block that is not to be shown.
     *
     * @param injector Of the block's place on the screen.
     * @param contextLevel Where the block stands: "course", or "user" for the dashboard.
     * @param instanceId Which course or user that is.
     */
    getDisplayData?(
        injector: Injector,
        block: CoreCourseBlock,
        contextLevel: string,
        instanceId: number,
    ): CoreBlockHandlerData | undefined | Promise<CoreBlockHandlerData | undefined>;
}

/** Knows which blocks the app can show on the current site. */
@Service()
export class CoreBlockDelegate extends CoreDelegate<CoreBlockHandler> {
    protected override readonly handlerNameProperty = 'blockName';
    protected override readonly featurePrefix = 'CoreBlockDelegate_';
    protected override readonly defaultHandler = inject(CoreBlockDefaultHandler);

    private readonly blocksUpdate = new Subject<void>();
    /** Tells when it has been worked out anew which blocks can be shown. */
    readonly blocksUpdateObservable: Observable<void> = this.blocksUpdate.asObservable();

    constructor() {
        super('CoreBlockDelegate');
    }

    areBlocksDisabledInSite(site = this.sitesProvider.getCurrentSite()): boolean {
        return site?.isFeatureDisabled('NoDelegate_SiteBlocks') ?? false;
    }

    areBlocksDisabledInCourses(site = this.sitesProvider.getCurrentSite()): boolean {
        return site?.isFeatureDisabled('NoDelegate_CourseBlocks') ?? false;
    }

    async areBlocksDisabled(siteId?: string): Promise<boolean> {
        return this.areBlocksDisabledInSite(await this.sitesProvider.getSite(siteId));
    }

    async getBlockDisplayData(
        injector: Injector,
        block: CoreCourseBlock,
        contextLevel: string,
        instanceId: number,
    ): Promise<CoreBlockHandlerData | undefined> {
        return this.executeFunctionOnEnabled(block.name, 'getDisplayData', [injector, block, contextLevel, instanceId]);
    }

    hasSupportedBlock(blocks: readonly CoreCourseBlock[] = []): boolean {
        return blocks.some(({ name }) => this.isBlockSupported(name));
    }

    isBlockSupported(name: string): boolean {
        return this.hasHandler(name, true);
    }

    protected override isFeatureDisabled(handler: CoreBlockHandler, site: CoreSite): boolean {
        return this.areBlocksDisabledInSite(site) || super.isFeatureDisabled(handler, site);
    }

    protected override updateData(): void {
        this.blocksUpdate.next();
    }
}
