import { inject, Service } from '@angular/core';

import { CoreSitesReadingStrategy } from '@providers/sites';
import { CoreWSProvider } from '@providers/ws';
import { findPattern } from '@singletons/patterns';

import { checkAnswer, getPatterns, leaveToSite } from '../classes/check-answer';
import type { AddonModLessonFeedback } from '../classes/feedback';
import { isSet } from '../classes/flag';
import { AddonModLessonGivenAnswer, AddonModLessonGradeInfo, calculateProgress, gradeRetake } from '../classes/grade';
import { AddonModLessonWays } from '../classes/ways';
import { LESSON_NOT_JUDGED, LessonJump, LessonPageKind } from '../constants';
import { AddonModLessonProvider } from './lesson';
import { AddonModLessonOfflineProvider, LessonStep } from './lesson-offline';
import { AddonModLessonWords } from './lesson-words';
import type {
    AddonModLessonAccessInfo,
    AddonModLessonFinishRetakeResult,
    AddonModLessonFormData,
    AddonModLessonLessonRecord,
    AddonModLessonMessageRecord,
    AddonModLessonPageDataResult,
    AddonModLessonPageIndex,
    AddonModLessonPageRecord,
    AddonModLessonPossibleJumps,
    AddonModLessonProcessPageResult,
    AddonModLessonStanding,
} from './records';

/** A lesson while it is taken. */
export interface AddonModLessonPlay {
    lesson: AddonModLessonLessonRecord;
    courseId: number;
    accessInfo: AddonModLessonAccessInfo;
    password?: string;
    /** When the latest clock of the learner had begun that the site knew before this; `null` if it could not be asked. */
    earlierStart?: number | null;
    siteId: string;
}

/** A page that has something to show. */
export type AddonModLessonShownPage = AddonModLessonPageDataResult & { page: AddonModLessonPageRecord };

/** What came of an answer, or of a button. */
export type AddonModLessonOutcome = Omit<AddonModLessonProcessPageResult, 'feedback'> & { feedback?: AddonModLessonFeedback };

/** All that is known of a retake on the device. */
interface Retake {
    pages: AddonModLessonPageIndex;
    jumps: AddonModLessonPossibleJumps;
    given: AddonModLessonGivenAnswer[];
    /** The pages that were answered or left. */
    seen: Set<number>;
    ways: AddonModLessonWays;
}

/** Takes the site's part where it cannot be reached: judges answers, finds the way, and counts. */
@Service()
export class AddonModLessonEngine {
    private readonly lessons = inject(AddonModLessonProvider);
    private readonly offline = inject(AddonModLessonOfflineProvider);
    private readonly ws = inject(CoreWSProvider);
    private readonly words = inject(AddonModLessonWords);

    /** Notes that a retake has begun, and gives when that was, in seconds. */
    async startRetake(play: AddonModLessonPlay): Promise<number> {
        const { accessInfo, lesson, siteId } = play;
        const [begun] = await this.offline.getRetakeAttemptsForType(
            lesson.id,
            accessInfo.attemptscount,
            LessonStep.start,
            siteId,
        );

        return (begun ?? (await this.addStep(play, { type: LessonStep.start }))).timemodified;
    }

    /** The page to show when one is asked for; nothing at the end of the lesson. */
    async getPage(play: AddonModLessonPlay, pageId: number): Promise<AddonModLessonShownPage | undefined> {
        const retake = await this.readRetake(play);
        const id = retake.ways.follow(pageId, LessonJump.thisPage);
        if (id === LessonJump.endOfLesson) {
            return undefined;
        }
        const data = await this.lessons.getPageData(play.lesson, id, this.getOptions(play));
        if (data.answers.some(({ jumpto }) => jumpto === undefined)) {
            // Stored when the lesson could only be taken with the site: nobody could judge an answer by it.
            throw this.ws.notReached('core.networkerrormsg');
        }
        const page = data.page ?? retake.pages[id];
        const [standing, messages] = await Promise.all([
            this.getStanding(play, retake),
            this.getPageMessages(play, retake, page),
        ]);

        return { ...data, page, ...standing, messages };
    }

    /**
     * Judges what was answered to a page, or where its button leads, and stores it for the site.
     *
     * @param isUnsure Whether the site may have it already.
     */
    async processPage(
        play: AddonModLessonPlay,
        data: AddonModLessonShownPage,
        form: AddonModLessonFormData,
        isUnsure = false,
    ): Promise<AddonModLessonOutcome> {
        const retake = await this.readRetake(play);
        const outcome = this.lessons.isQuestionPage(data.page.type)
            ? await this.recordAttempt(play, retake, data, form, isUnsure)
            : await this.leavePage(play, retake, data, form);
        const standing = await this.getStanding(play, await this.readRetake(play));

        return { ...standing, displaymenu: data.displaymenu, sent: false, ...outcome };
    }

    /** Notes the end of a retake, and says what it came to. */
    async finishRetake(
        play: AddonModLessonPlay,
        { outOfTime = false, isUnsure = false } = {},
    ): Promise<AddonModLessonFinishRetakeResult> {
        const { accessInfo, lesson } = play;
        if (isSet(accessInfo.canmanage)) {
            return { data: { displayofgrade: this.words.describeEnd('displayofgrade') }, messages: [] };
        }
        const retake = await this.readRetake(play);
        const grade = await this.lessonGrade(play, retake);
        await this.noteEnd(play, { outOfTime, isUnsure });
        const hasQuestions = retake.ways.order.some(({ type }) => this.lessons.isQuestionPage(type));
        const entries = [
            ...(outOfTime ? [this.words.describeEnd('eolstudentoutoftime')] : []),
            ...(grade.attempts
                ? this.words.describeGrade(lesson, grade)
                : [this.words.describeEnd(lesson.grade && hasQuestions ? 'noattemptrecordsfound' : 'welldone')]),
        ];

        return { data: Object.fromEntries(entries.map((entry) => [entry.name, entry])), messages: [] };
    }

    /** Has the device keep that the learner has come to the end. It brings that to the site if nothing else does. */
    async noteEnd(play: AddonModLessonPlay, { outOfTime = false, isUnsure = false }): Promise<void> {
        if (!(await this.offline.hasFinishedRetake(play.lesson.id, play.siteId))) {
            const flags = { outoftime: Number(outOfTime), unsure: Number(isUnsure) };
            await this.addStep(play, { type: LessonStep.end, pageid: LessonJump.endOfLesson, ...flags });
        }
    }

    /** The page from which a retake goes on of which something waits. */
    async getLastPageSeen(
        { id }: Pick<AddonModLessonLessonRecord, 'id'>,
        retake: number,
        siteId: string,
    ): Promise<number | undefined> {
        const steps = await this.offline.getSteps(id, siteId);

        return steps.findLast((step) => step.retake === retake && step.type < LessonStep.start)?.newpageid;
    }

    private addStep(play: AddonModLessonPlay, step: Parameters<AddonModLessonOfflineProvider['addStep']>[1]) {
        const { accessInfo, courseId, lesson, siteId } = play;
        const retake = { lessonid: lesson.id, courseid: courseId, retake: accessInfo.attemptscount };

        return this.offline.addStep(retake, step, siteId);
    }

    private getOptions({ lesson, password, siteId }: AddonModLessonPlay) {
        return { cmId: lesson.coursemodule, password, siteId, readingStrategy: CoreSitesReadingStrategy.PreferCache };
    }

    /** Joins what the site knew of the retake with what was done since. */
    private async readRetake(play: AddonModLessonPlay): Promise<Retake> {
        const { accessInfo, lesson, siteId } = play;
        const options = this.getOptions(play);
        const number = accessInfo.attemptscount;
        const [entries, jumps, answered, viewed, answeredHere, viewedHere] = await Promise.all([
            this.lessons.getPages(lesson.id, options),
            this.lessons.getPagesPossibleJumps(lesson.id, options),
            this.lessons.getQuestionsAttemptsOnline(lesson.id, number, options),
            this.lessons.getContentPagesViewedOnline(lesson.id, number, options),
            this.offline.getRetakeAttemptsForType(lesson.id, number, LessonStep.question, siteId),
            this.offline.getRetakeAttemptsForType(lesson.id, number, LessonStep.structure, siteId),
        ]);
        const given = [
            ...answered.map((answer) => ({ ...answer, time: answer.timeseen })),
            ...answeredHere.map((answer) => ({ ...answer, time: answer.timemodified })),
        ].map(({ pageid, answerid, correct, useranswer, time }) => ({
            pageid: Number(pageid),
            answerid: Number(answerid),
            correct: isSet(correct) && Number(correct) !== LESSON_NOT_JUDGED,
            isLeftToSite: Number(correct) === LESSON_NOT_JUDGED,
            useranswer,
            time,
        }));
        const pages = Object.fromEntries(entries.map(({ page }) => [page.id, page]));
        const seen = new Set([...given, ...viewed, ...viewedHere].map(({ pageid }) => Number(pageid)));

        return { pages, jumps, given, seen, ways: this.getWays(play, { pages, jumps }, seen) };
    }

    /** For teachers, sites give no heed to what was seen. */
    private getWays({ accessInfo }: AddonModLessonPlay, { jumps, pages }: Pick<Retake, 'jumps' | 'pages'>, seen: Set<number>) {
        return new AddonModLessonWays(pages, jumps, isSet(accessInfo.canmanage) ? new Set() : seen);
    }

    private async leavePage(
        play: AddonModLessonPlay,
        { ways }: Retake,
        { page }: AddonModLessonShownPage,
        form: AddonModLessonFormData,
    ): Promise<Omit<AddonModLessonOutcome, 'sent'>> {
        const newpageid = ways.follow(page.id, Number(form['jumpto'] ?? form['newpageid'] ?? LessonJump.nextPage));
        if (!isSet(play.accessInfo.canmanage)) {
            await this.addStep(play, { type: LessonStep.structure, pageid: page.id, data: form, newpageid });
        }

        return { newpageid, inmediatejump: true, messages: [] };
    }

    private async recordAttempt(
        play: AddonModLessonPlay,
        retake: Retake,
        data: AddonModLessonShownPage,
        form: AddonModLessonFormData,
        isUnsure: boolean,
    ): Promise<Omit<AddonModLessonOutcome, 'sent'>> {
        const { accessInfo, lesson } = play;
        const { given, jumps, seen, ways } = retake;
        const { page } = data;
        const isTeacher = isSet(accessInfo.canmanage);
        const isessayquestion = Number(page.qtype) === LessonPageKind.essay;
        const messages = this.words.getTeacherMessages(accessInfo, lesson, jumps);
        const justSay = (name: string) => ({ feedback: { text: this.words.say(name), answers: [] }, isessayquestion, messages });

        const typed = String(form['answer'] ?? '').trim();
        const tries = await Promise.all(getPatterns(data).map((pattern) => findPattern(pattern, [typed])));
        // A pattern that comes to no end would hold the app up.
        const check = tries.includes(undefined) ? leaveToSite(typed) : checkAnswer({ lesson, data, order: ways.order }, form);
        if (check.noanswer) {
            return { newpageid: page.id, noanswer: true, ...justSay('noanswer') };
        }
        const max = lesson.maxattempts ?? 0;
        const earlier = given.filter(({ pageid }) => pageid === Number(page.id)).length;
        if (!isTeacher && max && earlier >= max) {
            const newpageid = ways.follow(page.id, LessonJump.nextPage);

            return { newpageid, maxattemptsreached: true, ...justSay('maximumnumberofattemptsreached') };
        }

        const isCounted = !isTeacher && (isSet(lesson.retake) || accessInfo.attemptscount === 0);
        const attempts = earlier + Number(isCounted);
        const isStuck = !isTeacher && !check.correctanswer && !check.jumpto;
        const isOver = isStuck && max > 0 && attempts >= max;
        const attemptsremaining = isStuck && !isOver && max > 1 ? max - attempts : 0;
        // Ways to pages that were not seen yet do not lead back to this one.
        const onwards = this.getWays(play, retake, new Set([...seen, Number(page.id)]));
        const newpageid = onwards.follow(page.id, isOver ? LessonJump.nextPage : check.jumpto);
        if (isCounted) {
            await this.addStep(play, {
                type: LessonStep.question,
                pageid: page.id,
                data: form,
                newpageid,
                correct: check.isLeftToSite ? LESSON_NOT_JUDGED : Number(check.correctanswer),
                answerid: check.answerid,
                useranswer: check.userresponse,
                shown: this.words.getReadable(page, check),
                earlier,
                unsure: Number(isUnsure),
            });
        }
        if (attemptsremaining && isSet(lesson.review)) {
            messages.push({ message: this.words.say('attemptsremaining', attemptsremaining) });
        }
        const feedback = this.words.getFeedback(lesson, page, check, attempts, isCounted);

        return {
            newpageid,
            nodefaultresponse: !feedback,
            feedback,
            correctanswer: check.correctanswer,
            // Like an essay, it is neither right nor wrong yet.
            isessayquestion: isessayquestion || check.isLeftToSite,
            attemptsremaining,
            maxattemptsreached: isOver && max > 1,
            messages,
        };
    }

    private async lessonGrade(play: AddonModLessonPlay, { given, pages }: Retake): Promise<AddonModLessonGradeInfo> {
        const { lesson } = play;
        const pageIds = isSet(lesson.custom) ? [...new Set(given.map(({ pageid }) => pageid))] : [];
        const answers = await this.lessons.getPagesAnswers(lesson, pageIds, this.getOptions(play));

        return gradeRetake(lesson, pages, given, answers);
    }

    /** How far the learner is. Teachers have no score. */
    private async getStanding(play: AddonModLessonPlay, retake: Retake): Promise<AddonModLessonStanding> {
        const { accessInfo, lesson } = play;
        if (isSet(accessInfo.canmanage)) {
            return { ongoingscore: '', progress: null };
        }

        return {
            ongoingscore: isSet(lesson.ongoing) ? this.words.describeScore(lesson, await this.lessonGrade(play, retake)) : '',
            progress: isSet(lesson.progressbar) ? calculateProgress(retake.ways.order, retake.seen) : null,
        };
    }

    /** What is said above a page: how much is still to do before a grade counts. */
    private async getPageMessages(
        play: AddonModLessonPlay,
        retake: Retake,
        { qtype }: AddonModLessonPageRecord,
    ): Promise<AddonModLessonMessageRecord[]> {
        const { accessInfo, lesson } = play;
        const { minquestions } = lesson;
        if (isSet(accessInfo.canmanage)) {
            return this.words.getTeacherMessages(accessInfo, lesson, retake.jumps).toReversed();
        }
        if (Number(qtype) !== LessonPageKind.branchTable || !minquestions) {
            return [];
        }
        const grade = await this.lessonGrade(play, retake);
        if (!grade.attempts) {
            return [];
        }
        const { nquestions } = grade;
        const missing = this.words.say('numberofpagesviewednotice', { nquestions, minquestions });
        // Who may take the lesson once is told early what it comes to.
        const [, ...soFar] = isSet(lesson.retake) ? [] : this.words.describeGrade(lesson, grade);

        return [...(nquestions < minquestions ? [missing] : []), ...soFar.map(({ message }) => message)].map((message) => ({
            message,
        }));
    }
}
