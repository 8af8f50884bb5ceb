import { TestBed } from '@angular/core/testing';

import { CoreApp } from '@providers/app';
import { WS_CACHE_TABLE } from '@providers/site/table-names';
import { CoreSitesProvider } from '@providers/sites';
import { logIn, RunningDemoSite, startDemoSite } from '@testing/demo-site';
import { provideTesting } from '@testing/providers';

import { getMidnight, groupByDay } from './classes/days';
import { AddonBlockTimelinePages } from './classes/pages';
import { AddonBlockTimelineEvent, AddonBlockTimelinePage, AddonBlockTimelineProvider } from './providers/timeline';

const event = (id: number, timesort = id): AddonBlockTimelineEvent => ({ id, name: `Event ${id}`, timesort, url: '' });

describe('The days of the timeline', () => {
    it('begin at local midnights: what is due today is not overdue, and the last day is outside', () => {
        const now = new Date(2026, 2, 28, 15, 30).getTime();
        const midnights = [-1, 0, 1, 2, 7].map((day) => getMidnight(day, now));
        expect(midnights.map((time) => new Date(time * 1000).getHours())).toEqual([0, 0, 0, 0, 0]);

        const [yesterday, today, , , end] = midnights;
        const events = [event(5, today + 60), event(1, yesterday), event(2, today - 1), event(3, today), event(4, end)];
        const show = (from: number, to?: number) =>
            groupByDay(events, { from, to }, now).map(({ isOverdue, isToday, events: ofDay }) => [
                isOverdue,
                isToday,
                ...ofDay.map(({ id }) => id),
            ]);
        expect(show(0, 7)).toEqual([[false, true, 5, 3]]);
        expect(show(-14, 0)).toEqual([[true, false, 1, 2]]);
        expect(show(-14)).toEqual([
            [true, false, 1, 2],
            [false, true, 5, 3],
            [false, false, 4],
        ]);
    });
});

describe('The pages of the timeline', () => {
    it('come one at a time, and not any more once the list began anew', async () => {
        const asked: (number | undefined)[] = [];
        const answers: PromiseWithResolvers<AddonBlockTimelinePage>[] = [];
        const pages = new AddonBlockTimelinePages((after) => {
            asked.push(after);
            answers.push(Promise.withResolvers());

            return answers.at(-1)!.promise;
        });
        const ids = () => pages.events().map(({ id }) => id);
        pages.restart({ events: [event(1), event(2)], canLoadMore: 2 });
        const loads = [pages.loadMore(), pages.loadMore()];
        answers[0].resolve({ events: [event(2), event(3)], canLoadMore: 3 });
        await Promise.all(loads);
        expect([asked, ids()]).toEqual([[2], [1, 2, 3]]);

        const late = pages.loadMore();
        pages.restart({ events: [event(9)], canLoadMore: 9 });
        answers[1].resolve({ events: [event(4)] });
        await late;
        expect([ids(), pages.canLoadMore(), pages.isLoading()]).toEqual([[9], 9, false]);

        const failing = pages.loadMore();
        answers[2].reject(new Error('No.'));
        await expect(failing).rejects.toThrow('No.');
        expect([ids(), pages.canLoadMore(), pages.hasFailed()]).toEqual([[9], 9, true]);
    });

    it('stay when the first one comes anew, without what is gone from it', () => {
        const pages = new AddonBlockTimelinePages(async () => ({ events: [] }));
        pages.restart({ events: [1, 2, 3, 4].map((id) => event(id)), canLoadMore: 4 });
        const show = (page: AddonBlockTimelinePage) => {
            pages.renew(page);

            return [pages.events().map(({ id }) => id), pages.canLoadMore()];
        };
        expect(show({ events: [event(0), event(2)], canLoadMore: 2 })).toEqual([[0, 2, 3, 4], 4]);
        expect(show({ events: [event(2), event(3)] })).toEqual([[2, 3], undefined]);
    });
});

describe('AddonBlockTimelineProvider', () => {
    let site: RunningDemoSite;
    let timeline: AddonBlockTimelineProvider;

    beforeAll(async () => void (site = await startDemoSite({ port: 0, quiet: true })));
    afterAll(() => site.close());
    beforeEach(async () => {
        TestBed.configureTestingModule({ providers: provideTesting() });
        timeline = TestBed.inject(AddonBlockTimelineProvider);
        await logIn(site.url, 'collector');
    });

    it('reads 500 events page by page, each once', async () => {
        const ids: number[] = [];
        let after: number | undefined;
        do {
            const page = await timeline.getActionEventsByTimesort(after);
            ids.push(...page.events.map(({ id }) => id));
            after = page.canLoadMore;
        } while (after);
        expect(ids).toHaveLength(500);
        expect(new Set(ids).size).toBe(500);
    });

    it('still knows without a connection what is due, by date and by course, and keeps one answer of each', async () => {
        const read = async () => [
            (await timeline.getActionEventsByTimesort()).events.length,
            (await timeline.getActionEventsByCourses([1002]))[1002]?.events.length,
        ];
        vi.useFakeTimers({ toFake: ['Date'] });
        const online = await read();
        vi.setSystemTime(Date.now() + 3_600_000);
        await read();
        vi.setSystemTime(Date.now() + 3_600_000);
        CoreApp.instance.forceOffline = true;
        expect(await read()).toEqual(online);
        vi.useRealTimers();

        const db = await TestBed.inject(CoreSitesProvider).getSiteDb();
        const rows = await db.getAllRecords<{ key: string }>(WS_CACHE_TABLE);
        expect(rows.filter(({ key }) => key?.startsWith('myoverview:'))).toHaveLength(2);
    });
});
