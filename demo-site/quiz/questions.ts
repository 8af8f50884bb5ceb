// Questions as pages for a browser, the way a site sends them, and how answers to them are marked.
import type { ExternalFile } from '../call.ts';
import { type ChoiceQuestion, choices } from './choices.ts';
import { type DragQuestion, dragPictures, dragTexts, markers } from './drags.ts';
import { essays, type EssayQuestion } from './essay.ts';
import { type Answers, type Common, type Kind, type Place, questionText, type Rendering } from './kinds.ts';
import { cloze, type ClozeQuestion, type GapQuestion, gaps, matches, type MatchQuestion } from './lists.ts';
import { type NumberQuestion, numbers, type WordQuestion, words } from './typed.ts';

export type { Answers, Place };

type Description = Common & { type: 'description' };

export type Question =
    | Description
    | ChoiceQuestion
    | ClozeQuestion
    | DragQuestion
    | EssayQuestion
    | GapQuestion
    | MatchQuestion
    | NumberQuestion
    | WordQuestion;

const descriptions: Kind<Description> = {
    fields: () => ['-seen'],
    mark: () => null,
    render: ({ text }, prefix) => `<input type="hidden" name="${prefix}-seen" value="1">${questionText(text)}`,
};

const kinds: { [Type in Question['type']]: Kind<Extract<Question, { type: Type }>> } = {
    calculated: numbers,
    calculatedmulti: choices,
    calculatedsimple: numbers,
    ddimageortext: dragPictures,
    ddmarker: markers,
    ddwtos: dragTexts,
    description: descriptions,
    essay: essays,
    gapselect: gaps,
    match: matches,
    multianswer: cloze,
    multichoice: choices,
    numerical: numbers,
    randomsamatch: matches,
    shortanswer: words,
    signal: words,
    truefalse: choices,
};

const kindOf = (question: Question) => kinds[question.type] as Kind<Question>;

/** Share of the marks: 0 to 1, or nothing for what asks nothing, or what only people can mark. */
export function mark(question: Question, answers: Answers): number | null {
    return kindOf(question).mark(question, answers);
}

/** The state in which an answer leaves a question that is marked at the end. */
export function judge(question: Question, answers: Answers): 'todo' | 'invalid' | 'complete' {
    const { fields, needsAll, zeroIsNone } = kindOf(question);
    const names = fields(question);
    // A box that is not ticked is sent all the same.
    const isNone = (name: string) => answers[name] === '0' && (zeroIsNone || name.startsWith('choice'));
    const given = names.filter((name) => answers[name] && !isNone(name));
    if (!given.length) {
        return 'todo';
    }

    return !needsAll || given.length === names.length ? 'complete' : 'invalid';
}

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
export function show(
    question: Question,
    state: Rendering,
): { html: string; settings: string | null; responsefileareas?: { area: string; files: ExternalFile[] }[] } {
    const kind = kindOf(question);
    const settings = question.isOlder ? undefined : kind.settings?.(question);

    return {
        html: render(question, state),
        settings: settings ? JSON.stringify(settings) : null,
        ...(question.isOlder ? {} : { responsefileareas: kind.files?.(question, state) ?? [] }),
    };
}

/** Keeps the files that came with an answer. */
export function keepFiles(question: Question, answers: Answers, place: Place): void {
    kindOf(question).keepFiles?.(question, answers, place);
}

function render(question: Question, state: Rendering): string {
    const prefix = `q${state.usage}:${state.slot}_`;
    const filtered = { ...question, text: state.call.text(question.text) };
    if ('choices' in filtered) {
        filtered.choices = filtered.choices.map((choice) => state.call.text(choice));
    }

    return `<div id="question-${state.usage}-${state.slot}" class="que ${question.type} ${state.behaviour}">
        <div class="info"><h3 class="no">Question <span class="qno">${state.slot}</span></h3>
        <div class="grade">${question.type === 'description' ? '' : renderMark(state.share)}</div></div>
        <div class="content"><div class="formulation clearfix">
        <input type="hidden" name="${prefix}:sequencecheck" value="${state.sequence}">
        ${kindOf(question).render(filtered, prefix, state)}${state.controls}</div>${renderOutcome(question, state)}</div></div>`;
}

const renderMark = (share: number | null) => (share === null ? 'Marked out of 1.00' : `Mark ${share.toFixed(2)} out of 1.00`);

function renderOutcome(question: Question, { isOver, outcome }: Rendering): string {
    const feedback = isOver && question.type === 'multichoice' ? question.feedback : undefined;

    return feedback || outcome ? `<div class="outcome"><div class="feedback">${feedback ?? ''}${outcome}</div></div>` : '';
}
