import { inject } from '@angular/core';
import { TranslateService } from '@ngx-translate/core';

import { CoreQuestionDelegate } from '@core/question/providers/question-delegate';
import { CoreLoggerProvider } from '@providers/logger';
import { CoreSitesProvider } from '@providers/sites';
import { CoreTextUtilsProvider } from '@providers/utils/text';
import { CoreTimeUtilsProvider } from '@providers/utils/time';
import { CoreUtilsProvider } from '@providers/utils/utils';

import { AddonModQuizAccessRuleDelegate } from './access-rules-delegate';
import type { AddonModQuizAttemptWSData, AddonModQuizQuestionWSData, AddonModQuizQuizWSData } from './records';
import { CoreSiteClockProvider } from '@providers/site-clock';

/** A sum of marks below this is none. */
const ALMOST_NOTHING = 0.000005;

const GRADE_METHODS = ['gradehighest', 'gradeaverage', 'attemptfirst', 'attemptlast'];

const STATES: Record<string, string> = {
    inprogress: 'stateinprogress',
    overdue: 'stateoverdue',
    finished: 'statefinished',
    abandoned: 'stateabandoned',
};

/** Says in words and figures how attempts stand. */
export abstract class AddonModQuizWords {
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

    /** The review option "marks" from which both may be shown: the marks, and how many there were to be had. */
    static readonly QUESTION_OPTIONS_MARK_AND_MAX = 2;
    /** So many seconds before a quiz closes the time left is shown. */
    static readonly QUIZ_SHOW_TIME_BEFORE_DEADLINE = 3600;

    protected readonly accessRules = inject(AddonModQuizAccessRuleDelegate);
    protected readonly clock = inject(CoreSiteClockProvider);
    protected readonly questionTypes = inject(CoreQuestionDelegate);
    protected readonly texts = inject(CoreTextUtilsProvider);
    protected readonly translate = inject(TranslateService);
    protected readonly utils = inject(CoreUtilsProvider);
    private readonly logger = inject(CoreLoggerProvider).getInstance('AddonModQuizProvider');
    protected readonly sites = inject(CoreSitesProvider);
    private readonly time = inject(CoreTimeUtilsProvider);

    // Grades.

    getQuizGradeMethod(method: number | string = 0): string {
        const name = GRADE_METHODS[Number(method) - 1];

        return name ? this.say(name) : '';
    }

    /** @param grade Nothing if there is none yet. */
    formatGrade(grade: number | null | undefined, decimals = 2): string {
        return typeof grade === 'number' && !isNaN(grade)
            ? this.utils.formatFloat(this.texts.roundToDecimals(grade, decimals).toFixed(decimals))
            : this.say('notyetgraded');
    }

    /** How exact the marks of single questions are. */
    getGradeDecimals({ questiondecimalpoints = -1, decimalpoints }: AddonModQuizQuizWSData): number {
        return Number(questiondecimalpoints) < 0 ? Number(decimalpoints ?? 2) : Number(questiondecimalpoints);
    }

    /** What the marks of an attempt are worth in the quiz. */
    rescaleGrade(marks: number | string | null, { grade = 0, sumgrades = 0 }: AddonModQuizQuizWSData): number | undefined {
        const raw = parseFloat(String(marks));

        return isNaN(raw) ? undefined : sumgrades >= ALMOST_NOTHING ? (raw * grade) / sumgrades : 0;
    }

    quizHasGrades({ grade = 0, sumgrades = 0 }: AddonModQuizQuizWSData): boolean {
        return grade >= ALMOST_NOTHING && sumgrades >= ALMOST_NOTHING;
    }

    // How an attempt stands.

    /** Newer sites may know more states in which nothing can be answered, such as that of an attempt that waits for its marks. */
    isAttemptFinished(state: string): boolean {
        return state !== AddonModQuizWords.ATTEMPT_IN_PROGRESS && state !== AddonModQuizWords.ATTEMPT_OVERDUE;
    }

    /** Whether an attempt is over and counts. */
    isAttemptHandedIn(state = ''): boolean {
        return !!state && this.isAttemptFinished(state) && state !== AddonModQuizWords.ATTEMPT_ABANDONED;
    }

    getLastFinishedAttemptFromList<Attempt extends AddonModQuizAttemptWSData>(
        attempts: readonly Attempt[] = [],
    ): Attempt | undefined {
        return attempts.findLast(({ state }) => this.isAttemptFinished(state));
    }

    /** Where people are told what became of their answers, besides the page of the quiz: above the questions of that attempt alone. */
    getNoticeItem(attemptId: number): string {
        return `attempt${attemptId}`;
    }

    /** The one that the user can go on with: none but the last. */
    getOpenAttempt<Attempt extends AddonModQuizAttemptWSData>(attempts: readonly Attempt[]): Attempt | undefined {
        const last = attempts.at(-1);

        return last && !this.isAttemptFinished(last.state) ? last : undefined;
    }

    /** When an attempt has to be handed in, by the clock of the site, in milliseconds; 0 for never. */
    getAttemptDueDate(quiz: AddonModQuizQuizWSData, { state, timestart }: AddonModQuizAttemptWSData): number {
        const timelimit = Number(quiz.timelimit);
        const timeclose = Number(quiz.timeclose);
        const deadlines = [...(timelimit ? [Number(timestart) + timelimit] : []), ...(timeclose ? [timeclose] : [])];
        if (!deadlines.length) {
            return 0;
        }
        const deadline = Math.min(...deadlines);
        switch (state) {
            case AddonModQuizWords.ATTEMPT_IN_PROGRESS:
                return deadline * 1000;
            case AddonModQuizWords.ATTEMPT_OVERDUE:
                return (deadline + Number(quiz.graceperiod ?? 0)) * 1000;
            default:
                this.logger.warn(`Unexpected state when getting due date: ${state}`);

                return 0;
        }
    }

    getAttemptDueDateWarning(quiz: AddonModQuizQuizWSData, attempt: AddonModQuizAttemptWSData): string | undefined {
        const dueDate = this.getAttemptDueDate(quiz, attempt);
        const key = attempt.state === AddonModQuizWords.ATTEMPT_OVERDUE ? 'overduemustbesubmittedby' : 'mustbesubmittedby';

        return dueDate ? this.say(key, this.time.userDate(dueDate)) : undefined;
    }

    getAttemptReadableState(quiz: AddonModQuizQuizWSData, attempt: AddonModQuizAttemptWSData): string[] {
        if (attempt.finishedOffline) {
            const end = this.getAttemptDueDate(quiz, attempt);

            return [this.say('finishnotsynced'), ...(end ? [this.say('mustarriveby', this.time.userDate(end))] : [])];
        }
        const name = this.getAttemptReadableStateName(attempt.state);
        switch (attempt.state) {
            case AddonModQuizWords.ATTEMPT_OVERDUE: {
                const dueDate = this.getAttemptDueDate(quiz, attempt);

                return dueDate ? [name, this.say('stateoverduedetails', this.time.userDate(dueDate))] : [name];
            }
            case AddonModQuizWords.ATTEMPT_FINISHED:
                return [name, this.say('statefinisheddetails', this.time.userDate(attempt.timefinish * 1000))];
            default:
                return name ? [name] : [];
        }
    }

    getAttemptReadableStateName(state: string): string {
        return Object.hasOwn(STATES, state) ? this.say(STATES[state]) : '';
    }

    /** Whether the next saving would come too late. */
    isAttemptTimeNearlyOver(quiz: AddonModQuizQuizWSData, attempt: AddonModQuizAttemptWSData, siteId?: string): boolean {
        if (attempt.state !== AddonModQuizWords.ATTEMPT_IN_PROGRESS) {
            return true;
        }
        const dueDate = this.getAttemptDueDate(quiz, attempt);

        return dueDate > 0 && this.clock.now(siteId) + Number(quiz.autosaveperiod ?? 0) * 1000 >= dueDate;
    }

    /** @param endTime By the clock of the site, in seconds. */
    shouldShowTimeLeft(
        ruleNames: readonly string[] | undefined,
        attempt: AddonModQuizAttemptWSData,
        endTime: number,
        siteId?: string,
    ): boolean {
        return this.accessRules.shouldShowTimeLeft(ruleNames, attempt, endTime, Math.floor(this.clock.now(siteId) / 1000));
    }

    // What the app can do with a quiz.

    isQuizOffline({ allowofflineattempts }: AddonModQuizQuizWSData): boolean {
        return Number(allowofflineattempts) === 1 && !this.sites.getCurrentSite()?.isOfflineDisabled();
    }

    /** Whether nobody may go back to an earlier page. */
    isNavigationSequential({ navmethod }: AddonModQuizQuizWSData): boolean {
        return navmethod === 'sequential';
    }

    isQuestionBlocked({ blockedbyprevious }: AddonModQuizQuestionWSData): boolean {
        return !!blockedbyprevious;
    }

    getUnsupportedQuestions(types: readonly string[]): string[] {
        return types.filter((type) => type !== 'random' && !this.questionTypes.isQuestionSupported(type));
    }

    getUnsupportedRules(ruleNames: readonly string[]): string[] {
        return ruleNames.filter((rule) => !this.accessRules.isAccessRuleSupported(rule));
    }

    /** Why the app cannot hand an attempt in, question by question. */
    getPreventSubmitMessages(questions: readonly AddonModQuizQuestionWSData[]): string[] {
        return questions.flatMap((question) => {
            const { type, slot } = question;
            const [unsupported] = this.getUnsupportedQuestions([type]);
            const key = unsupported
                ? 'core.question.errorquestionnotsupported'
                : this.questionTypes.getPreventSubmitMessage(question);
            const message = key && this.translate.instant(key, { $a: type });

            return message ? [this.translate.instant('core.question.questionmessage', { $a: slot, $b: message })] : [];
        });
    }

    protected say(key: string, $a?: unknown): string {
        return this.translate.instant(`addon.mod_quiz.${key}`, { $a });
    }
}
