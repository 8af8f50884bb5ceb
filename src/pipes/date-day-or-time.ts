import { inject, Pipe, PipeTransform } from '@angular/core';
import { TranslateService } from '@ngx-translate/core';
import dayjs from 'dayjs';

import { CoreTimeUtilsProvider } from '@providers/utils/time';

import { CorePassingTimePipe } from './passing-time-pipe';

/** A time in UNIX seconds: the time of day for today, the weekday for the days around it, else the date. */
@Pipe({ name: 'coreDateDayOrTime', pure: false })
export class CoreDateDayOrTimePipe extends CorePassingTimePipe implements PipeTransform {
    private readonly timeUtils = inject(CoreTimeUtilsProvider);
    private readonly translate = inject(TranslateService);

    protected format(seconds: number): string {
        const date = dayjs(seconds * 1000);
        // Days can have 23 or 25 hours.
        const daysAhead = Math.round(date.startOf('day').diff(dayjs().startOf('day'), 'day', true));
        if (daysAhead === 0) {
            return this.timeUtils.userDate(date.valueOf(), 'core.strftimetime');
        }
        if (daysAhead < 0 && daysAhead > -7) {
            return date.format(this.translate.instant('core.dflastweekdate'));
        }

        return date.format(daysAhead > 0 && daysAhead < 7 ? 'dddd LT' : this.getPattern('core.strftimedatefullshort'));
    }

    private getPattern(key: string): string {
        return this.timeUtils.convertPHPToMoment(this.translate.instant(key));
    }
}
