// What all kinds of questions have in common.
import type { Call, ExternalFile } from '../call.ts';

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
    /** Share of the marks, once it is known. */
    share: number | null;
    behaviour: string;
    /** HTML of what the behaviour adds: below the fields, and below the feedback. */
    controls: string;
    outcome: string;
}

export interface Common {
    text: string;
    /** Whether it comes as sites of former years send it: without settings, and with other scripts. */
    isOlder?: boolean;
}

/** One kind of questions: how it looks, and what an answer to it is worth. */
export interface Kind<Question extends Common> {
    /** The fields that hold the answer. */
    fields(question: Question): string[];
    /** Whether an answer is whole only when every field holds something. */
    needsAll?: boolean;
    /** Whether a field with "0" holds nothing. */
    zeroIsNone?: boolean;
    /** Share of the marks: 0 to 1, or nothing if no machine can tell. */
    mark(question: Question, answers: Answers): number | null;
    /** The question with its fields, whose names begin with `prefix`. */
    render(question: Question, prefix: string, state: Rendering): string;
    settings?(question: Question): Record<string, unknown>;
    /** The files that were handed in. */
    files?(question: Question, place: Place): { area: string; files: ExternalFile[] }[];
    keepFiles?(question: Question, answers: Answers, place: Place): void;
}

export const questionText = (text: string) => `<div class="qtext">${text}</div>`;

export const classOf = (share: number | null) =>
    share === null ? '' : share >= 1 ? 'correct' : share > 0 ? 'partiallycorrect' : 'incorrect';

/** What a field is marked with, once the question is over. */
export const markOf = ({ isOver }: Rendering, isRight: boolean) => (isOver ? ` ${isRight ? 'correct' : 'incorrect'}` : '');

/** A picture beside a field that says what it is worth, once the question is over. */
export const iconOf = ({ call, isOver }: Rendering, isRight: boolean) =>
    isOver
        ? `<img class="icon questioncorrectnessicon" src="${call.url}/theme/image.php/grade_${isRight ? 'correct' : 'incorrect'}" title="${isRight ? 'Correct' : 'Incorrect'}" alt="">`
        : '';

/** Replaces `[[1]]`, `[[2]]` ... in a text, and counts them from 0. */
export function fillGaps(text: string, fill: (right: string, index: number) => string): string {
    let gap = 0;

    return text.replace(/\[\[(\d+)\]\]/g, (_match, right: string) => fill(right, gap++));
}

/** What stands in the gaps of a text, in their order. */
export const gapsOf = (text: string) => [...text.matchAll(/\[\[(\d+)\]\]/g)].map(([, right]) => right);

/** Share of the gaps that are filled as they should be. */
export const shareOf = (rights: string[], answers: Answers) =>
    rights.filter((right, index) => answers[`p${index + 1}`] === right).length / rights.length;

/** Has the browser start a question. Apps only read with what. */
export const script = (code: string) => `<script>${code}</script>`;

export const startOlder = (type: string, data: object) => script(`M.qtype_${type}.init_question(${JSON.stringify(data)});`);

export const startNewer = (type: string, { usage, slot }: Place, ...args: unknown[]) =>
    script(
        `require(["qtype_${type}/question"], function(amd) { amd.init(${[`question-${usage}-${slot}`, ...args].map((arg) => JSON.stringify(arg)).join(', ')}); });`,
    );
