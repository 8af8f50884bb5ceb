import { inject, Service } from '@angular/core';

import { CoreMainMenuHandler, CoreMainMenuHandlerData } from '@core/mainmenu/providers/delegate';
import { CoreUtilsProvider } from '@providers/utils/utils';

import { CoreTagProvider } from './tag';

/** The main menu's entry for the tags of the site. */
@Service()
export class CoreTagMainMenuHandler implements CoreMainMenuHandler {
    readonly name = 'CoreTag';
    readonly priority = 300;

    private readonly tags = inject(CoreTagProvider);
    private readonly utils = inject(CoreUtilsProvider);

    async isEnabled(): Promise<boolean> {
        // Sites have the functions also when their tags are switched off: only a request tells.
        return (await this.tags.areTagsAvailable()) && this.utils.promiseWorks(this.tags.getTagCollections());
    }

    getDisplayData(): CoreMainMenuHandlerData {
        return { icon: 'pricetags', title: 'core.tag.tags', page: 'CoreTagSearchPage', class: 'core-tag-search-handler' };
    }
}
