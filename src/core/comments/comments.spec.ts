import { TestBed } from '@angular/core/testing';

import { CoreCanceledError } from '@classes/canceled-error';
import { CoreModals } from '@navigation/modals';
import { NavController } from '@navigation/nav-controller';
import { CoreEventsProvider } from '@providers/events';
import { CoreSyncProvider } from '@providers/sync';
import { CoreDomUtilsProvider } from '@providers/utils/dom';
import { logIn, type RunningDemoSite, startDemoSite } from '@testing/demo-site';
import { setOnline } from '@testing/network';
import { provideTesting } from '@testing/providers';
import { useTexts } from '@testing/texts';

import texts from '../../../.cache/lang/en.json';
import { CoreCommentsCommentsComponent } from './components/comments/comments';
import { CoreCommentsViewerPage } from './pages/viewer/viewer';
import { CoreCommentsProvider } from './providers/comments';
import type { CoreCommentsComment } from './providers/records';
import { CoreCommentsSyncProvider } from './providers/sync';
import { CoreCommentsOfflineProviderForScripts } from './providers/offline-for-scripts';

describe('Comments', () => {
    const ITEM = ['user', 3, 'blog', 2, 'format_blog'] as const;
    let site: RunningDemoSite;
    let siteId: string;
    let comments: CoreCommentsProvider;

    beforeAll(async () => void (site = await startDemoSite({ port: 0, quiet: true })));
    afterAll(() => site.close());
    beforeEach(async () => {
        site.control.reset();
        for (const level of ['log', 'debug', 'info', 'warn', 'error'] as const) {
            vi.spyOn(console, level).mockReturnValue();
        }
        TestBed.configureTestingModule({ providers: [provideTesting(), { provide: NavController, useValue: {} }] });
        // Only what it does is looked at here.
        TestBed.overrideComponent(CoreCommentsViewerPage, { set: { template: '', imports: [] } });
        useTexts(texts);
        siteId = await logIn(site.url);
        comments = TestBed.inject(CoreCommentsProvider);
        CoreCommentsProvider.pageSize = 1;
        CoreCommentsProvider.pageSizeOK = false;
    });
    afterEach(() => vi.restoreAllMocks());

    const syncNow = () => TestBed.inject(CoreCommentsSyncProvider).syncWaiting(siteId);
    const getWaiting = () => TestBed.inject(CoreCommentsOfflineProviderForScripts).getAllComments();
    const getTexts = async () => {
        const page = (await site.control.act('student', 'core_comment_get_comments', {
            contextlevel: 'user',
            instanceid: 3,
            component: 'blog',
            itemid: 2,
            area: 'format_blog',
        })) as { comments: { content: string }[] };

        return page.comments.map(({ content }) => content.replace(/<[^>]*>/g, ''));
    };

    it('written, changed and deleted offline reach the site once; what was never sent is just gone', async () => {
        const [mine] = (await comments.addComment('I was first', ...ITEM)) || [];
        setOnline(false);
        expect(await comments.addComment('Written in a tunnel', ...ITEM)).toBe(false);
        expect(await comments.addComment('Changed in a tunnel', ...ITEM)).toBe(false);
        const item = { contextlevel: 'user', instanceid: 3, component: 'blog', itemid: 2, area: 'format_blog' };
        expect(await comments.deleteComment({ ...item, id: mine.id })).toBe(false);
        expect(await getWaiting()).toHaveLength(2);

        setOnline(true);
        site.control.fail('truncated', 'core_comment_add_comments');
        await syncNow().catch(() => undefined);
        site.control.behave();
        await syncNow();
        const stored = await getTexts();
        expect([stored[0], stored.length, await getWaiting()]).toEqual(['Changed in a tunnel', 3, []]);

        setOnline(false);
        await comments.addComment('Never mind', ...ITEM);
        await comments.deleteComment(item);
        expect(await getWaiting()).toEqual([]);
    });

    it('may be deleted by another device, too', async () => {
        const [[first], [second]] = [
            (await comments.addComment('First', ...ITEM)) || [],
            (await comments.addComment('Second', ...ITEM)) || [],
        ];
        const item = { contextlevel: 'user', instanceid: 3, component: 'blog', itemid: 2, area: 'format_blog' };
        setOnline(false);
        await comments.deleteComment({ ...item, id: first.id });
        await comments.deleteComment({ ...item, id: second.id });
        await site.control.act('student', 'core_comment_delete_comments', { comments: [first.id] });
        setOnline(true);
        await syncNow();
        expect([await getTexts(), await getWaiting()]).toEqual([expect.not.arrayContaining(['Second']), []]);
        const activityId = TestBed.inject(CoreCommentsSyncProvider).getSyncId(...ITEM);
        const refused = TestBed.inject(CoreSyncProvider).getRefusedWork(CoreCommentsSyncProvider.COMPONENT, { activityId });
        expect(await refused).toEqual([]);
    });

    it('that the site refuses leave the others alone, and are told with their text', async () => {
        const [mine] = (await comments.addComment('I was first', ...ITEM)) || [];
        const [other] = (await comments.getComments(...ITEM)).comments.filter((comment) => !comment.delete);
        const item = { contextlevel: 'user', instanceid: 3, component: 'blog', itemid: 2, area: 'format_blog' };
        setOnline(false);
        await comments.addComment('This is <spam>', ...ITEM);
        await comments.deleteComment({ ...item, id: other.id });
        await comments.deleteComment({ ...item, id: mine.id });

        setOnline(true);
        await syncNow();
        expect([(await getTexts()).length, await getWaiting()]).toEqual([2, []]);
        const activityId = TestBed.inject(CoreCommentsSyncProvider).getSyncId(...ITEM);
        const refused = await TestBed.inject(CoreSyncProvider).getRefusedWork(CoreCommentsSyncProvider.COMPONENT, { activityId });
        expect(refused.map(({ text }) => text).sort()).toEqual(['', '<p>This is &lt;spam&gt;</p>']);
        expect(refused.every(({ warning }) => /not/.test(warning))).toBe(true);
    });

    it('stay on the site when it refuses what they were changed to', async () => {
        site.control.fail('truncated', 'core_comment_add_comments', 1);
        expect(await comments.addComment('Meet at low tide', ...ITEM)).toBe(false);
        setOnline(false);
        await comments.addComment('Buy spam at low tide', ...ITEM);
        setOnline(true);
        await syncNow();
        expect([(await getTexts())[0], await getWaiting()]).toEqual(['Meet at low tide', []]);
        const activityId = TestBed.inject(CoreCommentsSyncProvider).getSyncId(...ITEM);
        const refused = TestBed.inject(CoreSyncProvider).getRefusedWork(CoreCommentsSyncProvider.COMPONENT, { activityId });
        expect(await refused).toMatchObject([{ text: '<p>Buy spam at low tide</p>' }]);
    });

    it.each([
        ['a site that tells how many there are', [{ count: 37, comments: 15 }], ['37']],
        ['none', [{ comments: 0 }], ['0']],
        ['more than a page', [{ comments: 15 }, { comments: 5 }], ['14+', '14+']],
        ['just a page', [{ comments: 15 }, { comments: 0 }], ['15', '15']],
        ['one', [{ comments: 1 }, { comments: 0 }], ['1']],
        ['nothing that can be read', [], ['-1']],
    ])('are counted: %s', async (_what, pages: { count?: number; comments: number }[], texts) => {
        vi.spyOn(comments, 'getComments').mockImplementation(async (...args) => {
            const page = pages[args[5] ?? 0];
            if (!page) {
                throw new Error();
            }
            CoreCommentsProvider.pageSize = Math.max(CoreCommentsProvider.pageSize, page.count ? 1 : page.comments);

            return { count: page.count, comments: Array.from({ length: page.comments }) };
        });
        for (const text of texts) {
            expect(await comments.getCommentsCount(...ITEM)).toBe(text);
        }
    });

    it('are all shown when one is deleted before the last page was read', async () => {
        let ids = [1, 2, 3, 4, 5];
        vi.spyOn(comments, 'getComments').mockImplementation(async (...args) => {
            const start = (args[5] ?? 0) * 3;
            const page = ids.slice(start, start + 3).map((id) => ({ id, content: '', timecreated: 9 - id, userid: 3 }));

            return { count: ids.length, comments: page as CoreCommentsComment[] };
        });
        const fixture = TestBed.createComponent(CoreCommentsViewerPage);
        const [contextLevel, instanceId, componentName, itemId, area] = ITEM;
        const item = { contextLevel, instanceId, componentName, itemId, area };
        Object.entries(item).forEach(([name, value]) => fixture.componentRef.setInput(name, value));
        const viewer = fixture.componentInstance;
        const list = viewer['list'];
        await viewer.ngOnInit();
        expect(list.entries()).toHaveLength(3);
        ids = [1, 3, 4, 5];
        list.remove(({ id }) => id === 2);
        while (list.canLoadMore()) {
            await list.loadMore(() => undefined);
        }
        expect(list.entries().map(({ id }) => id)).toEqual(ids);
    });

    it('open no form over another screen once one that was on its way is back', async () => {
        setOnline(false);
        await comments.addComment('Written in a tunnel', ...ITEM);
        setOnline(true);
        const answer = Promise.withResolvers<CoreCommentsComment[]>();
        const sending = vi.spyOn(comments, 'addCommentOnline').mockReturnValue(answer.promise);
        const open = vi.spyOn(TestBed.inject(CoreModals), 'open').mockResolvedValue(undefined);
        const synced = syncNow();
        await vi.waitUntil(() => sending.mock.calls.length);
        const [contextLevel, instanceId, componentName, itemId, area] = ITEM;
        const fixture = TestBed.createComponent(CoreCommentsViewerPage);
        const item = { contextLevel, instanceId, componentName, itemId, area };
        Object.entries(item).forEach(([name, value]) => fixture.componentRef.setInput(name, value));
        const viewer = fixture.componentInstance;
        (await viewer['readWaiting']())();
        const isHeld = () =>
            TestBed.inject(CoreSyncProvider).isBlocked(CoreCommentsSyncProvider.COMPONENT, viewer['syncId'](), siteId);

        const showLoading = vi.spyOn(TestBed.inject(CoreDomUtilsProvider), 'showModalLoading');
        showLoading.mockReturnValueOnce({
            dismiss: async () => undefined,
            orCancel: () => Promise.reject(new CoreCanceledError()),
            isLeft: false,
            setText: () => undefined,
        });
        await viewer['addComment'](new Event('click'));
        expect(isHeld()).toBe(false);

        const adding = viewer['addComment'](new Event('click'));
        expect(isHeld()).toBe(true);
        fixture.destroy();
        answer.resolve([]);
        await Promise.all([adding, synced]);
        expect(isHeld()).toBe(false);
        expect(open).not.toHaveBeenCalled();
    });

    it('do not tell whose they are where the site gives their author another name', async () => {
        const item = {
            contextLevel: 'module',
            instanceId: site.control.findModule('A poem nobody signs'),
            componentName: 'assignsubmission_comments',
            itemId: 1,
            area: 'submission_comments',
        };
        const { contextLevel, instanceId, componentName, itemId, area } = item;
        await comments.addComment('Is this too long?', contextLevel, instanceId, componentName, itemId, area);
        await logIn(site.url, 'teacher');
        await comments.addComment('No.', contextLevel, instanceId, componentName, itemId, area);
        const fixture = TestBed.createComponent(CoreCommentsViewerPage);
        Object.entries(item).forEach(([name, value]) => fixture.componentRef.setInput(name, value));
        await fixture.componentInstance.ngOnInit();
        const authors = fixture.componentInstance.comments().map(({ author }) => author);

        expect(authors).toContainEqual({ fullname: expect.stringMatching(/^Participant \d+$/) as string });
        expect(authors).toContainEqual(expect.objectContaining({ userid: 3, profileimageurl: expect.any(String) as string }));
    });

    it('change their counter, as long as the change is about its item', async () => {
        const fixture = TestBed.createComponent(CoreCommentsCommentsComponent);
        const [contextLevel, instanceId, component, itemId, area] = ITEM;
        const item = { contextLevel, instanceId, component, itemId, area };
        Object.entries(item).forEach(([name, value]) => fixture.componentRef.setInput(name, value));
        fixture.autoDetectChanges();
        const element: HTMLElement = fixture.nativeElement;
        const shows = (count: number) => vi.waitUntil(() => element.textContent.includes(`Comments: ${count}`));
        await shows(2);
        const events = TestBed.inject(CoreEventsProvider);
        const { COMMENTS_COUNT_CHANGED_EVENT, REFRESH_COMMENTS_EVENT } = CoreCommentsProvider;
        events.trigger(COMMENTS_COUNT_CHANGED_EVENT, { ...item, itemId: 1, countChange: 5 }, siteId);
        events.trigger(COMMENTS_COUNT_CHANGED_EVENT, { ...item, countChange: -3 }, siteId);
        await shows(0);
        events.trigger(REFRESH_COMMENTS_EVENT, { contextLevel, instanceId }, siteId);
        await shows(2);
    });
});
