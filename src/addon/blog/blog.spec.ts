import { ComponentFixture, TestBed } from '@angular/core/testing';

import { NavController } from '@navigation/nav-controller';
import { CoreFilepoolLists } from '@providers/filepool/lists';
import { CoreSitesProvider } from '@providers/sites';
import { logIn, RunningDemoSite, startDemoSite } from '@testing/demo-site';
import { provideTesting } from '@testing/providers';

import { AddonBlogEntriesComponent } from './components/entries/entries';
import { AddonBlogEntry, AddonBlogProvider } from './providers/blog';
import { AddonBlogCourseOptionHandler } from './providers/course-option-handler';

const SHORE = 2;

describe('The blog', () => {
    let demo: RunningDemoSite;
    let blog: AddonBlogProvider;
    let userId: number;

    beforeAll(async () => void (demo = await startDemoSite({ port: 0, quiet: true })));
    afterAll(() => demo.close());

    beforeEach(async () => {
        demo.control.reset();
        TestBed.configureTestingModule({ providers: [provideTesting(), { provide: NavController, useValue: {} }] });
        await logIn(demo.url);
        blog = TestBed.inject(AddonBlogProvider);
        userId = TestBed.inject(CoreSitesProvider).getCurrentSiteUserId();
    });

    afterEach(() => {
        vi.unstubAllGlobals();
        vi.restoreAllMocks();
    });

    /** A site with entries of these authors, the newest first. */
    const fill = (...authors: number[]) => {
        const all = authors.map((userid, index): AddonBlogEntry => ({
            id: 100 - index,
            userid,
            summary: '',
            created: 100 - index,
            courseid: 0,
        }));

        return vi.spyOn(blog, 'getEntries').mockImplementation(async (filter = {}, page = 0) => {
            const found = all.filter(({ userid }) => !filter.userid || userid === filter.userid);

            return { entries: found.slice(page * 10, page * 10 + 10), totalentries: found.length };
        });
    };
    const open = async (inputs: Partial<Record<'userId' | 'courseId' | 'cmId', number>> = {}) => {
        const fixture: ComponentFixture<AddonBlogEntriesComponent> = TestBed.createComponent(AddonBlogEntriesComponent);
        Object.entries(inputs).forEach(([name, value]) => fixture.componentRef.setInput(name, value));
        // The list asks for more by itself once its end is near: here nothing is near.
        vi.stubGlobal(
            'IntersectionObserver',
            class {
                observe(): void {}
                unobserve(): void {}
                disconnect(): void {}
            },
        );
        fixture.autoDetectChanges();
        await vi.waitUntil(() => fixture.componentInstance['content'].isLoaded());

        return fixture.componentInstance;
    };
    const other = 999;

    it('keeps the pages of one filter together, whatever the order of its members', async () => {
        const key = blog.getEntriesCacheKey({ courseid: 4, userid: 7 });
        expect(blog.getEntriesCacheKey({ userid: 7, courseid: 4 })).toBe(key);

        const filter = { courseid: SHORE } as { courseid?: number; userid?: number };
        await blog.getEntries(filter);
        // A screen changes its filter while the old list is still being made old.
        const invalidation = blog.invalidateEntries(filter);
        filter.userid = 7;
        await invalidation;
        demo.control.forgetRequests();
        await blog.getEntries({ courseid: SHORE });
        expect(demo.control.calls()).toContain('core_blog_get_entries');
    });

    it('shows all entries or the user’s own, each once, and never loses the way to the rest', async () => {
        const authors = Array.from({ length: 25 }, (_, index) => (index < 12 ? other : userId));
        const getEntries = fill(...authors);
        const screen = await open();
        const loadMore = () => screen['list']().loadMore(() => undefined);
        const shown = () => screen['shownEntries']().map(({ id }) => id);
        const ids = authors.map((_, index) => 100 - index);
        const own = ids.slice(12);
        expect(shown()).toEqual(ids.slice(0, 10));

        screen['onlyMyEntries'].set(true);
        await loadMore();
        expect(getEntries.mock.lastCall!.slice(0, 2)).toEqual([{ userid: userId }, 0]);
        expect(shown()).toEqual(own.slice(0, 10));
        await loadMore();
        expect(shown()).toEqual(own);

        await screen['content'].refresh!();
        expect(shown()).toEqual(own.slice(0, 10));
        screen['onlyMyEntries'].set(false);
        await loadMore();
        await loadMore();
        expect(shown()).toEqual(ids);
        expect(screen['list']().canLoadMore()).toBe(false);
    });

    it('is a tab of courses with a block that leads to it, and comes with a download', async () => {
        const handler = TestBed.inject(AddonBlogCourseOptionHandler);
        const isEnabled = (courseId: number, blogs?: boolean) =>
            handler.isEnabledForCourse(courseId, { type: '' }, blogs === undefined ? undefined : { blogs });
        await expect(Promise.all([isEnabled(SHORE), isEnabled(SHORE, false), isEnabled(3, true)])).resolves.toEqual([
            true,
            false,
            false,
        ]);

        const queue = vi.spyOn(TestBed.inject(CoreFilepoolLists), 'downloadOrPrefetchFiles').mockResolvedValue();
        await handler.prefetch({ id: SHORE });
        expect(queue.mock.calls.map(([{ files }]) => files.map(({ filename }) => filename))).toEqual([
            ['storm-log.txt', 'picture-4.svg'],
        ]);
    });
});
