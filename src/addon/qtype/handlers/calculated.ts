/*
 * Judges answers that hold a number, with a unit typed beside it or chosen in a field of its own.
 * parseAnswer splits the typed text into number and unit, hasSeparateUnitField tells where the
 * unit comes from, and isCompleteResponse weighs both against the question's settings. A judgement
 * is 1 for yes, 0 for no and -1 where the data cannot decide. The numerical and simple handlers
 * reuse this logic under other type names, and isGiven and isSameAt also serve handlers of other
 * question types.
 */
import { Injector, Service, Type } from '@angular/core';

import { CoreQuestionBaseHandler } from '@core/question/classes/base-question-handler';
import type { CoreQuestionAnswers, CoreQuestionJudgement, CoreQuestionRecord } from '@core/question/providers/records';
import { convertToElement } from '@providers/utils/dom-html';

import { loadUsualComponents } from './usual-components';

/**
 * Matches "-1.5e3", "5." and ".5". The exponent needs a lower-case "e", which parseAnswer puts
 * there before it matches.
 */
const NUMBER = '[+-]?(?:\\d+(?:\\.\\d*)?|\\.\\d+)(?:e[+-]?\\d+)?';
const AT_START = new RegExp(`^${NUMBER}`);
const AT_END = new RegExp(`${NUMBER}$`);
/** "e", or "x10^" in one of the ways that people write it. */
const EXPONENT = /(?:e|[x*×]10(?:\^|\*\*))([+-]?\d+)/i;

/**
 * Zero and false count as given.
 */
export const isGiven = (value: CoreQuestionAnswers[string] | null) => value !== undefined && value !== null && value !== '';

/**
 * A missing answer, null and "" are equal here, and so are 5 and "5", because both sides are
 * compared as text.
 */
export const isSameAt = (name: string, previous: CoreQuestionAnswers, current: CoreQuestionAnswers) =>
    String(previous[name] ?? '') === String(current[name] ?? '');

/** Answers that are numbers, with a unit or without. */
@Service()
export class AddonQtypeCalculatedHandler extends CoreQuestionBaseHandler {
    static readonly UNITINPUT = '0';
    static readonly UNITRADIO = '1';
    static readonly UNITSELECT = '2';
    static readonly UNITNONE = '3';
    static readonly UNITGRADED = '1';
    static readonly UNITOPTIONAL = '0';

    readonly name: string = 'AddonQtypeCalculated';
    readonly type: string = 'qtype_calculated';

    override async getComponent(_injector: Injector): Promise<Type<unknown>> {
        return (await loadUsualComponents()).AddonQtypeCalculatedComponent;
    }

    /** Whether the unit is chosen, and not typed. */
    hasSeparateUnitField({ settings, html }: CoreQuestionRecord): boolean {
        // Without settings the page itself has to show whether there is a field for the unit.
        if (!settings) {
            return !!convertToElement(html).querySelector('select[name*=unit], input[type="radio"]');
        }
        const { UNITRADIO, UNITSELECT } = AddonQtypeCalculatedHandler;

        return settings['unitdisplay'] === UNITRADIO || settings['unitdisplay'] === UNITSELECT;
    }

    override isCompleteResponse(question: CoreQuestionRecord, answers: CoreQuestionAnswers): CoreQuestionJudgement {
        const { settings } = question;
        const { answer, unit } = this.parseAnswer(question, String(answers['answer'] ?? ''));
        if (!this.isGradableResponse(question, answers) || answer === null) {
            return 0;
        }
        const isUnitMissing = this.hasSeparateUnitField(question) && !this.isValidValue(answers['unit']);
        // Without settings nobody can tell whether a typed unit is wanted, so a number without a
        // unit field gets -1 and not 1.
        if (!settings) {
            return isUnitMissing ? 0 : this.hasSeparateUnitField(question) ? 1 : -1;
        }

        const isUnitTyped = String(settings['unitdisplay']) === AddonQtypeCalculatedHandler.UNITINPUT;
        const isUnitGraded = String(settings['unitgradingtype']) === AddonQtypeCalculatedHandler.UNITGRADED;

        // Three things spoil a number: a unit typed although it belongs elsewhere, a unit field
        // left empty, and no typed unit where the unit is graded. With typed, graded units "5"
        // gives 0 and "5 m" gives 1.
        return (!isUnitTyped && unit) || isUnitMissing || (isUnitTyped && isUnitGraded && !unit) ? 0 : 1;
    }

    override isGradableResponse(_question: CoreQuestionRecord, answers: CoreQuestionAnswers): CoreQuestionJudgement {
        return this.isValidValue(answers['answer']) ? 1 : 0;
    }

    override isSameResponse(_question: CoreQuestionRecord, previous: CoreQuestionAnswers, current: CoreQuestionAnswers): boolean {
        return isSameAt('answer', previous, current) && isSameAt('unit', previous, current);
    }

    isValidValue(value: CoreQuestionAnswers[string] | null): boolean {
        return isGiven(value);
    }

    /** Takes a typed answer apart, as the site would. */
    parseAnswer({ settings }: CoreQuestionRecord, typed: string): { answer: number | null; unit: string | null } {
        let text = typed.replaceAll(' ', '').replace(EXPONENT, 'e$1');
        // Commas separate thousands if there is a point or a second comma; a single comma is the
        // decimal sign. So "1,234.5" becomes 1234.5, "1,234,567" becomes 1234567 and "1,5" becomes
        // 1.5.
        text = text.includes('.') || text.split(',').length > 2 ? text.replaceAll(',', '') : text.replace(',', '.');

        const unitsLeft = settings?.['unitsleft'];
        const isOpen = !settings || unitsLeft === null;
        // When the side of the unit is unknown, a number at the start wins over one at the end.
        const patterns = isOpen ? [AT_START, AT_END] : [String(unitsLeft) === '1' ? AT_END : AT_START];
        const match = patterns.map((pattern) => pattern.exec(text)).find((found) => found);

        // What surrounds the number is the unit: "12.5cm" gives 12.5 and "cm". The unit is "" if
        // nothing is left over, and null if no number was found.
        return match
            ? { answer: Number(match[0]), unit: text.slice(0, match.index) + text.slice(match.index + match[0].length) }
            : { answer: null, unit: null };
    }
}

@Service()
export class AddonQtypeNumericalHandler extends AddonQtypeCalculatedHandler {
    override readonly name = 'AddonQtypeNumerical';
    override readonly type = 'qtype_numerical';
}

@Service()
export class AddonQtypeCalculatedSimpleHandler extends AddonQtypeCalculatedHandler {
    override readonly name = 'AddonQtypeCalculatedSimple';
    override readonly type = 'qtype_calculatedsimple';
}
