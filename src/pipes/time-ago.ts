import { inject, Pipe, PipeTransform } from '@angular/core';

import { CoreLoggerProvider } from '@providers/logger';
import { CoreTimeUtilsProvider } from '@providers/utils/time';

import { CoreNumberInput, readNumber } from './number-input';

/** How long ago a time in UNIX seconds was. */
@Pipe({ name: 'coreTimeAgo' })
export class CoreTimeAgoPipe implements PipeTransform {
    private readonly logger = inject(CoreLoggerProvider).getInstance('CoreTimeAgoPipe');
    private readonly timeUtils = inject(CoreTimeUtilsProvider);

    transform(value: CoreNumberInput): string {
        const seconds = readNumber(value ?? NaN, this.logger);
        if (typeof seconds === 'string') {
            return seconds;
        }

        return Number.isNaN(seconds) ? '' : this.timeUtils.formatAgo(seconds);
    }
}
