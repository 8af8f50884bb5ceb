// What learners have done in lessons, and what it comes to.
import type { Call } from '../../call.ts';
import { now, type Module, type SiteState } from '../../state.ts';
import { isQuestion, type Page, pagesOf, settingsOf } from './pages.ts';
import { say } from './texts.ts';

/** An answer to a question. */
export interface Given {
    page: number;
    /** 0 if it matched none. */
    answer: number;
    isRight: boolean;
    text: string;
    isEssay: boolean;
    /** What a teacher gave for an essay. */
    score: number;
    time: number;
}

/** One way through a lesson. */
export interface Retake {
    user: number;
    module: number;
    number: number;
    given: Given[];
    views: { page: number; to: number; time: number }[];
    lastPage: number;
    started: number;
    ended: number;
    isFinished: boolean;
    grade: number | null;
}

const retakes = (site: SiteState) => site.store<Retake[]>('mod_lesson', () => []);

export const retakesAt = (site: SiteState, module: Module, user?: number): Retake[] =>
    retakes(site).filter((retake) => retake.module === module.id && (!user || retake.user === user));

export const finishedBy = (site: SiteState, module: Module, user: number): Retake[] =>
    retakesAt(site, module, user).filter(({ isFinished }) => isFinished);

/** The retake under way, if the learner has begun one. */
export const openRetake = (site: SiteState, module: Module, user: number): Retake | undefined =>
    retakesAt(site, module, user).find(({ isFinished }) => !isFinished);

/** The clocks that people have started, and then closed the lesson. Sites go on listing them. */
export const givenUpStarts = (
    site: SiteState,
    module: Module,
    user: number,
): Pick<Retake, 'started' | 'ended' | 'isFinished'>[] => site.store(`mod_lesson_given_up${module.id}:${user}`, () => []);

/** Begins a retake, or goes on with the one under way. */
export function beginRetake(site: SiteState, module: Module, user: number, time = now()): Retake {
    const open = openRetake(site, module, user);
    if (open) {
        return open;
    }
    const retake: Retake = {
        user,
        module: module.id,
        number: finishedBy(site, module, user).length,
        given: [],
        views: [],
        lastPage: 0,
        started: time,
        ended: time,
        isFinished: false,
        grade: null,
    };
    retakes(site).push(retake);

    return retake;
}

/** The pages that a learner has answered or left through a button. */
export const seenIn = (retake?: Retake): Set<number> =>
    new Set([...(retake?.given ?? []), ...(retake?.views ?? [])].map(({ page }) => page));

export interface Score {
    questions: number;
    answers: number;
    earned: number;
    total: number;
    /** Per cent. */
    grade: number;
    hasEssay: boolean;
}

export function scoreOf(site: SiteState, module: Module, retake: Retake | undefined): Score {
    const { custom, maxattempts, minquestions } = settingsOf(module);
    const pages = pagesOf(site, module);
    const byPage = [...Map.groupBy(retake?.given ?? [], ({ page }) => page)].map(([id, given]) => ({
        page: pages.find((page) => page.id === id),
        given: maxattempts ? given.slice(0, maxattempts) : given,
    }));
    const answers = byPage.reduce((sum, { given }) => sum + given.length, 0);
    let [earned, total] = [0, answers + Math.max(0, byPage.length && minquestions - byPage.length)];
    if (custom) {
        total = byPage.reduce((sum, { page }) => sum + Math.max(...(page?.answers ?? []).map(({ score }) => score)), 0);
        earned = byPage.reduce((sum, { page, given }) => {
            const last = given.at(-1)!;

            return sum + (last.isEssay ? last.score : (page?.answers.find(({ id }) => id === last.answer)?.score ?? 0));
        }, 0);
    } else {
        earned = byPage.reduce((sum, { given }) => sum + given.filter(({ isRight }) => isRight).length, 0);
    }

    return {
        questions: byPage.length,
        answers,
        earned,
        total,
        grade: total ? Number(((earned * 100) / total).toFixed(5)) : 0,
        hasEssay: byPage.some(({ given }) => given[0].isEssay),
    };
}

/** How much of the lesson has been seen, in per cent. A cluster counts as one page. */
export function progressOf(site: SiteState, module: Module, retake: Retake | undefined): number {
    const pages = pagesOf(site, module);
    const seen = seenIn(retake);
    let cluster: Page | undefined;
    const places = new Set<number>();
    for (const page of pages) {
        if (page.kind === 'cluster') {
            cluster = page;
        } else if (page.kind === 'endOfCluster') {
            cluster = undefined;
        }
        if (seen.has(page.id)) {
            places.add((cluster ?? page).id);
        }
    }
    const all = pages.filter(({ kind }) => kind !== 'endOfCluster' && kind !== 'endOfBranch').length;

    return Math.round((places.size / all) * 100);
}

/** What a page says of how far somebody is. Teachers have nothing of it. */
export function standingOf(call: Call, module: Module, isReview: boolean): { ongoingscore: string; progress: number | null } {
    const { custom, ongoing, progressbar } = settingsOf(module);
    const retake = openRetake(call.site, module, call.user.id);
    const teaches = call.site.teaches(call.user, module.course);
    const { answers, earned, total } = scoreOf(call.site, module, retake);

    return {
        ongoingscore:
            ongoing && !isReview && !teaches
                ? custom
                    ? say('ongoingcustom', earned, total)
                    : say('ongoing', earned, answers)
                : '',
        progress: progressbar && !teaches ? (isReview ? 100 : progressOf(call.site, module, retake)) : null,
    };
}

export const asksAnything = (pages: Page[]): boolean => pages.some(isQuestion);
