// How questions take answers: when each is marked, how often it may be tried, and the buttons that this gives it.
import { type Answers, judge, judgeAtEnd, mark, type Place, type Question, show } from './questions.ts';
import { now } from '../state.ts';

/** A question in an attempt. */
export interface Slot {
    question: Question;
    page: number;
    answers: Answers;
    /** What was saved on the way. It counts once the attempt ends, unless something newer was handed in. */
    saved?: Answers;
    /** How often it was answered; answers to an earlier state are refused. */
    sequence: number;
    /** When it was answered last, in seconds. */
    actedAt: number;
    /** How often it was checked. */
    tries: number;
    /** Whether it shows what was wrong until it is tried again. */
    isHalted: boolean;
    /** Whether nothing can change it any more. */
    isOver: boolean;
    /** What was missing when it was to be checked. */
    problem?: string;
}

const maximumTries = 3;

const statuses: Record<string, string> = {
    todo: 'Not yet answered',
    invalid: 'Incomplete answer',
    complete: 'Answer saved',
    finished: 'Complete',
    needsgrading: 'Requires grading',
    gaveup: 'Not answered',
    gradedright: 'Correct',
    gradedpartial: 'Partially correct',
    gradedwrong: 'Incorrect',
};

export const newSlot = (question: Question, page: number): Slot => ({
    question,
    page,
    answers: {},
    sequence: 1,
    actedAt: now(),
    tries: 0,
    isHalted: false,
    isOver: false,
});

/** Takes what was handed in for a question, and does what its buttons say. */
export function answer(slot: Slot, given: Answers, behaviour: string): void {
    const { '-submit': check, '-tryagain': again, ...answers } = tidy(slot.question, given);
    slot.saved = undefined;
    if (slot.isOver) {
        return;
    }
    if (again !== undefined) {
        slot.isHalted = false;
        slot.sequence++;

        return;
    }
    const isNew = Object.entries(answers).some(([field, value]) => slot.answers[field] !== value);
    if (isNew) {
        slot.answers = answers;
    }
    if (check !== undefined) {
        checkAnswer(slot, behaviour);
    }
    if (isNew || check !== undefined) {
        slot.sequence++;
        slot.actedAt = now();
    }
}

/** Keeps answers that were sent on the way: the question stays in the state in which it is. */
export function save(slot: Slot, given: Answers): void {
    if (!slot.isOver) {
        slot.saved = tidy(slot.question, given);
    }
}

export function finish(slot: Slot): void {
    slot.answers = slot.saved ?? slot.answers;
    slot.saved = undefined;
    slot.isOver = true;
}

/** Of a list of which one is chosen, the first is what an empty answer means; to choose nothing is a choice of its own. */
function tidy(question: Question, given: Answers): Answers {
    if (!/^(multichoice|calculatedmulti)$/.test(question.type) || given['answer'] === undefined) {
        return given;
    }
    const { answer: chosen, ...others } = given;

    return chosen === '-1' ? others : { ...others, answer: chosen || '0' };
}

function checkAnswer(slot: Slot, behaviour: string): void {
    slot.problem = judge(slot.question, slot.answers) === 'complete' ? undefined : 'Please answer all of it.';
    if (slot.problem) {
        return;
    }
    slot.tries++;
    const isRight = mark(slot.question, slot.answers) === 1;
    if (behaviour.startsWith('interactive')) {
        slot.isOver = isRight || slot.tries === maximumTries;
        slot.isHalted = !slot.isOver;
    } else {
        slot.isOver = behaviour.startsWith('immediate');
    }
}

/** Share of the marks; nothing for what asks nothing. */
export function shareOf(slot: Slot, behaviour: string): number | null {
    const share = mark(slot.question, slot.answers);
    if (share === null) {
        return null;
    }
    if (behaviour.endsWith('cbm')) {
        const certainty = Number(slot.answers['-certainty'] ?? 1);

        return share > 0 ? share * certainty : [0, 0, -2, -6][certainty];
    }
    const lost = behaviour.startsWith('interactive') ? Math.max(0, slot.tries - 1) / maximumTries : 0;

    return Math.max(0, share - lost);
}

/** A question as all answers about an attempt show it. */
export function questionRecord(slot: Slot, place: Place & { number: number | null }, behaviour: string) {
    const { question, sequence, isOver } = slot;
    const answers = { ...slot.answers, ...slot.saved };
    const isMarked = isOver || slot.isHalted || (behaviour.startsWith('adaptive') && slot.tries > 0);
    const share = isMarked ? shareOf(slot, behaviour) : null;
    const state = (isOver ? judgeAtEnd : judge)(question, answers);
    const prefix = `q${place.usage}:${place.slot}_`;

    return {
        slot: place.slot,
        type: question.type,
        page: slot.page,
        ...show(question, {
            ...place,
            sequence,
            answers,
            share,
            isOver: isOver || slot.isHalted,
            behaviour: question.type === 'description' ? 'informationitem' : behaviour,
            controls: question.type === 'description' ? '' : renderControls(slot, answers, prefix, behaviour),
            outcome: slot.isHalted ? '<p>Your answer is incorrect.</p>' + renderButton(`${prefix}-tryagain`, 'Try again') : '',
        }),
        sequencecheck: sequence,
        lastactiontime: slot.actedAt,
        hasautosavedstep: !!slot.saved,
        flagged: false,
        number: place.number,
        state,
        status: slot.isHalted ? `Tries remaining: ${maximumTries - slot.tries}` : statuses[state],
        blockedbyprevious: false,
        mark: share === null ? '' : share.toFixed(2),
        maxmark: question.type === 'description' ? 0 : 1,
    };
}

const renderButton = (name: string, value: string) =>
    `<input type="submit" id="${name}" name="${name}" value="${value}" class="btn">`;

function renderControls(slot: Slot, answers: Answers, prefix: string, behaviour: string): string {
    const name = `${prefix}-certainty`;
    const levels = ['Not very (less than 67%)', 'Fairly (more than 67%)', 'Very (more than 80%)'].map(
        (label, index) =>
            `<label for="${name}${index + 1}"><input type="radio" name="${name}" id="${name}${index + 1}" value="${index + 1}"${
                answers['-certainty'] === String(index + 1) ? ' checked' : ''
            }${slot.isOver ? ' disabled' : ''}> ${label}</label>`,
    );
    const certainty = behaviour.endsWith('cbm')
        ? `<div class="certaintychoices">How certain are you? ${levels.join('')}</div>`
        : '';
    const isChecked = /^(immediate|interactive|adaptive)/.test(behaviour) && !slot.isOver && !slot.isHalted;
    const problem = slot.problem ? `<div class="validationerror">${slot.problem}</div>` : '';

    return problem + `<div class="im-controls">${certainty}${isChecked ? renderButton(`${prefix}-submit`, 'Check') : ''}</div>`;
}
