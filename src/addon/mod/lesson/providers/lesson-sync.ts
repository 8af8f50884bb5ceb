import { inject, Service } from '@angular/core';

import { CoreCourseActivitySyncBaseProvider } from '@core/activity/classes/activity-sync-base';
import type { CoreSyncResult } from '@providers/sync/base-sync';
import { CoreSyncHeldError } from '@providers/sync/held-work';
import { CoreOfflineTable, integer } from '@providers/sync/offline-table';
import type { CoreOutboxDescription, CoreOutboxSending, CoreOutboxStoredAnswers } from '@providers/sync/outbox';
import { CoreUrlUtilsProvider } from '@providers/utils/url';
import { CoreWSError } from '@providers/ws';

import { LessonJump } from '../constants';
import { AddonModLessonProvider } from './lesson';
import { AddonModLessonAccess } from './lesson-access';
import { AddonModLessonOfflineProvider, AddonModLessonPageAttemptRecord, compareSteps, LessonStep } from './lesson-offline';
import type { AddonModLessonAccessInfo, AddonModLessonQuestionAttemptRecord, AddonModLessonUserTimerRecord } from './records';

/**
 * How long answers wait for a closed lesson, in seconds. Teachers let latecomers in within weeks; after a longer break it is the next
 * class that finds the lesson open, and old answers would take up a try there.
 */
const PATIENCE = 4 * 7 * 24 * 60 * 60;

/** What has to be known of a lesson before anything of it is sent. */
interface Session {
    accessInfo: Pick<AddonModLessonAccessInfo, 'attemptscount' | 'preventaccessreasons'>;
    password?: string;
    /** Whether the site has the retake as begun. */
    isBegun: boolean;
    /** Whether the lesson has kept the answers waiting for too long. */
    isTooLate?: boolean;
    /** Whether the learner was told already that the retake is over. */
    isTold?: boolean;
}

/** Where an answer leads. */
export interface AddonModLessonWay {
    retake: number;
    /** The page that was answered, and the next. */
    from: number;
    to: number;
}

/** Sends what learners did in lessons offline, one step after another. */
@Service()
export class AddonModLessonSyncProvider extends CoreCourseActivitySyncBaseProvider {
    static readonly AUTO_SYNCED = 'addon_mod_lesson_autom_synced';
    static readonly RETAKES_FINISHED_TABLE = 'addon_mod_lesson_retakes_finished_sync';

    /** The last retake that was finished by a synchronisation, and the page from which it can be looked at. */
    private readonly finished = new CoreOfflineTable(
        AddonModLessonSyncProvider.RETAKES_FINISHED_TABLE,
        { lessonid: integer, retake: integer, pageid: integer, timefinished: integer },
        ['lessonid'],
        { name: 'AddonModLessonSyncProvider', version: 1 },
    );

    /** Since when lessons were found closed while answers waited. */
    private readonly closed = new CoreOfflineTable('addon_mod_lesson_closed', { lessonid: integer, since: integer }, [
        'lessonid',
    ]);

    private readonly access = inject(AddonModLessonAccess);
    private readonly lessons = inject(AddonModLessonProvider);
    private readonly offline = inject(AddonModLessonOfflineProvider);
    private readonly urls = inject(CoreUrlUtilsProvider);
    /** Where those go on who left after an answer, by account and lesson. Sites know only which page they showed last. */
    private readonly ways = new Map<string, AddonModLessonWay>();
    /** By account and lesson, for one synchronisation. */
    private readonly sessions = new Map<string, Promise<Session>>();

    readonly outbox = this.createActivityOutbox<AddonModLessonPageAttemptRecord, void>({
        table: this.offline.attempts,
        getItemId: ({ lessonid }) => lessonid,
        getActivityId: ({ lessonid }) => lessonid,
        compare: compareSteps,
        send: (row, sending) => this.send(row, sending),
        hasArrived: (row, siteId) => this.hasArrived(row, siteId),
        describe: (row, siteId) => this.describe(row, siteId),
        updateStored: (row, stored) => this.enterTaken(row, stored),
    });

    constructor() {
        super('AddonModLessonSyncProvider', AddonModLessonProvider.COMPONENT, 'lesson');
    }

    /** @param askPassword Whether the user is there to be asked, should the site want the password. */
    async syncLesson(
        lessonId: number,
        askPassword = false,
        siteId = this.sitesProvider.getCurrentSiteId(),
    ): Promise<CoreSyncResult> {
        if (askPassword && this.appProvider.isOnline() && (await this.hasOfflineWork(lessonId, siteId))) {
            // What else keeps the learner out shows when the answers are sent.
            await this.utils.ignoreErrors(this.access.getLessonPassword(lessonId, { askPassword, siteId }));
        }

        return this.syncActivity(lessonId, siteId);
    }

    override runSync(
        id: string | number,
        label: string,
        work: () => Promise<CoreSyncResult>,
        siteId = this.sitesProvider.getCurrentSiteId(),
    ): Promise<CoreSyncResult> {
        const fresh = () => {
            this.sessions.delete(getKey(Number(id), siteId));

            return work();
        };

        return super.runSync(id, label, fresh, siteId);
    }

    /** Notes where an answer leads, for who leaves before the next page comes: asked again, its question would get two. */
    noteWay(lessonId: number, way: AddonModLessonWay, siteId: string): void {
        this.ways.set(getKey(lessonId, siteId), way);
    }

    /** The learner has gone on, or back. */
    forgetWay(lessonId: number, siteId: string): void {
        this.ways.delete(getKey(lessonId, siteId));
    }

    /** The page with which a lesson goes on that was left on another. */
    findWay(lessonId: number, left: Pick<AddonModLessonWay, 'retake' | 'from'>, siteId: string): number {
        const way = this.ways.get(getKey(lessonId, siteId));

        return way?.from === left.from && way.retake === left.retake ? way.to : left.from;
    }

    /** Whether the last answer was given. Then there is only the end, whichever page the site showed last. */
    isAtEnd(lessonId: number, retake: number, siteId: string): boolean {
        const way = this.ways.get(getKey(lessonId, siteId));

        return way?.retake === retake && way.to === LessonJump.endOfLesson;
    }

    /** The retake to look at, if it was finished by a synchronisation and none was begun since. */
    async getRetakeFinishedInSync(lessonid: number, siteId?: string) {
        return this.finished.get({ lessonid }, siteId).catch(() => undefined);
    }

    async deleteRetakeFinishedInSync(lessonid: number, siteId?: string): Promise<void> {
        await this.utils.ignoreErrors(this.finished.delete({ lessonid }, siteId));
    }

    private async send(
        row: AddonModLessonPageAttemptRecord,
        { siteId }: CoreOutboxSending<AddonModLessonPageAttemptRecord>,
    ): Promise<void> {
        const { courseid, data, lessonid, outoftime, pageid, retake, type, unsure } = row;
        if (unsure && (await this.hasArrived(row, siteId))) {
            return;
        }
        const session = await this.getSession(lessonid, siteId);
        const { accessInfo, password } = session;
        if (retake !== accessInfo.attemptscount) {
            throw CoreWSError.refused(this.translate.instant('addon.mod_lesson.warningretakefinished'));
        }
        if (session.isTooLate) {
            throw CoreWSError.refused(this.translate.instant('addon.mod_lesson.warningclosedlong'));
        }
        this.checkAccess(accessInfo);
        try {
            if (!session.isBegun) {
                await this.lessons.launchRetake(lessonid, { password, siteId });
                session.isBegun = true;
            }
            if (type === LessonStep.end) {
                const options = { password, siteId, outOfTime: !!outoftime };
                const { data: facts } = await this.lessons.finishRetakeOnline(lessonid, options);
                await this.noteFinished(row, String(facts['reviewlesson']?.value ?? ''), siteId);
            } else if (type !== LessonStep.start) {
                await this.lessons.processPageOnline(lessonid, pageid, data, { courseId: courseid, password, siteId });
            }
        } catch (error) {
            if (this.isRefusal(error)) {
                // The lesson may have closed meanwhile.
                this.checkAccess(await this.access.readAccess(lessonid, { siteId }));
            }
            throw error;
        }
    }

    /** Fails as long as the lesson is closed to the learner. Its teacher may open it again, so that is no refusal. */
    private checkAccess(accessInfo: Session['accessInfo']): void {
        const reason = this.lessons.getPreventAccessReason(accessInfo, true);
        if (reason) {
            throw new CoreSyncHeldError(reason.message);
        }
    }

    private getSession(lessonId: number, siteId: string): Promise<Session> {
        const key = getKey(lessonId, siteId);
        const session = this.sessions.get(key) ?? this.openSession(lessonId, siteId);
        this.sessions.set(key, session);
        session.catch(() => this.sessions.delete(key));

        return session;
    }

    private async openSession(lessonId: number, siteId: string): Promise<Session> {
        const accessInfo = await this.access.readAccess(lessonId, { siteId });
        const isBegun = this.lessons.leftDuringTimed(accessInfo);
        const obstacle = this.lessons.getPreventAccessReason(accessInfo, true)?.reason;
        if (await this.isTooLate(lessonId, obstacle, siteId)) {
            return { accessInfo, isBegun, isTooLate: true };
        }

        return { accessInfo, isBegun, password: await this.access.findPassword(lessonId, accessInfo, siteId) };
    }

    private async isTooLate(lessonid: number, obstacle: string | undefined, siteId: string): Promise<boolean> {
        const now = this.timeUtils.timestamp();
        const last = (await this.offline.getSteps(lessonid, siteId)).at(-1);
        const [known] = await this.closed.getAll({ lessonid }, siteId);
        // What was noted before that kept other answers waiting.
        const isSame = !!last && known?.since >= last.timemodified;
        if (isSame && now - known.since > PATIENCE) {
            return true;
        }
        if (!obstacle && known) {
            await this.utils.ignoreErrors(this.closed.delete({ lessonid }, siteId));
        } else if (obstacle === 'lessonclosed' && !isSame) {
            await this.closed.putIfRoom({ lessonid, since: now }, siteId);
        }

        return false;
    }

    /**
     * An answer that the site counts beyond those that were there before it has arrived. Nobody else answers in a learner's retake, and the
     * same answer given on another device is as good as this one: a second would use up a try, and nobody can delete it.
     */
    private async hasArrived(row: AddonModLessonPageAttemptRecord, siteId: string): Promise<boolean> {
        const { answerid, earlier, lessonid, pageid, retake, type, useranswer } = row;
        const options = { siteId };
        if (type === LessonStep.end) {
            return (await this.access.readAccess(lessonid, options)).attemptscount > retake;
        }
        if (type !== LessonStep.question) {
            // To leave a page twice does no harm.
            return false;
        }
        const given = (await this.access.readAttempts(lessonid, retake, options)).filter(
            (answer) => Number(answer.pageid) === pageid,
        );

        const last = given.at(-1);

        // Some answers only the site can judge: those are known by what was typed.
        return given.length > earlier && (Number(last?.answerid) === answerid || last?.useranswer === useranswer);
    }

    /** Only answers are missed. If the whole retake is over, the learner is told once, and not for each of them. */
    private async describe(row: AddonModLessonPageAttemptRecord, siteId: string): Promise<CoreOutboxDescription | undefined> {
        const { lessonid, retake, type } = row;
        const session = await this.getSession(lessonid, siteId).catch((error): Session => {
            const isGone = this.isRefusal(error);
            const closed = { accessInfo: { attemptscount: isGone ? -1 : retake, preventaccessreasons: [] }, isBegun: false };
            if (isGone) {
                // Every retake went with the lesson.
                this.sessions.set(getKey(lessonid, siteId), Promise.resolve(closed));
            }

            return closed;
        });
        const isOver = !!session.isTooLate || session.accessInfo.attemptscount !== retake;
        if (session.isTold || (!isOver && type !== LessonStep.question)) {
            return undefined;
        }
        session.isTold = isOver;
        const steps = isOver ? await this.offline.getRetakeAttemptsForType(lessonid, retake, LessonStep.question, siteId) : [row];

        return steps.length
            ? { name: await this.getActivityName(lessonid, siteId), text: steps.map(({ shown }) => shown).join('') }
            : undefined;
    }

    private async noteFinished({ lessonid, retake }: AddonModLessonPageAttemptRecord, address: string, siteId: string) {
        const pageid = Number(this.urls.extractUrlParams(address)['pageid'] ?? 0);
        if (pageid) {
            const row = { lessonid, retake, pageid, timefinished: this.timeUtils.timestamp() };
            await this.utils.ignoreErrors(this.finished.put(row, siteId));
        }
    }

    /** Without a connection the lesson goes on from there. */
    private enterTaken(row: AddonModLessonPageAttemptRecord, { change }: CoreOutboxStoredAnswers<void>): void {
        const { answerid, correct, earlier, lessonid, pageid, retake, timemodified: timeseen, type, useranswer } = row;
        const { records } = this.lessons;
        const part = this.lessons.getRetakePart(lessonid, retake);
        if (type === LessonStep.question) {
            change<{ attempts: AddonModLessonQuestionAttemptRecord[] }>(
                records.getAnswerKey(part, 'mod_lesson_get_questions_attempts'),
                ({ attempts }) => {
                    // It is there already if its answer got lost and the site was asked for it.
                    if (attempts.filter((attempt) => Number(attempt.pageid) === pageid).length <= earlier) {
                        attempts.push({ pageid, answerid, correct, useranswer, timeseen });
                    }
                },
            );
        } else if (type === LessonStep.structure) {
            change<{ pages: { pageid: number; timeseen: number }[] }>(
                records.getAnswerKey(part, 'mod_lesson_get_content_pages_viewed'),
                ({ pages }) => pages.push({ pageid, timeseen }),
            );
        } else if (type === LessonStep.start) {
            change<{ timers: AddonModLessonUserTimerRecord[] }>(
                records.getAnswerKey(lessonid, 'mod_lesson_get_user_timers'),
                ({ timers }) => timers.push({ starttime: timeseen }),
            );
        }
        change<AddonModLessonAccessInfo>(records.getAnswerKey(lessonid, 'mod_lesson_get_lesson_access_information'), (access) => {
            const isOver = type === LessonStep.end;
            Object.assign(access, {
                attemptscount: isOver ? Math.max(access.attemptscount, retake + 1) : access.attemptscount,
                lastpageseen: isOver ? 0 : row.newpageid || access.lastpageseen,
                leftduringtimedsession: !isOver,
            });
        });
    }
}

const getKey = (lessonId: number, siteId: string): string => `${siteId}#${lessonId}`;
