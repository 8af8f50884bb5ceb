import { sum } from '@singletons/array';

import {
    AVERAGEATTEMPT,
    FIRSTATTEMPT,
    GRADEAVERAGE,
    GRADEHIGHEST,
    GRADESCOES,
    GRADESUM,
    HIGHESTATTEMPT,
    LASTATTEMPT,
    MODEBROWSE,
    MODENORMAL,
    MODEREVIEW,
    AddonModScormMode,
    SCORM_FORCEATTEMPT_ALWAYS,
} from '../constants';
import type {
    AddonModScormAttempt,
    AddonModScormAttemptCountResult,
    AddonModScormAttemptData,
    AddonModScormRecord,
} from '../providers/records';
import { isReported } from '../providers/scorm-offline';
import { isDone } from './prerequisites';

/** Whether any object has reported something in an attempt, as in all that there are. */
export const hasReports = (data: AddonModScormAttemptData): boolean =>
    Object.values(data).some(({ userdata }) => Object.entries(userdata).some(([element, value]) => isReported(element) && value));

/** What one attempt is worth. */
export function getAttemptGrade({ grademethod }: AddonModScormRecord, data: AddonModScormAttemptData): number {
    const values = Object.values(data).map(({ userdata }) => userdata);
    const scores = values.map(({ score_raw: score }) => parseFloat(score)).filter((score) => !isNaN(score));
    switch (Number(grademethod)) {
        case GRADESCOES:
            return values.filter(({ status }) => isDone(status)).length;
        case GRADEAVERAGE:
            return scores.length ? sum(scores) / scores.length : 0;
        case GRADESUM:
            return sum(scores);
        default:
            return Math.max(0, ...scores);
    }
}

/**
 * What the user has reached in all; -1 for nothing yet.
 *
 * @param grades By the numbers of the attempts.
 */
export function calculateScormGrade({ whatgrade }: AddonModScormRecord, grades: ReadonlyMap<number, number>): number {
    if (!grades.size) {
        return -1;
    }
    const values = [...grades.values()];
    switch (Number(whatgrade)) {
        case HIGHESTATTEMPT:
            return Math.max(0, ...values);
        case AVERAGEATTEMPT:
            return Math.round(sum(values) / values.length);
        case FIRSTATTEMPT:
            return grades.get(1) ?? -1;
        case LASTATTEMPT:
            return grades.get(Math.max(...grades.keys())) ?? -1;
        default:
            return -1;
    }
}

/** Key of the text that says how it is graded. */
export function getGradeMethodKey({ maxattempt, grademethod, whatgrade }: AddonModScormRecord): string {
    const name =
        Number(maxattempt) === 1
            ? {
                  [GRADESCOES]: 'gradescoes',
                  [GRADEHIGHEST]: 'gradehighest',
                  [GRADEAVERAGE]: 'gradeaverage',
                  [GRADESUM]: 'gradesum',
              }[Number(grademethod)]
            : {
                  [HIGHESTATTEMPT]: 'highestattempt',
                  [AVERAGEATTEMPT]: 'averageattempt',
                  [FIRSTATTEMPT]: 'firstattempt',
                  [LASTATTEMPT]: 'lastattempt',
              }[Number(whatgrade)];

    return name ? `addon.mod_scorm.${name}` : '';
}

/** Infinite where people may try as often as they like. */
export const countAttemptsLeft = ({ maxattempt }: AddonModScormRecord, count: number): number =>
    Number(maxattempt) ? Number(maxattempt) - count : Infinity;

/** @param offline The attempts of which something waits on this device. */
export function countAttempts(onlineCount: number, offline: readonly number[]): AddonModScormAttemptCountResult {
    const online = Array.from({ length: onlineCount }, (_, index) => index + 1);
    const last = Math.max(onlineCount, ...offline);

    return {
        online,
        offline: [...offline],
        total: new Set([...online, ...offline]).size,
        lastAttempt: { number: last, offline: offline.includes(last) },
    };
}

/** The last attempt that counts: there may be more than are allowed, if they were made on several devices. */
export function getLastBeforeMax(
    { maxattempt }: AddonModScormRecord,
    { lastAttempt, offline }: AddonModScormAttemptCountResult,
): AddonModScormAttempt {
    const max = Number(maxattempt);

    return max && lastAttempt.number > max ? { number: max, offline: offline.includes(max) } : lastAttempt;
}

export interface AddonModScormPlay {
    mode: AddonModScormMode;
    attempt: number;
}

/**
 * Decides how a package is opened.
 *
 * @param attempt The one to go on with; 0 if there is none.
 * @param wantsNew Whether the user asked for a new one.
 */
export function determineAttemptAndMode(
    scorm: AddonModScormRecord,
    mode: AddonModScormMode,
    attempt: number,
    wantsNew: boolean,
    isIncomplete: boolean,
): AddonModScormPlay {
    if (mode === MODEBROWSE && !scorm.hidebrowse) {
        return { mode, attempt: attempt || 1 };
    }
    const force = Number(scorm.forcenewattempt);
    const isNew = !attempt || force === SCORM_FORCEATTEMPT_ALWAYS || (!isIncomplete && (force > 0 || wantsNew));
    if (isNew && countAttemptsLeft(scorm, attempt) > 0) {
        return { mode: MODENORMAL, attempt: attempt + 1 };
    }

    return { mode: isIncomplete ? MODENORMAL : MODEREVIEW, attempt };
}
