import { inject, Service } from '@angular/core';

import { CoreCourseActivitySyncBaseProvider } from '@core/activity/classes/activity-sync-base';
import type { CoreCourseModuleData } from '@core/course/providers/records';
import { CoreQuestionDelegate } from '@core/question/providers/question-delegate';
import { CoreSitesReadingStrategy } from '@providers/sites';
import type { CoreSyncEditing, CoreSyncResult } from '@providers/sync/base-sync';
import { CoreHeldWork } from '@providers/sync/held-work';
import type { CoreOutboxStoredAnswers } from '@providers/sync/outbox';

import { AddonModQuizAttemptDownload } from './attempt-download';
import { AddonModQuizAttemptRules, AddonModQuizPreflightError } from './attempt-rules';
import { AddonModQuizAttemptSender, AddonModQuizFilesLeft } from './attempt-sender';
import { AddonModQuizDownloadStatus } from './download-status';
import { AddonModQuizEndings } from './endings';
import { AddonModQuizProvider } from './quiz';
import { AddonModQuizAttemptDBRecord, AddonModQuizOfflineProvider } from './quiz-offline';
import type { AddonModQuizAttemptWSData, AddonModQuizPlay, AddonModQuizPreflightData, AddonModQuizQuizWSData } from './records';

/** How long people wait for the newest state of an attempt before they go on with it, in milliseconds. */
const REFRESH_PATIENCE = 3000;
/** Milliseconds between two tries to send the last answers. */
const PAUSE = 3000;
/** The longest time that a timer takes. */
const LONGEST = 2 ** 31 - 1;

export interface AddonModQuizSyncResult extends CoreSyncResult {
    /** Whether an attempt was handed in that the site had as open before. */
    attemptFinished: boolean;
    /** Whether the site took, or refused, any answers. */
    answersSent: boolean;
}

/** Sends the attempts that were made offline. */
@Service()
export class AddonModQuizSyncProvider extends CoreCourseActivitySyncBaseProvider {
    static readonly AUTO_SYNCED = 'addon_mod_quiz_autom_synced';

    private readonly download = inject(AddonModQuizAttemptDownload);
    private readonly downloadStatus = inject(AddonModQuizDownloadStatus);
    private readonly heldWork = inject(CoreHeldWork);
    private readonly offline = inject(AddonModQuizOfflineProvider);
    private readonly quizzes = inject(AddonModQuizProvider);
    private readonly rules = inject(AddonModQuizAttemptRules);
    private readonly sender = inject(AddonModQuizAttemptSender);
    private readonly types = inject(CoreQuestionDelegate);
    private readonly endings = inject(AddonModQuizEndings);
    /** By account: what sends once the time for an attempt is up. */
    private readonly atEnd = new Map<string, ReturnType<typeof setTimeout>>();
    /** The attempts that were handed in since the app was started. */
    private readonly finished = new Set<string>();

    readonly outbox = this.createActivityOutbox<AddonModQuizAttemptDBRecord, string>({
        table: this.offline.attempts,
        getItemId: ({ quizid }) => quizid,
        getActivityId: ({ quizid }) => quizid,
        send: async (row, sending) => {
            const state = await this.sender.send(row, sending);
            if (this.quizzes.isAttemptFinished(state)) {
                this.finished.add(getKey(row));
            }

            return state;
        },
        hasArrived: async (row, siteId) => {
            const hasArrived = await this.sender.hasArrived(row, siteId);
            if (hasArrived) {
                this.finished.add(getKey(row));
            }

            return hasArrived;
        },
        describe: (row, siteId) => this.sender.describe(row, siteId),
        updateStored: (row, stored) => this.enterSent(row, stored),
        cleanUp: (row, siteId) => this.forget(row, siteId),
        refresh: async ([{ id, quizid, courseid }], siteId) => this.quizzes.invalidateAllQuizData(quizid, courseid, id, siteId),
        getEventData: (row) => ({ attemptFinished: this.finished.has(getKey(row)) }),
    });

    constructor() {
        super('AddonModQuizSyncProvider', AddonModQuizProvider.COMPONENT, 'quiz');
    }

    /** @param askPreflight Whether the user is there to be asked, should a rule of the quiz want that. */
    async syncQuiz(
        quiz: AddonModQuizQuizWSData,
        askPreflight = false,
        siteId = this.sitesProvider.getCurrentSiteId(),
    ): Promise<AddonModQuizSyncResult> {
        const isWaiting = await this.hasDataToSync(quiz.id, siteId);
        if (!isWaiting) {
            // Who goes on with the attempt waits for that, and nobody else.
            void this.utils.ignoreErrors(this.bringUpToDate(quiz, siteId));
        }
        try {
            return await this.syncActivity(quiz.id, siteId);
        } catch (error) {
            if (!askPreflight || !(error instanceof AddonModQuizPreflightError)) {
                throw error;
            }
        }
        await this.rules.ask(quiz, siteId);

        return this.syncActivity(quiz.id, siteId);
    }

    override async syncActivity(quizId: number, siteId = this.sitesProvider.getCurrentSiteId()): Promise<AddonModQuizSyncResult> {
        const rows = await this.offline.getAttemptsOfQuiz(quizId, siteId);
        const result = await super
            .syncActivity(quizId, siteId)
            .finally(() => void this.utils.ignoreErrors(this.sendAtEnd(siteId)));

        return {
            ...result,
            answersSent: result.updated,
            attemptFinished: rows.some((row) => this.finished.has(getKey(row))),
        };
    }

    /** Whoever goes on with an attempt waits for no file of it. */
    override startEditing(quizId: number, siteId = this.sitesProvider.getCurrentSiteId(), settles?: boolean): CoreSyncEditing {
        const editing = super.startEditing(quizId, siteId, settles);
        const end = this.sender.leaveFiles(quizId, siteId);
        editing.ready.then(end, end);

        return editing;
    }

    /** Sends what was left of an attempt that is opened now, but for its files: the page brings them. Gives whether it is there. */
    async sendWords(quizId: number, siteId: string): Promise<boolean> {
        const end = this.sender.leaveFiles(quizId, siteId);
        try {
            await this.syncActivity(quizId, siteId);

            return true;
        } catch (error) {
            return error instanceof AddonModQuizFilesLeft;
        } finally {
            end();
        }
    }

    /**
     * Takes back that an attempt was handed in, and what was said of files that did not get through: the page of their attempt brings them
     * from now on.
     */
    async takeOver(quizId: number, attemptId: number, siteId: string): Promise<void> {
        await this.offline.forgetHandIn(attemptId, siteId);
        await this.heldWork.release({ component: this.itemComponent, itemId: quizId, activityId: quizId }, siteId);
    }

    /**
     * Notes that people have just left an attempt that is made online. Its quiz tells of it then without a connection too. Gives what is to be
     * called once its answers have been sent, or cannot be.
     */
    async noteLeft({ attempt, preflightData, quiz, siteId }: AddonModQuizPlay): Promise<() => void> {
        const site = await this.sitesProvider.getSite(siteId);
        this.rules.remember(attempt.id, site.getId(), preflightData);
        const end = this.sender.noteLeft(attempt.id, site.getId());
        await this.quizzes.enterAttempt(quiz.id, attempt, siteId);

        return end;
    }

    hasDataToSync(quizId: number, siteId?: string): Promise<boolean> {
        return this.hasOfflineWork(quizId, siteId);
    }

    override async syncWaiting(siteId: string): Promise<void> {
        try {
            await super.syncWaiting(siteId);
        } finally {
            void this.utils.ignoreErrors(this.sendAtEnd(siteId));
        }
    }

    /** A quiz counts as downloaded only as long as there is an attempt to go on with. */
    override async prefetchAfterUpdate(
        module: CoreCourseModuleData,
        courseId: number,
        regex?: RegExp,
        siteId = this.sitesProvider.getCurrentSiteId(),
    ): Promise<void> {
        try {
            await super.prefetchAfterUpdate(module, courseId, regex, siteId);
        } finally {
            await this.downloadStatus.setStatusAfterPrefetch(Number(module.instance), { cmId: module.id, siteId });
        }
    }

    /** Has what waits sent again soon when the time for an attempt is up. Sites take it for a minute, and nobody has to be there. */
    private async sendAtEnd(siteId: string): Promise<void> {
        const left = await this.endings.getNextEnd(siteId);
        clearTimeout(this.atEnd.get(siteId));
        if (left < LONGEST) {
            const send = () => void this.utils.ignoreErrors(this.syncWaiting(siteId));
            this.atEnd.set(siteId, setTimeout(send, Math.max(left, PAUSE)));
        }
    }

    /** Reads the attempt that was downloaded again: the user may have gone on with it on another device. */
    private async bringUpToDate(quiz: AddonModQuizQuizWSData, siteId: string): Promise<void> {
        const { coursemodule: cmId, id } = quiz;
        if (!(await this.downloadStatus.isDownloaded(cmId, siteId)) || !(await this.isSyncNeeded(id, siteId))) {
            return;
        }
        const site = await this.sitesProvider.getSite(siteId);
        const options = { cmId, siteId, readingStrategy: CoreSitesReadingStrategy.OnlyNetwork };
        const refresh = async (): Promise<void> => {
            const attempt = this.quizzes.getOpenAttempt(await this.quizzes.getUserAttempts(id, options));
            if (attempt) {
                const read = (data: AddonModQuizPreflightData) => this.download.refreshOpenAttempt(quiz, attempt, data, options);
                await this.rules.read({ quiz, attempt }, options, read);
            }
        };
        const work = async (): Promise<CoreSyncResult> => {
            const refreshing = refresh();
            // Where the site is slow, what was downloaded has to do.
            const remains = await site.outlasts(refreshing, REFRESH_PATIENCE);
            if (remains) {
                refreshing.catch(() => undefined);
            } else {
                await refreshing;
            }

            return { warnings: [], updated: false, remains };
        };
        await this.runSync(id, this.courseProvider.translateModuleName('quiz'), work, siteId);
    }

    /** Without a connection the attempt shows as handed in too, or goes on where it was left. */
    private enterSent(
        { currentpage, id, quizid, timemodified }: AddonModQuizAttemptDBRecord,
        { answer: state = AddonModQuizProvider.ATTEMPT_FINISHED, change }: CoreOutboxStoredAnswers<string>,
    ): void {
        const isFinished = this.quizzes.isAttemptFinished(state);
        change<{ attempts: AddonModQuizAttemptWSData[] }>(this.quizzes.getUserAttemptsCacheKey(quizid), ({ attempts }) => {
            const attempt = attempts.find((entry) => entry.id === id);
            if (attempt) {
                Object.assign(attempt, isFinished ? { state, timefinish: attempt.timefinish || timemodified } : { currentpage });
            }
        });
    }

    /** Removes what was kept of an attempt that the site has, or does not want. */
    private async forget(row: AddonModQuizAttemptDBRecord, siteId: string): Promise<void> {
        const { finished, id, isonline, quizid } = row;
        const [quiz, questions] = await Promise.all([
            this.courseProvider.findModuleInfo(quizid, 'quiz', siteId),
            this.sender.readKnownQuestions(row, siteId),
        ]);
        if (quiz) {
            const owner = { component: AddonModQuizProvider.COMPONENT, componentId: quiz.id, siteId };
            await Promise.all(questions.map((question) => this.types.deleteOfflineData(question, owner)));
        }
        const isForgotten = !!finished || !!isonline;
        await Promise.all([this.offline.removeAnswers(id, siteId), isForgotten && this.offline.forgetSent(id, siteId)]);
    }
}

/** Tells one making of an attempt from others, on whatever site. */
function getKey({ id, quizid, timecreated, userid }: AddonModQuizAttemptDBRecord): string {
    return [id, quizid, userid, timecreated].join();
}
