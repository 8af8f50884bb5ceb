import { CoreCoursesUserCourse } from '@core/courses/providers/records';

/** The groupings, in the order in which one stands in for another that cannot be shown. */
export const GROUPINGS = ['all', 'allincludinghidden', 'inprogress', 'future', 'past', 'favourite', 'hidden', 'custom'] as const;

export type AddonBlockMyOverviewGrouping = (typeof GROUPINGS)[number];

/** Whether a grouping is offered; "empty" is offered, but has nothing to select. */
export type AddonBlockMyOverviewGroupingState = 'shown' | 'hidden' | 'empty';

export type AddonBlockMyOverviewGroups = Record<AddonBlockMyOverviewGrouping, CoreCoursesUserCourse[]>;

/** Puts each course where it belongs now. */
export function groupCourses(courses: CoreCoursesUserCourse[], now: number): AddonBlockMyOverviewGroups {
    const groups: AddonBlockMyOverviewGroups = {
        all: [],
        allincludinghidden: courses,
        inprogress: [],
        future: [],
        past: [],
        favourite: [],
        hidden: [],
        custom: [],
    };
    for (const course of courses) {
        if (course.hidden) {
            groups.hidden.push(course);
            continue;
        }
        groups.all.push(course);
        if ((course.enddate && course.enddate < now) || course.completed) {
            groups.past.push(course);
        } else if ((course.startdate ?? 0) > now) {
            groups.future.push(course);
        } else {
            groups.inprogress.push(course);
        }
        if (course.isfavourite) {
            groups.favourite.push(course);
        }
    }

    return groups;
}

/**
 * Which groupings are offered, and whether the user gets to choose among them.
 *
 * @param config Reads a setting of the block; absent on sites that send none.
 */
export function getGroupingStates(
    groups: AddonBlockMyOverviewGroups,
    config?: (name: string) => unknown,
): { states: Record<AddonBlockMyOverviewGrouping, AddonBlockMyOverviewGroupingState>; hasChoice: boolean } {
    const [first] = groups.allincludinghidden;
    const isOn = (...names: string[]) => !config || names.some((name) => String(config(name)) === '1');
    const mayChoose = !!first && (groups.past.length > 0 || groups.future.length > 0 || first.enddate !== undefined);
    const offered: Record<AddonBlockMyOverviewGrouping, boolean> = {
        all: isOn('displaygroupingall'),
        allincludinghidden: !!config && isOn('displaygroupingallincludinghidden'),
        inprogress: isOn('displaygroupinginprogress'),
        future: isOn('displaygroupingfuture'),
        past: isOn('displaygroupingpast'),
        favourite: mayChoose && first.isfavourite !== undefined && isOn('displaygroupingstarred', 'displaygroupingfavourites'),
        hidden: mayChoose && first.hidden !== undefined && isOn('displaygroupinghidden'),
        custom: mayChoose && !!config && isOn('displaygroupingcustomfield') && !!config('customfieldsexport'),
    };
    const states = Object.fromEntries(
        GROUPINGS.map((name) => [
            name,
            !offered[name] ? 'hidden' : name !== 'custom' && !groups[name].length ? 'empty' : 'shown',
        ]),
    ) as Record<AddonBlockMyOverviewGrouping, AddonBlockMyOverviewGroupingState>;

    const hasChoice = mayChoose && Object.values(states).includes('shown');
    if (mayChoose && !hasChoice) {
        states.all = 'shown';
    }

    return { states, hasChoice };
}
