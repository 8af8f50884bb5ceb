// Questions as pages for a browser, the way a site sends them, and how answers to them are marked.
import type { Call } from '../call.ts';

export type Question =
    | { type: 'description'; text: string }
    | { type: 'multichoice'; text: string; choices: string[]; right: number[]; feedback?: string }
    | { type: 'truefalse'; text: string; right: boolean }
    | { type: 'shortanswer'; text: string; right: string[] }
    | { type: 'numerical'; text: string; right: number; tolerance?: number }
    | { type: 'match'; text: string; pairs: [stem: string, match: string][] }
    /** `[[1]]` is a gap with the first word. */
    | { type: 'gapselect'; text: string; words: string[] };

/** What was answered, by the names that fields have within their question. */
export type Answers = Record<string, string>;

/** Where a question is asked, and by whose call. */
export interface Place {
    call: Call;
    /** Id of the course module. */
    module: number;
    usage: number;
    slot: number;
}

export interface Rendering extends Place {
    sequence: number;
    answers: Answers;
    /** Whether it can only be read. */
    isOver: boolean;
    /** Share of the marks, once it is over. */
    share: number | null;
}

const escape = (text: string) => text.replace(/&/g, '&amp;').replace(/</g, '&lt;').replace(/"/g, '&quot;');
const isSame = (one: string, other: string) => one.trim().toLowerCase() === other.trim().toLowerCase();

/** Share of the marks: 0 to 1, or nothing for what asks nothing. */
export function mark(question: Question, answers: Answers): number | null {
    const answer = answers['answer'] ?? '';
    switch (question.type) {
        case 'description':
            return null;
        case 'multichoice': {
            if (question.right.length === 1) {
                return Number(answer !== '' && Number(answer) === question.right[0]);
            }
            const chosen = question.choices.flatMap((_, index) => (answers[`choice${index}`] === '1' ? index : []));
            const hits = chosen.filter((index) => question.right.includes(index)).length;

            return Math.max(0, (2 * hits - chosen.length) / question.right.length);
        }
        case 'truefalse':
            return Number(answer === String(Number(question.right)));
        case 'shortanswer':
            return Number(question.right.some((right) => isSame(right, answer)));
        case 'numerical':
            return Number(
                answer !== '' && Math.abs(Number(answer.replace(',', '.')) - question.right) <= (question.tolerance ?? 0),
            );
        case 'match':
            return (
                question.pairs.filter((_, index) => answers[`sub${index}`] === String(index + 1)).length / question.pairs.length
            );
        case 'gapselect': {
            const gaps = [...question.text.matchAll(/\[\[(\d+)\]\]/g)].map(([, word]) => word);

            return gaps.filter((word, index) => answers[`p${index + 1}`] === word).length / gaps.length;
        }
    }
}

/** The state in which an answer leaves a question that is marked at the end. */
export function judge(question: Question, answers: Answers): 'todo' | 'invalid' | 'complete' {
    if (question.type === 'description') {
        return answers['-seen'] ? 'complete' : 'todo';
    }
    const names = fieldsOf(question);
    const given = names.filter((name) => (answers[name] ?? '') !== '' && answers[name] !== '0');
    if (question.type === 'match' || question.type === 'gapselect') {
        return given.length === names.length ? 'complete' : given.length ? 'invalid' : 'todo';
    }

    return given.length || answers['answer'] === '0' ? 'complete' : 'todo';
}

function fieldsOf(question: Question): string[] {
    switch (question.type) {
        case 'multichoice':
            return question.right.length === 1 ? ['answer'] : question.choices.map((_, index) => `choice${index}`);
        case 'match':
            return question.pairs.map((_, index) => `sub${index}`);
        case 'gapselect':
            return [...question.text.matchAll(/\[\[\d+\]\]/g)].map((_, index) => `p${index + 1}`);
        default:
            return ['answer'];
    }
}

const classOf = (share: number | null) =>
    share === null ? '' : share >= 1 ? 'correct' : share > 0 ? 'partiallycorrect' : 'incorrect';

/** The state in which a question is left by the end of its attempt. */
export function judgeAtEnd(question: Question, answers: Answers): string {
    const share = mark(question, answers);
    if (question.type === 'description') {
        return 'finished';
    }
    if (judge(question, answers) === 'todo') {
        return 'gaveup';
    }

    return share === null ? 'needsgrading' : share >= 1 ? 'gradedright' : share > 0 ? 'gradedpartial' : 'gradedwrong';
}

/** What the site tells of a question beside its state. */
export function show(question: Question, state: Rendering): { html: string; settings: string | null } {
    return { html: render(question, state), settings: null };
}

/** Keeps the files that came with an answer. */
export function keepFiles(_question: Question, _answers: Answers, _place: Place): void {}

function render(question: Question, state: Rendering): string {
    const prefix = `q${state.usage}:${state.slot}_`;
    const seen = question.type === 'description' ? `<input type="hidden" name="${prefix}-seen" value="1">` : '';

    return `<div id="question-${state.usage}-${state.slot}" class="que ${question.type} deferredfeedback">
        <div class="info"><h3 class="no">Question <span class="qno">${state.slot}</span></h3>
        <div class="grade">${question.type === 'description' ? '' : 'Marked out of 1.00'}</div></div>
        <div class="content"><div class="formulation clearfix">
        <input type="hidden" name="${prefix}:sequencecheck" value="${state.sequence}">${seen}
        ${renderFields(question, prefix, state)}</div>${state.isOver ? renderOutcome(question) : ''}</div></div>`;
}

function renderOutcome(question: Question): string {
    const feedback = question.type === 'multichoice' ? question.feedback : undefined;

    return feedback ? `<div class="outcome"><div class="feedback">${feedback}</div></div>` : '';
}

function renderFields(question: Question, prefix: string, { answers, isOver, share }: Rendering): string {
    const disabled = isOver ? ' disabled' : '';
    const text = `<div class="qtext">${question.text}</div>`;
    const choice = (name: string, type: string, value: string, label: string, isChecked: boolean, isRight: boolean) => {
        const id = `${prefix}${name}${value}`;

        return `<div class="r0${isOver && isChecked ? (isRight ? ' correct' : ' incorrect') : ''}">
            <input type="${type}" name="${prefix}${name}" value="${value}" id="${id}"${isChecked ? ' checked' : ''}${disabled}>
            <label for="${id}">${label}</label></div>`;
    };
    switch (question.type) {
        case 'description':
            return text;
        case 'multichoice': {
            const isSingle = question.right.length === 1;
            const list = question.choices.map((label, index) =>
                isSingle
                    ? choice(
                          'answer',
                          'radio',
                          String(index),
                          label,
                          answers['answer'] === String(index),
                          question.right[0] === index,
                      )
                    : choice(
                          `choice${index}`,
                          'checkbox',
                          '1',
                          label,
                          answers[`choice${index}`] === '1',
                          question.right.includes(index),
                      ),
            );

            return `${text}<div class="ablock"><div class="prompt">Select ${isSingle ? 'one' : 'one or more'}:</div>
                <div class="answer">${list.join('')}</div></div>`;
        }
        case 'truefalse':
            return `${text}<div class="ablock"><div class="answer">${[
                ['1', 'True'],
                ['0', 'False'],
            ]
                .map(([value, label]) =>
                    choice(
                        'answer',
                        'radio',
                        value,
                        label,
                        answers['answer'] === value,
                        value === String(Number(question.right)),
                    ),
                )
                .join('')}</div></div>`;
        case 'shortanswer':
        case 'numerical':
            return `${text}<div class="ablock"><input type="text" name="${prefix}answer" id="${prefix}answer"
                class="${isOver ? classOf(share) : ''}" value="${escape(answers['answer'] ?? '')}"${isOver ? ' readonly' : ''}></div>`;
        case 'match': {
            // Each list has all matches, in one order for all.
            const matches = question.pairs.map(([, match], index) => ({ value: String(index + 1), match }));
            matches.sort((one, other) => (one.match < other.match ? -1 : 1));
            const rows = question.pairs.map(([stem], index) => {
                const name = `sub${index}`;
                const chosen = answers[name] ?? '0';
                const options = [{ value: '0', match: 'Choose...' }, ...matches].map(
                    ({ value, match }) => `<option value="${value}"${value === chosen ? ' selected' : ''}>${match}</option>`,
                );
                const isRight = chosen === String(index + 1);

                return `<tr><td class="text">${stem}</td><td class="control${isOver ? (isRight ? ' correct' : ' incorrect') : ''}">
                    <label class="accesshide" for="${prefix}${name}">Answer ${index + 1}</label>
                    <select id="${prefix}${name}" name="${prefix}${name}"${disabled}>${options.join('')}</select></td></tr>`;
            });

            return `${text}<div class="ablock"><table class="answer"><tbody>${rows.join('')}</tbody></table></div>`;
        }
        case 'gapselect': {
            let gap = 0;
            const filled = question.text.replace(/\[\[(\d+)\]\]/g, (_match, right: string) => {
                const name = `p${++gap}`;
                const chosen = answers[name] ?? '';
                const options = question.words.map(
                    (word, index) =>
                        `<option value="${index + 1}"${chosen === String(index + 1) ? ' selected' : ''}>${word}</option>`,
                );

                return `<span class="control${isOver ? (chosen === right ? ' correct' : ' incorrect') : ''}">
                    <select name="${prefix}${name}" aria-label="Word ${gap}"${disabled}>
                    <option value="">&nbsp;</option>${options.join('')}</select></span>`;
            });

            return `<div class="qtext">${filled}</div>`;
        }
    }
}
