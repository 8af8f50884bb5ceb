import { TestBed } from '@angular/core/testing';
import { PopoverController } from '@ionic/angular/popover-controller';

import { CoreUserProvider } from '@core/user/providers/user';
import { CoreEventsProvider } from '@providers/events';
import { CoreSyncProvider } from '@providers/sync';
import { CoreDomUtilsProvider } from '@providers/utils/dom';
import { logIn, startDemoSite } from '@testing/demo-site';
import { setOnline } from '@testing/network';
import { provideTesting } from '@testing/providers';
import { useTexts } from '@testing/texts';

import { CoreRatingRateComponent } from './components/rate/rate';
import { CoreRatingProvider } from './providers/rating';
import { CoreRatingOfflineProvider, CoreRatingOfflineRecord } from './providers/rating-offline';
import { CoreRatingSyncProvider } from './providers/rating-sync';
import type { CoreRatingInfo } from './providers/records';

describe('Ratings', () => {
    let site: Awaited<ReturnType<typeof startDemoSite>>;
    let ratings: CoreRatingProvider;
    let offline: CoreRatingOfflineProvider;
    let row: CoreRatingOfflineRecord;
    const told = vi.fn();

    const filter = { component: 'mod_forum', ratingArea: 'post' };
    const waiting = async () => (await offline.getRatings(filter)).map(({ itemid, rating }) => [itemid, rating]);

    beforeEach(async () => {
        told.mockReset();
        site = await startDemoSite({ port: 0, quiet: true });
        TestBed.configureTestingModule({ providers: [provideTesting(), { provide: PopoverController, useValue: {} }] });
        await logIn(site.url, 'teacher');
        ratings = TestBed.inject(CoreRatingProvider);
        offline = TestBed.inject(CoreRatingOfflineProvider);
        TestBed.inject(CoreEventsProvider).on(CoreRatingProvider.AGGREGATE_CHANGED_EVENT, told);
        row = {
            component: 'mod_forum',
            ratingarea: 'post',
            contextlevel: 'module',
            instanceid: site.control.findModule('What did you find?'),
            itemid: 501,
            itemsetid: 50,
            courseid: 2,
            scaleid: 5,
            rating: 4,
            rateduserid: 2,
            aggregation: CoreRatingProvider.AGGREGATE_AVERAGE,
            shown: null,
        };
    });

    afterEach(() => site.close());

    it('wait for a connection, one for each item, and then show in what is stored', async () => {
        const sync = TestBed.inject(CoreRatingSyncProvider);
        const keys = vi.fn(() => ['posts']);
        sync.registerPlace('mod_forum', { getKeys: keys, read: async () => ({}) });
        setOnline(false);
        expect(await ratings.addRating(row)).toBeNull();
        await ratings.addRating({ ...row, rating: 2 });
        await ratings.addRating({ ...row, itemid: 502, itemsetid: 0 });
        expect(await waiting()).toEqual([
            [501, 2],
            [502, 4],
        ]);
        expect(await offline.hasRatings({ ...filter, itemSetId: 7 })).toBe(false);
        expect(await offline.getItemSets({ ...filter, itemSetId: 0 })).toMatchObject([{ itemSetId: 0, courseId: 2 }]);

        setOnline(true);
        const results = await sync.syncRatings(filter);
        expect(results.map(({ updated, warnings }) => [updated, warnings])).toEqual([
            [true, []],
            [true, []],
        ]);
        expect(await waiting()).toEqual([]);
        expect(keys).toHaveBeenCalledTimes(2);
        expect(told).toHaveBeenCalledWith(expect.objectContaining({ itemId: 501, aggregate: '2', count: 1 }));
        const item = { contextLevel: 'module', instanceId: row.instanceid, itemId: 501, ...filter };
        expect(await ratings.getItemRatings(item, 5)).toMatchObject([{ rating: '2' }]);
    });

    it('that the site refuses fail, and leave an earlier one waiting', async () => {
        setOnline(false);
        await ratings.addRating(row);
        setOnline(true);

        await expect(ratings.addRating({ ...row, rating: 9 })).rejects.toThrow('outside of the scale');
        expect([await waiting(), told.mock.calls]).toEqual([[[501, 4]], []]);
    });

    it('that a site refuses later are given back with their mark, and with whom it was for', async () => {
        useTexts();
        const sync = TestBed.inject(CoreRatingSyncProvider);
        const scales = [{ id: 5, isnumeric: false, max: 9, items: [{ value: 9, name: 'Very good' }] }];
        const ratinginfo = { component: 'mod_forum', ratingarea: 'post', scales };
        sync.registerPlace('mod_forum', { getKeys: () => [], read: async () => ({ ratinginfo }) });
        setOnline(false);
        await ratings.addRating({ ...row, rating: 9 });
        setOnline(true);
        await sync.syncRatings(filter);
        const [{ text }] = await TestBed.inject(CoreSyncProvider).getRefusedWork(CoreRatingSyncProvider.COMPONENT, {
            activityId: row.instanceid,
        });
        const { fullname } = await TestBed.inject(CoreUserProvider).getProfile(row.rateduserid, row.courseid);
        expect(text).toContain(`${fullname}: Very good`);
    });

    const getInfo = (rating: number | null = null): CoreRatingInfo => ({
        component: 'mod_forum',
        ratingarea: 'post',
        scales: [{ id: 5, isnumeric: true, max: 5 }],
        ratings: [{ itemid: 501, canrate: true, canviewaggregate: true, rating, aggregatestr: '', count: 0 }],
    });
    const show = () => {
        const fixture = TestBed.createComponent(CoreRatingRateComponent);
        const inputs = { itemId: 501, itemSetId: 50, instanceId: row.instanceid, courseId: 2, scaleId: 5, userId: 2 };
        Object.entries({ ...inputs, aggregateMethod: 1, ratingInfo: getInfo() }).forEach(([name, value]) =>
            fixture.componentRef.setInput(name, value),
        );
        fixture.autoDetectChanges();

        return fixture;
    };

    it('that wait stay on screen when the site is asked again', async () => {
        setOnline(false);
        await ratings.addRating(row);
        const fixture = show();
        const element = fixture.nativeElement as HTMLElement;
        await vi.waitUntil(() => element.textContent.includes('4'));

        fixture.componentRef.setInput('ratingInfo', getInfo());
        await fixture.whenStable();
        await vi.waitUntil(() => element.textContent.includes('4'));
    });

    it('are not said to wait when they turn out to be there', async () => {
        const given = { getKeys: () => [], read: async () => ({ ratinginfo: getInfo(4) }) };
        TestBed.inject(CoreRatingSyncProvider).registerPlace('mod_forum', given);
        const toast = vi.spyOn(TestBed.inject(CoreDomUtilsProvider), 'showToast').mockReturnValue(undefined as never);
        const { componentInstance } = show();
        site.control.fail('truncated', 'core_rating_add_rating', 1);
        await componentInstance['userRatingChanged'](4);
        expect(toast).toHaveBeenCalledTimes(1);
        await componentInstance['userRatingChanged'](4);
        expect([toast.mock.calls.length, await waiting()]).toEqual([1, []]);
    });

    it.each([
        ['goes', null, true],
        ['goes', 2, true],
        ['gives way', 5, false],
    ])('given without a connection %s where the site has %s by then', async (_fate, onSite, isSent) => {
        const sync = TestBed.inject(CoreRatingSyncProvider);
        const [entry] = getInfo(onSite).ratings!;
        const ratinginfo = { ...getInfo(), ratings: [entry, { ...entry, itemid: 502 }] };
        sync.registerPlace('mod_forum', { getKeys: () => [], read: async () => ({ ratinginfo }) });
        vi.spyOn(TestBed.inject(CoreDomUtilsProvider), 'showToast').mockReturnValue(undefined as never);
        const { componentInstance } = show();
        setOnline(false);
        await componentInstance['userRatingChanged'](4);
        await componentInstance['userRatingChanged'](2);
        // What a script of the site has kept.
        await offline.addRating({ ...row, itemid: 502 });
        setOnline(true);
        const [{ warnings }] = await sync.syncRatings(filter);
        expect([warnings.length, await waiting()]).toEqual([isSent ? 0 : 1, []]);
        const getMarks = async (itemId: number) =>
            (await ratings.getItemRatings({ contextLevel: 'module', instanceId: row.instanceid, itemId, ...filter }, 5)).map(
                ({ rating }) => rating,
            );
        expect([await getMarks(501), await getMarks(502)]).toEqual([isSent ? ['2'] : [], ['4']]);
    });

    it('of several answers are joined, the later ones first', () => {
        const info = (id: number, count: number): CoreRatingInfo => ({
            component: `c${count}`,
            ratingarea: 'post',
            scales: [{ id: 5, isnumeric: true, max: count }],
            ratings: [{ itemid: id, canrate: true, canviewaggregate: true, rating: null, aggregatestr: '', count }],
        });
        const joined = ratings.mergeRatingInfos([null, info(20, 1), info(3, 2), info(20, 3)]);

        expect(joined).toMatchObject({
            component: 'c1',
            scales: [{ max: 3 }],
            ratings: [{ itemid: 3 }, { itemid: 20, count: 3 }],
        });
        expect(ratings.mergeRatingInfos([null])).toBeNull();
    });
});
