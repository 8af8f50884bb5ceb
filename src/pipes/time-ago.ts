import { inject, Pipe, PipeTransform } from '@angular/core';
import { TranslateService } from '@ngx-translate/core';
import dayjs from 'dayjs';
import relativeTime from 'dayjs/plugin/relativeTime';

import { CoreLoggerProvider } from '@providers/logger';

import { CoreNumberInput, readNumber } from './number-input';

dayjs.extend(relativeTime);

/** How long ago a time in UNIX seconds was. */
@Pipe({ name: 'coreTimeAgo' })
export class CoreTimeAgoPipe implements PipeTransform {
    private readonly logger = inject(CoreLoggerProvider).getInstance('CoreTimeAgoPipe');
    private readonly translate = inject(TranslateService);

    transform(value: CoreNumberInput): string {
        const seconds = readNumber(value ?? NaN, this.logger);
        if (typeof seconds === 'string') {
            return seconds;
        }

        return Number.isNaN(seconds) ? '' : this.translate.instant('core.ago', { $a: dayjs(seconds * 1000).fromNow(true) });
    }
}
