/*
 * Drives the course format component without its template, through inputs, events and direct
 * calls, and checks the state that results. The helpers at the top build sections and modules, and
 * show() hands them over as a page would and waits for the first section. Calling show() again in
 * one test stands for a reload of the course. Network, modals and downloads are replaced by spies
 * or promises that the test controls.
 */
import { ComponentFixture, TestBed } from '@angular/core/testing';

import { CoreModals } from '@navigation/modals';
import { CoreConstants } from '@singletons/constants';
import type { CoreCoursesAnyCourse } from '@core/courses/providers/records';
import { CoreEventsProvider } from '@providers/events';
import { CoreSitesProvider } from '@providers/sites';
import { provideTesting } from '@testing/providers';

import { CoreCourseProvider } from '../../providers/course';
import { CoreCourseSectionDownloads } from '../../downloads/section-downloads';
import { CoreCourseModuleData, CoreCourseSection } from '../../providers/records';
import { CoreCourseFormatComponent } from './format';

/**
 * Stands first in the lists, as in a real course, because the component counts the sections to
 * show from index 1.
 */
const all: CoreCourseSection = { id: CoreCourseProvider.ALL_SECTIONS_ID, name: 'All', modules: [] };

/**
 * Ids start from 0 on each call, so modules of different sections share ids; no test here tells
 * modules apart by id.
 */
const modules = (count: number, values: Partial<CoreCourseModuleData> = {}): CoreCourseModuleData[] =>
    Array.from({ length: count }, (_, id) => ({ id, name: `${id}`, instance: id, modname: 'page', ...values }));

/**
 * Id and number differ on purpose: section 2 has id 102, so an expectation shows which of the two
 * was matched.
 */
const section = (number: number, values: Partial<CoreCourseSection> = {}): CoreCourseSection => ({
    id: 100 + number,
    name: `Section ${number}`,
    section: number,
    hasContent: true,
    modules: modules(2),
    ...values,
});

describe('CoreCourseFormatComponent', () => {
    let fixture: ComponentFixture<CoreCourseFormatComponent>;
    let component: CoreCourseFormatComponent;
    let logView: ReturnType<typeof vi.spyOn>;

    beforeEach(() => {
        // The empty modals object has no open(); a test that opens the selector must add it first.
        TestBed.configureTestingModule({ providers: [provideTesting(), { provide: CoreModals, useValue: {} }] });
        // With an empty template nothing is rendered, so the component's view queries find no
        // children and no end marker.
        TestBed.overrideComponent(CoreCourseFormatComponent, { set: { template: '', imports: [] } });
        // Must come before createComponent, as the component reads the site id once, while its
        // fields are initialised.
        vi.spyOn(TestBed.inject(CoreSitesProvider), 'getCurrentSiteId').mockReturnValue('site');
        logView = vi.spyOn(TestBed.inject(CoreCourseProvider), 'logView').mockResolvedValue();
        fixture = TestBed.createComponent(CoreCourseFormatComponent);
        component = fixture.componentInstance;
    });

    // Sets all inputs before one round of change detection, so that ngOnChanges sees them
    // together. The component never sets loaded back to false, so on a second call the wait ends
    // at once; what is chosen asynchronously after a reload needs its own waitFor.
    async function show(
        sections: CoreCourseSection[],
        inputs: Record<string, unknown> = {},
        course: CoreCoursesAnyCourse = { id: 2, format: 'topics', marker: 0 },
    ): Promise<void> {
        Object.entries({ course, sections, ...inputs }).forEach(([name, value]) => fixture.componentRef.setInput(name, value));
        fixture.detectChanges();
        await vi.waitFor(() => expect(component.loaded()).toBe(true));
    }

    const selected = () => component.selectedSection()?.id;

    // Columns are the title, the inputs, the course's marker and the expected id. In the third row
    // 103 is closed, so the marker 2 decides and gives 102; in the fifth the marked section 3 is
    // closed too, which leaves the entry for all sections.
    it.each([
        ['the section asked for', { initialSectionId: 102 }, 0, 102],
        ['by its number', { initialSectionNumber: 1 }, 0, 101],
        ['not one that is closed to the user', { initialSectionId: 103 }, 2, 102],
        ['the marked one', {}, 1, 101],
        ['not a marked one that is closed either', {}, 3, all.id],
        ['all of them', {}, 0, all.id],
    ])('shows first: %s', async (_, inputs, marker, expected) => {
        const sections = [all, section(0), section(1), section(2), section(3, { uservisible: false })];
        await show(sections, inputs, { id: 2, format: 'topics', marker });

        expect(selected()).toBe(expected);
    });

    it('leads from each section to its neighbours, also to the first one', async () => {
        // Going back from 102 skips 101, which is hidden by the number of sections, and reaches
        // 100; going on finds only the closed 103, hence undefined.
        await show([section(0), section(1, { hiddenbynumsections: 1 }), section(2), section(3, { uservisible: false })], {
            initialSectionId: 102,
        });

        expect([component.previousSection()?.id, component.nextSection()?.id]).toEqual([100, undefined]);
    });

    it('gives the templates of plug-ins plain values, and what they may call', async () => {
        const [first, second, closed] = [section(0), section(1), section(2, { uservisible: false })];
        await show([first, second, closed], { initialSectionId: 100 });
        // The data is protected in the component, so the test reaches it through a cast.
        const { data } = component as unknown as { data(): { coreCourseFormatComponent: Record<string, unknown> } };
        const given = data().coreCourseFormatComponent;
        const { sectionChanged, canViewSection, compareSections } = given as Record<string, (...args: unknown[]) => unknown>;
        expect([given['loaded'], given['hasSeveralSections'], given['nextSection']]).toEqual([true, true, second]);
        expect([second, closed].map((shown) => canViewSection(shown))).toEqual([true, false]);

        // Called without its object, as templates may do, so the function must not depend on its
        // receiver.
        sectionChanged(second);
        expect(compareSections(given['selectedSection'], { ...second })).toBe(true);
        expect([given['previousSection'], given['nextSection']]).toEqual([first, undefined]);

        // As a template does that binds a list to it, both ways.
        given['selectedSection'] = first;
        // An earlier assignment from a template must not cut the property off from the component:
        // it has to follow the next change.
        sectionChanged(second);
        expect(given['selectedSection']).toBe(second);
        // Reading a method twice must give the same function, or a binding to it would look
        // changed each time.
        expect(given['sectionChanged']).toBe(sectionChanged);
    });

    it('keeps the section on screen when the course is loaded anew, and counts that as no new view', async () => {
        await show([all, section(0), section(1)], { initialSectionId: 101 });
        // Same id 101 but another object, which is what a reload delivers.
        const reloaded = section(1, { name: 'New name' });
        await show([all, section(0), reloaded]);

        expect(component.selectedSection()).toBe(reloaded);
        expect(logView).toHaveBeenCalledTimes(1);

        // Section 101 is gone now, so the format is asked for its current section. That answer
        // comes later, hence the waitFor.
        await show([all, section(0), section(2)]);
        await vi.waitFor(() => expect(selected()).toBe(all.id));
    });

    it('shows a section as it is now, though the course was loaded anew while it was being chosen', async () => {
        // Stays pending until the test resolves it, which leaves room for a reload while the
        // selector is open.
        const choice = Promise.withResolvers<CoreCourseSection>();
        Object.assign(TestBed.inject(CoreModals), { open: () => choice.promise });
        const chosen = section(2);
        await show([all, section(1), chosen]);
        const choosing = component.showSectionSelector();
        const reloaded = section(2, { name: 'New name' });
        await show([all, section(1), reloaded]);
        // The selector returns the object it was given before the reload; the component has to
        // find the new one by its id.
        choice.resolve(chosen);
        await choosing;

        expect(component.selectedSection()).toBe(reloaded);
    });

    it('adds whole sections until there is enough to read, and says when that was all', async () => {
        // Thirty activities that are not visible on the course page count as none. The step adds
        // 2, 0 and 25, passes 20 at index 3 and stops there; section 3 at index 4 still has
        // activities, so more can be loaded.
        const hidden = section(1, { modules: modules(30, { visibleoncoursepage: 0 }) });
        await show([all, section(0), hidden, section(2, { modules: modules(25) }), section(3), section(4, { modules: [] })]);
        expect([component.showSectionId(), component.canLoadMore()]).toEqual([3, true]);

        component.showMoreActivities();
        expect(component.canLoadMore()).toBe(false);
    });

    it('shows a closed section behind the last activities, which has nothing to load', async () => {
        // The first step stops at index 1 with 25 activities. The closed section has no modules,
        // so nothing is left to load and the index jumps to the end of the list.
        await show([all, section(1, { modules: modules(25) }), section(2, { uservisible: false, modules: [] })]);

        expect([component.showSectionId() >= 2, component.canLoadMore()]).toEqual([true, false]);
    });

    it('adjusts the progress of the course where the page will not, within its bounds', async () => {
        const course = { id: 2, format: 'topics', marker: 0, progress: 50 };
        // With four activities that track completion, each one is worth 25 points.
        await show([all, section(0, { modules: modules(4, { completion: 1 }) })], {}, course);
        const told = vi.fn();
        component.completionChanged.subscribe(told);
        const change = (state: number, valueused?: boolean) => {
            component.onCompletionChange({ cmid: 1, state, tracking: 1, timecompleted: 0, valueused });

            return course.progress;
        };

        // 50 grows to 75 and 100 and then stays at 100. Afterwards one step back gives 75, and a
        // valueused of true or undefined changes nothing, though all six changes are emitted.
        expect([change(1, false), change(1, false), change(1, false)]).toEqual([75, 100, 100]);
        expect([change(0, false), change(0, true), change(0)]).toEqual([75, 75, 75]);
        expect(told).toHaveBeenCalledTimes(6);
    });

    it('takes over a section whose activities are on their way, without asking the user', async () => {
        const helper = TestBed.inject(CoreCourseSectionDownloads);
        vi.spyOn(helper, 'calculateStatuses').mockResolvedValue();
        // Writes the status into the section itself, because the component reads it from there and
        // ignores the returned value.
        vi.spyOn(helper, 'calculateStatus').mockImplementation(async (target) => {
            target.downloadStatus = CoreConstants.DOWNLOADING;

            return {} as never;
        });
        const confirm = vi.spyOn(helper, 'confirmSize').mockResolvedValue();
        // A download that the user did not ask for may fail without a message; the rejection must
        // not escape from the component.
        const prefetch = vi.spyOn(helper, 'prefetch').mockRejectedValue(new Error('no space'));
        await show([all, section(0), section(1)], { downloadEnabled: true });
        const events = TestBed.inject(CoreEventsProvider);

        // Neither an event of another course nor one of another site may start a calculation; only
        // the third matches both.
        events.trigger(CoreEventsProvider.SECTION_STATUS_CHANGED, { sectionId: 101, courseId: 3 }, 'site');
        events.trigger(CoreEventsProvider.SECTION_STATUS_CHANGED, { sectionId: 101, courseId: 2 }, 'other');
        expect(helper.calculateStatus).not.toHaveBeenCalled();
        events.trigger(CoreEventsProvider.SECTION_STATUS_CHANGED, { sectionId: 101, courseId: 2 }, 'site');
        await vi.waitFor(() => expect(prefetch).toHaveBeenCalledOnce());
        expect(confirm).not.toHaveBeenCalled();
    });
});
