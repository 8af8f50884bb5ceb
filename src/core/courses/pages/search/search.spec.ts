import { TestBed } from '@angular/core/testing';

import type { CoreListContent } from '@navigation/list-content';
import { provideTesting } from '@testing/providers';

import { CoreCoursesProvider } from '../../providers/courses';
import { CoreCoursesCatalogueCourse, CoreCoursesSearchResult } from '../../providers/records';
import { CoreCoursesSearchPage } from './search';

/** What the template is handed. */
interface Shown {
    courses: CoreListContent<{ id: number }>;
    search(text: string): Promise<void>;
}

describe('CoreCoursesSearchPage', () => {
    const found = (total: number, ...ids: number[]): CoreCoursesSearchResult => ({
        total,
        courses: ids.map((id) => ({ id }) as CoreCoursesCatalogueCourse),
    });
    let page: Shown;

    beforeEach(() => {
        TestBed.configureTestingModule({ providers: provideTesting() });
        TestBed.overrideComponent(CoreCoursesSearchPage, { set: { template: '', imports: [] } });
        page = TestBed.createComponent(CoreCoursesSearchPage).componentInstance as unknown as Shown;
    });

    it('stops at an empty page, even if the site counts more courses than it sends', async () => {
        const search = vi
            .spyOn(TestBed.inject(CoreCoursesProvider), 'search')
            .mockResolvedValueOnce(found(5, 1, 2))
            .mockResolvedValueOnce(found(5));
        await page.search('a');
        expect(page.courses.list.canLoadMore()).toBe(true);
        await page.courses.list.loadMore(() => undefined);
        expect(page.courses.list.canLoadMore()).toBe(false);
        expect(page.courses.list.entries()).toHaveLength(2);
        expect(search.mock.calls.map(([, number]) => number)).toEqual([0, 1]);
    });

    it('shows what was found for the last search, however late another answer comes', async () => {
        const late = Promise.withResolvers<CoreCoursesSearchResult>();
        vi.spyOn(TestBed.inject(CoreCoursesProvider), 'search').mockImplementation((text) =>
            text === 'first' ? late.promise : Promise.resolve(found(1, 2)),
        );
        const first = page.search('first');
        await page.search('second');
        late.resolve(found(1, 1));
        await first;
        expect(page.courses.list.entries()).toEqual([{ id: 2 }]);
    });
});
