import type { Call } from './call.ts';
import { SiteError } from './errors.ts';
import { day, now, type Course, type Module, type SiteState } from './state.ts';

/** What somebody reached in an activity, or in something else that a teacher grades. */
export interface Grade {
    grade: number;
    /** HTML. Its files lie in `area` and are named `@@PLUGINFILE@@/name` in it. */
    feedback?: string;
    area?: string;
    /** Seconds. */
    time: number;
}

/** Something that is graded and is no activity. */
export interface ManualItem {
    name: string;
    max: number;
    category?: string;
    /** Whether only teachers know of it. */
    isHidden?: boolean;
    isOutcome?: boolean;
}

export interface GradeItem extends ManualItem {
    id: number;
    module?: Module;
}

export interface GradeCategory {
    id: number;
    name: string;
    items: GradeItem[];
}

/** Something that people can show in an activity besides its grade. Teachers choose a word of the scale, whose worst comes first. */
export interface Outcome {
    id: number;
    name: string;
    scale: string[];
}

interface Gradebook {
    /** By `user:item`, where the item is an activity's id or `course:name`. */
    grades: Map<string, Grade>;
    manual: Map<number, ManualItem[]>;
}

/** The course in which everything is graded. */
const longCourse = 1001;

const book = (site: SiteState) => site.store<Gradebook>('gradebook', () => ({ grades: new Map(), manual: new Map() }));

const keyOf = (courseId: number, { module, name }: Pick<GradeItem, 'module' | 'name'>) => module?.id ?? `${courseId}:${name}`;

/** Grades an activity. Components whose activities are graded call this. */
export function gradeActivity(site: SiteState, userId: number, module: Module, grade: Omit<Grade, 'time'>): void {
    book(site).grades.set(`${userId}:${module.id}`, { time: now(), ...grade });
}

/** The numbers by which the outcomes of an activity go begin here; the activity's own grade has 0. */
const firstOutcome = 1000;

/** The outcomes of an activity, with their numbers, and the word that was chosen for somebody. */
export const outcomesOf = (site: SiteState, module: Module, userId: number) =>
    ((module.settings['outcomes'] ?? []) as Outcome[]).map((outcome, index) => {
        const number = firstOutcome + index;
        const chosen = book(site).grades.get(`${userId}:${module.id}:${number}`)?.grade ?? 0;

        // Sites may be set up to show numbers in place of words.
        const word = module.settings['numbersForWords'] && chosen ? `${chosen}.00` : outcome.scale[chosen - 1];

        return { ...outcome, number, chosen: word as string | undefined };
    });

/** @param chosen Place of the word in the scale, from 1; 0 for none. */
export function gradeOutcome(site: SiteState, userId: number, module: Module, number: number, chosen: number): void {
    book(site).grades.set(`${userId}:${module.id}:${number}`, { time: now(), grade: chosen });
}

/** Adds something that a teacher grades by hand, and what people reached in it. */
export function addManualItem(
    site: SiteState,
    courseId: number,
    item: ManualItem,
    grades: Map<number, Omit<Grade, 'time'>>,
): void {
    const { manual, grades: known } = book(site);
    manual.set(courseId, [...(manual.get(courseId) ?? []), item]);
    grades.forEach((grade, userId) => known.set(`${userId}:${courseId}:${item.name}`, { time: now() - 2 * day, ...grade }));
}

/** What is graded in a course, by category; the first category is the course itself. */
export function categoriesOf(call: Call, course: Course): GradeCategory[] {
    const modules = course.sections.flatMap((section) => section.modules);
    const items: GradeItem[] = [
        ...modules
            .filter((module) => call.canOpen(module) && module.modname !== 'label')
            .filter(({ settings }) => Number(settings['grade']) > 0 || course.id === longCourse)
            .map((module) => ({
                id: module.id + 1_000_000,
                name: call.name(module.name),
                max: Number(module.settings['grade']) || 100,
                category: course.id === longCourse ? module.section.name : undefined,
                module,
            })),
        ...(book(call.site).manual.get(course.id) ?? [])
            .filter(({ isHidden }) => !isHidden || call.site.teaches(call.user, course.id))
            .map((item, index) => ({ id: course.id * 1000 + index + 1, ...item })),
    ];
    const names = [...new Set(['', ...items.map(({ category }) => category ?? '')])];

    return names.map((name, index) => ({
        id: course.id * 100_000 + index,
        name: name || call.name(course.fullname),
        items: items.filter(({ category = '' }) => category === name),
    }));
}

/** In the long course people have reached something almost everywhere. */
export function gradeOf(call: Call, course: Course, userId: number, item: GradeItem): Grade | undefined {
    const given = book(call.site).grades.get(`${userId}:${keyOf(course.id, item)}`);
    if (given || course.id !== longCourse || item.id % 7 === 0) {
        return given;
    }

    return {
        grade: 40 + (item.id % 60),
        time: now() - (item.id % 40) * day,
        feedback: item.id % 4 ? '' : 'Well done. Next time, say <em>why</em> you chose this way, and not only which.',
    };
}

/** The total of a list of grades in per cent; nothing as long as there is no grade. */
export function totalOf(call: Call, course: Course, userId: number, items: GradeItem[]): number | undefined {
    const shares = items.flatMap((item) => {
        const grade = gradeOf(call, course, userId, item);

        return grade ? [(100 * grade.grade) / item.max] : [];
    });

    return shares.length ? shares.reduce((sum, share) => sum + share, 0) / shares.length : undefined;
}

/** The course, if the user may see the grades of this person in it. */
export function openGrades(call: Call, courseId: number, userId: number): Course {
    const course = call.openCourse(courseId);
    if (userId !== call.user.id && !call.site.teaches(call.user, courseId)) {
        throw new SiteError('nopermissiontoviewgrades', 'Can not view grades.');
    }
    if (!call.site.enrolment(userId, courseId)) {
        throw new SiteError('notenrolledprofile', 'This user is not enrolled in this course.');
    }

    return course;
}

export const letterOf = (percent: number): string =>
    [
        [93, 'A'],
        [83, 'B'],
        [73, 'C'],
        [60, 'D'],
        [0, 'F'],
    ].find(([from]) => percent >= Number(from))![1] as string;
