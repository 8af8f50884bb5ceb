import { inject, Service } from '@angular/core';

import { CoreOfflineRow, CoreOfflineTable, integer, json, text } from '@providers/sync/offline-table';
import { CoreTimeUtilsProvider } from '@providers/utils/time';

import { LessonPageType } from '../constants';
import type { AddonModLessonFormData } from './records';

/** What a row stands for: the type of the page, or a step of the retake itself. */
export const LessonStep = { ...LessonPageType, start: 10, end: 11 } as const;

/** One step of a retake that waits to be sent. Times are seconds. */
export type AddonModLessonPageAttemptRecord = CoreOfflineRow<AddonModLessonOfflineProvider['attempts']>;

/** A retake of the user. */
export interface AddonModLessonRetakeRecord {
    lessonid: number;
    courseid: number;
    /** Counted from 0. */
    retake: number;
}

/** What tells a step from others, besides its retake and time. */
type Step = Partial<Omit<AddonModLessonPageAttemptRecord, 'timemodified' | keyof AddonModLessonRetakeRecord>> &
    Pick<AddonModLessonPageAttemptRecord, 'type'>;

/** The order in which steps are sent. Who looks back from the end may answer more, which the site takes only before the end. */
export const compareSteps = (a: AddonModLessonPageAttemptRecord, b: AddonModLessonPageAttemptRecord): number =>
    Number(a.type === LessonStep.end) - Number(b.type === LessonStep.end) || a.timemodified - b.timemodified;

/** Keeps what learners do in lessons without the site: each step of a retake, from its start to its end, in their order. */
@Service()
export class AddonModLessonOfflineProvider {
    static readonly PAGE_ATTEMPTS_TABLE = 'addon_mod_lesson_page_attempts';

    readonly attempts = new CoreOfflineTable(
        AddonModLessonOfflineProvider.PAGE_ATTEMPTS_TABLE,
        {
            lessonid: integer,
            retake: integer,
            pageid: integer,
            timemodified: integer,
            courseid: integer,
            /** One of `LessonStep`. */
            type: integer,
            /** What the form held. */
            data: json<AddonModLessonFormData>(),
            newpageid: integer,
            /** 1 if it is right, `LESSON_NOT_JUDGED` if only the site can tell. */
            correct: integer,
            answerid: integer,
            useranswer: json<unknown>(),
            /** The question and the answer as the learner knows them, as HTML, should the site refuse it. */
            shown: text,
            /** How many answers to the page came before this one. */
            earlier: integer,
            /** 1 if the site may have it, since the connection broke off before it replied. */
            unsure: integer,
            /** 1 if the time was up. */
            outoftime: integer,
        },
        ['lessonid', 'retake', 'pageid', 'timemodified'],
        { name: 'AddonModLessonOfflineProvider', version: 1 },
    );

    private readonly time = inject(CoreTimeUtilsProvider);

    /** Stores the next step. Each has a second of its own, also if the clock was set back: by their times they are sent. */
    async addStep(
        { courseid, lessonid, retake }: AddonModLessonRetakeRecord,
        step: Step,
        siteId?: string,
    ): Promise<AddonModLessonPageAttemptRecord> {
        const before = await this.getSteps(lessonid, siteId);
        const row: AddonModLessonPageAttemptRecord = {
            pageid: 0,
            data: {},
            newpageid: 0,
            correct: 0,
            answerid: 0,
            useranswer: null,
            shown: '',
            earlier: 0,
            unsure: 0,
            outoftime: 0,
            ...step,
            courseid,
            lessonid,
            retake,
            timemodified: Math.max(this.time.timestamp(), ...before.map(({ timemodified }) => timemodified + 1)),
        };
        await this.attempts.put(row, siteId);

        return row;
    }

    /** All that waits of a lesson, in its order. */
    async getSteps(lessonid: number, siteId?: string): Promise<AddonModLessonPageAttemptRecord[]> {
        const rows = await this.attempts.getAll({ lessonid }, siteId);

        return rows.toSorted(compareSteps);
    }

    /** The answers of a retake, and the pages without a question that were left. A database that cannot be read counts as empty. */
    async getRetakeAttemptsForType(
        lessonid: number,
        retake: number,
        type: number,
        siteId?: string,
    ): Promise<AddonModLessonPageAttemptRecord[]> {
        const steps = await this.getSteps(lessonid, siteId).catch(() => []);

        return steps.filter((step) => step.retake === retake && step.type === type);
    }

    /** @param countsEnd Whether an end is enough that waits alone. */
    async hasOfflineData(lessonid: number, siteId?: string, countsEnd = true): Promise<boolean> {
        const steps = await this.getSteps(lessonid, siteId).catch(() => []);

        return steps.some(({ type }) => countsEnd || type !== LessonStep.end);
    }

    /** The site knows that the retake is over, or the learner goes on with it. */
    async removeEnd(lessonid: number, siteId?: string): Promise<void> {
        await this.attempts.delete({ lessonid, type: LessonStep.end }, siteId);
    }

    /** Whether the learner has come to the end, and the site does not know it yet. */
    async hasFinishedRetake(lessonid: number, siteId?: string): Promise<boolean> {
        return (await this.getSteps(lessonid, siteId).catch(() => [])).some(({ type }) => type === LessonStep.end);
    }
}
