import { LessonJump, LessonPageKind } from '../constants';
import type { AddonModLessonPageIndex, AddonModLessonPageRecord, AddonModLessonPossibleJumps } from '../providers/records';

const { branchTable, cluster, endOfBranch, endOfCluster } = LessonPageKind;

/** Pages that have nothing to show, but lead on. */
const ROADS: readonly number[] = [cluster, endOfBranch, endOfCluster];

/** Finds the way through a lesson without the site. */
export class AddonModLessonWays {
    /** The pages in the order of the lesson. */
    readonly order: readonly AddonModLessonPageRecord[];

    /**
     * @param jumps Where the site says that jumps lead to.
     * @param seen The pages that the learner has answered or left. Some jumps lead to others only, and the site worked them out before.
     */
    constructor(
        private readonly pages: AddonModLessonPageIndex,
        private readonly jumps: AddonModLessonPossibleJumps | undefined,
        private readonly seen: ReadonlySet<number>,
    ) {
        this.order = putInOrder(pages);
    }

    /** Where a jump from a page leads to: the id of a page that has something to show, or the end of the lesson. */
    follow(pageId: number, jump: number): number {
        let target = this.getNewPageId(pageId, jump);
        // Pages that lead in a circle would never end.
        for (let steps = 0; steps <= this.order.length; steps++) {
            const page = this.pages[target];
            if (!page || !ROADS.includes(Number(page.qtype))) {
                return target;
            }
            const [way = LessonJump.nextPage] = Object.keys(this.jumps?.[target] ?? {}).map(Number);
            target = this.getNewPageId(target, Number(page.qtype) === cluster ? LessonJump.clusterJump : way);
        }

        return LessonJump.endOfLesson;
    }

    private getNewPageId(pageId: number, jump: number): number {
        const calculated = this.jumps?.[pageId]?.[jump];
        const isForUnseen = jump === LessonJump.clusterJump || jump === LessonJump.unseenBranchPage;
        if (calculated !== undefined && !(isForUnseen && this.seen.has(calculated))) {
            return Number(calculated) || pageId;
        }
        switch (jump) {
            case LessonJump.thisPage:
                return pageId;
            case LessonJump.clusterJump:
                return this.findUnseen(pageId, cluster, [endOfCluster]);
            case LessonJump.unseenBranchPage:
                return this.findUnseen(pageId, branchTable, [branchTable, endOfBranch]);
            case LessonJump.nextPage:
            case LessonJump.randomPage:
                return this.pages[pageId]?.nextpageid || LessonJump.endOfLesson;
            default:
                return jump;
        }
    }

    /**
     * The first question of a part of the lesson that the learner has not seen. If there is none, a cluster is left for what follows
     * its end, and a branch for what follows its last question.
     */
    private findUnseen(pageId: number, startKind: number, endKinds: readonly number[]): number {
        const place = this.order.findIndex(({ id }) => id === pageId);
        const start = this.order.slice(0, place + 1).findLastIndex(({ qtype }) => Number(qtype) === startKind);
        const end = this.order.findIndex(({ qtype }, index) => index > start && endKinds.includes(Number(qtype)));
        const questions = this.order
            .slice(start + 1, end < 0 ? undefined : end)
            .filter(({ qtype }) => Number(qtype) < branchTable);
        const last = startKind === cluster ? end : this.order.indexOf(questions.at(-1) ?? this.order[place]);
        const target = questions.find(({ id }) => !this.seen.has(id)) ?? (last < 0 ? undefined : this.order[last + 1]);

        return target?.id ?? LessonJump.endOfLesson;
    }
}

/** The first page is the one to which no other leads on. */
function putInOrder(pages: AddonModLessonPageIndex): AddonModLessonPageRecord[] {
    const all = Object.values(pages);
    const followers = new Set(all.map(({ nextpageid }) => Number(nextpageid)));
    const order = new Set<AddonModLessonPageRecord>();
    let page = all.find(({ id }) => !followers.has(Number(id)));
    while (page && !order.has(page)) {
        order.add(page);
        page = pages[page.nextpageid];
    }

    return [...order];
}

/** Whether a jump leads onwards. Where answers have no points of their own, that makes them right. */
export function jumptoIsCorrect(order: readonly AddonModLessonPageRecord[], pageId: number, jump: number): boolean {
    const placeOf = (id: number) => order.findIndex((page) => Number(page.id) === Number(id));

    return jump < 0 ? Object.values<number>(LessonJump).includes(jump) : placeOf(jump) > placeOf(pageId);
}
