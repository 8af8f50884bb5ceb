import { inject, Service } from '@angular/core';
import { TranslateService } from '@ngx-translate/core';

import { CoreCourseActivityRecords } from '@core/course/classes/activity-records';
import { CoreQuestionDelegate } from '@core/question/providers/question-delegate';
import type { CoreQuestionAnswers } from '@core/question/providers/records';
import { CoreSite } from '@providers/site';
import { CoreSitesProvider } from '@providers/sites';
import type { CoreActivityWSOptions } from '@providers/sites/records';
import { CoreTextUtilsProvider } from '@providers/utils/text';
import { CoreTimeUtilsProvider } from '@providers/utils/time';
import { CoreWSError } from '@providers/ws';
import { makeSingleton } from '@singletons/core.singletons';

import type {
    AddonModQuizAccessInformation,
    AddonModQuizAttemptAccessInformation,
    AddonModQuizAttemptPage,
    AddonModQuizAttemptWSData,
    AddonModQuizQuestionWSData,
    AddonModQuizQuizWSData,
    AddonModQuizReview,
} from './records';

const ATTEMPT_SHAPE = { id: 0, state: '' } as const;
const QUESTIONS_SHAPE = [{ slot: 0, type: '', html: '' }] as const;

/** An answer that says what is wrong in place of an error. */
interface Warned {
    warnings?: { message?: string; warningcode?: string }[];
}

/** Reads quizzes and the user's attempts, and takes answers. */
@Service()
export class AddonModQuizProvider {
    static readonly COMPONENT = 'bvaModQuiz';
    static readonly ATTEMPT_FINISHED_EVENT = 'addon_mod_quiz_attempt_finished';

    static readonly ATTEMPT_IN_PROGRESS = 'inprogress';
    static readonly ATTEMPT_OVERDUE = 'overdue';
    static readonly ATTEMPT_FINISHED = 'finished';
    static readonly ATTEMPT_ABANDONED = 'abandoned';

    static readonly GRADEHIGHEST = 1;
    static readonly GRADEAVERAGE = 2;
    static readonly ATTEMPTFIRST = 3;
    static readonly ATTEMPTLAST = 4;

    readonly records = new CoreCourseActivityRecords<AddonModQuizQuizWSData>({
        type: 'quiz',
        component: AddonModQuizProvider.COMPONENT,
        method: 'mod_quiz_get_quizzes_by_courses',
        list: 'quizzes',
    });

    private readonly questionTypes = inject(CoreQuestionDelegate);
    private readonly sites = inject(CoreSitesProvider);
    private readonly texts = inject(CoreTextUtilsProvider);
    private readonly time = inject(CoreTimeUtilsProvider);
    private readonly translate = inject(TranslateService);

    getQuiz(courseId: number, cmId: number, options?: CoreActivityWSOptions): Promise<AddonModQuizQuizWSData> {
        return this.records.get(courseId, cmId, options);
    }

    getQuizById(courseId: number, quizId: number, options?: CoreActivityWSOptions): Promise<AddonModQuizQuizWSData> {
        return this.records.find(courseId, 'id', quizId, options);
    }

    getQuizAccessInformation(quizid: number, options?: CoreActivityWSOptions): Promise<AddonModQuizAccessInformation> {
        return this.records.read<AddonModQuizAccessInformation>(
            quizid,
            'mod_quiz_get_quiz_access_information',
            { quizid },
            { activerulenames: [], preventaccessreasons: [] },
            options,
        );
    }

    /** @param attemptid 0 for the user's last one, if there is any. */
    getAttemptAccessInformation(
        quizid: number,
        attemptid = 0,
        options?: CoreActivityWSOptions,
    ): Promise<AddonModQuizAttemptAccessInformation> {
        return this.records.read<AddonModQuizAttemptAccessInformation>(
            quizid,
            'mod_quiz_get_attempt_access_information',
            { quizid, attemptid },
            { preventnewattemptreasons: [] },
            options,
        );
    }

    /** All of them, the latest last. */
    async getUserAttempts(quizid: number, options?: CoreActivityWSOptions): Promise<AddonModQuizAttemptWSData[]> {
        const { attempts } = await this.records.read<{ attempts: AddonModQuizAttemptWSData[] }>(
            quizid,
            'mod_quiz_get_user_attempts',
            { quizid, status: 'all', includepreviews: 1 },
            { attempts: [ATTEMPT_SHAPE] },
            { updateFrequency: CoreSite.FREQUENCY_SOMETIMES, ...options },
        );

        return attempts;
    }

    getUserBestGrade(quizid: number, options?: CoreActivityWSOptions): Promise<{ hasgrade: boolean; grade?: number }> {
        return this.records.read<{ hasgrade: boolean; grade?: number }>(
            quizid,
            'mod_quiz_get_user_best_grade',
            { quizid },
            {},
            options,
        );
    }

    async getQuizRequiredQtypes(quizid: number, options?: CoreActivityWSOptions): Promise<string[]> {
        const { questiontypes } = await this.records.read<{ questiontypes: string[] }>(
            quizid,
            'mod_quiz_get_quiz_required_qtypes',
            { quizid },
            { questiontypes: [''] },
            { updateFrequency: CoreSite.FREQUENCY_SOMETIMES, ...options },
        );

        return questiontypes;
    }

    getUnsupportedQuestions(types: readonly string[]): string[] {
        return types.filter((type) => type !== 'random' && !this.questionTypes.isQuestionSupported(type));
    }

    isAttemptFinished(state: string): boolean {
        return state === AddonModQuizProvider.ATTEMPT_FINISHED || state === AddonModQuizProvider.ATTEMPT_ABANDONED;
    }

    // An attempt.

    async startAttempt(quizid: number, siteId?: string): Promise<AddonModQuizAttemptWSData> {
        const { attempt } = await this.write<{ attempt?: AddonModQuizAttemptWSData }>(
            'mod_quiz_start_attempt',
            { quizid, preflightdata: [], forcenew: 0 },
            siteId,
        );
        if (!attempt) {
            throw CoreWSError.refused();
        }

        return attempt;
    }

    async getAttemptData(attemptid: number, page: number, options?: CoreActivityWSOptions): Promise<AddonModQuizAttemptPage> {
        const answer = await this.records.read<AddonModQuizAttemptPage>(
            `attempt${attemptid}:${page}`,
            'mod_quiz_get_attempt_data',
            { attemptid, page, preflightdata: [] },
            { attempt: ATTEMPT_SHAPE, questions: QUESTIONS_SHAPE, nextpage: 0 },
            options,
        );

        return { ...answer, questions: this.parseQuestions(answer.questions) };
    }

    async getAttemptSummary(attemptid: number, options?: CoreActivityWSOptions): Promise<AddonModQuizQuestionWSData[]> {
        const { questions } = await this.records.read<{ questions: AddonModQuizQuestionWSData[] }>(
            `attempt${attemptid}`,
            'mod_quiz_get_attempt_summary',
            { attemptid, preflightdata: [] },
            { questions: [{ slot: 0, type: '' }] },
            options,
        );

        return this.parseQuestions(questions);
    }

    async getAttemptReview(attemptid: number, options?: CoreActivityWSOptions): Promise<AddonModQuizReview> {
        const answer = await this.records.read<AddonModQuizReview>(
            `review${attemptid}`,
            'mod_quiz_get_attempt_review',
            { attemptid, page: -1 },
            { attempt: ATTEMPT_SHAPE, questions: QUESTIONS_SHAPE },
            options,
        );

        return { ...answer, questions: this.parseQuestions(answer.questions) };
    }

    /** Hands the answers of a page in. Gives the state that the attempt has then. */
    async processAttemptOnline(
        attemptid: number,
        answers: CoreQuestionAnswers,
        { finish = false, timeUp = false } = {},
        siteId?: string,
    ): Promise<string> {
        const { state } = await this.write<{ state?: string }>(
            'mod_quiz_process_attempt',
            {
                attemptid,
                data: toList(answers),
                finishattempt: Number(finish),
                timeup: Number(timeUp),
                preflightdata: [],
            },
            siteId,
        );
        if (!state) {
            throw CoreWSError.refused();
        }

        return state;
    }

    /** Makes old what is known of the user's attempts. */
    invalidateAttempts(quizId: number, siteId?: string): Promise<void> {
        return this.records.invalidateAnswers(quizId, siteId);
    }

    logViewQuiz(quizid: number, name: string, siteId?: string): Promise<void> {
        return this.records.logView('mod_quiz_view_quiz', { quizid }, quizid, name, siteId);
    }

    logViewAttemptReview(attemptid: number, quizId: number, name: string, siteId?: string): Promise<void> {
        return this.records.logView('mod_quiz_view_attempt_review', { attemptid }, quizId, name, siteId);
    }

    // Words and figures.

    /** @param grade Nothing if there is none yet. */
    formatGrade(grade: number | null | undefined, decimals = 2): string {
        return typeof grade === 'number' && !isNaN(grade)
            ? this.texts.roundToDecimals(grade, decimals).toFixed(decimals)
            : this.translate.instant('addon.mod_quiz.notyetgraded');
    }

    /** What the marks of an attempt are worth in the quiz. */
    rescaleGrade(marks: number | string | null, { grade = 0, sumgrades = 0 }: AddonModQuizQuizWSData): number | undefined {
        const raw = parseFloat(String(marks));

        return isNaN(raw) ? undefined : sumgrades >= 0.000005 ? (raw * grade) / sumgrades : 0;
    }

    getAttemptReadableState({ state, timefinish }: AddonModQuizAttemptWSData): string[] {
        switch (state) {
            case AddonModQuizProvider.ATTEMPT_IN_PROGRESS:
                return [this.translate.instant('addon.mod_quiz.stateinprogress')];
            case AddonModQuizProvider.ATTEMPT_OVERDUE:
                return [this.translate.instant('addon.mod_quiz.stateoverdue')];
            case AddonModQuizProvider.ATTEMPT_FINISHED:
                return [
                    this.translate.instant('addon.mod_quiz.statefinished'),
                    this.translate.instant('addon.mod_quiz.statefinisheddetails', { $a: this.time.userDate(timefinish * 1000) }),
                ];
            case AddonModQuizProvider.ATTEMPT_ABANDONED:
                return [this.translate.instant('addon.mod_quiz.stateabandoned')];
            default:
                return [];
        }
    }

    /** The site sends the settings of questions as texts. */
    private parseQuestions(questions: AddonModQuizQuestionWSData[]): AddonModQuizQuestionWSData[] {
        return questions.map((question) =>
            question.settings
                ? { ...question, settings: this.texts.parseJSON<Record<string, unknown> | null>(String(question.settings), null) }
                : question,
        );
    }

    private async write<Answer>(method: string, params: Record<string, unknown>, siteId?: string): Promise<Answer> {
        const site = await this.sites.getSite(siteId);
        const answer = await site.write<Answer & Warned>(method, params);
        const warning = answer.warnings?.[0];
        if (warning) {
            throw CoreWSError.refused(warning.message);
        }

        return answer;
    }
}

/** Boxes are ticked or not in a form, and 1 or 0 for the site. */
function toList(answers: CoreQuestionAnswers): { name: string; value: string }[] {
    return Object.entries(answers).map(([name, value]) => ({
        name,
        value: typeof value === 'boolean' ? String(Number(value)) : String(value ?? ''),
    }));
}

export class AddonModQuiz extends makeSingleton(AddonModQuizProvider) {}
