import { CoreLoggerInstance } from '@providers/logger';

/** What templates hand to the pipes that show numbers. */
export type CoreNumberInput = number | string | null | undefined;

/**
 * Reads a number that may come as text. A text without one is shown as it is, so it is returned, and the log tells.
 */
export function readNumber(value: number | string, logger: CoreLoggerInstance): number | string {
    const number = typeof value === 'string' ? parseInt(value, 10) : value;
    if (typeof value === 'string' && Number.isNaN(number)) {
        logger.error('Invalid value received', value);

        return value;
    }

    return number;
}
