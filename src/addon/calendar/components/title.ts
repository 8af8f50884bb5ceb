import { inject, Pipe, PipeTransform } from '@angular/core';

import { CoreTextUtilsProvider } from '@providers/utils/text';

/** The name of an event as plain text. Only the events on screen need it, of hundreds in a month. */
@Pipe({ name: 'addonCalendarTitle' })
export class AddonCalendarTitlePipe implements PipeTransform {
    private readonly textUtils = inject(CoreTextUtilsProvider);

    transform(name: string): string {
        return this.textUtils.cleanTags(name, true);
    }
}
