import { inject, Service } from '@angular/core';

import { CoreFileProvider } from '@providers/file';
import { CoreSitesProvider } from '@providers/sites';
import { CoreOfflineColumn, CoreOfflineRow, CoreOfflineTable, integer, text } from '@providers/sync/offline-table';
import { getLastSecond } from '@providers/utils/time';
import { makeSingleton } from '@singletons/core.singletons';

import * as names from '../classes/names';
import { getState } from '../classes/states';
import type { CoreQuestionAnswers, CoreQuestionRecord, CoreQuestionState } from './records';

const value: CoreOfflineColumn<string> = { type: 'TEXT' };

export type CoreQuestionAnswerRow = CoreOfflineRow<CoreQuestionProvider['answers']>;
export type CoreQuestionRow = CoreOfflineRow<CoreQuestionProvider['questions']>;

/** An attempt whose answers are kept on the device. */
export interface CoreQuestionAttempt {
    /** Component of the activity. */
    component: string;
    /** Id of the activity. */
    componentId: number;
    attemptId: number;
    userId: number;
}

/** Keeps what users answer offline, and what that makes of each question, until the site has the attempt. */
@Service()
export class CoreQuestionProvider {
    static readonly COMPONENT = 'bvaQuestion';

    readonly questions = new CoreOfflineTable(
        'question',
        {
            component: text,
            componentid: integer,
            attemptid: integer,
            userid: integer,
            number: text,
            slot: integer,
            state: text,
        },
        ['component', 'attemptid', 'slot'],
        { name: 'CoreQuestionProvider', version: 1 },
    );

    readonly answers = new CoreOfflineTable(
        'question_answers',
        {
            component: text,
            componentid: integer,
            attemptid: integer,
            userid: integer,
            questionslot: integer,
            /** With its prefix. */
            name: text,
            value,
            /** Seconds. */
            timemodified: integer,
        },
        ['component', 'attemptid', 'name'],
    );

    private readonly files = inject(CoreFileProvider);
    private readonly sites = inject(CoreSitesProvider);

    /** Stores all of them, or none. */
    async saveAnswers(
        attempt: CoreQuestionAttempt,
        answers: CoreQuestionAnswers,
        timemodified = getLastSecond(),
        siteId?: string,
    ): Promise<void> {
        const db = await this.sites.getSiteDb(siteId);
        await db.insertRecords(this.answers.name, this.toAnswerRecords(attempt, answers, timemodified));
    }

    async saveQuestion(
        attempt: CoreQuestionAttempt,
        question: CoreQuestionRecord,
        state: string,
        siteId?: string,
    ): Promise<void> {
        const db = await this.sites.getSiteDb(siteId);
        await db.insertRecord(this.questions.name, this.toQuestionRecord(attempt, question, state));
    }

    /** Answers as the database holds them, for who stores more with them at once. */
    toAnswerRecords(
        { component, componentId, attemptId, userId }: CoreQuestionAttempt,
        answers: CoreQuestionAnswers,
        timemodified: number,
    ) {
        return Object.entries(answers).map(([name, answer]) =>
            this.answers.toRecord({
                component,
                componentid: componentId,
                attemptid: attemptId,
                userid: userId,
                questionslot: names.getQuestionSlotFromName(name),
                name,
                value: toStored(answer),
                timemodified,
            }),
        );
    }

    toQuestionRecord(
        { component, componentId, attemptId, userId }: CoreQuestionAttempt,
        { number, slot }: CoreQuestionRecord,
        state: string,
    ) {
        const ids = { component, componentid: componentId, attemptid: attemptId, userid: userId };

        return this.questions.toRecord({ ...ids, number: String(number ?? ''), slot, state });
    }

    /** Fails when nothing is stored of it. */
    getQuestion(component: string, attemptid: number, slot: number, siteId?: string): Promise<CoreQuestionRow> {
        return this.questions.get({ component, attemptid, slot }, siteId);
    }

    /** @param onlyBasic Whether to leave out what is not part of the response. */
    async getQuestionAnswers(
        component: string,
        attemptid: number,
        questionslot: number,
        onlyBasic = false,
        siteId?: string,
    ): Promise<CoreQuestionAnswerRow[]> {
        const rows = await this.answers.getAll({ component, attemptid, questionslot }, siteId);

        return onlyBasic ? this.getBasicAnswersFromArray(rows) : rows;
    }

    removeAttemptAnswers(component: string, attemptid: number, siteId?: string): Promise<void> {
        return this.answers.delete({ component, attemptid }, siteId);
    }

    removeAttemptQuestions(component: string, attemptid: number, siteId?: string): Promise<void> {
        return this.questions.delete({ component, attemptid }, siteId);
    }

    removeQuestion(component: string, attemptid: number, slot: number, siteId?: string): Promise<void> {
        return this.questions.delete({ component, attemptid, slot }, siteId);
    }

    removeQuestionAnswers(component: string, attemptid: number, questionslot: number, siteId?: string): Promise<void> {
        return this.answers.delete({ component, attemptid, questionslot }, siteId);
    }

    convertAnswersArrayToObject(
        answers: readonly Pick<CoreQuestionAnswerRow, 'name' | 'value'>[],
        removePrefix = false,
    ): CoreQuestionAnswers {
        return Object.fromEntries(
            answers.map(({ name, value: answer }) => [removePrefix ? names.removeQuestionPrefix(name) : name, answer]),
        );
    }

    getBasicAnswers(answers: CoreQuestionAnswers): CoreQuestionAnswers {
        return names.getBasicAnswers(answers);
    }

    getBasicAnswersFromArray(answers: readonly CoreQuestionAnswerRow[]): CoreQuestionAnswerRow[] {
        return answers.filter(({ name }) => !names.isExtraAnswer(names.removeQuestionPrefix(name)));
    }

    removeQuestionPrefix(name: string): string {
        return names.removeQuestionPrefix(name);
    }

    getQuestionSlotFromName(name: string): number {
        return names.getQuestionSlotFromName(name);
    }

    getState(name?: string): CoreQuestionState {
        return getState(name);
    }

    /** What one question of an activity keeps its files under. The same for its page, its summary and its synchronisation. */
    getQuestionComponentId({ slot }: Pick<CoreQuestionRecord, 'slot'>, componentId: number): string {
        return `${componentId}_${slot}`;
    }

    /** Where a question keeps files until they are sent. */
    getQuestionFolder(type: string, component: string, componentId: string, siteId = this.sites.getCurrentSiteId()): string {
        return `${this.files.getSiteFolder(siteId)}/offlinequestion/${type}/${component}/${componentId}`;
    }
}

/** Boxes are ticked or not in a form, and "1" or "0" for the site, which is what the database gives back. */
function toStored(answer: CoreQuestionAnswers[string]): string {
    return typeof answer === 'boolean' ? String(Number(answer)) : String(answer ?? '');
}

export class CoreQuestion extends makeSingleton(CoreQuestionProvider) {}
