import { TestBed } from '@angular/core/testing';
import { PopoverController } from '@ionic/angular/popover-controller';

import { provideTesting } from '@testing/providers';

import { CoreCoursesCourseGridComponent } from './course-grid';

describe('CoreCoursesCourseGridComponent', () => {
    it('stays as long as the user scrolled it when one course changes, and starts anew with other courses', async () => {
        TestBed.configureTestingModule({ providers: [provideTesting(), { provide: PopoverController, useValue: {} }] });
        const courses = Array.from({ length: 40 }, (_, index) => ({ id: index + 1, fullname: `Course ${index + 1}` }));
        const fixture = TestBed.createComponent(CoreCoursesCourseGridComponent);
        fixture.autoDetectChanges();
        const show = async (shown: typeof courses) => {
            fixture.componentRef.setInput('courses', shown);
            await fixture.whenStable();

            return fixture.nativeElement.querySelectorAll('core-courses-course-card').length;
        };

        const atFirst = await show(courses);
        fixture.componentInstance['list'].grow();
        const scrolled = await show(courses.map((course) => ({ ...course })));
        expect(scrolled).toBeGreaterThan(atFirst);
        expect(await show(courses.filter(({ id }) => id !== 15))).toBeGreaterThanOrEqual(scrolled);
        expect(await show(courses.slice(5))).toBe(atFirst);
    });
});
