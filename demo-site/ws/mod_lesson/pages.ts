// Lessons as their authors write them, and their pages as the site numbers them.
import { LessonJump, LessonPageKind, LessonPageType } from '../../../src/addon/mod/lesson/constants.ts';
import type { Module, SiteState } from '../../state.ts';

export type PageKind = keyof typeof LessonPageKind;

/** Where an answer leads: a way that the site finds, or the title of a page. */
type Target = keyof typeof LessonJump | (string & {});

export interface AnswerText {
    text: string;
    response?: string;
    /** The next page if absent. */
    to?: Target;
    score?: number;
}

export interface PageText {
    title: string;
    kind: PageKind;
    /** HTML. */
    contents?: string;
    answers?: AnswerText[];
    /** Whether several answers may be chosen, or whether short answers are regular expressions. */
    option?: boolean;
    /** Whether the menu of the lesson names the page. */
    inMenu?: boolean;
}

export interface LessonSettings {
    pages: PageText[];
    grade: number;
    password: string;
    /** Seconds. */
    timelimit: number;
    available: number;
    deadline: number;
    maxattempts: number;
    minquestions: number;
    retake: boolean;
    review: boolean;
    feedback: boolean;
    custom: boolean;
    ongoing: boolean;
    progressbar: boolean;
    slideshow: boolean;
    displayleft: boolean;
    modattempts: boolean;
    allowofflineattempts: boolean;
    /** The name of the activity to which the end leads. */
    next: string;
}

export interface Answer {
    id: number;
    text: string;
    response: string;
    jumpto: number;
    score: number;
}

export interface Page {
    id: number;
    kind: PageKind;
    title: string;
    contents: string;
    option: boolean;
    inMenu: boolean;
    answers: Answer[];
    next: number;
}

/** What lessons ask of which nobody has written the pages. */
const usual: PageText[] = [
    {
        title: 'Before you begin',
        kind: 'branchTable',
        contents: '<p>Read this page, then show what you know.</p>',
        answers: [{ text: 'Go on' }],
    },
    {
        title: 'One question',
        kind: 'trueFalse',
        contents: '<p>A square has four equal sides.</p>',
        answers: [
            { text: 'True', score: 1 },
            { text: 'False', to: 'thisPage' },
        ],
    },
];

export const settingsOf = (module: Module): LessonSettings => ({
    pages: usual,
    grade: 100,
    password: '',
    timelimit: 0,
    available: 0,
    deadline: 0,
    maxattempts: 0,
    minquestions: 0,
    retake: true,
    review: false,
    feedback: true,
    custom: false,
    ongoing: false,
    progressbar: false,
    slideshow: false,
    displayleft: false,
    modattempts: true,
    allowofflineattempts: false,
    next: '',
    ...(module.settings as Partial<LessonSettings>),
});

/** The pages of a lesson in their order. */
export function pagesOf(site: SiteState, module: Module): Page[] {
    // Sites number pages and answers as they are written. What is there keeps its number when more is added.
    const ids = site.store(`mod_lesson_ids${module.id}`, () => new Map<string, number>());
    const idOf = (...names: (string | number)[]): number => {
        const key = names.join('\n');
        ids.set(key, ids.get(key) ?? module.id * 1000 + ids.size + 1);

        return ids.get(key)!;
    };
    const { pages } = settingsOf(module);
    pages.forEach(({ title }) => idOf(title));
    const jumpOf = (to: Target = 'nextPage'): number => (to in LessonJump ? LessonJump[to as keyof typeof LessonJump] : idOf(to));

    // What only leads through the lesson has one way on.
    const ways = (kind: PageKind): AnswerText[] => {
        const isRoad = ['cluster', 'endOfCluster', 'endOfBranch'].includes(kind);

        return isRoad ? [{ text: '', to: kind === 'cluster' ? 'clusterJump' : 'nextPage' }] : [];
    };

    return pages.map(({ title, kind, contents = '', answers = ways(kind), option = false, inMenu = false }, index) => ({
        id: idOf(title),
        kind,
        title,
        contents,
        option,
        inMenu,
        answers: answers.map(({ text, response = '', to, score = 0 }, place) => ({
            id: idOf(title, place),
            text,
            response,
            jumpto: jumpOf(to),
            score,
        })),
        next: index + 1 < pages.length ? idOf(pages[index + 1].title) : 0,
    }));
}

export const isQuestion = ({ kind }: Page): boolean => LessonPageKind[kind] < LessonPageKind.branchTable;

export const typeOf = (page: Page): number => (isQuestion(page) ? LessonPageType.question : LessonPageType.structure);
