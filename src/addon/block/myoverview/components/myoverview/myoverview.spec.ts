import { ComponentFixtureAutoDetect, TestBed } from '@angular/core/testing';

import { CoreCoursesProvider } from '@core/courses/providers/courses';
import { CoreCoursesHelperProvider } from '@core/courses/providers/courses-helper';
import { CoreCoursesUserCourse } from '@core/courses/providers/records';
import { provideTesting } from '@testing/providers';

import { AddonBlockMyOverviewComponent } from './myoverview';

/** What the template is handed. */
interface Shown {
    filteredCourses(): CoreCoursesUserCourse[];
    filter: { text: { (): string; set(text: string): void }; isShown(): boolean; toggle(): void };
}

describe('AddonBlockMyOverviewComponent', () => {
    type Load = PromiseWithResolvers<CoreCoursesUserCourse[]>;
    const course = (id: number, values: Partial<CoreCoursesUserCourse> = {}): CoreCoursesUserCourse => ({
        id,
        fullname: `Course ${id}`,
        enddate: 0,
        ...values,
    });

    async function open(configs: Record<string, string> = {}, courses = [course(1), course(2)]) {
        TestBed.configureTestingModule({
            providers: [provideTesting(), { provide: ComponentFixtureAutoDetect, useValue: false }],
        });
        TestBed.overrideComponent(AddonBlockMyOverviewComponent, { set: { template: '', imports: [] } });
        const loads: Load[] = [];
        vi.spyOn(TestBed.inject(CoreCoursesProvider), 'invalidateUserCourses').mockResolvedValue();
        vi.spyOn(TestBed.inject(CoreCoursesHelperProvider), 'getUserCoursesWithOptions').mockImplementation(() => {
            loads.push(Promise.withResolvers());

            return loads.at(-1)!.promise;
        });
        const fixture = TestBed.createComponent(AddonBlockMyOverviewComponent);
        const settings = Object.entries(configs).map(([name, value]) => ({ name, value }));
        fixture.componentRef.setInput('block', { instanceid: 1, name: 'myoverview', visible: true, configs: settings });
        const block = fixture.componentInstance;
        await block.ngOnInit();
        loads[0].resolve(courses);
        await vi.waitFor(() => expect(block.loaded()).toBe(true));

        return { block, shown: block as unknown as Shown, loads };
    }

    it('shows the courses as they are after the last change, and keeps what was typed meanwhile', async () => {
        const { block, shown, loads } = await open();
        const reloads = [block.refreshCourseList(), block.refreshCourseList()];
        await vi.waitFor(() => expect(loads).toHaveLength(3));
        shown.filter.toggle();
        shown.filter.text.set('course');
        loads[2].resolve([course(1, { isfavourite: true }), course(2, { isfavourite: true })]);
        await reloads[1];
        loads[1].resolve([course(1, { isfavourite: true }), course(2)]);
        await reloads[0];

        expect([shown.filter.isShown(), shown.filter.text()]).toEqual([true, 'course']);
        expect(shown.filteredCourses().map(({ isfavourite }) => isfavourite)).toEqual([true, true]);

        const { reader } = block['screen'];
        const takingOver = reader.takeOver(() => block.loadContent());
        await vi.waitFor(() => expect(loads).toHaveLength(4));
        loads[3].resolve([course(1)]);
        await takingOver;
        expect([shown.filter.isShown(), shown.filter.text()]).toEqual([true, 'course']);

        const last = block.refreshCourseList();
        await vi.waitFor(() => expect(loads).toHaveLength(5));
        loads[4].resolve([course(1)]);
        await last;
        expect([shown.filter.isShown(), shown.filter.text()]).toEqual([false, '']);
    });

    it('shows the first courses that come, though a newer list is on its way', async () => {
        const { block, shown, loads } = await open({}, []);
        const reloads = [block.refreshCourseList(), block.refreshCourseList()];
        await vi.waitFor(() => expect(loads).toHaveLength(3));
        loads[1].resolve([course(1)]);
        await reloads[0];
        expect(shown.filteredCourses()).toHaveLength(1);

        loads[2].reject(new Error('The site is gone.'));
        await reloads[1];
        expect(shown.filteredCourses()).toHaveLength(1);
    });

    it('waits for the courses of a custom field as long as those are wanted', async () => {
        const { block, shown } = await open({
            displaygroupingall: '1',
            displaygroupingcustomfield: '1',
            customfieldsexport: '[{ "name": "Spring", "value": "1" }]',
        });
        const ofField = Promise.withResolvers<CoreCoursesUserCourse[]>();
        vi.spyOn(TestBed.inject(CoreCoursesProvider), 'getEnrolledCoursesByCustomField').mockReturnValue(ofField.promise);
        const choice = block.setCourseFilter('custom-0');
        expect(block.loaded()).toBe(false);

        await block.setCourseFilter('all');
        expect(block.loaded()).toBe(true);
        ofField.resolve([course(2)]);
        await choice;
        expect(shown.filteredCourses()).toHaveLength(2);
    });

    it('shows the courses of the first value of a field where nothing else is offered', async () => {
        const ofField = vi.spyOn(CoreCoursesProvider.prototype, 'getEnrolledCoursesByCustomField');
        ofField.mockResolvedValue([course(2)] as never);
        const { shown } = await open({
            displaygroupingcustomfield: '1',
            customfieldsexport: '[{ "name": "Spring", "value": "1" }]',
        });
        await vi.waitFor(() => expect(shown.filteredCourses().map(({ id }) => id)).toEqual([2]));
    });
});
