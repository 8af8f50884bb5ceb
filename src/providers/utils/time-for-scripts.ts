import { Service } from '@angular/core';
import dayjs from 'dayjs';

/** What scripts of sites find in `CoreTimeUtilsProvider` besides its own operations. */
@Service()
export class CoreTimeUtilsProviderForScripts {
    /** Makes a pattern fit for the date-time picker, which knows neither literal texts nor 12-hour times. */
    fixFormatForDatetime(format: string): string {
        const pattern = (format || '').replace(/[[\]]/g, '');

        return pattern.includes('A') ? pattern.replace(/ ?A/g, '').replaceAll('h', 'H') : pattern;
    }

    /** The current language's pattern for a token such as "L". Not for the date-time picker: it may hold literal texts. */
    getLocalizedDateFormat(localizedFormat: string): string {
        return dayjs.localeData().longDateFormat(localizedFormat);
    }

    /** UNIX seconds of the local midnight that began the day. */
    getMidnightForTimestamp(timestamp?: number): number {
        return dayjs(timestamp ? timestamp * 1000 : undefined)
            .startOf('day')
            .unix();
    }
}
