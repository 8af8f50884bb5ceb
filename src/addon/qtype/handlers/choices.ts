/*
 * Judges answers that are picked from a list, either one choice or several ticked boxes. The
 * true/false handler holds the logic for a single choice, and the others inherit it. The
 * multichoice handler first looks for boxes among the names of the answers and falls back to the
 * single choice if there are none. Before answers are sent on, prepareAnswers may remove an empty
 * one from the object it is given.
 */
import { Injector, Service, Type } from '@angular/core';

import { CoreQuestionBaseHandler } from '@core/question/classes/base-question-handler';
import { NO_CHOICE } from '@core/question/classes/names';
import type { CoreQuestionAnswers, CoreQuestionJudgement, CoreQuestionRecord } from '@core/question/providers/records';

import { isGiven, isSameAt } from './calculated';
import { loadUsualComponents } from './usual-components';

/** What the page of a question with choices tells its handler. */
type Choices = CoreQuestionRecord & { multi?: boolean; optionsName?: string };

/** What was chosen of several things; nothing also where that was taken back. */
const getChoice = ({ answer }: CoreQuestionAnswers): CoreQuestionAnswers => (String(answer) === NO_CHOICE ? {} : { answer });

/** Boxes come back from the database as "1" and "0". */
const isTicked = (value: CoreQuestionAnswers[string]) => !!value && value !== '0' && value !== 'false';

/** One thing to choose of several. */
@Service()
export class AddonQtypeTrueFalseHandler extends CoreQuestionBaseHandler {
    /**
     * The wide type string lets subclasses override this with another name; the bare literal would
     * fix the type to this one value.
     */
    readonly name: string = 'AddonQtypeTrueFalse';
    readonly type: string = 'qtype_truefalse';

    override async getComponent(_injector: Injector): Promise<Type<unknown>> {
        return (await loadUsualComponents()).AddonQtypeMultichoiceComponent;
    }

    override isCompleteResponse(_question: CoreQuestionRecord, answers: CoreQuestionAnswers): CoreQuestionJudgement {
        // A choice with the value "0" is a real one and gives 1, while a choice that was taken
        // back gives 0.
        return isGiven(getChoice(answers)['answer']) ? 1 : 0;
    }

    override isGradableResponse(question: CoreQuestionRecord, answers: CoreQuestionAnswers): CoreQuestionJudgement {
        // Goes through this, so a subclass that overrides isCompleteResponse changes both
        // judgements.
        return this.isCompleteResponse(question, answers);
    }

    override isSameResponse(_question: CoreQuestionRecord, previous: CoreQuestionAnswers, current: CoreQuestionAnswers): boolean {
        return isSameAt('answer', getChoice(previous), getChoice(current));
    }

    /** The site would take an empty answer for the first choice. */
    prepareAnswers({ multi, optionsName = '' }: Choices, answers: CoreQuestionAnswers): void {
        // The string "0" is not empty in this test and stays. Questions with several boxes are
        // left alone.
        if (!multi && optionsName in answers && !answers[optionsName]) {
            delete answers[optionsName];
        }
    }
}

@Service()
export class AddonQtypeCalculatedMultiHandler extends AddonQtypeTrueFalseHandler {
    override readonly name = 'AddonQtypeCalculatedMulti';
    override readonly type = 'qtype_calculatedmulti';
}

/** One, or any number, of several things to choose. */
@Service()
export class AddonQtypeMultichoiceHandler extends AddonQtypeTrueFalseHandler {
    override readonly name = 'AddonQtypeMultichoice';
    override readonly type = 'qtype_multichoice';

    /**
     * With boxes, one tick is enough: "1" and "0" give 1, while "0" and "0" give 0.
     */
    override isCompleteResponse(question: CoreQuestionRecord, answers: CoreQuestionAnswers): CoreQuestionJudgement {
        const boxes = namesOfBoxes(answers);

        return boxes.length
            ? boxes.some((name) => isTicked(answers[name]))
                ? 1
                : 0
            : super.isCompleteResponse(question, answers);
    }

    override isSameResponse(question: CoreQuestionRecord, previous: CoreQuestionAnswers, current: CoreQuestionAnswers): boolean {
        const boxes = namesOfBoxes(current);

        // Compares ticks and not raw values, so a box that is missing from the previous answers
        // equals one that is now "0", and true equals "1".
        return boxes.length
            ? boxes.every((name) => isTicked(previous[name]) === isTicked(current[name]))
            : super.isSameResponse(question, previous, current);
    }
}

/**
 * May stand below the class that uses it, because the methods run only after the module has been
 * evaluated.
 */
const namesOfBoxes = (answers: CoreQuestionAnswers) => Object.keys(answers).filter((name) => name.includes('choice'));
