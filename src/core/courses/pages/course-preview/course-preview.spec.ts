import { TestBed } from '@angular/core/testing';

import { CoreSitesProvider } from '@providers/sites';
import { logIn, startDemoSite } from '@testing/demo-site';
import { provideTesting } from '@testing/providers';
import { TestStackModule } from '@testing/stack';

import { CoreCoursesProvider } from '../../providers/courses';
import { CoreCoursesCoursePreviewPage } from './course-preview';

it.each([
    { type: 'guest', isOffered: true },
    { type: 'fee', isOffered: true },
    { type: 'cohort', isOffered: false },
])('a closed course leads to ways in that only the site knows: $type', async ({ type, isOffered }) => {
    const demo = await startDemoSite({ port: 0, quiet: true });
    try {
        TestBed.configureTestingModule({ imports: [TestStackModule], providers: [provideTesting()] });
        await logIn(demo.url);
        const courses = TestBed.inject(CoreCoursesProvider);
        const method = { id: 1, courseid: 77, type, name: '', status: true };
        vi.spyOn(courses, 'getCourseEnrolmentMethods').mockResolvedValue(type === 'guest' ? [method] : []);
        vi.spyOn(courses, 'getCourseGuestEnrolmentInfo').mockResolvedValue({ ...method, passwordrequired: true });
        const site = TestBed.inject(CoreSitesProvider).getCurrentSite()!;
        const open = vi.spyOn(site, 'openInBrowserWithAutoLogin').mockResolvedValue();
        const fixture = TestBed.createComponent(CoreCoursesCoursePreviewPage);
        const course = { id: 77, fullname: 'Closed', enrollmentmethods: ['manual', type] };
        fixture.componentRef.setInput('course', course);
        fixture.autoDetectChanges();
        const element = fixture.nativeElement as HTMLElement;
        await vi.waitUntil(() => element.querySelector('.core-preview-closed'));
        const message = isOffered ? 'core.courses.notenroled' : 'core.courses.notenrollabledetail';
        expect(element.querySelector('.core-preview-closed')!.textContent.trim()).toBe(message);

        element.querySelector<HTMLElement>('.core-preview-actions ion-button')?.click();
        expect(open.mock.calls).toEqual(isOffered ? [[`${demo.url}/enrol/index.php?id=77`]] : []);
    } finally {
        await demo.close();
    }
});
