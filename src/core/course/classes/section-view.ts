import type { CoreCoursesAnyCourse } from '@core/courses/providers/records';

import { CompletionState, CompletionTracking, CourseDisplay, stealthModulesSectionId } from '../constants';
import { CoreCourseProvider } from '../providers/course';
import type { CoreCourseModuleData, CoreCourseSection } from '../providers/records';

/** Whether an entry of a course page's list stands for all sections. */
export const isAllSections = ({ id }: Pick<CoreCourseSection, 'id'>): boolean => id === CoreCourseProvider.ALL_SECTIONS_ID;

/** Whether a section has a place on the course page, even if the user may only learn what opens it. */
export const isListed = ({ id, hiddenbynumsections }: CoreCourseSection): boolean =>
    !hiddenbynumsections && id !== stealthModulesSectionId;

/** Whether the user may be shown a section. */
export const canViewSection = (section: CoreCourseSection): boolean => isListed(section) && section.uservisible !== false;

const isTracked = ({ uservisible, completiondata }: CoreCourseModuleData): boolean =>
    !!uservisible && !!completiondata && completiondata.tracking > CompletionTracking.none;

const isDone = ({ completiondata }: CoreCourseModuleData): boolean =>
    completiondata?.state === CompletionState.complete || completiondata?.state === CompletionState.completePass;

/** How many activities the user has done. */
export const countDone = (modules: CoreCourseModuleData[]): number => modules.filter(isDone).length;

/** What the progress of a course becomes, in per cent, when so many more of its activities are done. */
export function addToProgress(progress: number, done: number, modules: CoreCourseModuleData[]): number {
    const tracked = modules.filter(({ completion = 0 }) => completion > 0).length;
    if (!tracked) {
        return progress;
    }
    // Sites may round it, and screens round down: so whole activities are added up, unless the site counts others.
    const before = (progress * tracked) / 100;
    const whole = Math.round(before);
    const isRounded = Math.abs((whole * 100) / tracked - progress) < 1;

    return Math.min(100, Math.max(0, (((isRounded ? whole : before) + done) * 100) / tracked));
}

/** Writes into each section how much of it the user has done, in per cent. Only courses shown one section at a time have that. */
export function loadSectionsProgress(course: CoreCoursesAnyCourse | undefined, sections: CoreCourseSection[]): void {
    const options = course?.courseformatoptions as Record<string, unknown> | undefined;
    const isShown =
        !!course?.enablecompletion &&
        Number(options?.['coursedisplay']) === CourseDisplay.multiPage &&
        course.completionusertracked !== false;

    for (const section of isShown ? sections : []) {
        const tracked = section.modules?.filter(isTracked) ?? [];
        if (tracked.length) {
            section.progress = (tracked.filter(isDone).length / tracked.length) * 100;
        }
    }
}

/** The first activity that the user can do and has not done yet. */
export function findNextModule(sections: CoreCourseSection[]): CoreCourseModuleData | undefined {
    return sections
        .filter(canViewSection)
        .flatMap(({ modules }) => modules ?? [])
        .find((module) => isTracked(module) && !isDone(module) && !module.isStealth && !!module.handlerData?.action);
}
