import { TestBed } from '@angular/core/testing';

import { CoreTextUtilsProvider } from '@providers/utils/text';
import { provideTesting } from '@testing/providers';

import type { CoreCoursesUserCourse } from '../providers/records';
import { CoreCoursesNameFilter } from './name-filter';

it.each([
    ['istanbul', 'İstanbul'],
    ['İSTANBUL', 'istanbul'],
    ['ISPARTA', 'ısparta'],
    ['ecole', 'L’École'],
    ['Äpfel', 'äpfel'],
    ['Елка', 'Ёлка'],
    ['محمد', 'مُحَمَّد'],
    ['मिल', 'मिल', 'माल'],
])('A filter for "%s" finds the course "%s"', (typed, ...names) => {
    TestBed.configureTestingModule({ providers: [provideTesting()] });
    TestBed.inject(CoreTextUtilsProvider);
    const filter = new CoreCoursesNameFilter(() => undefined);
    filter.text.set(typed);
    const courses = [...names, 'Other'].map((fullname) => ({ fullname }) as CoreCoursesUserCourse);

    expect(filter.apply(courses).map(({ fullname }) => fullname)).toEqual([names[0]]);
});
