import { LessonPageKind } from '../constants';
import type {
    AddonModLessonAnswerRecord,
    AddonModLessonLessonRecord,
    AddonModLessonPageIndex,
    AddonModLessonPageRecord,
} from '../providers/records';

/** An answer of the learner, whoever has it. */
export interface AddonModLessonGivenAnswer {
    pageid: number;
    answerid: number;
    correct: boolean;
    /** Whether only the site can tell if it is right. */
    isLeftToSite?: boolean;
    useranswer: unknown;
    /** Seconds. */
    time: number;
}

export interface AddonModLessonGradeInfo {
    /** How many questions were answered. */
    nquestions: number;
    /** How many answers count. */
    attempts: number;
    total: number;
    earned: number;
    /** Per cent. */
    grade: number;
    /** Whether the site has yet to judge an answer: until then nobody knows what was earned. */
    isOpen: boolean;
}

/** Groups the answers by their pages. Only as many count as may be given to each. */
export function groupByPage(
    { maxattempts }: AddonModLessonLessonRecord,
    given: readonly AddonModLessonGivenAnswer[],
): AddonModLessonGivenAnswer[][] {
    const groups = [...Map.groupBy(given, ({ pageid }) => pageid).values()];

    return maxattempts ? groups.map((group) => group.toSorted((a, b) => a.time - b.time).slice(0, maxattempts)) : groups;
}

/** @param answers The answers of the pages that were answered, by their ids. Only needed where each has its own points. */
export function gradeRetake(
    lesson: AddonModLessonLessonRecord,
    pages: AddonModLessonPageIndex,
    given: readonly AddonModLessonGivenAnswer[],
    answers: ReadonlyMap<number, AddonModLessonAnswerRecord>,
): AddonModLessonGradeInfo {
    const groups = groupByPage(lesson, given);
    const attempts = groups.reduce((sum, group) => sum + group.length, 0);
    const sumOf = (count: (group: AddonModLessonGivenAnswer[]) => number) => groups.reduce((sum, group) => sum + count(group), 0);
    const missing = groups.length ? Math.max(0, (lesson.minquestions ?? 0) - groups.length) : 0;
    const isCustom = !!Number(lesson.custom ?? 0);

    const total = isCustom ? sumOf(([{ pageid }]) => getBestScore(answers, pageid)) : attempts + missing;
    const earned = isCustom
        ? sumOf((group) => getPoints(pages, answers, group.at(-1)!))
        : sumOf((group) => group.filter(({ correct }) => correct).length);
    const grade = total ? Number(((earned * 100) / total).toFixed(5)) : 0;

    const isOpen = groups.flat().some(({ isLeftToSite }) => isLeftToSite);

    return { nquestions: groups.length, attempts, total, earned, grade, isOpen };
}

function getBestScore(answers: ReadonlyMap<number, AddonModLessonAnswerRecord>, pageId: number): number {
    const scores = [...answers.values()].filter(({ pageid }) => Number(pageid) === Number(pageId)).map(({ score = 0 }) => score);

    return scores.length ? Math.max(...scores) : 0;
}

/** Essays have the points that a teacher gave for them. */
function getPoints(
    pages: AddonModLessonPageIndex,
    answers: ReadonlyMap<number, AddonModLessonAnswerRecord>,
    { answerid, pageid, useranswer }: AddonModLessonGivenAnswer,
): number {
    if (Number(pages[pageid]?.qtype) === LessonPageKind.essay) {
        return Number((useranswer as { score?: number } | null)?.score ?? 0) || 0;
    }

    return answers.get(Number(answerid))?.score ?? 0;
}

/** How much of a lesson was seen, in per cent. A cluster counts as one page, whichever of its questions were answered. */
export function calculateProgress(order: readonly AddonModLessonPageRecord[], seen: ReadonlySet<number>): number {
    const places = new Set<number>();
    let cluster: number | undefined;
    let all = 0;
    for (const { id, qtype } of order) {
        const kind = Number(qtype);
        if (kind === LessonPageKind.cluster) {
            cluster = id;
        } else if (kind === LessonPageKind.endOfCluster) {
            cluster = undefined;
        }
        if (seen.has(Number(id))) {
            places.add(cluster ?? id);
        }
        all += Number(kind !== LessonPageKind.endOfCluster && kind !== LessonPageKind.endOfBranch);
    }

    return all ? Math.round((places.size / all) * 100) : 0;
}
