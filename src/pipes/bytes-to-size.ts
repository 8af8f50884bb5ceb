import { inject, Pipe, PipeTransform } from '@angular/core';

import { CoreLoggerProvider } from '@providers/logger';
import { CoreTextUtilsProvider } from '@providers/utils/text';

import { CoreNumberInput, readNumber } from './number-input';

/** A size in bytes as a readable text. */
@Pipe({ name: 'coreBytesToSize' })
export class CoreBytesToSizePipe implements PipeTransform {
    private readonly logger = inject(CoreLoggerProvider).getInstance('CoreBytesToSizePipe');
    private readonly textUtils = inject(CoreTextUtilsProvider);

    transform(value: CoreNumberInput): string {
        const bytes = readNumber(value ?? -1, this.logger);

        return typeof bytes === 'string' ? bytes : this.textUtils.bytesToSize(bytes);
    }
}
