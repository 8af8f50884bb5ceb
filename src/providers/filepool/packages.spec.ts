import { TestBed } from '@angular/core/testing';

import { CoreCanceledError } from '@classes/canceled-error';
import { CoreConstants, CorePackageStatus } from '@singletons/constants';
import { CoreEventsProvider } from '@providers/events';
import { CoreSharedReadings } from '@providers/shared-readings';
import { CoreSitesProvider } from '@providers/sites';
import { CoreSitesFactoryProvider } from '@providers/sites-factory';
import { provideTesting } from '@testing/providers';

import { CoreFilepoolDeletions } from './deletions';
import { CoreFilepoolPackages } from './packages';
import { filepoolSchema } from './tables';

const { DOWNLOADED, DOWNLOADING, NOT_DOWNLOADED, OUTDATED, NOT_DOWNLOADABLE } = CoreConstants;

describe('statuses of packages', () => {
    let packages: CoreFilepoolPackages;
    let events: string[];

    beforeEach(async () => {
        vi.useFakeTimers({ toFake: ['Date'], now: 1_000_700 });
        vi.spyOn(console, 'debug').mockReturnValue();
        TestBed.configureTestingModule({ providers: [provideTesting()] });
        const db = TestBed.inject(CoreSitesFactoryProvider).makeSite('s1', 'https://school.example').getDb();
        await db.createTablesFromSchema(filepoolSchema.tables!);
        vi.spyOn(TestBed.inject(CoreSitesProvider), 'getSiteDb').mockResolvedValue(db);
        packages = TestBed.inject(CoreFilepoolPackages);
        events = [];
        TestBed.inject(CoreEventsProvider).on(CoreEventsProvider.PACKAGE_STATUS_CHANGED, (data) => {
            events.push(`${data.siteId} ${data.component} ${data.componentId} ${data.status}`);
        });
    });

    afterEach(() => {
        vi.useRealTimers();
        vi.restoreAllMocks();
    });

    const store = (status: CorePackageStatus, extra?: string) => packages.storePackageStatus('s1', status, 'quiz', '7', extra);
    const read = () => packages.getPackageData('s1', 'quiz', 7);
    const wait = (seconds: number) => vi.setSystemTime(Date.now() + seconds * 1000);

    it('remember what they replaced, and when downloads started', async () => {
        await store(DOWNLOADING);
        wait(10);
        await store(DOWNLOADING);
        await store(DOWNLOADED, 'hash');
        expect(await read()).toMatchObject({ status: DOWNLOADED, previous: DOWNLOADING, downloadTime: 1000, extra: 'hash' });

        await store(DOWNLOADING);
        expect(await read()).toMatchObject({ downloadTime: 1010, previousDownloadTime: 1000, extra: 'hash' });
        expect(await packages.setPackagePreviousStatus('s1', 'quiz', 7)).toBe(DOWNLOADED);
        expect(await read()).toMatchObject({ status: DOWNLOADED, downloadTime: 1000, extra: 'hash' });

        wait(10);
        await packages.updatePackageDownloadTime('s1', 'quiz', 7);
        expect(await read()).toMatchObject({ status: DOWNLOADED, downloadTime: 1020 });
        expect(events).toEqual(
            [DOWNLOADING, DOWNLOADING, DOWNLOADED, DOWNLOADING, DOWNLOADED].map((status) => `s1 quiz 7 ${status}`),
        );
    });

    it('are as old as what a long list of downloads has read for all of them', async () => {
        await TestBed.inject(CoreSharedReadings).share('s1', async () => {
            wait(60);
            await store(DOWNLOADING);
        });
        expect(await read()).toMatchObject({ downloadTime: 1000 });
    });

    it('go back to nothing after a first download that failed, or with the files', async () => {
        await store(DOWNLOADING);
        await packages.setPackagePreviousStatus('s1', 'quiz', 7);
        expect(await read()).toMatchObject({ status: NOT_DOWNLOADED, downloadTime: null });

        await packages.storePackageStatus('s1', DOWNLOADED, 'page', 8);
        events = [];
        await packages.clearAllPackagesStatus('s1');
        expect(events.toSorted()).toEqual([`s1 page 8 ${NOT_DOWNLOADED}`, `s1 quiz 7 ${NOT_DOWNLOADED}`]);
        await expect(read()).rejects.toThrow();
    });

    it('follow each other when they come at the same time', async () => {
        await Promise.all([store(DOWNLOADING), store(DOWNLOADED), store(OUTDATED)]);
        expect(await read()).toMatchObject({ status: OUTDATED, previous: DOWNLOADED, downloadTime: 1000 });
    });

    it('say nothing of a download whose package was deleted since it began, but of the next one', async () => {
        const deletions = TestBed.inject(CoreFilepoolDeletions);
        const owner = { component: 'quiz', componentId: 7 };
        const answer = Promise.withResolvers<void>();
        const download = () =>
            deletions.untilDeleted('s1', owner, async () => {
                await store(DOWNLOADING);
                await answer.promise;
                await store(DOWNLOADED);
            });
        const deleted = download();
        await vi.waitUntil(() => events.length);
        deletions.note('s2', owner);
        deletions.note('s1', { component: 'quiz', componentId: 8 });
        deletions.note('s1', owner);
        await expect(deleted).rejects.toBeInstanceOf(CoreCanceledError);
        await packages.clearPackageStatus('s1', 'quiz', 7);
        answer.resolve();
        await packages.storePackageStatus('s1', DOWNLOADED, 'page', 8);
        expect(await read()).toMatchObject({ status: NOT_DOWNLOADED });

        await download();
        expect(await read()).toMatchObject({ status: DOWNLOADED });
    });

    it.each<[CorePackageStatus, CorePackageStatus]>([
        [DOWNLOADED, NOT_DOWNLOADED],
        [OUTDATED, NOT_DOWNLOADED],
        [DOWNLOADING, DOWNLOADING],
    ])('are corrected only where no download is running: %s becomes %s', async (before, after) => {
        // Both are asked for at once, as when a download begins while a quiz is looked at.
        await Promise.all([store(before), packages.correctPackageStatus('s1', NOT_DOWNLOADED, 'quiz', 7)]);
        expect((await read()).status).toBe(after);
    });

    it('make one status for a list: that with the most to do', () => {
        const order: CorePackageStatus[] = [NOT_DOWNLOADABLE, DOWNLOADED, DOWNLOADING, OUTDATED, NOT_DOWNLOADED];
        for (const [i, current] of order.entries()) {
            for (const [j, added] of order.entries()) {
                expect(packages.determinePackagesStatus(current, added)).toBe(order[Math.max(i, j)]);
            }
        }
        expect(packages.determinePackagesStatus('', DOWNLOADED)).toBe(DOWNLOADED);
        expect(packages.determinePackagesStatus(OUTDATED, 'unheard of' as CorePackageStatus)).toBe(OUTDATED);
    });
});
