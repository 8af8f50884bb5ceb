/*
 * Judges questions whose answer consists of several parts, such as matches, gaps or embedded
 * fields. The abstract base handler asks for each part before it calls an answer complete, and for
 * one part before it calls it gradable. Subclasses supply the component and replace a rule where
 * their values mean something else. The important difference is between isChosen, which takes 0
 * for an untouched part, and isGiven, which accepts it. The handlers keep no answers themselves,
 * so each judgement depends on what is passed in.
 */
import { inject, Injectable, Injector, Service, Type } from '@angular/core';

import { CoreQuestionBaseHandler } from '@core/question/classes/base-question-handler';
import { getBasicAnswers } from '@core/question/classes/names';
import { CoreQuestionHelperProvider } from '@core/question/providers/question-helper';
import type { CoreQuestionAnswers, CoreQuestionJudgement, CoreQuestionRecord } from '@core/question/providers/records';

import { isGiven } from './calculated';
import { loadUsualComponents } from './usual-components';

/**
 * Rejects 0 as a number and as a string, besides the empty values that isGiven rejects.
 */
const isChosen = (value: CoreQuestionAnswers[string]) => isGiven(value) && String(value) !== '0';

/** Questions of several parts. Those that are right already keep their marks when people try again. */
@Injectable()
export abstract class AddonQtypePartsHandler extends CoreQuestionBaseHandler {
    getBehaviour(_question: CoreQuestionRecord, behaviour: string): string {
        // Only "interactive" is exchanged; other behaviours pass through as they are.
        return behaviour === 'interactive' ? 'interactivecountback' : behaviour;
    }

    override isCompleteResponse(_question: CoreQuestionRecord, answers: CoreQuestionAnswers): CoreQuestionJudgement {
        // Looks at the entries that exist, so the answers must have one for each part, untouched
        // parts included. The values "3" and "0" give 0 here but 1 in isGradableResponse.
        return Object.values(answers).every(isChosen) ? 1 : 0;
    }

    override isGradableResponse(_question: CoreQuestionRecord, answers: CoreQuestionAnswers): CoreQuestionJudgement {
        return Object.values(answers).some(isChosen) ? 1 : 0;
    }
}

@Service()
export class AddonQtypeMatchHandler extends AddonQtypePartsHandler {
    readonly name: string = 'AddonQtypeMatch';
    readonly type: string = 'qtype_match';

    override async getComponent(_injector: Injector): Promise<Type<unknown>> {
        return (await loadUsualComponents()).AddonQtypeMatchComponent;
    }
}

@Service()
export class AddonQtypeRandomSaMatchHandler extends AddonQtypeMatchHandler {
    override readonly name = 'AddonQtypeRandomSaMatch';
    override readonly type = 'qtype_randomsamatch';

    /**
     * Undoes the exchange made by the base class, so "interactive" stays "interactive" for this
     * type.
     */
    override getBehaviour(_question: CoreQuestionRecord, behaviour: string): string {
        return behaviour;
    }
}

/** Words to choose in the midst of a text. */
@Service()
export class AddonQtypeGapSelectHandler extends AddonQtypePartsHandler {
    readonly name = 'AddonQtypeGapSelect';
    readonly type = 'qtype_gapselect';

    override async getComponent(_injector: Injector): Promise<Type<unknown>> {
        return (await loadUsualComponents()).AddonQtypeGapSelectComponent;
    }

    override isGradableResponse(_question: CoreQuestionRecord, answers: CoreQuestionAnswers): CoreQuestionJudgement {
        // Accepts "0", unlike the base class. Answers that are all "0" are therefore gradable, yet
        // still incomplete by the inherited rule.
        return Object.values(answers).some(isGiven) ? 1 : 0;
    }
}

/** Fields of all kinds in the midst of a text. */
@Service()
export class AddonQtypeMultiAnswerHandler extends AddonQtypePartsHandler {
    readonly name = 'AddonQtypeMultiAnswer';
    readonly type = 'qtype_multianswer';

    private readonly helper = inject(CoreQuestionHelperProvider);

    override async getComponent(_injector: Injector): Promise<Type<unknown>> {
        return (await loadUsualComponents()).AddonQtypeMultiAnswerComponent;
    }

    override isCompleteResponse({ html }: CoreQuestionRecord, answers: CoreQuestionAnswers): CoreQuestionJudgement {
        // The names come from the page and not from the answers, so a field that has no entry in
        // the answers counts as missing.
        const names = Object.keys(getBasicAnswers(this.helper.getAllInputNamesFromHtml(html)));

        // A typed "0" is a proper answer here, which is why isChosen would be wrong.
        return names.every((name) => isGiven(answers[name])) ? 1 : 0;
    }

    override isGradableResponse(_question: CoreQuestionRecord, answers: CoreQuestionAnswers): CoreQuestionJudgement {
        // An explicit false counts as an answer, and so does the string "0"; an empty string, null
        // and a missing value do not.
        return Object.values(answers).some((answer) => !!answer || answer === false) ? 1 : 0;
    }

    /** The site counts a first look at such a question, although nothing was answered. */
    validateSequenceCheck({ sequencecheck, state }: CoreQuestionRecord, offlineSequenceCheck: string): boolean {
        return (
            Number(sequencecheck) === Number(offlineSequenceCheck) ||
            (Number(sequencecheck) === 2 && state === 'todo' && offlineSequenceCheck === '1')
        );
    }
}
