import { TestBed } from '@angular/core/testing';

import { CoreAppProvider } from '@providers/app';
import { CoreSitesProvider } from '@providers/sites';
import { logIn, RunningDemoSite, startDemoSite } from '@testing/demo-site';
import { provideTesting } from '@testing/providers';

import { CoreCourseLogHelperProvider } from './log-helper';

const VIEW = 'mod_page_view_page';

describe('CoreCourseLogHelperProvider', () => {
    let demo: RunningDemoSite;
    let logs: CoreCourseLogHelperProvider;
    let siteId: string;
    let pages: number[];
    let isOnline: { mockReturnValue(value: boolean): unknown };

    const view = (pageid: number) => logs.logSingle(VIEW, { pageid }, 'page', pageid, 'A page', 'page');
    const sent = () => demo.control.calls().filter((name) => name === VIEW);

    beforeAll(async () => void (demo = await startDemoSite({ port: 0, quiet: true })));
    afterAll(() => demo.close());

    beforeEach(async () => {
        demo.control.reset();
        TestBed.configureTestingModule({ providers: [provideTesting()] });
        for (const level of ['log', 'debug', 'info', 'warn', 'error'] as const) {
            vi.spyOn(console, level).mockReturnValue();
        }
        logs = TestBed.inject(CoreCourseLogHelperProvider);
        siteId = await logIn(demo.url);
        const site = await TestBed.inject(CoreSitesProvider).getSite(siteId);
        const { pages: found } = await site.read<{ pages: { id: number }[] }>('mod_page_get_pages_by_courses', {
            courseids: [2],
        });
        pages = found.map(({ id }) => id);
        isOnline = vi.spyOn(TestBed.inject(CoreAppProvider), 'isOnline');
        demo.control.forgetRequests();
    });

    afterEach(() => vi.restoreAllMocks());

    it('keeps what was viewed offline, and sends equal views once', async () => {
        isOnline.mockReturnValue(false);
        const now = Date.now();
        for (const seconds of [0, 0, 1]) {
            vi.spyOn(Date, 'now').mockReturnValue(now + seconds * 1000);
            await view(pages[0]);
        }
        await view(pages[1]);
        await expect(logs.getAllLogs(siteId)).resolves.toHaveLength(3);

        isOnline.mockReturnValue(true);
        await logs.syncSite(siteId);
        expect(sent()).toHaveLength(2);
        await expect(logs.getAllLogs(siteId)).resolves.toEqual([]);
    });

    it('lets a view that gets through stand for the equal ones before it', async () => {
        isOnline.mockReturnValue(false);
        vi.spyOn(Date, 'now').mockReturnValue(Date.now() - 60000);
        await Promise.all([view(pages[0]), view(pages[1])]);
        isOnline.mockReturnValue(true);
        vi.mocked(Date.now).mockRestore();
        await view(pages[0]);

        await expect(logs.getAllLogs(siteId)).resolves.toMatchObject([{ componentid: pages[1] }]);
    });

    it('keeps views of different parts of one activity apart', async () => {
        const viewPart = (pageid: number) => logs.log(VIEW, { pageid }, 'book', 5);
        isOnline.mockReturnValue(false);
        vi.spyOn(Date, 'now').mockReturnValue(Date.now() - 60000);
        await Promise.all([viewPart(pages[0]), viewPart(pages[1])]);
        await expect(logs.getLogs('book', 5, siteId)).resolves.toHaveLength(2);

        isOnline.mockReturnValue(true);
        vi.mocked(Date.now).mockRestore();
        await viewPart(pages[0]);
        const others = await logs.getLogs('book', 5, siteId);
        expect(others.map(({ data }) => JSON.parse(data))).toEqual([{ pageid: pages[1] }]);

        // Only one of the two gets through.
        isOnline.mockReturnValue(false);
        await viewPart(pages[0]);
        isOnline.mockReturnValue(true);
        const { logOnline } = logs;
        vi.spyOn(logs, 'logOnline').mockImplementation(async (ws, params, account) => {
            if ((params as { pageid: number }).pageid === pages[1]) {
                throw new Error('Connection lost');
            }

            return logOnline.call(logs, ws, params, account);
        });
        await expect(logs.syncSite(siteId)).rejects.toThrow();
        await expect(logs.getLogs('book', 5, siteId)).resolves.toEqual(others);
    });

    it('forgets what the site refuses, and keeps the rest when the connection breaks', async () => {
        await expect(view(999999)).rejects.toMatchObject({ errorcode: expect.any(String) });
        await expect(logs.getAllLogs(siteId)).resolves.toEqual([]);

        isOnline.mockReturnValue(false);
        await Promise.all([view(999999), view(pages[0])]);
        isOnline.mockReturnValue(true);
        demo.control.fail('cut', '*', 2);
        // An activity's own work must not wait for its views.
        await logs.syncIfNeeded('page', pages[0], siteId);
        await expect(logs.syncSite(siteId)).rejects.toThrow();
        await expect(logs.getAllLogs(siteId)).resolves.toHaveLength(2);

        demo.control.behave();
        await logs.syncSite(siteId);
        await expect(logs.getAllLogs(siteId)).resolves.toEqual([]);
        expect(sent().length).toBeGreaterThan(0);
    });
});
