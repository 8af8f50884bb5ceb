import { inject, Service } from '@angular/core';
import { TranslateService } from '@ngx-translate/core';

import { CoreQuestionBehaviourDelegate } from '@core/question/providers/behaviour-delegate';
import { CoreQuestionProvider } from '@core/question/providers/question';
import type { CoreQuestionAnswers } from '@core/question/providers/records';
import type { SQLiteDB, SQLiteDBStatement, SQLiteDBValue } from '@classes/sqlitedb';
import { CoreSitesProvider } from '@providers/sites';
import { CoreOfflineRow, CoreOfflineTable, integer, json } from '@providers/sync/offline-table';
import { CoreTimeUtilsProvider } from '@providers/utils/time';

import { AddonModQuizWords } from './quiz-words';
import type { AddonModQuizPlay, AddonModQuizQuestionWSData } from './records';

/** An attempt that waits to be sent. Times are seconds. */
export type AddonModQuizAttemptDBRecord = CoreOfflineRow<AddonModQuizOfflineProvider['attempts']>;

/** What tells the state of each question from a later one, by slot. */
export type AddonModQuizChecks = Record<number, string>;

export const getChecks = (questions: readonly AddonModQuizQuestionWSData[]): AddonModQuizChecks =>
    Object.fromEntries(
        questions.map(({ hasautosavedstep, sequencecheck, slot }) => [slot, [sequencecheck, !!hasautosavedstep].join()]),
    );

/** What was answered to a question, by the names that fields have within it. */
export interface AddonModQuizClassifiedAnswers {
    /** What the site puts before those names. */
    prefix: string;
    answers: CoreQuestionAnswers;
}

/**
 * Keeps the attempts that are made offline until the site has them: a row for each attempt, and in the question store what was
 * answered, and what that makes of each question.
 */
@Service()
export class AddonModQuizOfflineProvider {
    static readonly ATTEMPTS_TABLE = 'addon_mod_quiz_attempts';

    readonly attempts = new CoreOfflineTable(
        AddonModQuizOfflineProvider.ATTEMPTS_TABLE,
        {
            id: integer,
            attempt: integer,
            courseid: integer,
            userid: integer,
            quizid: integer,
            currentpage: integer,
            timecreated: integer,
            timemodified: integer,
            /** 1 once the user has handed it in. */
            finished: integer,
            /** Whether it is made online: then only what the site did not get is here, and the user goes on with it there. */
            isonline: json<boolean | null>(),
            /** How its questions stood when its user handed it in online; empty if only its time was up. Who answers one later takes that back. */
            checks: json<AddonModQuizChecks | null>(),
        },
        ['id'],
        { name: 'AddonModQuizOfflineProvider', version: 1 },
    );

    /**
     * What this device has sent of each attempt: the last that the site is known to have taken, and all that may have got lost since.
     * Where the site has one of these answers, newer ones of this device are the newest.
     */
    private readonly sent = new CoreOfflineTable(
        'addon_mod_quiz_sent_answers',
        { id: integer, versions: json<CoreQuestionAnswers[]>() },
        ['id'],
    );

    private readonly behaviours = inject(CoreQuestionBehaviourDelegate);
    private readonly sites = inject(CoreSitesProvider);
    private readonly store = inject(CoreQuestionProvider);
    private readonly time = inject(CoreTimeUtilsProvider);
    private readonly translate = inject(TranslateService);

    /**
     * Stores the answers, what they make of the questions, and the attempt: all of it or nothing.
     *
     * @param questions Those of the whole attempt, as they stood before.
     * @param finish Whether it is handed in. Nothing that is saved later takes that back.
     * @param checks Given, and empty, if only its time is up.
     */
    async processAttempt(
        play: AddonModQuizPlay,
        questions: readonly AddonModQuizQuestionWSData[],
        answers: CoreQuestionAnswers,
        finish: boolean,
        checks: AddonModQuizChecks | null = null,
    ): Promise<void> {
        const changed = await this.getChangedStates(questions, answers, play);
        const db = await this.sites.getSiteDb(play.siteId);
        const owner = getOwner(play);
        await db.executeBatch([
            ...this.getAnswerStatements(play, answers, db),
            ...changed.map(({ question, state }) =>
                db.getSqlInsertQuery(this.store.questions.name, this.store.toQuestionRecord(owner, question, state)),
            ),
            this.getAttemptStatement(play, finish, 'finished = max(finished, excluded.finished)', checks),
        ]);
    }

    /**
     * Keeps answers of an attempt that is made online, until the site has them: people close the app to get the line back.
     *
     * @param versions What the site may have of all questions that wait, from before: then these answers are newer.
     * @param checks Given if the attempt is handed in with them.
     */
    async keepAnswers(
        play: AddonModQuizPlay,
        answers: CoreQuestionAnswers,
        versions: readonly CoreQuestionAnswers[],
        checks?: AddonModQuizChecks,
    ): Promise<void> {
        const { attempt, siteId } = play;
        const db = await this.sites.getSiteDb(siteId);
        const slots = new Set(Object.keys(answers).map((name) => this.store.getQuestionSlotFromName(name)));
        await db.executeBatch([
            // Fields that are gone, such as those of files that the site has by now, must not go with the others.
            ...this.getRemovalStatements(attempt.id, [...slots]),
            ...this.getAnswerStatements(play, answers, db),
            ...(slots.size
                ? [db.getSqlInsertQuery(this.sent.name, this.sent.toRecord({ id: attempt.id, versions: [...versions] }))]
                : []),
            this.getAttemptStatement(
                play,
                !!checks,
                `currentpage = excluded.currentpage${checks ? ', finished = 1' : ''}`,
                checks,
            ),
        ]);
    }

    /** Forgets answers of such an attempt once the site has them, and with the last ones that there was any, unless it was handed in. */
    async forgetAnswers(attemptId: number, slots: readonly number[], siteId?: string): Promise<void> {
        await this.forget(attemptId, this.getRemovalStatements(attemptId, slots), siteId);
    }

    /** Forgets that such an attempt was handed in: the site knows it, or the user goes on. */
    async forgetHandIn(attemptId: number, siteId?: string): Promise<void> {
        const statement = `UPDATE ${this.attempts.name} SET finished = 0 WHERE id = ? AND isonline = 'true'`;
        await this.forget(attemptId, [[statement, [attemptId]]], siteId);
    }

    private async forget(attemptId: number, statements: readonly SQLiteDBStatement[], siteId?: string): Promise<void> {
        const db = await this.sites.getSiteDb(siteId);
        const isEmpty = `NOT EXISTS (SELECT 1 FROM ${this.store.answers.name} WHERE component = ? AND attemptid = ?)`;
        const params = [attemptId, AddonModQuizWords.COMPONENT, attemptId];
        await db.executeBatch([
            ...statements,
            [`DELETE FROM ${this.attempts.name} WHERE id = ? AND finished = 0 AND ${isEmpty}`, params],
            [`DELETE FROM ${this.sent.name} WHERE id = ? AND ${isEmpty}`, params],
        ]);
    }

    private getAnswerStatements(play: AddonModQuizPlay, answers: CoreQuestionAnswers, db: SQLiteDB): SQLiteDBStatement[] {
        return this.store
            .toAnswerRecords(getOwner(play), answers, this.time.timestamp())
            .map((row) => db.getSqlInsertQuery(this.store.answers.name, row));
    }

    private getRemovalStatements(attemptId: number, slots: readonly number[]): SQLiteDBStatement[] {
        return slots.map((slot) => [
            `DELETE FROM ${this.store.answers.name} WHERE component = ? AND attemptid = ? AND questionslot = ?`,
            [AddonModQuizWords.COMPONENT, attemptId, slot],
        ]);
    }

    /** @param change What else becomes of the row if there is one. */
    private getAttemptStatement(
        { attempt, offline, quiz }: AddonModQuizPlay,
        finish: boolean,
        change: string,
        checks: AddonModQuizChecks | null = null,
    ): SQLiteDBStatement {
        const now = this.time.timestamp();
        const row: AddonModQuizAttemptDBRecord = {
            id: attempt.id,
            attempt: attempt.attempt,
            courseid: quiz.course,
            userid: attempt.userid,
            quizid: quiz.id,
            currentpage: attempt.currentpage,
            timecreated: now,
            timemodified: now,
            finished: Number(finish),
            isonline: offline ? null : true,
            checks,
        };
        const columns = Object.keys(row);

        return [
            `INSERT INTO ${this.attempts.name} (${columns.join(', ')}) VALUES (${columns.map(() => '?').join(', ')}) ` +
                'ON CONFLICT (id) DO UPDATE SET timemodified = excluded.timemodified, isonline = excluded.isonline, ' +
                // Who has handed it in wants no more time, should that be up before the site hears of it.
                `checks = CASE finished WHEN 1 THEN checks ELSE excluded.checks END, ${change}`,
            Object.values(this.attempts.toRecord(row)) as SQLiteDBValue[],
        ];
    }

    /** Sorts answers by the slots of their questions. */
    classifyAnswersInQuestions(answers: CoreQuestionAnswers): Map<number, AddonModQuizClassifiedAnswers> {
        const bySlot = Map.groupBy(Object.keys(answers), (name) => this.store.getQuestionSlotFromName(name));

        return new Map(
            [...bySlot].map(([slot, names]) => {
                const short = names.map((name) => this.store.removeQuestionPrefix(name));

                return [
                    slot,
                    {
                        prefix: names[0].slice(0, names[0].length - short[0].length),
                        answers: Object.fromEntries(short.map((name, index) => [name, answers[names[index]]])),
                    },
                ];
            }),
        );
    }

    /** The questions as they stand after what was answered offline. */
    async loadQuestionsLocalStates(
        attemptid: number,
        questions: readonly AddonModQuizQuestionWSData[],
        siteId?: string,
    ): Promise<AddonModQuizQuestionWSData[]> {
        const states = await this.getStates(attemptid, siteId);

        return questions.map((question) => {
            const state = states.get(question.slot);

            return state
                ? { ...question, state, status: this.translate.instant(`core.question.${this.store.getState(state).status}`) }
                : question;
        });
    }

    getAllAttempts(siteId?: string): Promise<AddonModQuizAttemptDBRecord[]> {
        return this.attempts.getAll({}, siteId);
    }

    /** Fails when it was not made offline. */
    getAttemptById(id: number, siteId?: string): Promise<AddonModQuizAttemptDBRecord> {
        return this.attempts.get({ id }, siteId);
    }

    /** There is never more than one that waits. */
    getAttemptsOfQuiz(quizid: number, siteId?: string): Promise<AddonModQuizAttemptDBRecord[]> {
        return this.attempts.getAll({ quizid }, siteId);
    }

    /** All that was answered in an attempt, under the full names. */
    async getAnswers(attemptid: number, siteId?: string): Promise<CoreQuestionAnswers> {
        const rows = await this.store.answers.getAll({ component: AddonModQuizWords.COMPONENT, attemptid }, siteId);

        return this.store.convertAnswersArrayToObject(rows);
    }

    /** What became of questions by that, by their slots. */
    async getStates(attemptid: number, siteId?: string): Promise<Map<number, string>> {
        const rows = await this.store.questions.getAll({ component: AddonModQuizWords.COMPONENT, attemptid }, siteId);

        return new Map(rows.map(({ slot, state }) => [slot, state]));
    }

    async getSent(id: number, siteId?: string): Promise<CoreQuestionAnswers[]> {
        return this.sent.get({ id }, siteId).then(
            ({ versions }) => versions,
            () => [],
        );
    }

    /** Called with all answers before any of them are sent, since nobody may ever hear whether they arrived. */
    async noteSending(id: number, answers: CoreQuestionAnswers, siteId?: string): Promise<void> {
        await this.sent.put({ id, versions: [...(await this.getSent(id, siteId)), answers] }, siteId);
    }

    /** Called once they did. */
    async noteSent(id: number, answers: CoreQuestionAnswers, siteId?: string): Promise<void> {
        const [earlier, ...later] = await this.getSent(id, siteId);
        const slots = new Set(Object.keys(answers).map((name) => this.store.getQuestionSlotFromName(name)));
        // Of other questions nobody knows yet whether they arrived.
        const unclear = later
            .map((version) => Object.entries(version).filter(([name]) => !slots.has(this.store.getQuestionSlotFromName(name))))
            .filter((version) => version.length)
            .map((version) => Object.fromEntries(version));
        // Only what was answered since the last time is sent, and the site keeps the rest.
        await this.sent.put({ id, versions: [{ ...earlier, ...answers }, ...unclear] }, siteId);
    }

    async forgetSent(id: number, siteId?: string): Promise<void> {
        await this.sent.delete({ id }, siteId);
    }

    async setAttemptCurrentPage(id: number, currentpage: number, siteId?: string): Promise<void> {
        const db = await this.sites.getSiteDb(siteId);
        await db.updateRecords(this.attempts.name, { currentpage }, { id });
    }

    /** Removes what was answered in an attempt, which itself may be gone. */
    async removeAnswers(attemptId: number, siteId?: string): Promise<void> {
        const { COMPONENT } = AddonModQuizWords;
        await Promise.all([
            this.store.removeAttemptAnswers(COMPONENT, attemptId, siteId),
            this.store.removeAttemptQuestions(COMPONENT, attemptId, siteId),
        ]);
    }

    /** Removes what was answered to some questions, and what became of them by that. */
    async removeQuestionsAndAnswers(attemptId: number, slots: readonly number[], siteId?: string): Promise<void> {
        const { COMPONENT } = AddonModQuizWords;
        await Promise.all(
            slots.flatMap((slot) => [
                this.store.removeQuestion(COMPONENT, attemptId, slot, siteId),
                this.store.removeQuestionAnswers(COMPONENT, attemptId, slot, siteId),
            ]),
        );
    }

    /** What the answers make of their questions, where that is something else than before. */
    private async getChangedStates(
        questions: readonly AddonModQuizQuestionWSData[],
        answers: CoreQuestionAnswers,
        { attempt, quiz, siteId }: Pick<AddonModQuizPlay, 'attempt' | 'quiz' | 'siteId'>,
    ): Promise<{ question: AddonModQuizQuestionWSData; state: string }[]> {
        const classified = this.classifyAnswersInQuestions(answers);
        const owner = { component: AddonModQuizWords.COMPONENT, componentId: quiz.coursemodule, siteId };
        const states = await Promise.all(
            questions.map(async (question) => {
                const own = classified.get(question.slot)?.answers;
                const state =
                    own &&
                    (await this.behaviours.determineNewState(
                        quiz.preferredbehaviour ?? '',
                        attempt.id,
                        { ...question, answers: own },
                        owner,
                    ));

                return { question, state: state?.name ?? '' };
            }),
        );

        return states.filter(({ question, state }) => state && state !== question.state);
    }
}

/** Whose answers they are, in the question store. */
const getOwner = ({ attempt, quiz }: AddonModQuizPlay) => ({
    component: AddonModQuizWords.COMPONENT,
    componentId: quiz.id,
    attemptId: attempt.id,
    userId: attempt.userid,
});
