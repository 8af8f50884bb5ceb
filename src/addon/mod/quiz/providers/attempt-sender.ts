import { inject, Service } from '@angular/core';
import { TranslateService } from '@ngx-translate/core';

import { CoreCourseProvider } from '@core/course/providers/course';
import { CoreQuestionDelegate } from '@core/question/providers/question-delegate';
import { CoreQuestionHelperProvider } from '@core/question/providers/question-helper';
import { compareAllAnswers, getBasicAnswers, getQuestionSlotFromName } from '@core/question/classes/names';
import type { CoreQuestionAnswers, CoreQuestionOwner } from '@core/question/providers/records';
import { findMissingFiles } from '@core/fileuploader/classes/file-list';
import type { CoreFileUploaderOfflineFiles } from '@core/fileuploader/providers/fileuploader';
import { CoreSitePluginsLoading } from '@core/siteplugins/providers/loading';
import { CoreSitePluginsWait } from '@core/siteplugins/providers/plugin-wait';
import { CoreFileProvider } from '@providers/file';
import { CoreSiteClockProvider } from '@providers/site-clock';
import { patienceEnd } from '@providers/site/requests';
import { CoreSitesProvider, CoreSitesReadingStrategy } from '@providers/sites';
import { CoreSyncProvider } from '@providers/sync';
import type { CoreOutboxDescription, CoreOutboxSending } from '@providers/sync/outbox';
import { CoreTextUtilsProvider } from '@providers/utils/text';
import { CoreUtilsProvider } from '@providers/utils/utils';
import { CoreWSError } from '@providers/ws';
import { uploadsEnd } from '@providers/ws/transfers';

import { AddonModQuizAttemptDownload } from './attempt-download';
import { AddonModQuizAttemptRules } from './attempt-rules';
import { AddonModQuizEndings, GRACE, isEnding, ON_THE_WAY } from './endings';
import { AddonModQuizFoundAnswers } from './found-answers';
import { AddonModQuizHandIn, AddonModQuizProvider } from './quiz';
import {
    AddonModQuizAttemptDBRecord,
    AddonModQuizClassifiedAnswers,
    AddonModQuizOfflineProvider,
    getChecks,
} from './quiz-offline';
import type { AddonModQuizAttemptPage, AddonModQuizQuestionWSData, AddonModQuizQuizWSData, AddonModQuizReview } from './records';

type Row = AddonModQuizAttemptDBRecord;

/** So long files are waited for: whoever reads that the time is up may close the app, and the answers leave after them. */
const FILES_GRACE = GRACE / 2;
/** How often the files of an answer may break off, though the answer arrives, until its user has to do something about them. */
const TRIES = 3;
/** The longest time that a timer takes. */
const LONGEST = 2 ** 31 - 1;

/** Whether the site has a newer state of a question than the one that was answered. */
export const isOutOfSequence = (error: unknown): boolean =>
    (error as Partial<CoreWSError> | undefined)?.errorcode === 'submissionoutofsequencefriendlymessage';

const whenAborted = (signal: AbortSignal): Promise<unknown> =>
    signal.aborted ? Promise.resolve() : new Promise((resolve) => signal.addEventListener('abort', resolve, { once: true }));

/** Why files wait although they could be sent: nobody should wait for them. */
export class AddonModQuizFilesLeft extends CoreWSError {}

/** What the device has of a question that the site may lack. */
export interface AddonModQuizLeftAnswer {
    question: AddonModQuizQuestionWSData;
    /** By the names that fields have within it. */
    answers: CoreQuestionAnswers;
    /** Whether only its files are missing. */
    isOnSite: boolean;
}

/** What the site gets of an attempt. */
interface Prepared {
    valid: CoreQuestionAnswers;
    /** Questions that were answered elsewhere since. */
    overtaken: Set<number>;
    /** Questions whose plug-in is missing. */
    held: Set<number>;
    /** Questions whose files did not get there, and why. */
    withoutFiles: Map<number, unknown>;
}

/** Takes an attempt that was made offline to the site. What was answered elsewhere meanwhile is newer, and stays. */
@Service()
export class AddonModQuizAttemptSender {
    private readonly clock = inject(CoreSiteClockProvider);
    private readonly courses = inject(CoreCourseProvider);
    private readonly download = inject(AddonModQuizAttemptDownload);
    private readonly endings = inject(AddonModQuizEndings);
    private readonly files = inject(CoreFileProvider);
    private readonly found = inject(AddonModQuizFoundAnswers);
    private readonly offline = inject(AddonModQuizOfflineProvider);
    private readonly plugins = inject(CoreSitePluginsLoading);
    private readonly pluginWait = inject(CoreSitePluginsWait);
    private readonly questions = inject(CoreQuestionHelperProvider);
    private readonly quizzes = inject(AddonModQuizProvider);
    private readonly rules = inject(AddonModQuizAttemptRules);
    private readonly sites = inject(CoreSitesProvider);
    private readonly sync = inject(CoreSyncProvider);
    private readonly texts = inject(CoreTextUtilsProvider);
    private readonly translate = inject(TranslateService);
    private readonly types = inject(CoreQuestionDelegate);
    private readonly utils = inject(CoreUtilsProvider);

    /** The slots whose answers had to give way, or whose files came too late. */
    private readonly lost = new WeakMap<Row, Set<number>>();
    /** How often files of attempts have broken off. */
    private readonly tries = new Map<string, number>();

    /** The attempts whose page was just left. */
    private readonly left = new Set<string>();

    /** By account and quiz: ends the wait for files. */
    private readonly stops = new Map<string, AbortController>();

    /**
     * Lets nobody wait for files who is about to go on with an attempt: its page brings them, or the next sending.
     *
     * @return To be called once that is settled. Files that are sent later are waited for again.
     */
    leaveFiles(quizId: number, siteId: string): () => void {
        const key = `${siteId}#${quizId}`;
        const stop = this.getStop(key);
        stop.abort(this.createFilesLeft());

        return () => void (this.stops.get(key) === stop && this.stops.delete(key));
    }

    /**
     * Has the answers of a page that was just left go as from there: at once, and before what another device has only saved. Gives what ends
     * that, since those may be newer later.
     */
    noteLeft(attemptId: number, siteId: string): () => void {
        const key = `${siteId}#${attemptId}`;
        this.left.add(key);

        return () => void this.left.delete(key);
    }

    /** Gives the state that the attempt has on the site then. */
    send(row: Row, sending: CoreOutboxSending<Row>): Promise<string> {
        return this.endings.bring(() => this.bring(row, sending));
    }

    private async bring(row: Row, sending: CoreOutboxSending<Row>): Promise<string> {
        const { fresh, siteId } = sending;
        const known = { siteId, readingStrategy: CoreSitesReadingStrategy.PreferCache };
        /** Gives nothing if the site has moved on from what the device knows of it. */
        const sendUnasked = (way?: { leavesFiles: boolean }): Promise<string | undefined> =>
            this.sendWith(row, sending, known, way).catch((error) => {
                if (!this.utils.isWebServiceError(error)) {
                    throw error;
                }

                return undefined;
            });
        const wasLeft = this.left.has(`${siteId}#${row.id}`);
        try {
            const { signal } = this.getStop(`${siteId}#${row.quizid}`);
            const left = await this.endings.getTimeLeft(row, siteId);
            if (left > 2 * GRACE) {
                // Its page was left, and may have handed in the same a moment ago. Later there would be no time to wait for that. Nor has
                // anybody who goes on with the attempt: the site takes the same only once.
                const handedIn = this.quizzes.awaitHandIns(row.id, siteId);
                await Promise.race([handedIn, patienceEnd.get() ?? handedIn, whenAborted(signal)]);
            }
            if (isEnding(left)) {
                // A site that is asked anything about an attempt after its end closes it without these answers.
                const state = await sendUnasked();

                return state && state !== AddonModQuizProvider.ATTEMPT_OVERDUE ? state : await this.sendWith(row, sending, fresh);
            }

            if (row.isonline) {
                // The app may be closed again before the files are up.
                const way = { leavesFiles: true };
                try {
                    return (wasLeft && (await sendUnasked(way))) || (await this.sendWith(row, sending, fresh, way));
                } catch (error) {
                    if (signal.aborted || !(error instanceof AddonModQuizFilesLeft)) {
                        throw error;
                    }
                }
            }

            return await this.sendWith(row, sending, fresh, { signal });
        } catch (error) {
            // Somebody answers elsewhere right now, or the site had it already. Next time it shows which answers are newer.
            const hasMovedOn = isOutOfSequence(error) || (error as CoreWSError).errorcode === 'attemptalreadyclosed';
            throw hasMovedOn ? CoreWSError.notReached((error as CoreWSError).message) : error;
        }
    }

    /**
     * @param source Options for reading what the attempt is compared with before it is sent.
     * @param way Whether files wait for the next time although nothing keeps them, and what else ends the wait for them.
     */
    private async sendWith(
        row: Row,
        { fresh, refuse, siteId }: CoreOutboxSending<Row>,
        source: CoreOutboxSending<Row>['fresh'],
        way: { leavesFiles?: boolean; signal?: AbortSignal } = {},
    ): Promise<string> {
        const quiz = await this.quizzes.getQuizById(row.courseid, row.quizid, { siteId });
        const options = { ...fresh, cmId: quiz.coursemodule };
        const before = { ...options, ...source };
        // What was opened online is known by its page alone.
        const page = row.isonline && source !== fresh ? await this.readShown(row, siteId) : undefined;
        const attempt = page?.attempt ?? (await this.getAttempt(row, before));
        if (!attempt || this.quizzes.isAttemptFinished(attempt.state)) {
            if (attempt && this.quizzes.isAttemptHandedIn(attempt.state) && (await this.isReviewed(row, siteId))) {
                return attempt.state;
            }
            throw CoreWSError.refused(this.say(await this.explainClosed(row, siteId)));
        }
        if (row.isonline && row.finished && (await this.sites.getSite(siteId)).isOfflineDisabled()) {
            // It may lack answers that could not be kept here.
            throw CoreWSError.refused(this.say('warninghandinlost'));
        }

        const [{ answer: questions, preflightData }, answers, end] = await Promise.all([
            this.rules.read(
                { quiz, attempt },
                before,
                async (data) => page?.questions ?? this.quizzes.getAttemptSummary(attempt.id, data, before),
            ),
            this.offline.getAnswers(row.id, siteId),
            this.endings.getTimeLeft(row, siteId, before.readingStrategy).then((left) => Date.now() + left),
        ]);
        const owner = { component: AddonModQuizProvider.COMPONENT, componentId: quiz.coursemodule, siteId };
        const isLate = attempt.state === AddonModQuizProvider.ATTEMPT_OVERDUE;
        const firstOpenPage = this.quizzes.isNavigationSequential(quiz) ? attempt.currentpage : 0;
        const open = isLate ? [] : questions.filter(({ page }) => page >= firstOpenPage);
        const all = { answers, questions, open, owner, isOnline: !!row.isonline, ...way };
        const { held, overtaken, valid, withoutFiles } = await this.validateQuestions(row.id, all, end + FILES_GRACE);
        if (row.finished && row.checks && source === fresh && !isLate) {
            const checks = getChecks(questions);
            Object.entries(row.checks)
                .filter(([slot, check]) => checks[Number(slot)] !== check)
                .forEach(([slot]) => overtaken.add(Number(slot)));
        }
        if (overtaken.size && source !== fresh) {
            // Only the site can tell.
            throw CoreWSError.refused();
        }
        // Most sites take what arrives so early. Files may have taken a while by now.
        const isLikely = Math.abs(end - Date.now()) < GRACE - ON_THE_WAY;
        const isLast = isLate || end - Date.now() < ON_THE_WAY;
        // Its user did not hand it in, and may have more time by now. But who was offline may have left the exam: where the site would
        // not hand it in by itself then, the device does.
        const isWaitedFor = !!row.isonline || quiz.overduehandling === 'autosubmit';
        const wasEnded = isWaitedFor && !!row.checks && !Object.keys(row.checks).length;
        const endtime = (end - Date.now() + this.clock.now(siteId)) / 1000;
        const isUp = source !== fresh && end < Date.now();
        const isHandedIn = !!row.finished || (isUp && (await this.endings.mustEnd(quiz, attempt, endtime, siteId)));
        // Nobody could change it any more before it is abandoned.
        const finish = isHandedIn && !held.size && (isLate || !overtaken.size) && (isLast || !(withoutFiles.size || wasEnded));
        // The end that the device knows may be an old one. Only the site can tell, once it has the answers.
        const isAsked = finish && wasEnded && source !== fresh && !isLate && this.endings.mayHaveMoved(row.id, quiz, siteId);
        let { state } = attempt;
        if (finish || Object.keys(valid).length) {
            const leaving = Object.fromEntries(
                Object.entries(answers).filter(([name]) => !held.has(getQuestionSlotFromName(name))),
            );
            await this.offline.noteSending(row.id, leaving, siteId);
            const isUrgent = end - Date.now() < 2 * GRACE;
            const send = (data: CoreQuestionAnswers, handIn: AddonModQuizHandIn) =>
                this.quizzes.processAttemptOnline(row.id, data, preflightData, { ...handIn, isUrgent }, siteId);
            state = await send(valid, { finish: finish && !isAsked });
            await this.offline.noteSent(row.id, leaving, siteId);
            const isOpen = state === AddonModQuizProvider.ATTEMPT_IN_PROGRESS;
            if (isAsked && !this.quizzes.isAttemptFinished(state) && !(isOpen && (await this.hasMoreTime(row, siteId)))) {
                state = await send({}, { finish });
            }
        }
        const readAgain = async () => {
            // Online, each page is read when it is opened.
            await (row.isonline ||
                this.download.refreshOpenAttempt(quiz, { ...attempt, state }, preflightData, options).catch((error) => {
                    // The site has the answers, whatever it refuses to tell.
                    if (!this.utils.isWebServiceError(error)) {
                        throw error;
                    }
                }));
        };
        const broken = [...withoutFiles.values()].find((error) => !this.utils.isWebServiceError(error));
        const tries = (this.tries.get(`${siteId}#${row.id}`) ?? 0) + 1;
        // The page of one that is made online brings what is left.
        const isTriedAgain = !!broken && (way.leavesFiles || (!isLast && (!!row.isonline || tries < TRIES)));
        this.tries.set(`${siteId}#${row.id}`, isTriedAgain ? tries : 0);
        if (held.size || isTriedAgain) {
            const slots = new Set(
                Object.keys(valid)
                    .map(getQuestionSlotFromName)
                    .filter((slot) => !withoutFiles.has(slot)),
            );
            // What is given back of an attempt that is over should be whole.
            if (slots.size && !this.quizzes.isAttemptFinished(state)) {
                await readAgain();
                await this.forgetQuestions(
                    row.id,
                    questions.filter(({ slot }) => slots.has(slot)),
                    owner,
                );
            }
            const stale = questions.filter(({ slot }) => overtaken.has(slot));
            if (row.isonline && stale.length && !this.quizzes.isAttemptFinished(state)) {
                // Its user can still answer them again, and the files may take long.
                await this.giveBack(row, stale, owner);
            }
            throw held.size && !(broken instanceof AddonModQuizFilesLeft) ? this.pluginWait.createError(siteId) : broken;
        }
        if (!this.quizzes.isAttemptFinished(state)) {
            // The user goes on with what the site has now. Until that is here, the answers stay.
            await readAgain();
            if (row.currentpage > firstOpenPage && !withoutFiles.size && this.quizzes.isNavigationSequential(quiz)) {
                // Last, since it ends what came before. Should it get lost, the user turns the pages once more.
                await this.utils.ignoreErrors(this.quizzes.turnPage(row.id, row.currentpage, preflightData, siteId));
            }
        }
        this.rules.forget(row.id, siteId);
        const isSent = Object.keys(valid).length > 0 && !overtaken.size;
        const isOver = this.quizzes.isAttemptFinished(state);
        const wasTaken = () =>
            isLikely || withoutFiles.size
                ? this.wasTaken(row, siteId, questions, withoutFiles, isLikely)
                : this.wasInTime(row, quiz, options);
        if (isSent && isOver && !(await wasTaken())) {
            const hasReview = !!(await this.readReview(row.id, siteId));
            refuse(row, CoreWSError.refused(this.say(hasReview ? 'warninganswerslate' : 'warningattemptunclear')));
        } else if (overtaken.size) {
            this.lost.set(row, new Set([...overtaken, ...withoutFiles.keys()]));
            const reason = isLate ? 'warninganswerslate' : row.finished ? 'warningnotfinished' : 'warninganswersovertaken';
            refuse(row, CoreWSError.refused(this.say(reason)));
        } else if (withoutFiles.size && !(isOver && (await this.isReviewed(row, siteId)))) {
            this.lost.set(row, new Set(withoutFiles.keys()));
            const reason = row.finished && !isOver ? 'warningfilesnotfinished' : 'warningfileslost';
            refuse(row, CoreWSError.refused(this.say(reason)));
        }

        return state;
    }

    /** Asks the site, which has the last answers by now. Fails when that cannot be known. */
    private async hasMoreTime({ id, quizid }: Row, siteId: string): Promise<boolean> {
        const options = { siteId, readingStrategy: CoreSitesReadingStrategy.OnlyNetwork };
        const { endtime } = await this.quizzes.getAttemptAccessInformation(quizid, id, options);

        return !endtime || endtime * 1000 > this.clock.now(siteId);
    }

    /** Whether the site has all answers of an attempt that is over, although its reply got lost. */
    async hasArrived(row: Row, siteId: string): Promise<boolean> {
        // Asked now, the site would close an attempt that never got there. To send it once more does no harm.
        return !isEnding(await this.endings.getTimeLeft(row, siteId)) && this.isOnSite(row, siteId);
    }

    private async isOnSite(row: Row, siteId: string): Promise<boolean> {
        const options = { siteId, readingStrategy: CoreSitesReadingStrategy.OnlyNetwork };
        const attempt = await this.getAttempt(row, options);
        if (!attempt || !this.quizzes.isAttemptHandedIn(attempt.state)) {
            // One that was abandoned does not count, whatever the site has of it.
            return false;
        }
        const isReviewed = await this.isReviewed(row, siteId);
        if (isReviewed !== undefined) {
            return isReviewed;
        }
        // Before its end nobody but the user can have handed it in.
        const { endtime } = await this.quizzes.getAttemptAccessInformation(row.quizid, row.id, options);

        return !!row.finished && (!endtime || Number(attempt.timefinish) < endtime);
    }

    /** Whether the review of an attempt shows all answers; nothing if it does not show their questions. */
    private async isReviewed(row: Row, siteId: string): Promise<boolean | undefined> {
        const [answers, review] = await Promise.all([this.getAnswers(row.id, siteId), this.readReview(row.id, siteId)]);
        const owner = { component: AddonModQuizProvider.COMPONENT, componentId: 0, siteId };
        const questions = (review?.questions ?? []).filter(({ slot }) => answers.has(slot));
        if (questions.length !== answers.size) {
            return undefined;
        }

        return questions.every((question) => {
            const own = answers.get(question.slot)!.answers;

            return this.found.holds(question, own, owner) && this.hasFiles(question, own);
        });
    }

    /** What the user is told when answers cannot be sent. What they wrote and the files that they added are kept at hand. */
    async describe(
        row: Row,
        siteId: string,
        some = this.lost.get(row),
        known?: readonly AddonModQuizQuestionWSData[],
    ): Promise<CoreOutboxDescription> {
        const [quiz, answers, questions] = await Promise.all([
            this.courses.findModuleInfo(row.quizid, 'quiz', siteId),
            this.getAnswers(row.id, siteId),
            known ?? this.readKnownQuestions(row, siteId),
        ]);
        const name = quiz?.name ?? this.translate.instant('core.notavailable');
        const lost = [...answers].filter(([slot]) => !some || some.has(slot));
        const withFiles = lost.filter(([, { answers: own }]) => own['attachments_offline']).map(([slot]) => slot);

        return {
            name,
            itemId: this.quizzes.getNoticeItem(row.id),
            text: lost
                .map(([slot, { answers: own }]) =>
                    this.found.toHtml(
                        own,
                        questions.find((question) => question.slot === slot),
                    ),
                )
                .join(''),
            ...(quiz && withFiles.length && this.describeFolder(row, quiz.id, withFiles, siteId)),
            ...((some || !answers.size) && { getWarning: (error: string) => `${name}: ${error}` }),
        };
    }

    /** Gives back the answers that had to give way, while other questions still wait. */
    private async giveBack(
        row: Row,
        questions: readonly AddonModQuizQuestionWSData[],
        owner: CoreQuestionOwner & { siteId: string },
    ): Promise<void> {
        const { siteId } = owner;
        const slots = new Set(questions.map(({ slot }) => slot));
        const { folder, gatherFiles, getWarning, itemId, text } = await this.describe(row, siteId, slots, questions);
        await gatherFiles?.();
        const warning = getWarning!(this.say('warninganswersovertaken'));
        const place = { component: AddonModQuizProvider.COMPONENT, itemId: itemId!, activityId: row.quizid };
        await this.sync.addNotice({ ...place, warning, text, folder }, siteId);
        await this.forgetQuestions(row.id, questions, owner);
    }

    /** What the device still has of questions that are about to be shown, as far as nobody has answered them elsewhere since. */
    async findLeft(
        attemptId: number,
        questions: readonly AddonModQuizQuestionWSData[],
        owner: CoreQuestionOwner,
        known = this.getAnswers(attemptId, owner.siteId),
    ): Promise<AddonModQuizLeftAnswer[]> {
        const answers = await known;
        const sent = await this.readSent(attemptId, owner.siteId);

        return questions.flatMap((question) => {
            const own = answers.get(question.slot)?.answers;
            const { isNewest, isOnSite } = this.compare(own && question, own ?? {}, sent, owner, true);

            return own && isNewest && this.isReadable(question, owner) ? [{ question, answers: own, isOnSite }] : [];
        });
    }

    /** Whether the site has all that was left of an attempt but for files, and these belong to questions that are about to be shown. */
    async lacksOnlyFiles(
        attemptId: number,
        questions: readonly AddonModQuizQuestionWSData[],
        owner: CoreQuestionOwner,
    ): Promise<boolean> {
        const answers = this.getAnswers(attemptId, owner.siteId);
        const left = await this.findLeft(attemptId, questions, owner, answers);

        return left.length > 0 && left.length === (await answers).size && left.every(({ isOnSite }) => isOnSite);
    }

    /** The questions of an attempt, as far as the device has them. */
    async readKnownQuestions(row: Row, siteId: string): Promise<AddonModQuizQuestionWSData[]> {
        const stored = { siteId, readingStrategy: CoreSitesReadingStrategy.OnlyCache };
        const page = row.isonline ? await this.readShown(row, siteId) : undefined;

        return page?.questions ?? this.quizzes.getAttemptSummary(row.id, {}, stored).catch(() => []);
    }

    /** The page that was on screen last, as the site sent it. */
    private readShown({ currentpage, id }: Row, siteId: string): Promise<AddonModQuizAttemptPage | undefined> {
        const stored = { siteId, readingStrategy: CoreSitesReadingStrategy.OnlyCache };

        return this.quizzes.getAttemptData(id, currentpage, {}, stored).catch(() => undefined);
    }

    private async getAttempt(row: Row, options: { siteId: string; readingStrategy: CoreSitesReadingStrategy }) {
        const attempts = await this.quizzes.getUserAttempts(row.quizid, options);

        return attempts.find(({ id }) => id === row.id);
    }

    /** Nothing if the site shows none. Fails when that cannot be known. */
    private async readReview(attemptId: number, siteId: string): Promise<AddonModQuizReview | undefined> {
        try {
            return await this.quizzes.getAttemptReview(attemptId, {
                siteId,
                readingStrategy: CoreSitesReadingStrategy.OnlyNetwork,
            });
        } catch (error) {
            if (this.utils.isWebServiceError(error)) {
                return undefined;
            }
            throw error;
        }
    }

    /** Whether the answers that ended an attempt count. Sites close one that comes too late without a word, and without them. */
    private async wasInTime(
        row: Row,
        quiz: AddonModQuizQuizWSData,
        options: { siteId: string; readingStrategy: CoreSitesReadingStrategy },
    ): Promise<boolean> {
        const attempt = await this.getAttempt(row, options);
        const end =
            attempt && this.quizzes.getAttemptDueDate(quiz, { ...attempt, state: AddonModQuizProvider.ATTEMPT_IN_PROGRESS });
        const isInTime = this.quizzes.isAttemptHandedIn(attempt?.state) && (!end || attempt!.timefinish * 1000 < end);

        return isInTime || this.isOnSite(row, options.siteId);
    }

    /**
     * Whether the site shows any of the answers that were new to it: it takes all that comes together, or nothing.
     *
     * @param before The questions as the site had them.
     * @param withoutFiles Those whose files did not come along.
     * @param isLikely What holds where it shows no questions.
     */
    private async wasTaken(
        row: Row,
        siteId: string,
        before: readonly AddonModQuizQuestionWSData[],
        withoutFiles: ReadonlyMap<number, unknown>,
        isLikely: boolean,
    ): Promise<boolean> {
        const [answers, review] = await Promise.all([
            this.getAnswers(row.id, siteId),
            this.utils.ignoreErrors(this.readReview(row.id, siteId)),
        ]);
        const owner = { component: AddonModQuizProvider.COMPONENT, componentId: 0, siteId };
        const isThere = (question: AddonModQuizQuestionWSData) => {
            const own = answers.get(question.slot)!.answers;

            return this.found.holds(question, own, owner) && (withoutFiles.has(question.slot) || this.hasFiles(question, own));
        };
        const changed = before
            .filter(({ slot }) => Object.keys(getBasicAnswers(answers.get(slot)?.answers ?? {})).length)
            .filter((question) => !isThere(question))
            .map(({ slot }) => slot);
        const shown = (review?.questions ?? []).filter(({ slot }) => changed.includes(slot));

        return shown.length ? shown.some(isThere) : isLikely || !changed.length;
    }

    /** Why nothing more can be sent of an attempt that is over. */
    private async explainClosed(row: Row, siteId: string): Promise<string> {
        const { id } = row;
        const [answers, sent] = await Promise.all([this.getAnswers(row.id, siteId), this.offline.getSent(id, siteId)]);
        const mayHaveArrived = sent.some((version) =>
            [...this.offline.classifyAnswersInQuestions(version)].some(([slot, { answers: own }]) =>
                compareAllAnswers(own, answers.get(slot)?.answers ?? {}),
            ),
        );

        return mayHaveArrived && !(await this.readReview(id, siteId)) ? 'warningattemptunclear' : 'warningattemptfinished';
    }

    /** One folder for the files of some questions. They are moved there, since a full device has no room for both. */
    private describeFolder(
        { id }: Row,
        cmId: number,
        slots: readonly number[],
        siteId: string,
    ): Pick<CoreOutboxDescription, 'folder' | 'gatherFiles'> {
        const folder = `${this.files.getSiteFolder(siteId)}/offlinequiz/${id}`;
        const owner = { component: AddonModQuizProvider.COMPONENT, componentId: cmId, siteId };
        const gatherFiles = async () => {
            for (const slot of slots) {
                const source = this.questions.getQuestionFolder({ type: 'essay', slot, html: '' }, owner);
                await this.utils.ignoreErrors(this.files.moveDir(source, `${folder}/${slot}`));
            }
        };

        return { folder, gatherFiles };
    }

    private async getAnswers(attemptId: number, siteId?: string): Promise<Map<number, AddonModQuizClassifiedAnswers>> {
        return this.offline.classifyAnswersInQuestions(await this.offline.getAnswers(attemptId, siteId));
    }

    /**
     * Sorts out the answers to questions that have been answered elsewhere since.
     *
     * @param all With the `open` questions, which still take answers.
     * @param patience Until when files are waited for.
     */
    private async validateQuestions(
        attemptId: number,
        all: {
            answers: CoreQuestionAnswers;
            questions: AddonModQuizQuestionWSData[];
            open: AddonModQuizQuestionWSData[];
            owner: CoreQuestionOwner;
            isOnline: boolean;
            leavesFiles?: boolean;
            signal?: AbortSignal;
        },
        patience: number,
    ): Promise<Prepared> {
        const { answers, isOnline, leavesFiles, open, owner, questions, signal } = all;
        const sent = await this.readSent(attemptId, owner.siteId);
        const valid: CoreQuestionAnswers = {};
        const overtaken = new Set<number>();
        const held = new Set<number>();
        const withoutFiles = new Map<number, unknown>();
        for (const [slot, { answers: own, prefix }] of this.offline.classifyAnswersInQuestions(answers)) {
            const question = questions.find((entry) => entry.slot === slot);
            const hasAnswer = Object.keys(own).some((name) => !/^[:-]/.test(name));
            const { isNewest, isOnSite, isUntouched } = this.compare(question, own, sent, owner, isOnline);
            const isOpen = !!question && open.includes(question);
            const { offline, removed } = this.readFiles(own);
            if (!(isUntouched && isOpen) && isOnSite && !offline && !removed?.length) {
                continue;
            }
            if (!isOpen || !isNewest) {
                overtaken.add(slot);
                continue;
            }
            if (hasAnswer && !this.isReadable(question, owner)) {
                // Its plug-in may have stored something beside the answers, such as files.
                held.add(slot);
                continue;
            }
            const prepared: CoreQuestionAnswers = { ...own, ':sequencecheck': question.sequencecheck };
            if (leavesFiles && offline) {
                withoutFiles.set(slot, this.createFilesLeft());
                delete prepared['attachments_offline'];
                if (isOnSite) {
                    continue;
                }
            }
            const isOver = patience < Date.now() + FILES_GRACE;
            await this.prepare(question, prepared, owner, patience, signal).catch((error) => {
                signal?.throwIfAborted();
                if (!offline && !isOver) {
                    // Nothing would tell the next time that something is missing.
                    throw error;
                }
                withoutFiles.set(slot, error);
            });
            for (const [name, value] of Object.entries(prepared)) {
                valid[prefix + name] = value;
            }
        }

        return { valid, overtaken, held, withoutFiles };
    }

    /** Compares what was answered here with a question as the site has it. */
    private compare(
        question: AddonModQuizQuestionWSData | undefined,
        own: CoreQuestionAnswers,
        sent: readonly Map<number, AddonModQuizClassifiedAnswers>[],
        owner: CoreQuestionOwner,
        isOnline: boolean,
    ): { isUntouched: boolean; isOnSite: boolean; isNewest: boolean } {
        if (!question) {
            return { isUntouched: false, isOnSite: false, isNewest: false };
        }
        const holds = (given?: CoreQuestionAnswers, isExact = false) =>
            !!given && this.found.holds(question, given, owner, isExact);
        const isUntouched =
            // Another device may have saved something, which moves no question on.
            !(isOnline && question.hasautosavedstep) && this.types.validateSequenceCheck(question, String(own[':sequencecheck']));
        const isOnSite = holds(own, true);
        const isNewest =
            isUntouched ||
            (isOnline && (isOnSite || holds(own))) ||
            // The site may have taken what this device sent before, and the device never heard of it.
            sent.some((version) => holds(version.get(question.slot)?.answers));

        return { isUntouched, isOnSite, isNewest };
    }

    private isReadable({ type }: AddonModQuizQuestionWSData, { siteId }: CoreQuestionOwner): boolean {
        return this.types.isTypeKnown(type) || !this.plugins.mayHave(`qtype_${type}`, siteId!);
    }

    private async readSent(attemptId: number, siteId?: string): Promise<Map<number, AddonModQuizClassifiedAnswers>[]> {
        const sent = await this.offline.getSent(attemptId, siteId);

        return sent.map((version) => this.offline.classifyAnswersInQuestions(version));
    }

    /** Readies an answer for the site. Fails if its files do not get there: then it goes without them. */
    private async prepare(
        question: AddonModQuizQuestionWSData,
        answers: CoreQuestionAnswers,
        owner: CoreQuestionOwner,
        patience: number,
        signal?: AbortSignal,
    ): Promise<void> {
        const hasFiles = this.readFiles(answers).offline > 0;
        const isLate = hasFiles && patience < Date.now();
        if (isLate) {
            delete answers['attachments_offline'];
        }
        const preparing = uploadsEnd.run(signal, () => this.types.prepareSyncData(question, answers, owner));
        if (!hasFiles || isLate) {
            await preparing;
        }
        if (isLate) {
            throw CoreWSError.refused();
        }
        const { promise: end, reject } = Promise.withResolvers<never>();
        const stop = () => reject(signal?.reason);
        const timer = setTimeout(() => reject(CoreWSError.refused()), Math.min(patience - Date.now(), LONGEST));
        signal?.addEventListener('abort', stop);
        await Promise.race([preparing, end]).finally(() => {
            clearTimeout(timer);
            signal?.removeEventListener('abort', stop);
        });
    }

    /** Removes what waited of questions that the site has, while others still wait. */
    private async forgetQuestions(
        attemptId: number,
        questions: readonly AddonModQuizQuestionWSData[],
        owner: CoreQuestionOwner,
    ): Promise<void> {
        const slots = questions.map(({ slot }) => slot);
        await this.offline.removeQuestionsAndAnswers(attemptId, slots, owner.siteId);
        await Promise.all(questions.map((question) => this.types.deleteOfflineData(question, owner)));
    }

    private hasFiles(question: AddonModQuizQuestionWSData, answers: CoreQuestionAnswers): boolean {
        const { online, offline, stored = [] } = this.readFiles(answers);
        const onSite = this.questions.getResponseFileAreaFiles(question, 'attachments');

        return onSite.length >= online.length + offline && !findMissingFiles(stored, onSite).length;
    }

    /** The files that are meant to be with an answer. */
    private readFiles({ attachments_offline: added }: CoreQuestionAnswers): CoreFileUploaderOfflineFiles {
        const files = this.texts.parseJSON<Partial<CoreFileUploaderOfflineFiles>>(String(added ?? '{}'), {});

        return { online: [], offline: 0, ...files };
    }

    private createFilesLeft(): AddonModQuizFilesLeft {
        return new AddonModQuizFilesLeft({ message: this.say('warningfileslost') });
    }

    private getStop(key: string): AbortController {
        const stop = this.stops.get(key) ?? new AbortController();
        this.stops.set(key, stop);

        return stop;
    }

    private say(key: string): string {
        return this.translate.instant(`addon.mod_quiz.${key}`);
    }
}
