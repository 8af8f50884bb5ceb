import { inject, Pipe, PipeTransform } from '@angular/core';

import { CoreLoggerProvider } from '@providers/logger';
import { CoreTimeUtilsProvider } from '@providers/utils/time';

import { CoreNumberInput, readNumber } from './number-input';

/** Seconds as a duration in its two largest units. */
@Pipe({ name: 'coreDuration' })
export class CoreDurationPipe implements PipeTransform {
    private readonly logger = inject(CoreLoggerProvider).getInstance('CoreDurationPipe');
    private readonly timeUtils = inject(CoreTimeUtilsProvider);

    transform(value: CoreNumberInput): string {
        const seconds = readNumber(value ?? 0, this.logger);

        return typeof seconds === 'string' ? seconds : this.timeUtils.formatTime(seconds);
    }
}
