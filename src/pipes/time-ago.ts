import { inject, Pipe, PipeTransform } from '@angular/core';

import { CoreTimeUtilsProvider } from '@providers/utils/time';

import { CorePassingTimePipe } from './passing-time-pipe';

/** How long ago a time in UNIX seconds was. */
@Pipe({ name: 'coreTimeAgo', pure: false })
export class CoreTimeAgoPipe extends CorePassingTimePipe implements PipeTransform {
    private readonly timeUtils = inject(CoreTimeUtilsProvider);

    protected format(seconds: number): string {
        return this.timeUtils.formatAgo(seconds);
    }
}
