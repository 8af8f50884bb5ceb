// Questions with something to tick.
import { type Common, type Kind, markOf, questionText, type Rendering } from './kinds.ts';

/**
 * Numbers in right are indexes into choices, from 0, and how many there are decides whether one or
 * several may be ticked.
 */
export type ChoiceQuestion = Common &
    (
        | { type: 'multichoice'; choices: string[]; right: number[]; feedback?: string }
        | { type: 'calculatedmulti'; choices: string[]; right: number[] }
        | { type: 'truefalse'; right: boolean }
    );

interface Option {
    value: string;
    label: string;
    isRight: boolean;
}

/**
 * Fields, marks and markup all ask this, so that they agree on whether there is one field 'answer'
 * or one field for each choice.
 */
const isSingle = (question: ChoiceQuestion) => question.type === 'truefalse' || question.right.length === 1;

function optionsOf(question: ChoiceQuestion): Option[] {
    if (question.type === 'truefalse') {
        return [
            { value: '1', label: 'True', isRight: question.right },
            { value: '0', label: 'False', isRight: !question.right },
        ];
    }

    return question.choices.map((label, index) => ({ value: String(index), label, isRight: question.right.includes(index) }));
}

function renderOption(prefix: string, name: string, type: string, option: Option, isChecked: boolean, state: Rendering): string {
    // Radio buttons share a name and differ by value; checkboxes differ by name and send '1' when
    // ticked. Name and value together thus give each option an id of its own, such as answer2 or
    // choice21.
    const value = type === 'radio' ? option.value : '1';
    const id = `${prefix}${name}${value}`;

    // A right option that was not chosen gets no mark, so the markup doesn't give it away.
    return `<div class="r0${isChecked ? markOf(state, option.isRight) : ''}">
        <input type="${type}" name="${prefix}${name}" value="${value}" id="${id}"${isChecked ? ' checked' : ''}${state.isOver ? ' disabled' : ''}>
        <label for="${id}">${option.label}</label></div>`;
}

export const choices: Kind<ChoiceQuestion> = {
    fields: (question) => (isSingle(question) ? ['answer'] : optionsOf(question).map(({ value }) => `choice${value}`)),
    mark(question, answers) {
        const options = optionsOf(question);
        if (isSingle(question)) {
            // Without an answer nothing matches, which gives 0.
            return Number(options.some(({ value, isRight }) => isRight && answers['answer'] === value));
        }
        const chosen = options.filter(({ value }) => answers[`choice${value}`] === '1');
        const hits = chosen.filter(({ isRight }) => isRight).length;

        // Each wrong tick takes away what a right one gives. With two right of three, ticking all
        // gives (4 - 3) / 2 = 0.5, and one right with one wrong gives 0. Wrong ticks alone would
        // fall below zero, hence the limit. At least one choice has to be right, as their number
        // is the divisor.
        return Math.max(0, (2 * hits - chosen.length) / options.filter(({ isRight }) => isRight).length);
    },
    render(question, prefix, state) {
        const { answers } = state;
        const list = optionsOf(question).map((option) => {
            const { value } = option;

            return isSingle(question)
                ? renderOption(prefix, 'answer', 'radio', option, answers['answer'] === value, state)
                : renderOption(prefix, `choice${value}`, 'checkbox', option, answers[`choice${value}`] === '1', state);
        });
        const prompt =
            question.type === 'truefalse'
                ? ''
                : `<div class="prompt">Select ${isSingle(question) ? 'one' : 'one or more'}:</div>`;

        // This shares the name of the other radio buttons, so choosing it releases them. Its value
        // -1 makes tidy in behaviours.ts drop the answer altogether, whereas an empty one would be
        // taken for the first choice.
        const clear = `${prefix}answer-1`;
        const way =
            question.type === 'multichoice' && isSingle(question) && !state.isOver
                ? `<div class="clearchoice"><input type="radio" name="${prefix}answer" value="-1" id="${clear}">
                    <label for="${clear}"><a href="#" role="button">Clear my choice</a></label></div>`
                : '';

        return `${questionText(question.text)}<div class="ablock">${prompt}<div class="answer">${list.join('')}</div>${way}</div>`;
    },
};
