import { inject, Service } from '@angular/core';
import { TranslateService } from '@ngx-translate/core';
import dayjs, { Dayjs } from 'dayjs';

import { CorePassingTime } from '@providers/passing-time';
import { CoreTimeUtilsProvider } from '@providers/utils/time';
import { CoreConstants } from '@singletons/constants';

import { AddonCalendarEvent } from './records';

export interface AddonCalendarTimeOptions {
    /** How the user reads times; see `getCalendarTimeFormat`. */
    format: string;
    /** The day that the screen shows, in milliseconds: it need not be named. */
    seenDay?: number;
    /** Whether days may be called "today" or "tomorrow": so they are unless this says no. */
    useCommonWords?: boolean;
}

/** Writes when events take place. */
@Service()
export class AddonCalendarEventTimes {
    private readonly passingTime = inject(CorePassingTime);
    private readonly timeUtils = inject(CoreTimeUtilsProvider);
    private readonly translate = inject(TranslateService);

    /** Days and times in the device's own time, such as "Today, 10:00 » 11:30". */
    describe(
        { timestart, timeduration }: AddonCalendarEvent,
        { format, seenDay, useCommonWords }: AddonCalendarTimeOptions,
    ): string {
        const start = dayjs(timestart * 1000);
        const end = dayjs((timestart + (timeduration || 0)) * 1000);
        const time = (moment: Dayjs) => this.timeUtils.userDate(moment.valueOf(), format);
        const isSeen = (day: Dayjs) => seenDay !== undefined && day.isSame(seenDay, 'day');

        const fillsDay = start.isSame(start.startOf('day')) && end.isSame(start.add(1, 'day'));
        if (!start.isSame(end, 'day') && !fillsDay) {
            const describeEnd = (moment: Dayjs) =>
                isSeen(moment) ? time(moment) : this.join(this.getDayRepresentation(moment, false), time(moment));

            return `${describeEnd(start)} » ${describeEnd(end)}`;
        }

        const isWholeDay = fillsDay || timeduration === CoreConstants.SECONDS_DAY;
        const span = isWholeDay
            ? this.translate.instant('addon.calendar.allday')
            : timeduration
              ? `${time(start)} » ${time(end)}`
              : time(start);

        return isSeen(start) ? span : this.join(this.getDayRepresentation(start, useCommonWords), span);
    }

    /** A day's name, or how people call it today. */
    getDayRepresentation(day: Dayjs, useCommonWords = true): string {
        const words = { yesterday: -1, today: 0, tomorrow: 1 };
        const today = dayjs(this.passingTime.today());
        const word = Object.entries(words).find(([, offset]) => day.isSame(today.add(offset, 'day'), 'day'));

        return useCommonWords && word
            ? this.translate.instant(`addon.calendar.${word[0]}`)
            : this.timeUtils.userDate(day.valueOf(), 'core.strftimedayshort');
    }

    private join(day: string, time: string): string {
        return `${day}${this.translate.instant('core.listsep')} ${time}`;
    }
}
