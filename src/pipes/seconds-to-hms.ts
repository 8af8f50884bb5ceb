import { inject, Pipe, PipeTransform } from '@angular/core';

import { CoreConstants } from '@singletons/constants';
import { CoreLoggerProvider } from '@providers/logger';
import { CoreTextUtilsProvider } from '@providers/utils/text';

import { CoreNumberInput, readNumber } from './number-input';

/** Seconds as on a clock that goes on after 24 hours. */
@Pipe({ name: 'coreSecondsToHMS' })
export class CoreSecondsToHMSPipe implements PipeTransform {
    private readonly logger = inject(CoreLoggerProvider).getInstance('CoreSecondsToHMSPipe');
    private readonly textUtils = inject(CoreTextUtilsProvider);

    transform(value: CoreNumberInput): string {
        const seconds = readNumber(value || 0, this.logger);
        if (typeof seconds === 'string') {
            return seconds;
        }

        const rest = Math.max(0, Math.floor(seconds));

        return [
            rest / CoreConstants.SECONDS_HOUR,
            (rest % CoreConstants.SECONDS_HOUR) / CoreConstants.SECONDS_MINUTE,
            rest % CoreConstants.SECONDS_MINUTE,
        ]
            .map((amount) => this.textUtils.twoDigits(Math.floor(amount)))
            .join(':');
    }
}
