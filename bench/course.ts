// A course with 1,000 activities.
import { compareLists } from './lists.ts';
import type { Benchmark } from './measure.ts';

const COURSE = 'A course with 1,000 activities';

/**
 * Leaves out `prepare` and `approach`, as the opener is on the page that the login leads to. It
 * also leaves out `length`, so `compareLists` waits for 1,000 rows, the number in the course's
 * name, before it times the scrolling.
 */
export const benchCourse: Benchmark = async (context) => {
    const { opening, scrolling } = await compareLists(context, {
        account: 'collector',
        plain: 'list',
        list: {
            opener: `.core-course-open:text-is("${COURSE}")`,
            rows: 'page-core-course-section core-course-module',
        },
    });
    const baseline = 'a plain list of 1,000 rows';

    return [
        { name: 'Course with 1,000 activities, from the tap until it scrolls', baseline, limit: 2, samples: opening },
        {
            name: 'Scrolling through 20,000 pixels of it in 200 frames, once all rows are there',
            baseline,
            limit: 1.05,
            samples: scrolling,
        },
    ];
};
