import { TestBed } from '@angular/core/testing';

import { CoreCourseModulePrefetchDelegate } from '@core/course/downloads/module-prefetch-delegate';
import { CoreCourseProvider } from '@core/course/providers/course';
import { CoreCourseTocNode } from '@core/activity/classes/table-of-contents';
import { CoreFileProvider } from '@providers/file';
import { CoreFilepoolFiles } from '@providers/filepool/files';
import { CoreWSProvider } from '@providers/ws';
import { sum } from '@singletons/array';
import { useActivities } from '@testing/activities';
import { MemoryFile } from '@testing/files';

import { AddonModBookModule } from './book.module';
import { AddonModBookIndexComponent } from './components/index/index';
import { AddonModBookProvider } from './providers/book';
import { getChapterFiles, getChapters } from './providers/chapters';
import { AddonModBookTagAreaHandler } from './providers/tag-area-handler';

describe('Books', () => {
    const tests = useActivities(AddonModBookModule);

    beforeEach(() => {
        // There is no worker here that answers for stored files.
        const files = TestBed.inject(CoreFileProvider);
        vi.spyOn(TestBed.inject(CoreWSProvider), 'getText').mockImplementation((url) => files.readFile(url) as Promise<string>);
    });

    it('number their chapters; hidden ones use up a number', () => {
        const node = (id: number, hidden: string | number, ...subitems: CoreCourseTocNode[]): CoreCourseTocNode => ({
            title: `Chapter ${id}`,
            href: `${id}/index.html`,
            level: 0,
            hidden,
            subitems,
        });
        const toc = [node(1, 0), node(2, '1', node(3, '0')), node(4, 'no', node(5, 0), node(6, 2), node(7, 0))];
        const contents = [{ type: 'content', content: JSON.stringify(toc) }];
        const chapters = getChapters(contents);
        expect(chapters.map(({ mark }) => mark)).toEqual(['1.', 'x.', 'x.1.', '3.', '3.1.', '3.x.', '3.3.']);
        expect(chapters[2]).toMatchObject({ id: '3', depth: 1, isHidden: false });
        expect(getChapters(contents, 2)[2]).toMatchObject({ mark: '•', depth: 1 });
        expect(getChapters(contents, 0)[2]).toMatchObject({ mark: '', depth: 0 });
        expect(getChapters([{ type: 'content', content: '{' }])).toEqual([]);
    });

    it('find the files that a chapter names', () => {
        const entry = (filepath: string, filename: string, address = `chapter${filepath}${filename}`) => ({
            type: 'file',
            filepath,
            filename,
            fileurl: `https://a.example/mod_book/${address}?forcedownload=1`,
        });
        const contents = [
            entry('/12/', 'index.html'),
            entry('/12/sub/', 'index.html'),
            entry('/12/', 'b.png', 'chapter/12/img/a%20b.png'),
            entry('/12/', 'c.png', 'other/c.png'),
            entry('/123/', 'd.png'),
        ];
        const { indexUrl, paths } = getChapterFiles(contents, '12');
        expect(indexUrl).toBe(contents[0].fileurl);
        expect(Object.keys(paths)).toEqual(['sub/index.html', 'img/a b.png', 'c.png']);
        expect(getChapterFiles(contents, '123').indexUrl).toBeUndefined();
    });

    it('are read chapter by chapter, and done with the last', async () => {
        const check = vi.spyOn(TestBed.inject(CoreCourseProvider), 'checkModuleCompletion');
        const { element, fixture } = await tests.open<AddonModBookIndexComponent>('A book');
        const next = () => element.querySelectorAll<HTMLElement>('core-navigation-bar ion-button');
        await vi.waitFor(() => expect(element.textContent).toContain('Look up the tide'));
        for (const text of ['Boots, a warm jacket', 'The birds were there first', 'Turn stones back', 'Rinse your boots']) {
            expect(check).not.toHaveBeenCalled();
            // Nothing that is in use in a chapter holds back the next one.
            document.getSelection()!.selectAllChildren(element.querySelector('core-format-text')!);
            [...next()].at(-1)!.click();
            await vi.waitUntil(() => element.textContent.includes(text));
            await fixture.whenStable();
        }
        expect(next()).toHaveLength(1);
        await vi.waitUntil(() => check.mock.calls.length);
    });

    it.each([
        ['at the beginning', {}, undefined],
        ['at its last chapter by a link', { chapterId: 16 }, '16'],
        ['by a link to a chapter that is gone', { chapterId: 99 }, '11'],
    ])('tell the site which chapter was seen when a book is opened %s', async (_case, inputs, expected) => {
        const log = vi.spyOn(TestBed.inject(AddonModBookProvider), 'logView');
        await tests.open<AddonModBookIndexComponent>('A book', inputs);
        expect(log.mock.calls.map(([, chapterId]) => chapterId)).toEqual([expected]);
    });

    it('show an old copy when the new one cannot be had', async () => {
        const first = await tests.open<AddonModBookIndexComponent>('A book');
        await vi.waitUntil(() => first.screen.prefetchStatus() === 'downloaded');
        first.fixture.destroy();

        vi.spyOn(TestBed.inject(CoreFilepoolFiles), 'download').mockRejectedValue(new Error('The site is down'));
        const { element } = await tests.open<AddonModBookIndexComponent>('A book');
        await vi.waitFor(() => expect(element.textContent).toContain('Look up the tide'));
    });

    it('can be read on a full device as long as the site answers', async () => {
        vi.spyOn(TestBed.inject(CoreWSProvider), 'getText').mockImplementation(async (url) => (await fetch(url)).text());
        MemoryFile.isDiskFull = true;
        const { element } = await tests.open<AddonModBookIndexComponent>('A book').finally(() => (MemoryFile.isDiskFull = false));
        await vi.waitFor(() => expect(element.textContent).toContain('Look up the tide'));
    });

    it('are measured with a course before anything of them is fetched', async () => {
        const module = await tests.getModule('A book');
        const size = sum(module.contents!.map(({ filesize = 0 }) => filesize));
        tests.site.control.forgetRequests();
        // Nobody knows yet what plays in the chapters.
        const measured = await TestBed.inject(CoreCourseModulePrefetchDelegate).getDownloadSize([module], module.course!);
        expect(measured).toEqual({ size, total: false });
        expect(tests.site.control.requests().filter(({ method }) => method === 'GET')).toEqual([]);
    });

    it('are found by the tags of their chapters', async () => {
        const { id, instance } = await tests.getModule('A book');
        const link = (query: string) =>
            `<li class="media"><div class="media-body"><div class="media-heading"><a href="https://a.example/view.php?${query}">x</a></div></div></li>`;
        const queries = [`b=${instance}&chapterid=3`, 'b=1', 'id=4', `b=${instance}&id=5`];
        const items = await TestBed.inject(AddonModBookTagAreaHandler).parseContent(
            `<ul class="tag_feed">${queries.map(link).join('')}</ul>`,
        );
        expect(items.map(({ url }) => url.split('?')[1])).toEqual([`${queries[0]}&id=${id}`, ...queries.slice(1)]);
    });
});
