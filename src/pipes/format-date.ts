import { inject, Pipe, PipeTransform } from '@angular/core';

import { CoreLoggerProvider } from '@providers/logger';
import { CoreTimeUtilsProvider } from '@providers/utils/time';

import { CoreNumberInput, readNumber } from './number-input';

/** A time in milliseconds as a date; now if there is none. */
@Pipe({ name: 'coreFormatDate' })
export class CoreFormatDatePipe implements PipeTransform {
    private readonly logger = inject(CoreLoggerProvider).getInstance('CoreFormatDatePipe');
    private readonly timeUtils = inject(CoreTimeUtilsProvider);

    /**
     * @param format A translation key, whose "core." may be left out, or a format.
     * @param convert Whether it is one of the server's formats. By default all are, but for keys that begin with "core.df".
     */
    transform(value?: CoreNumberInput, format?: string | null, convert?: boolean): string {
        const timestamp = readNumber(value || Date.now(), this.logger);
        if (typeof timestamp === 'string') {
            return timestamp;
        }

        const key = (format || 'strftimedaydatetime').replace(/^(?=strf|df)/, 'core.');

        return this.timeUtils.userDate(timestamp, key, convert ?? !key.startsWith('core.df'));
    }
}
