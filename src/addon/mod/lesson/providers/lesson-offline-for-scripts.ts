/*
 * Answers questions of scripts about the steps that wait in the offline table of a site. Rows are
 * read for a lesson or a whole site and narrowed in memory, from lesson to retake to page. Lists
 * for one lesson come in sending order, which is why the last element can stand for the latest
 * step. Starts and ends of retakes are left out of the lists of attempts, but `getRetake` builds
 * its summary from them too.
 */
import { inject, Service } from '@angular/core';

import { LessonPageType } from '../constants';
import {
    AddonModLessonOfflineProvider,
    AddonModLessonPageAttemptRecord,
    AddonModLessonRetakeRecord,
    LessonStep,
} from './lesson-offline';

/** A retake of which something waits. */
interface WaitingRetake extends AddonModLessonRetakeRecord {
    /** 1 if it is. */
    finished: number;
    /**
     * Taken from the end step, so 0 as long as there is none.
     */
    outoftime: number;
    timemodified: number;
    /**
     * Null if no answer to a question waits.
     */
    lastquestionpage: number | null;
}

/** What scripts of sites find in `AddonModLessonOfflineProvider` besides its own operations. */
@Service()
export class AddonModLessonOfflineProviderForScripts {
    private readonly offline = inject(AddonModLessonOfflineProvider);

    async getAllAttempts(siteId?: string): Promise<AddonModLessonPageAttemptRecord[]> {
        // Spans all lessons and does not go through `getSteps`, so the sending order is not
        // applied.
        return (await this.offline.attempts.getAll({}, siteId)).filter(isAttempt);
    }

    async getAllLessonsWithData(siteId?: string): Promise<{ id: number }[]> {
        // A lesson has a row for each step, hence the set. A start or an end alone is enough for
        // it to be listed.
        const ids = new Set((await this.offline.attempts.getAll({}, siteId)).map(({ lessonid }) => lessonid));

        return [...ids].map((id) => ({ id }));
    }

    async getLessonAttempts(lessonId: number, siteId?: string): Promise<AddonModLessonPageAttemptRecord[]> {
        return (await this.offline.getSteps(lessonId, siteId)).filter(isAttempt);
    }

    async getRetakeAttempts(lessonId: number, retake: number, siteId?: string): Promise<AddonModLessonPageAttemptRecord[]> {
        // Stored retakes are integers and compared strictly, so '1' from a script has to become 1
        // first.
        return (await this.getLessonAttempts(lessonId, siteId)).filter((attempt) => attempt.retake === Number(retake));
    }

    async getRetakeAttemptsForPage(
        lessonId: number,
        retake: number,
        pageId: number,
        siteId?: string,
    ): Promise<AddonModLessonPageAttemptRecord[]> {
        return (await this.getRetakeAttempts(lessonId, retake, siteId)).filter(({ pageid }) => pageid === Number(pageId));
    }

    async getQuestionsAttempts(
        lessonId: number,
        retake: number,
        correct?: boolean,
        pageId?: number,
        siteId?: string,
    ): Promise<AddonModLessonPageAttemptRecord[]> {
        // With a page, its attempts count whatever their type, and a failed read rejects. Without
        // one, only questions count, and a failed read gives an empty list.
        const attempts = pageId
            ? await this.getRetakeAttemptsForPage(lessonId, retake, pageId, siteId)
            : await this.offline.getRetakeAttemptsForType(lessonId, retake, LessonPageType.question, siteId);

        // Answers that only the site can judge do not hold 1, so asking for correct ones leaves
        // them out.
        return attempts.filter((attempt) => !correct || attempt.correct === 1);
    }

    async hasRetakeAttempts(lessonId: number, retake: number, siteId?: string): Promise<boolean> {
        // A retake that was merely started has no attempts in this sense.
        return (await this.getRetakeAttempts(lessonId, retake, siteId)).length > 0;
    }

    async getLastQuestionPageAttempt(
        lessonId: number,
        retake: number,
        siteId?: string,
    ): Promise<AddonModLessonPageAttemptRecord | undefined> {
        return (await this.offline.getRetakeAttemptsForType(lessonId, retake, LessonPageType.question, siteId)).at(-1);
    }

    /** Fails if nothing of the lesson waits. */
    async getRetake(lessonId: number, siteId?: string): Promise<WaitingRetake> {
        const steps = await this.offline.getSteps(lessonId, siteId);
        // An end sorts last even if answers came after it. With answers at 100 and 200 and an end
        // at 160, `timemodified` is 160, while `lastquestionpage` is the page answered at 200.
        const { courseid, lessonid, retake, timemodified } = steps.at(-1)!;
        const end = steps.find(({ type }) => type === LessonStep.end);
        const lastquestionpage = steps.findLast(({ type }) => type === LessonPageType.question)?.pageid ?? null;

        return {
            courseid,
            lessonid,
            retake,
            timemodified,
            finished: Number(!!end),
            outoftime: end?.outoftime ?? 0,
            lastquestionpage,
        };
    }

    /**
     * All four values are needed to hit one row: the same page may be answered several times in a
     * retake, and only the time tells those rows apart.
     */
    deleteAttempt(lessonid: number, retake: number, pageid: number, timemodified: number, siteId?: string): Promise<void> {
        return this.offline.attempts.delete({ lessonid, retake, pageid, timemodified }, siteId);
    }
}

/** Whether a step is an answer, or a page that was left: not the start or the end. */
const isAttempt = ({ type }: AddonModLessonPageAttemptRecord): boolean => type < LessonStep.start;
