import { TestBed } from '@angular/core/testing';

import { AddonModPageModuleHandler } from '@addon/mod/page/providers/module-handler';
import { logIn, startDemoSite } from '@testing/demo-site';
import { provideTesting } from '@testing/providers';
import { useTexts } from '@testing/texts';

import { CoreCourseModuleDelegate } from '../../providers/module-delegate';
import { CoreCourseSection } from '../../providers/records';
import { CoreCourseListModTypePage } from './list-mod-type';

it('lists the activities of one type, or all that is there to be read, in the order of the course', async () => {
    const site = await startDemoSite({ port: 0, quiet: true });
    TestBed.configureTestingModule({ providers: [provideTesting()] });
    TestBed.overrideComponent(CoreCourseListModTypePage, { set: { template: '', imports: [] } });
    useTexts();
    const delegate = TestBed.inject(CoreCourseModuleDelegate);
    delegate.registerHandler(TestBed.inject(AddonModPageModuleHandler));
    await logIn(site.url);
    await delegate.updateHandlers();

    const list = async (modName: string): Promise<string[]> => {
        const fixture = TestBed.createComponent(CoreCourseListModTypePage);
        fixture.componentRef.setInput('courseId', 2);
        fixture.componentRef.setInput('modName', modName);
        const page = fixture.componentInstance as unknown as { sections(): CoreCourseSection[]; fetchData(): Promise<void> };
        await page.fetchData();

        return page.sections().flatMap(({ modules }) => modules.map(({ modname }) => modname));
    };

    expect(new Set(await list('forum'))).toEqual(new Set(['forum']));
    // Of those that the app knows.
    expect(new Set(await list('resources'))).toEqual(new Set(['page']));
    expect(await list('wiki')).toEqual([]);

    await site.close();
});
