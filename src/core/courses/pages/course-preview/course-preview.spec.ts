import { TestBed } from '@angular/core/testing';
import { Subject } from 'rxjs';

import { InAppBrowserEvent } from '@device/in-app-browser';
import { CoreSitesProvider } from '@providers/sites';
import { logIn, startDemoSite } from '@testing/demo-site';
import { provideTesting } from '@testing/providers';
import { TestStackModule } from '@testing/stack';

import { CoreCoursesProvider } from '../../providers/courses';
import { CoreCoursesCoursePreviewPage } from './course-preview';

/** One that people can enrol in. */
const COURSE = 8;

it.each([
    { type: 'guest', isOffered: true },
    { type: 'fee', isOffered: true },
    { type: 'cohort', isOffered: false },
])(
    'a closed course leads to ways in that only the site knows, and looks again after them: $type',
    async ({ type, isOffered }) => {
        const demo = await startDemoSite({ port: 0, quiet: true });
        try {
            TestBed.configureTestingModule({ imports: [TestStackModule], providers: [provideTesting()] });
            await logIn(demo.url);
            const courses = TestBed.inject(CoreCoursesProvider);
            const method = { id: 1, courseid: COURSE, type, name: '', status: true };
            vi.spyOn(courses, 'getCourseEnrolmentMethods').mockResolvedValue(type === 'guest' ? [method] : []);
            vi.spyOn(courses, 'getCourseGuestEnrolmentInfo').mockResolvedValue({ ...method, passwordrequired: true });
            const site = TestBed.inject(CoreSitesProvider).getCurrentSite()!;
            const events = new Subject<InAppBrowserEvent>();
            const browser = { on: () => events, show: () => true, close: () => undefined };
            const open = vi.spyOn(site, 'openInAppWithAutoLogin').mockResolvedValue(browser);
            const fixture = TestBed.createComponent(CoreCoursesCoursePreviewPage);
            const course = { id: COURSE, fullname: 'Closed', enrollmentmethods: ['manual', type] };
            fixture.componentRef.setInput('course', course);
            fixture.autoDetectChanges();
            const element = fixture.nativeElement as HTMLElement;
            await vi.waitUntil(() => element.querySelector('.core-preview-closed'));
            const message = isOffered ? 'core.courses.notenroled' : 'core.courses.notenrollabledetail';
            expect(element.querySelector('.core-preview-closed')!.textContent.trim()).toBe(message);

            const getButton = () => element.querySelector<HTMLElement>('.core-preview-actions ion-button');
            getButton()?.click();
            expect(open.mock.calls).toEqual(isOffered ? [[`${demo.url}/enrol/index.php?id=${COURSE}`]] : []);
            if (isOffered) {
                await vi.waitUntil(() => events.observed);
                await demo.control.act('student', 'enrol_self_enrol_user', { courseid: COURSE });
                events.next({ type: 'exit', url: '' });
                await vi.waitFor(() => expect(getButton()?.textContent).toContain('core.courses.opencourse'));
            }
        } finally {
            await demo.close();
        }
    },
);
