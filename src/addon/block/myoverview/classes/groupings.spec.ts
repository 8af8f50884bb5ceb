import { CoreCoursesUserCourse } from '@core/courses/providers/records';

import { getGroupingStates, groupCourses } from './groupings';

const now = 1000;
const course = (values: Partial<CoreCoursesUserCourse>): CoreCoursesUserCourse => ({ id: 1, fullname: '', ...values });

describe('The groupings of courses', () => {
    it.each<[string, Partial<CoreCoursesUserCourse>, string[]]>([
        ['without dates', {}, ['all', 'inprogress']],
        ['that ends right now', { enddate: now }, ['all', 'inprogress']],
        ['that has ended', { enddate: now - 1 }, ['all', 'past']],
        ['that starts right now', { startdate: now }, ['all', 'inprogress']],
        ['that starts later', { startdate: now + 1 }, ['all', 'future']],
        ['that is completed before it starts', { completed: true, startdate: now + 1 }, ['all', 'past']],
        ['that is starred', { isfavourite: true }, ['all', 'favourite', 'inprogress']],
        ['that is hidden and starred', { hidden: true, isfavourite: true }, ['hidden']],
    ])('put a course %s where it belongs', (_, values, expected) => {
        const { allincludinghidden, ...groups } = groupCourses([course(values)], now);
        expect(allincludinghidden).toHaveLength(1);
        const names = Object.entries(groups).flatMap(([name, courses]) => (courses.length ? name : []));
        expect(names.sort()).toEqual(expected);
    });

    it('are offered as the block is set up, and as far as they hold anything', () => {
        const groups = groupCourses([course({ enddate: 0, isfavourite: true, hidden: false })], now);
        const shown = (config?: Record<string, unknown>) => {
            const { states, hasChoice } = getGroupingStates(groups, config && ((name) => config[name]));

            return [hasChoice, ...Object.entries(states).flatMap(([name, state]) => (state === 'shown' ? name : []))];
        };
        expect(shown()).toEqual([true, 'all', 'inprogress', 'favourite']);
        expect(shown({ displaygroupingall: '1', displaygroupingpast: 1, displaygroupingfavourites: 0 })).toEqual([true, 'all']);
        expect(shown({ displaygroupingcustomfield: 1, customfieldsexport: '[]' })).toEqual([true, 'custom']);
        // Something must be there to look at.
        expect(shown({ displaygroupingpast: 1 })).toEqual([false, 'all']);
    });

    it('leave no choice to somebody without courses', () => {
        const { hasChoice, states } = getGroupingStates(groupCourses([], now));
        expect(hasChoice).toBe(false);
        expect(states.all).toBe('empty');
    });
});
