import { inject, Pipe, PipeTransform } from '@angular/core';

import { CoreLoggerProvider } from '@providers/logger';
import { CoreTimeUtilsProvider } from '@providers/utils/time';

import { CoreNumberInput, readNumber } from './number-input';

/** Below this, a time is in seconds: as milliseconds it would lie in the first years of the epoch. */
const FIRST_MILLISECONDS = 100000000000;

/** A time in seconds or milliseconds as a short date with the time of day. */
@Pipe({ name: 'coreToLocaleString' })
export class CoreToLocaleStringPipe implements PipeTransform {
    private readonly logger = inject(CoreLoggerProvider).getInstance('CoreToLocaleStringPipe');
    private readonly timeUtils = inject(CoreTimeUtilsProvider);

    transform(value: CoreNumberInput): string {
        const time = readNumber(value ?? Date.now(), this.logger);
        if (typeof time === 'string') {
            return time;
        }

        return time < 0
            ? ''
            : this.timeUtils.userDate(time < FIRST_MILLISECONDS ? time * 1000 : time, 'core.strftimedatetimeshort');
    }
}
