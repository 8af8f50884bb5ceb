import { CoreLoggerInstance } from '@providers/logger';

import { CoreWSError, CoreWSErrorFields } from './error';
import { CoreWSTypeExpected } from './records';

export interface CoreWSExpectation {
    typeExpected?: CoreWSTypeExpected;
    responseExpected?: boolean;
}

/** Makes the errors of the app, in the user's language. */
export type CoreWSErrorMaker = (key: string) => CoreWSError;

const isRecord = (value: unknown): value is Record<string, unknown> => typeof value === 'object' && value !== null;

/**
 * The error in an answer, if it is one. It is looked for in texts too: a refusal always comes as a record, also where a number
 * was asked for.
 */
export function findSiteError(answer: unknown): CoreWSError | undefined {
    let record = answer;
    if (typeof answer === 'string' && answer.trimStart().startsWith('{')) {
        try {
            record = JSON.parse(answer);
        } catch {
            return undefined;
        }
    }
    if (!isRecord(record) || Array.isArray(record)) {
        return undefined;
    }
    if (record['exception'] !== undefined) {
        return new CoreWSError(record as CoreWSErrorFields);
    }

    return record['debuginfo'] !== undefined ? new CoreWSError({ message: `Error. ${record['message']}` }) : undefined;
}

function convertText(text: string, typeExpected: CoreWSTypeExpected, logger: CoreLoggerInstance): unknown {
    if (typeExpected === 'number') {
        const value = text.trim() ? Number(text) : NaN;
        if (!Number.isNaN(value)) {
            return value;
        }
        logger.warn('Response expected type "number" cannot be parsed to number');
    } else if (typeExpected === 'boolean') {
        if (text === 'true' || text === 'false') {
            return text === 'true';
        }
        logger.warn('Response expected type "boolean" is not true or false');
    } else {
        logger.warn(`Response of type "string" received, expecting "${typeExpected}"`);
    }

    return undefined;
}

/** Gives the answer in the type that was asked for, or fails: with the site's own error, or because it cannot be one. */
export function checkAnswer<T>(
    answer: unknown,
    { typeExpected = 'object', responseExpected = true }: CoreWSExpectation,
    makeError: CoreWSErrorMaker,
    logger: CoreLoggerInstance,
): T {
    const siteError = findSiteError(answer);
    if (siteError) {
        throw siteError;
    }

    const isText = typeof answer === 'string';
    const isEmpty = isText ? ['', 'null'].includes(answer.trim()) : (answer ?? null) === null;
    if (isEmpty || (typeExpected === 'object' && !answer)) {
        if (!responseExpected) {
            return {} as T;
        }
        throw makeError('core.serverconnection');
    }
    if (typeof answer === typeExpected) {
        return answer as T;
    }

    if (!isText) {
        logger.warn(`Response of type "${typeof answer}" received, expecting "${typeExpected}"`);
    }
    const converted = isText ? convertText(answer, typeExpected, logger) : undefined;
    if (converted === undefined) {
        throw makeError('core.errorinvalidresponse');
    }

    return converted as T;
}
