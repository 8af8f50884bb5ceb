import { inject, PipeTransform } from '@angular/core';

import { CoreLoggerProvider } from '@providers/logger';
import { CorePassingTime } from '@providers/passing-time';

import { CoreNumberInput, readNumber } from './number-input';

/** Base of pipes that tell a time in UNIX seconds in relation to now. They are not pure, but write a text only once for each minute. */
export abstract class CorePassingTimePipe implements PipeTransform {
    private readonly time = inject(CorePassingTime);
    private readonly logger = inject(CoreLoggerProvider).getInstance('CorePassingTimePipe');
    private last?: { value: CoreNumberInput; minute: number; text: string };

    protected abstract format(seconds: number): string;

    transform(value: CoreNumberInput): string {
        const minute = this.time.minute();
        if (!this.last || this.last.value !== value || this.last.minute !== minute) {
            this.last = { value, minute, text: this.read(value) };
        }

        return this.last.text;
    }

    private read(value: CoreNumberInput): string {
        const seconds = readNumber(value ?? NaN, this.logger);
        if (typeof seconds === 'string') {
            return seconds;
        }

        return Number.isNaN(seconds) ? '' : this.format(seconds);
    }
}
