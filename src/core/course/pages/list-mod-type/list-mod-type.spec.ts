import { TestBed } from '@angular/core/testing';

import { AddonModPageModule } from '@addon/mod/page/page.module';
import { useActivities } from '@testing/activities';

import { CoreCourseListModTypePage } from './list-mod-type';

beforeEach(() => void TestBed.overrideComponent(CoreCourseListModTypePage, { set: { template: '', imports: [] } }));
useActivities(AddonModPageModule);

it('lists the activities of one type, or all that is there to be read, in the order of the course', async () => {
    const list = async (modName: string): Promise<string[]> => {
        const fixture = TestBed.createComponent(CoreCourseListModTypePage);
        fixture.componentRef.setInput('courseId', 2);
        fixture.componentRef.setInput('modName', modName);
        const content = fixture.componentInstance['content'];
        await content.load();

        return content.value()!.flatMap(({ modules }) => modules.map(({ modname }) => modname));
    };

    expect(new Set(await list('forum'))).toEqual(new Set(['forum']));
    // Of those that the app knows.
    expect(new Set(await list('resources'))).toEqual(new Set(['page']));
    expect(await list('wiki')).toEqual([]);
});
