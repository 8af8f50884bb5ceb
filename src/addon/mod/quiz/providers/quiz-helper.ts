import { inject, Service } from '@angular/core';
import { TranslateService } from '@ngx-translate/core';
import { firstValueFrom } from 'rxjs';

import { CoreCanceledError } from '@classes/canceled-error';
import { CoreError } from '@classes/error';
import { CoreContentLinksHelperProvider } from '@core/contentlinks/providers/contentlinks-helper';
import { CoreCourseProvider } from '@core/course/providers/course';
import { look } from '@core/question/classes/question-html';
import { CoreModals } from '@navigation/modals';
import type { NavController } from '@navigation/nav-controller';
import { CoreSiteClockProvider } from '@providers/site-clock';
import { CoreSitesProvider, CoreSitesReadingStrategy } from '@providers/sites';
import type { CoreActivityWSOptions } from '@providers/sites/records';
import { CoreDomUtilsProvider } from '@providers/utils/dom';
import { CoreTimeUtilsProvider } from '@providers/utils/time';
import { CoreUtilsProvider } from '@providers/utils/utils';

import { AddonModQuizAccessRuleDelegate } from './access-rules-delegate';
import { AddonModQuizProvider } from './quiz';
import { AddonModQuizOfflineProvider } from './quiz-offline';
import type {
    AddonModQuizAccessInformation,
    AddonModQuizAttemptData,
    AddonModQuizAttemptPage,
    AddonModQuizAttemptWSData,
    AddonModQuizCombinedReviewOptions,
    AddonModQuizPreflightData,
    AddonModQuizQuestionWSData,
    AddonModQuizQuizData,
    AddonModQuizQuizWSData,
} from './records';

/** What is to be attempted, and under which rules. */
export interface AddonModQuizPreflight {
    quiz: AddonModQuizQuizWSData;
    accessInfo?: Pick<AddonModQuizAccessInformation, 'activerulenames'>;
    /** Filled in place with what the rules want to know. */
    preflightData: AddonModQuizPreflightData;
    /** The attempt to go on with; absent to start a new one. Filled in place when the site turns out to have begun that. */
    attempt?: AddonModQuizAttemptWSData;
    /** Filled in place with the page that proved the data, where the attempt goes on with it. */
    page?: AddonModQuizAttemptPage;
    /** Whether the attempt is made offline. */
    offline?: boolean;
    /** Whether the quiz is being downloaded. */
    prefetch?: boolean;
    /** Key of the text on the form and its button. */
    title?: string;
    siteId?: string;
    /** Whether the user has left the page that waits for it: nobody is asked any more. */
    isLeft?: () => boolean;
}

/** Leads the user past the rules of a quiz, opens reviews, and works out what screens show of quizzes and attempts. */
@Service()
export class AddonModQuizHelperProvider {
    private readonly clock = inject(CoreSiteClockProvider);
    private readonly courses = inject(CoreCourseProvider);
    private readonly dom = inject(CoreDomUtilsProvider);
    private readonly links = inject(CoreContentLinksHelperProvider);
    private readonly modals = inject(CoreModals);
    private readonly offlineAttempts = inject(AddonModQuizOfflineProvider);
    private readonly quizzes = inject(AddonModQuizProvider);
    private readonly rules = inject(AddonModQuizAccessRuleDelegate);
    private readonly sites = inject(CoreSitesProvider);
    private readonly time = inject(CoreTimeUtilsProvider);
    private readonly translate = inject(TranslateService);
    private readonly utils = inject(CoreUtilsProvider);

    /**
     * Starts an attempt or goes on with one, once its rules know what they want to know. If the site does not accept that, the user is
     * told and asked again, as long as there is something to ask; while downloading, it fails at once.
     */
    async getAndCheckPreflightData(preflight: AddonModQuizPreflight): Promise<AddonModQuizAttemptWSData> {
        const { accessInfo, prefetch = false, preflightData, quiz, siteId } = preflight;
        const rules = accessInfo?.activerulenames;
        const hasQuestions = () => this.rules.isPreflightCheckRequired(rules, quiz, preflight.attempt, prefetch, siteId);

        let mustAsk = await hasQuestions();
        for (;;) {
            if (mustAsk) {
                Object.assign(preflightData, await this.getPreflightData(preflight));
            }
            await this.rules.getFixedPreflightData(rules, quiz, preflightData, preflight.attempt, prefetch, siteId);
            try {
                return await this.validatePreflightData(preflight);
            } catch (error) {
                if (preflight.isLeft?.()) {
                    throw this.dom.createCanceledError();
                }
                // A rule may have dropped what it knew by itself, and ask now.
                mustAsk = !prefetch && (await hasQuestions());
                if (!mustAsk) {
                    throw error;
                }
                const alert = await this.dom.showErrorModalDefault(error, 'core.error', true);
                await (alert && firstValueFrom(alert.didDismiss));
            }
        }
    }

    /** Shows the forms of the rules. Gives what was typed, or fails as cancelled. */
    async getPreflightData(preflight: AddonModQuizPreflight): Promise<AddonModQuizPreflightData> {
        const { accessInfo, attempt, prefetch = false, quiz, siteId, title } = preflight;
        const rules = accessInfo?.activerulenames ?? [];
        const unsupported = this.quizzes.getUnsupportedRules(rules);
        if (unsupported.length) {
            const message = this.translate.instant('addon.mod_quiz.errorrulesnotsupported');
            throw new CoreError(`${message} ${JSON.stringify(unsupported)}`);
        }
        const readableTimeLimit = this.getReadableTimeLimit(quiz, siteId);
        const params = { title, quiz: { ...quiz, readableTimeLimit }, attempt, prefetch, siteId, rules };
        const data = await this.modals.open('AddonModQuizPreflightModalPage', params);
        if (!data) {
            throw new CoreCanceledError();
        }

        return data;
    }

    /** Proves the data by starting the attempt, or by reading the one to go on with. */
    async validatePreflightData(preflight: AddonModQuizPreflight): Promise<AddonModQuizAttemptWSData> {
        const { accessInfo, preflightData, prefetch = false, quiz, siteId } = preflight;
        const rules = accessInfo?.activerulenames;
        try {
            const attempt = preflight.attempt
                ? await this.openAttempt(preflight.attempt, preflight)
                : await this.startAttempt(preflight);
            void this.rules.notifyPreflightCheckPassed(rules, quiz, attempt, preflightData, prefetch, siteId);

            return attempt;
        } catch (error) {
            if (this.utils.isWebServiceError(error)) {
                // What a rule has to ask next depends on it.
                await this.rules.notifyPreflightCheckFailed(rules, quiz, preflight.attempt, preflightData, prefetch, siteId);
            }
            throw error;
        }
    }

    /** Opens the review of an attempt from a link. Never fails: what goes wrong is shown. */
    async handleReviewLink(
        navCtrl: NavController | undefined,
        attemptId: number,
        page?: number,
        courseId?: number,
        quizId?: number,
        siteId = this.sites.getCurrentSiteId(),
    ): Promise<void> {
        const loading = this.dom.showModalLoading();
        try {
            // What is stored may be older than the grade that the link is about. Other ways to a review have just asked for it.
            await this.utils.ignoreErrors(this.quizzes.invalidateAttempt(attemptId, siteId));
            const quiz = quizId || (await this.getQuizIdByAttemptId(attemptId, { siteId }));
            const course = courseId || (await this.courses.getModuleBasicInfoByInstance(quiz, 'quiz', siteId)).course;
            const params = { quizId: quiz, attemptId, courseId: course, page: Number.isInteger(page) ? page : -1 };
            await this.links.goInSite(navCtrl, 'AddonModQuizReviewPage', params, siteId);
        } catch (error) {
            void this.dom.showErrorModalDefault(error, 'addon.mod_quiz.errorloadingdata', true);
        } finally {
            loading.dismiss();
        }
    }

    async getQuizIdByAttemptId(attemptId: number, options: CoreActivityWSOptions = {}): Promise<number> {
        const { attempt } = await this.quizzes.getAttemptReview(attemptId, options);
        if (!attempt.quiz) {
            throw new CoreError();
        }

        return attempt.quiz;
    }

    /** Adds to a quiz what screens show of it. */
    setQuizCalculatedData(quiz: AddonModQuizQuizWSData, options: AddonModQuizCombinedReviewOptions): AddonModQuizQuizData {
        const { alloptions, someoptions } = options;
        const { decimalpoints, grade, sumgrades } = quiz;
        const showGradeColumn =
            Number(someoptions['marks']) >= AddonModQuizProvider.QUESTION_OPTIONS_MARK_AND_MAX &&
            this.quizzes.quizHasGrades(quiz);

        return Object.assign(quiz, {
            sumGradesFormatted: this.quizzes.formatGrade(sumgrades, decimalpoints),
            gradeFormatted: this.quizzes.formatGrade(grade, decimalpoints),
            showAttemptColumn: Number(quiz.attempts) !== 1,
            showGradeColumn,
            showMarkColumn: showGradeColumn && grade !== sumgrades,
            showFeedbackColumn: !!quiz.hasfeedback && !!alloptions['overallfeedback'],
        });
    }

    /**
     * Adds to an attempt what screens show of it.
     *
     * @param bestGrade The text of the best grade, if attempts that have it are to stand out.
     */
    setAttemptCalculatedData(
        quiz: AddonModQuizQuizData,
        attempt: AddonModQuizAttemptWSData,
        bestGrade?: string,
    ): AddonModQuizAttemptData {
        const { decimalpoints, showGradeColumn, showMarkColumn } = quiz;
        const { preview, state, sumgrades } = attempt;
        const finished = this.quizzes.isAttemptFinished(state);
        const rescaledGrade = this.quizzes.rescaleGrade(sumgrades, quiz);
        const readableGrade = showGradeColumn && finished ? this.quizzes.formatGrade(rescaledGrade, decimalpoints) : '';

        return Object.assign(attempt, {
            rescaledGrade,
            finished,
            readableState: this.quizzes.getAttemptReadableState(quiz, attempt),
            readableMark: showMarkColumn && finished ? this.quizzes.formatGrade(sumgrades, decimalpoints) : '',
            readableGrade,
            highlightGrade:
                !!readableGrade && readableGrade === bestGrade && !preview && state === AddonModQuizProvider.ATTEMPT_FINISHED,
        });
    }

    /** Makes questions ready to be shown, in place: what the site writes about them stands beside them then. */
    showQuestions(quiz: AddonModQuizQuizWSData, questions: AddonModQuizQuestionWSData[]): AddonModQuizQuestionWSData[] {
        for (const question of questions) {
            question.readableMark = this.getQuestionMarkFromHtml(question.html);
            question.preferredBehaviour = quiz.preferredbehaviour;
            if (this.quizzes.isQuestionBlocked(question)) {
                // It can only be read.
                question.type = 'description';
            }
        }

        return questions;
    }

    /** What the site says of a question's marks, such as "Mark 1.00 out of 1.00". Empty if it says nothing. */
    getQuestionMarkFromHtml(html: string): string {
        // A page may have many questions, and this is told of all before the first is shown.
        const plain = /<\w+ class="grade">([^<&]*)</.exec(html)?.[1];

        return (plain ?? look(html).querySelector('.grade')?.textContent ?? '').trim();
    }

    /** If the reply to an earlier start got lost, the clock of that attempt runs, and the site begins no other. */
    private getReadableTimeLimit({ timeclose = 0, timelimit }: AddonModQuizQuizWSData, siteId?: string): string | undefined {
        const left = timeclose - this.clock.getLastSecond(siteId, 0, timeclose);
        // Who begins late has only until the quiz closes. Teachers may try it after that.
        const time = left > 0 ? Math.min(Number(timelimit), Math.max(left - (left % 60), 60)) : Number(timelimit);

        return time > 0 ? this.time.formatTime(time).trim() : undefined;
    }

    private async startAttempt(preflight: AddonModQuizPreflight): Promise<AddonModQuizAttemptWSData> {
        const { preflightData, quiz, siteId } = preflight;
        try {
            return await this.quizzes.startAttempt(quiz.id, preflightData, false, siteId);
        } catch (error) {
            const options = { cmId: quiz.coursemodule, readingStrategy: CoreSitesReadingStrategy.OnlyNetwork, siteId };
            const attempts = await this.utils.ignoreErrors(this.quizzes.getUserAttempts(quiz.id, options), []);
            preflight.attempt = this.quizzes.getOpenAttempt(attempts);
            if (!preflight.attempt) {
                throw error;
            }

            return this.openAttempt(preflight.attempt, preflight);
        }
    }

    /** Gives the attempt as it is to be gone on with. */
    private async openAttempt(
        attempt: AddonModQuizAttemptWSData,
        preflight: AddonModQuizPreflight,
    ): Promise<AddonModQuizAttemptWSData> {
        const { offline, preflightData, quiz, siteId } = preflight;
        const options = {
            cmId: quiz.coursemodule,
            readingStrategy: offline ? CoreSitesReadingStrategy.PreferCache : CoreSitesReadingStrategy.OnlyNetwork,
            siteId,
        };
        if (attempt.state === AddonModQuizProvider.ATTEMPT_OVERDUE || attempt.finishedOffline) {
            await this.quizzes.getAttemptSummary(attempt.id, preflightData, options);

            return attempt;
        }
        const waiting = await this.offlineAttempts.getAttemptById(attempt.id, siteId).catch(() => undefined);
        if (!offline && waiting && !this.quizzes.isNavigationSequential(quiz)) {
            // What was left of an attempt that is made online belongs to the page that was on screen.
            attempt.currentpage = waiting.currentpage;
        }
        const page = await this.quizzes.getAttemptData(attempt.id, attempt.currentpage, preflightData, options);
        if (!offline) {
            preflight.page = page;

            return attempt;
        }
        if (!waiting) {
            // The site has all that was answered before, even if the app was stopped before it could forget that.
            await this.offlineAttempts.removeAnswers(attempt.id, siteId);
        }

        return waiting ? Object.assign(attempt, { currentpage: waiting.currentpage }) : attempt;
    }
}
