import { inject, Service } from '@angular/core';

import { CoreTurns } from '@classes/turns';
import type { CoreQuestionAnswers } from '@core/question/providers/records';
import { CorePushNotificationsProvider } from '@core/pushnotifications/providers/pushnotifications';
import type { CoreStoredAnswerChange } from '@providers/site/response-cache';
import { CoreSitesReadingStrategy } from '@providers/sites';
import type { CoreActivityWSOptions } from '@providers/sites/records';
import { CoreWSError } from '@providers/ws';

import { getPages } from '../classes/layout';
import { AddonModQuizOfflineProvider } from './quiz-offline';
import { ATTEMPT_SHAPE, AddonModQuizReading } from './quiz-reading';
import type {
    AddonModQuizAttemptPage,
    AddonModQuizAttemptWSData,
    AddonModQuizPlay,
    AddonModQuizPreflightData,
    AddonModQuizQuestionWSData,
    AddonModQuizQuizWSData,
    AddonModQuizReview,
} from './records';

const QUESTIONS_SHAPE = [{ slot: 0, type: '', html: '' }] as const;

/** There is one stored answer for each page, whatever the rules were told when it was asked for. */
const ONE_FOR_EACH_KEY = { uniqueCacheKey: true, getCacheUsingCacheKey: true, getEmergencyCacheUsingCacheKey: true };

/** An answer that says what is wrong in place of an error. */
interface Warned {
    warnings?: { message?: string; warningcode?: string }[];
}

/** How a page of answers is handed in. */
export interface AddonModQuizHandIn {
    /** Whether the user ends the attempt. */
    finish?: boolean;
    /** Whether its time is up, which ends it too. */
    timeUp?: boolean;
    /** Whether the site takes it only for some minutes more, as when the time is up. */
    isUrgent?: boolean;
}

/** Knows quizzes and the user's attempts, and takes answers: for the site, or for later. */
@Service()
export class AddonModQuizProvider extends AddonModQuizReading {
    private readonly offline = inject(AddonModQuizOfflineProvider);
    private readonly pushNotifications = inject(CorePushNotificationsProvider);
    /** What is handed in right now, by account and attempt. */
    private readonly handIns = new CoreTurns();

    async startAttempt(
        quizid: number,
        preflightData: AddonModQuizPreflightData = {},
        forceNew = false,
        siteId?: string,
    ): Promise<AddonModQuizAttemptWSData> {
        const sentAt = Date.now();
        const { attempt } = await this.write<{ attempt?: AddonModQuizAttemptWSData }>(
            'mod_quiz_start_attempt',
            { quizid, preflightdata: this.toSortedList(preflightData), forcenew: Number(forceNew) },
            siteId,
        );
        if (!attempt) {
            throw CoreWSError.refused();
        }
        this.clock.set(attempt.timestart, siteId, sentAt);
        // The app may be gone before anybody asks the site again, and the line with it.
        await Promise.allSettled([this.records.invalidateAnswers(quizid, siteId), this.enterAttempt(quizid, attempt, siteId)]);

        return attempt;
    }

    /** Enters an attempt as it stands into the stored list, so that its quiz tells of it without a connection too. */
    async enterAttempt(quizId: number, attempt: AddonModQuizAttemptWSData, siteId?: string): Promise<void> {
        const site = await this.sites.getSite(siteId);
        const { cacheKey, change } = this.getEntry(quizId, attempt);
        await site.changeStored(cacheKey, change);
    }

    // What is in an attempt.

    async getAttemptData(
        attemptid: number,
        page: number,
        preflightData: AddonModQuizPreflightData,
        options?: CoreActivityWSOptions,
    ): Promise<AddonModQuizAttemptPage> {
        const answer = await this.records.read<AddonModQuizAttemptPage>(
            `attempt${attemptid}:${page}`,
            'mod_quiz_get_attempt_data',
            { attemptid, page, preflightdata: this.toSortedList(preflightData) },
            { attempt: ATTEMPT_SHAPE, 'questions!': QUESTIONS_SHAPE, nextpage: 0 },
            { ...ONE_FOR_EACH_KEY, ...options },
        );

        this.clock.noteChange(attemptid, answer.attempt.timemodified, options?.siteId);

        return { ...answer, questions: this.parseQuestions(answer.questions) };
    }

    /** @param options With `loadLocal` to show what was answered offline. */
    async getAttemptSummary(
        attemptid: number,
        preflightData: AddonModQuizPreflightData,
        { loadLocal = false, ...options }: CoreActivityWSOptions & { loadLocal?: boolean } = {},
    ): Promise<AddonModQuizQuestionWSData[]> {
        const answer = await this.records.read<{ questions: AddonModQuizQuestionWSData[] }>(
            `attempt${attemptid}`,
            'mod_quiz_get_attempt_summary',
            { attemptid, preflightdata: this.toSortedList(preflightData) },
            { 'questions!': [{ slot: 0, type: '' }] },
            { ...ONE_FOR_EACH_KEY, ...options },
        );
        const questions = this.parseQuestions(answer.questions);

        return loadLocal ? this.offline.loadQuestionsLocalStates(attemptid, questions, options.siteId) : questions;
    }

    /** @param options With the `page` to read, all in one when absent. */
    async getAttemptReview(
        attemptid: number,
        { page = -1, ...options }: CoreActivityWSOptions & { page?: number } = {},
    ): Promise<AddonModQuizReview> {
        const answer = await this.records.read<AddonModQuizReview>(
            `review${attemptid}:${page}`,
            'mod_quiz_get_attempt_review',
            { attemptid, page },
            { attempt: ATTEMPT_SHAPE, 'questions!': QUESTIONS_SHAPE },
            { cacheErrors: ['noreview'], ...options },
        );

        return { ...answer, questions: this.parseQuestions(answer.questions) };
    }

    getPagesFromLayout(layout: string): number[] {
        return getPages(layout).map((_slots, page) => page);
    }

    // Answers.

    /** Hands the answers of a page in: to the site, or to be sent later. */
    async processAttempt(play: AddonModQuizPlay, answers: CoreQuestionAnswers, handIn: AddonModQuizHandIn = {}): Promise<void> {
        if (play.offline) {
            await this.processAttemptOffline(play, answers, handIn);
        } else {
            const { attempt, preflightData, siteId } = play;
            const state = await this.processAttemptOnline(attempt.id, answers, preflightData, handIn, siteId);
            if (this.isAttemptFinished(state)) {
                // Nobody waits for a device that takes long to store it.
                void this.utils.ignoreErrors(this.enterEnd(play, state));
            }
        }
    }

    /** Keeps answers while they are still being given. */
    async saveAttempt(play: AddonModQuizPlay, answers: CoreQuestionAnswers, isUrgent?: boolean): Promise<void> {
        if (play.offline) {
            await this.processAttemptOffline(play, answers);
        } else {
            await this.saveAttemptOnline(play.attempt.id, answers, play.preflightData, play.siteId, isUrgent);
        }
    }

    async saveAttemptOnline(
        attemptid: number,
        answers: CoreQuestionAnswers,
        preflightData: AddonModQuizPreflightData,
        siteId?: string,
        isUrgent?: boolean,
    ): Promise<void> {
        const { status } = await this.write<{ status?: boolean }>(
            'mod_quiz_save_attempt',
            { attemptid, data: toList(answers), preflightdata: this.toSortedList(preflightData) },
            siteId,
            isUrgent,
        );
        if (!status) {
            throw CoreWSError.refused();
        }
    }

    /** Gives the state that the attempt has then. */
    async processAttemptOnline(
        attemptid: number,
        answers: CoreQuestionAnswers,
        preflightData: AddonModQuizPreflightData,
        { finish = false, timeUp = false, isUrgent = timeUp }: AddonModQuizHandIn = {},
        siteId?: string,
    ): Promise<string> {
        const sentAt = Date.now();
        const handIn = this.write<{ state?: string }>(
            'mod_quiz_process_attempt',
            {
                attemptid,
                data: toList(answers),
                finishattempt: Number(finish),
                timeup: Number(timeUp),
                preflightdata: this.toSortedList(preflightData),
            },
            siteId,
            isUrgent,
        );
        void this.handIns.run(getHandInKey(attemptid, siteId), () => handIn).catch(() => undefined);
        const { state } = await handIn;
        if (!state) {
            throw CoreWSError.refused();
        }
        this.clock.noteHandIn(attemptid, sentAt, siteId);

        return state;
    }

    /** Completes when no answers of an attempt are on their way that were handed in: until then nobody can tell what the site has. */
    async awaitHandIns(attemptId: number, siteId: string): Promise<void> {
        await this.handIns.run(getHandInKey(attemptId, siteId), async () => undefined);
    }

    async processAttemptOffline(
        play: AddonModQuizPlay,
        answers: CoreQuestionAnswers,
        { finish = false, timeUp = false }: AddonModQuizHandIn = {},
    ): Promise<void> {
        const { attempt, preflightData, quiz, siteId } = play;
        const stored = { cmId: quiz.coursemodule, readingStrategy: CoreSitesReadingStrategy.PreferCache, siteId };
        const questions = await this.getAttemptSummary(attempt.id, preflightData, { ...stored, loadLocal: true }).catch(
            // Answers are kept even if nobody can tell now what they make of their questions.
            () => [],
        );
        await this.offline.processAttempt(play, questions, answers, finish || timeUp, timeUp ? {} : null);
    }

    // What is known only here.

    isAttemptFinishedOffline(attemptId: number, siteId?: string): Promise<boolean> {
        return this.offline.getAttemptById(attemptId, siteId).then(
            ({ finished }) => !!finished,
            () => false,
        );
    }

    /** Whether the user goes on offline, even if the quiz no longer wants that. */
    async isLastAttemptOfflineUnfinished({ id }: AddonModQuizQuizWSData, siteId?: string): Promise<boolean> {
        const last = (await this.offline.getAttemptsOfQuiz(id, siteId)).at(-1);

        return !!last && !last.finished && !last.isonline;
    }

    /** Says of the last attempt whether it was handed in here. No other can have been. */
    async loadFinishedOfflineData(attempts: readonly AddonModQuizAttemptWSData[], siteId?: string): Promise<void> {
        const last = attempts.at(-1);
        if (last) {
            last.finishedOffline = await this.isAttemptFinishedOffline(last.id, siteId);
        }
    }

    // Views.

    /** Tells the site which page the user looks at. Offline it is noted, to go on there. */
    async logViewAttempt({ attempt, offline, preflightData, quiz, siteId }: AddonModQuizPlay, page: number): Promise<void> {
        const data = { attemptid: attempt.id, page };
        void this.pushNotifications.logViewEvent(quiz.id, quiz.name, 'quiz', 'mod_quiz_view_attempt', data, siteId);
        // Where there is no way back, the site takes no answers to earlier pages from then on. Those that wait must be there first.
        const isTooEarly = offline && this.isNavigationSequential(quiz);
        await Promise.all([
            offline && this.offline.setAttemptCurrentPage(attempt.id, page, siteId),
            !isTooEarly && this.turnPage(attempt.id, page, preflightData, siteId),
        ]);
    }

    /** Lets the site know where the attempt goes on. */
    async turnPage(attemptid: number, page: number, preflightData: AddonModQuizPreflightData, siteId?: string): Promise<void> {
        const preflightdata = this.toSortedList(preflightData);
        await this.write('mod_quiz_view_attempt', { attemptid, page, preflightdata }, siteId);
    }

    /** Is not kept for later: what the rules were told, such as a password, must not be stored with it. */
    async logViewAttemptSummary({ attempt, preflightData, quiz, siteId }: AddonModQuizPlay): Promise<void> {
        const method = 'mod_quiz_view_attempt_summary';
        const data = { attemptid: attempt.id };
        void this.pushNotifications.logViewEvent(quiz.id, quiz.name, 'quiz', method, data, siteId);
        await this.write(method, { ...data, preflightdata: this.toSortedList(preflightData) }, siteId);
    }

    logViewAttemptReview(attemptid: number, quizId: number, name: string, siteId?: string): Promise<void> {
        return this.records.logView('mod_quiz_view_attempt_review', { attemptid }, quizId, name, siteId);
    }

    /**
     * Enters that the site has ended an attempt. The list is changed without a word to those who ask: with `changeStored` the quiz would be
     * content with that, and ask only once for the grade.
     */
    async enterEnd({ attempt, quiz, siteId }: AddonModQuizPlay, state: string): Promise<void> {
        const site = await this.sites.getSite(siteId);
        const timefinish = Math.floor(this.clock.now(siteId) / 1000);
        const change = this.getEntry(quiz.id, { ...attempt, state, timefinish });
        await site.responseCache?.change([change], (statements) => site.getDb().executeBatch(statements));
    }

    private getEntry(quizId: number, attempt: AddonModQuizAttemptWSData): CoreStoredAnswerChange {
        return {
            cacheKey: this.getUserAttemptsCacheKey(quizId),
            change: (answer) => {
                const { attempts } = answer as { attempts: AddonModQuizAttemptWSData[] };
                const index = attempts.findIndex(({ id }) => id === attempt.id);
                attempts.splice(index < 0 ? attempts.length : index, 1, { ...attempts[index], ...attempt });
            },
        };
    }

    /** The site sends the settings of questions as texts. */
    private parseQuestions(questions: AddonModQuizQuestionWSData[]): AddonModQuizQuestionWSData[] {
        return questions.map((question) =>
            question.settings
                ? { ...question, settings: this.texts.parseJSON<Record<string, unknown> | null>(String(question.settings), null) }
                : question,
        );
    }

    private toSortedList(preflightData: AddonModQuizPreflightData): { name: string; value: unknown }[] {
        return this.utils.objectToArrayOfObjects(preflightData, 'name', 'value', true);
    }

    private async write<Answer>(
        method: string,
        params: Record<string, unknown>,
        siteId?: string,
        isUrgent = false,
    ): Promise<Answer> {
        const site = await this.sites.getSite(siteId);
        const answer = await site.write<Answer & Warned>(method, params, { isUrgent });
        const warning = answer.warnings?.[0];
        if (warning) {
            throw CoreWSError.refused(warning.message);
        }

        return answer;
    }
}

const getHandInKey = (attemptId: number, siteId?: string): string => `${siteId}#${attemptId}`;

/** Boxes are ticked or not in a form, and 1 or 0 for the site. */
function toList(answers: CoreQuestionAnswers): { name: string; value: string }[] {
    return Object.entries(answers).map(([name, value]) => ({
        name,
        value: typeof value === 'boolean' ? String(Number(value)) : String(value ?? ''),
    }));
}
