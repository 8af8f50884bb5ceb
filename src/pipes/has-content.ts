import { inject, Pipe, PipeTransform } from '@angular/core';

import { CoreTextUtilsProvider } from '@providers/utils/text';

/** Whether there is anything to see in a text of a site: editors leave an empty paragraph where somebody took the text out. */
@Pipe({ name: 'coreHasContent' })
export class CoreHasContentPipe implements PipeTransform {
    private readonly textUtils = inject(CoreTextUtilsProvider);

    transform(html: string | null | undefined): boolean {
        return !this.textUtils.htmlIsBlank(html);
    }
}
