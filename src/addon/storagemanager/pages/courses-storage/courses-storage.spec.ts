import { TestBed } from '@angular/core/testing';

import { CoreCourseProvider } from '@core/course/providers/course';
import { CoreCoursesProvider } from '@core/courses/providers/courses';
import { CoreConstants } from '@singletons/constants';
import { useActivities } from '@testing/activities';
import { TestOverlays } from '@testing/overlays';
import { TestStackModule } from '@testing/stack';

import { AddonStorageManagerCoursesStoragePage } from './courses-storage';

const COURSE = 2;

describe('The space that courses take', () => {
    const tests = useActivities(TestStackModule);

    it('can be freed of a course that the user has left', async () => {
        const courses = TestBed.inject(CoreCourseProvider);
        await TestBed.inject(CoreCoursesProvider).getCoursesByField('ids', String(COURSE));
        await courses.getSections(COURSE, false, true);
        await courses.setCourseStatus(COURSE, CoreConstants.DOWNLOADED, tests.siteId);
        tests.site.control.setMember('student', COURSE);
        await TestBed.inject(CoreCoursesProvider).invalidateUserCourses(tests.siteId);

        const fixture = TestBed.createComponent(AddonStorageManagerCoursesStoragePage);
        fixture.autoDetectChanges();
        const element = fixture.nativeElement as HTMLElement;
        await vi.waitFor(() => expect(element.textContent).toContain('Life on the shore'));
        element.querySelector<HTMLElement>('core-delete-button')!.click();
        await (await TestBed.inject(TestOverlays).nextAlert()).press('Delete');
        await vi.waitFor(() => expect(element.textContent).not.toContain('Life on the shore'));
        expect(await courses.getDownloadedCourseIds(tests.siteId)).toEqual([]);
    });
});
