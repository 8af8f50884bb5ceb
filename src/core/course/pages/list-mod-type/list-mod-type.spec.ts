import { TestBed } from '@angular/core/testing';

import { AddonModPageModule } from '@addon/mod/page/page.module';
import { useActivities } from '@testing/activities';

import { CompletionTracking } from '../../constants';
import { CoreCourseOfflineProvider } from '../../providers/offline';
import { CoreCourseModuleData } from '../../providers/records';
import { CoreCourseListModTypePage } from './list-mod-type';

beforeEach(() => void TestBed.overrideComponent(CoreCourseListModTypePage, { set: { template: '', imports: [] } }));
useActivities(AddonModPageModule);

const list = async (modName: string): Promise<CoreCourseModuleData[]> => {
    const fixture = TestBed.createComponent(CoreCourseListModTypePage);
    fixture.componentRef.setInput('courseId', 2);
    fixture.componentRef.setInput('modName', modName);
    const content = fixture.componentInstance['content'];
    await content.load();

    return content.value()!.flatMap(({ modules }) => modules);
};

it('lists the activities of one type, or all that is there to be read, in the order of the course', async () => {
    const getTypes = async (modName: string) => new Set((await list(modName)).map(({ modname }) => modname));
    expect(await getTypes('forum')).toEqual(new Set(['forum']));
    // Of those that the app knows.
    expect(await getTypes('resources')).toEqual(new Set(['page']));
    expect(await list('wiki')).toEqual([]);
});

it('shows as done what was ticked without a network', async () => {
    const { manual } = CompletionTracking;
    const findOpen = async () =>
        (await list('page')).filter(({ completiondata: data }) => data?.tracking === manual && !data.state);
    const [{ id }, ...others] = await findOpen();
    await TestBed.inject(CoreCourseOfflineProvider).markCompletedManually(id, true, 2);
    expect((await findOpen()).map((module) => module.id)).toEqual(others.map((module) => module.id));
});
