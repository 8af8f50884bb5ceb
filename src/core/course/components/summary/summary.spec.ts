import { TestBed } from '@angular/core/testing';

import { NavController } from '@navigation/nav-controller';
import { provideTesting } from '@testing/providers';

import { CompletionState, CompletionTracking } from '../../constants';
import type { CoreCourseModuleData } from '../../providers/records';
import { CoreCourseSummaryComponent } from './summary';

it('leads to what is next, and names that until it is open: by then it may be done, or count as done', async () => {
    TestBed.configureTestingModule({ providers: [provideTesting(), { provide: NavController, useValue: {} }] });
    const opened = Promise.withResolvers<void>();
    const action = vi.fn(async () => undefined).mockReturnValueOnce(opened.promise as Promise<undefined>);
    const modules = ['A letter', 'A quiz'].map(
        (name, id) =>
            ({
                id,
                name,
                uservisible: true,
                completiondata: { tracking: CompletionTracking.automatic, state: CompletionState.incomplete },
                handlerData: { icon: '', title: name, action },
            }) as unknown as CoreCourseModuleData,
    );
    const fixture = TestBed.createComponent(CoreCourseSummaryComponent);
    const show = (inputs: Record<string, unknown>) => {
        Object.entries(inputs).forEach(([name, value]) => fixture.componentRef.setInput(name, value));

        return vi.waitFor(() => fixture.whenStable());
    };
    const find = () => (fixture.nativeElement as HTMLElement).querySelector<HTMLElement>('.core-course-next')!;
    await show({ course: { id: 2 }, progress: 0, sections: [{ id: 1, name: '', modules }] });
    await vi.waitFor(() => expect(find().textContent).toContain('A letter'));

    find().click();
    find().click();
    modules[0].completiondata!.state = CompletionState.complete;
    await show({ changes: 1 });
    expect(find().textContent).toContain('A letter');
    opened.resolve();
    await vi.waitFor(() => expect(find().textContent).toContain('A quiz'));
});
