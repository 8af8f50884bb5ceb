import type { CoreWSExternalFile } from '@providers/ws/records';

/** What fields of a form hold, by their names. */
export type CoreQuestionAnswers = Record<string, string | boolean | number | undefined>;

/** A button or field that the site's page has, and the app puts in its own place. */
export interface CoreQuestionField {
    id: string;
    name: string;
    value: string;
    disabled: boolean;
}

/** One that says something else than it sends. */
export interface CoreQuestionLabelledField extends CoreQuestionField {
    text: string;
}

export interface CoreQuestionNamedValue {
    name: string;
    value: string;
}

/** A question of an attempt: as the site sends it, with what the app finds in its HTML. */
export interface CoreQuestionRecord {
    /** Its place in the attempt, which is a part of the names of its fields. */
    slot: number;
    /** What it is called on the page. Not every question has one. */
    number?: number | string;
    type: string;
    html: string;
    state?: string;
    name?: string;
    settings?: Record<string, unknown> | null;
    sequencecheck?: number;
    responsefileareas?: { area: string; files?: CoreWSExternalFile[] }[];

    /** How the attempt wants questions to behave. Types may choose another way. */
    preferredBehaviour?: string;
    /** What the user has answered now, while its new state is worked out. */
    answers?: CoreQuestionAnswers;
    /** What waits on the device. */
    localAnswers?: CoreQuestionAnswers;
    validationError?: string;

    behaviourButtons?: CoreQuestionLabelledField[];
    behaviourCertaintyOptions?: CoreQuestionLabelledField[];
    behaviourCertaintySelected?: string;
    behaviourSeenInput?: CoreQuestionNamedValue;
    scriptsCode?: string;
    initObjects?: Record<string, unknown> | null;
    amdArgs?: unknown[] | null;
    infoHtml?: string;
    feedbackHtml?: string;
    commentHtml?: string;
}

export interface CoreQuestionState {
    name: string;
    /** Ends the names of its style class. */
    class: string;
    /** Ends the key of its text. */
    status: string;
    /** Whether it is still being answered. */
    active: boolean;
    /** Whether nothing can change it any more. */
    finished: boolean;
}

/** Whether an answer is enough: 1 for yes, 0 for no, -1 if only the site can tell. */
export type CoreQuestionJudgement = 1 | 0 | -1;

/** Whose question it is. */
export interface CoreQuestionOwner {
    /** Component of the activity. */
    component: string;
    /** Id of the course module. */
    componentId: number;
    siteId?: string;
}
