import { inject, Service } from '@angular/core';

import { CoreSite } from '@providers/site';
import { CoreFilterDefaultHandler } from '@providers/filter/default-filter';
import { CoreFilterRecord, CoreFilterTextOptions } from '@providers/filter/records';
import { CoreTextUtilsProvider } from '@providers/utils/text';

/** Keeps one language of texts that hold several. */
@Service()
export class AddonFilterMultilangHandler extends CoreFilterDefaultHandler {
    override name = 'AddonFilterMultilangHandler';
    override filterName = 'multilang';
    readonly needsMarks = true;

    private readonly textUtils = inject(CoreTextUtilsProvider);

    override filter(text: string, _filter: CoreFilterRecord, _options: CoreFilterTextOptions): Promise<string> {
        return this.textUtils.treatMultilangTags(text);
    }

    /** Newer sites have done it already, unless they were asked for the text as it is. */
    override shouldBeApplied(options: CoreFilterTextOptions, site?: CoreSite): boolean {
        return !!options.wsNotFiltered || (!!site && !site.isVersionGreaterEqualThan('3.7'));
    }
}
