import { inject, Pipe, PipeTransform } from '@angular/core';
import { TranslateService } from '@ngx-translate/core';
import dayjs, { Dayjs } from 'dayjs';

import { CoreLoggerProvider } from '@providers/logger';
import { CoreTimeUtilsProvider } from '@providers/utils/time';

import { CoreNumberInput, readNumber } from './number-input';

/** A time in UNIX seconds: the time of day for today, the weekday for the days around it, else the date. */
@Pipe({ name: 'coreDateDayOrTime' })
export class CoreDateDayOrTimePipe implements PipeTransform {
    private readonly logger = inject(CoreLoggerProvider).getInstance('CoreDateDayOrTimePipe');
    private readonly timeUtils = inject(CoreTimeUtilsProvider);
    private readonly translate = inject(TranslateService);

    transform(value: CoreNumberInput): string {
        const seconds = readNumber(value ?? NaN, this.logger);
        if (typeof seconds === 'string') {
            return seconds;
        }

        return Number.isNaN(seconds) ? '' : this.format(dayjs(seconds * 1000));
    }

    private format(date: Dayjs): string {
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
