import { TestBed } from '@angular/core/testing';

import { CoreCoursesProvider } from '@core/courses/providers/courses';
import { CoreCoursesHelperProvider } from '@core/courses/providers/courses-helper';
import type { CoreCoursesMyCoursesUpdatedData } from '@core/courses/providers/records';
import { provideTesting } from '@testing/providers';

import { AddonBlockRecentlyAccessedCoursesComponent } from './components/recentlyaccessedcourses';

describe('The courses that were opened last', () => {
    it.each<[string, Omit<CoreCoursesMyCoursesUpdatedData, 'courseId'>, number, boolean]>([
        ['the first of them is opened again', { action: 'view' }, 5, false],
        ['another one is opened', { action: 'view' }, 6, true],
        ['a course is opened that was not listed', { action: 'view' }, 9, true],
        ['somebody joins a course', { action: 'enrol' }, 9, true],
        ['one of them is starred', { action: 'state_changed', state: 'favourite' }, 6, true],
        ['a course is starred that is not listed', { action: 'state_changed', state: 'favourite' }, 9, false],
        ['one of them is hidden', { action: 'state_changed', state: 'hidden' }, 6, false],
    ])('are read anew or not when %s', async (_, data, courseId, isRefreshed) => {
        TestBed.configureTestingModule({ providers: provideTesting() });
        TestBed.overrideComponent(AddonBlockRecentlyAccessedCoursesComponent, { set: { template: '', imports: [] } });
        vi.spyOn(TestBed.inject(CoreCoursesProvider), 'invalidateUserCourses').mockResolvedValue();
        const courses = [5, 6].map((id) => ({ id, fullname: '' }));
        vi.spyOn(TestBed.inject(CoreCoursesHelperProvider), 'getUserCoursesWithOptions').mockResolvedValue(courses);
        const fixture = TestBed.createComponent(AddonBlockRecentlyAccessedCoursesComponent);
        fixture.componentRef.setInput('block', { instanceid: 1, name: 'recentlyaccessedcourses', visible: true });
        await fixture.componentInstance.loadContent();

        expect(fixture.componentInstance['shouldRefreshOnUpdatedEvent']({ ...data, courseId })).toBe(isRefreshed);
    });
});
