import { Service, ViewContainerRef } from '@angular/core';

import { CoreSite } from '../site';

import type { CoreFilterHandler } from './delegate';
import { CoreFilterRecord, CoreFilterTextOptions } from './records';

/** Leaves everything as it is. Handlers of filters extend it, and do what is their own. */
@Service()
export class CoreFilterDefaultHandler implements CoreFilterHandler {
    name = 'CoreFilterDefaultHandler';
    filterName = 'default';

    isEnabled(): boolean | Promise<boolean> {
        return true;
    }

    filter(text: string, _filter: CoreFilterRecord, _options: CoreFilterTextOptions, _siteId?: string): string | Promise<string> {
        return text;
    }

    handleHtml(
        _container: HTMLElement,
        _filter: CoreFilterRecord,
        _options: CoreFilterTextOptions,
        _viewContainerRef: ViewContainerRef,
        _component?: string,
        _componentId?: string | number,
        _siteId?: string,
    ): void | Promise<void> {}

    shouldBeApplied(_options: CoreFilterTextOptions, _site?: CoreSite): boolean {
        return true;
    }
}
