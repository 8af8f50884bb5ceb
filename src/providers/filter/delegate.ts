import { inject, Service, ViewContainerRef } from '@angular/core';

import { CoreDelegate, CoreDelegateHandler } from '../delegate';
import { CoreSite } from '../site';

import { CoreFilterDefaultHandler } from './default-filter';
import { CoreFilterRecord, CoreFilterTextOptions } from './records';

/** Does in the app what a filter of the site does to texts. */
export interface CoreFilterHandler extends CoreDelegateHandler {
    /** The site's name of the filter. */
    filterName: string;
    /**
     * Whether it does nothing to a text in which there are only words, paragraphs and emphasis: no other tags, nor the signs that formulas
     * and the like begin with.
     */
    needsMarks?: boolean;
    filter(text: string, filter: CoreFilterRecord, options: CoreFilterTextOptions, siteId?: string): string | Promise<string>;
    /** Treats the text in its place. A screen may still hold that back, and then it has no size: `whenInPage` waits for it. */
    handleHtml(
        container: HTMLElement,
        filter: CoreFilterRecord,
        options: CoreFilterTextOptions,
        viewContainerRef: ViewContainerRef,
        component?: string,
        componentId?: string | number,
        siteId?: string,
    ): void | Promise<void>;
    shouldBeApplied(options: CoreFilterTextOptions, site?: CoreSite): boolean;
}

/** Runs texts through the handlers of the filters that are on. */
@Service()
export class CoreFilterDelegate extends CoreDelegate<CoreFilterHandler> {
    protected override readonly handlerNameProperty = 'filterName';
    protected override readonly featurePrefix = 'CoreFilterDelegate_';
    protected override readonly defaultHandler = inject(CoreFilterDefaultHandler);

    constructor() {
        super('CoreFilterDelegate');
    }

    /** Whether texts need no filters that hold nothing but words, paragraphs and emphasis. */
    needsMarks(): boolean {
        return Object.values(this.handlers).every((handler) => handler.needsMarks);
    }

    /** A handler that fails leaves the text as it was. */
    async filterText(
        text: string,
        filters: CoreFilterRecord[] = [],
        options: CoreFilterTextOptions = {},
        skipFilters?: string[],
        siteId?: string,
    ): Promise<string> {
        let result = text;
        for (const [filter, handler] of await this.select(filters, options, skipFilters, siteId)) {
            try {
                result = await handler.filter(result, filter, options, siteId);
            } catch (error) {
                this.logger.error(`Error applying filter${filter.filter}`, error);
            }
        }

        // The mark has done its work, and is no valid tag.
        return result.replace(/<\/?nolink>/gi, '');
    }

    async handleHtml(
        container: HTMLElement,
        filters: CoreFilterRecord[],
        viewContainerRef: ViewContainerRef,
        options: CoreFilterTextOptions = {},
        skipFilters?: string[],
        component?: string,
        componentId?: string | number,
        siteId?: string,
    ): Promise<void> {
        for (const [filter, handler] of await this.select(filters, options, skipFilters, siteId)) {
            try {
                await handler.handleHtml(container, filter, options, viewContainerRef, component, componentId, siteId);
            } catch (error) {
                this.logger.error(`Error handling HTML${filter.filter}`, error);
            }
        }
    }

    /** A filter, switched on, for each enabled handler: for sites that cannot tell which they have. */
    getEnabledFilters(contextLevel: string, instanceId: number): CoreFilterRecord[] {
        return Object.values(this.enabledHandlers).map((handler) => ({
            contextid: -1,
            contextlevel: contextLevel,
            instanceid: instanceId,
            filter: handler.filterName,
            inheritedstate: 1,
            localstate: 1,
        }));
    }

    /** Whether any of the filters has something to do in the app. */
    async shouldBeApplied(filters: CoreFilterRecord[], options: CoreFilterTextOptions, site?: CoreSite): Promise<boolean> {
        await this.handlersInitPromise;

        return filters.some((filter) => this.shouldFilterBeApplied(filter, options, site));
    }

    isEnabledAndShouldApply(
        { filter, localstate, inheritedstate }: CoreFilterRecord,
        options: CoreFilterTextOptions,
        site?: CoreSite,
        skipFilters: string[] = [],
    ): boolean {
        const isOff = localstate === -1 || (localstate === 0 && inheritedstate === -1);

        return !isOff && this.shouldFilterBeApplied({ filter }, options, site) && !skipFilters.includes(filter);
    }

    shouldFilterBeApplied(
        { filter }: Pick<CoreFilterRecord, 'filter'>,
        options: CoreFilterTextOptions,
        site?: CoreSite,
    ): boolean {
        return !!this.getHandler(filter, true)?.shouldBeApplied(options, site);
    }

    /** All are chosen before the first one runs. */
    private async select(
        filters: CoreFilterRecord[],
        options: CoreFilterTextOptions,
        skipFilters?: string[],
        siteId?: string,
    ): Promise<[CoreFilterRecord, CoreFilterHandler][]> {
        await this.handlersInitPromise;
        const site = await this.sitesProvider.getSite(siteId);

        return filters
            .filter((filter) => this.isEnabledAndShouldApply(filter, options, site, skipFilters))
            .map((filter) => [filter, this.getHandler(filter.filter, true)!]);
    }
}
