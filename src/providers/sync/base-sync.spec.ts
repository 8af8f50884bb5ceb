import { Service } from '@angular/core';
import { TestBed } from '@angular/core/testing';

import { CoreAppProvider } from '../app';
import { CoreDbProvider } from '../db';
import { CoreEventsProvider } from '../events';
import { CoreSitesProvider } from '../sites';
import { CoreSyncProvider } from '../sync';
import { syncSchema } from './tables';
import { CoreUtilsProvider } from '../utils/utils';
import { provideTesting } from '@testing/providers';

import { CoreSyncBaseProvider } from './base-sync';

@Service()
class TestSync extends CoreSyncBaseProvider {
    constructor() {
        super('TestSync', 'test');
    }
}

describe('CoreSyncBaseProvider', () => {
    let sync: TestSync;
    let registry: CoreSyncProvider;

    beforeEach(async () => {
        vi.spyOn(console, 'debug').mockReturnValue();
        TestBed.configureTestingModule({
            providers: [
                provideTesting(),
                {
                    provide: CoreSitesProvider,
                    useFactory: (databases: CoreDbProvider) => ({
                        getCurrentSiteId: () => 'a',
                        getSiteDb: async (siteId = 'a') => databases.getDB(`Site-${siteId}`),
                        getLoggedInSitesIds: async () => ['a', 'b'],
                        registerSiteSchema: async () => undefined,
                    }),
                    deps: [CoreDbProvider],
                },
            ],
        });
        sync = TestBed.inject(TestSync);
        registry = TestBed.inject(CoreSyncProvider);
        await TestBed.inject(CoreDbProvider)
            .getDB('Site-a')
            .createTablesFromSchema(syncSchema.tables ?? []);
    });

    afterEach(() => {
        vi.useRealTimers();
        vi.restoreAllMocks();
    });

    it('blocks an item until all who block it let go, or its account logs out', () => {
        registry.blockOperation('scorm', 1, 'player');
        registry.blockOperation('scorm', 1);
        registry.blockOperation('scorm', 1, 'player', 'b');
        registry.unblockOperation('scorm', 1, 'player');
        expect(registry.isBlocked('scorm', 1)).toBe(true);
        registry.unblockOperation('scorm', 1);
        expect([registry.isBlocked('scorm', 1), registry.isBlocked('scorm', 1, 'b')]).toEqual([false, true]);

        registry.blockOperation('scorm', 1);
        TestBed.inject(CoreEventsProvider).trigger(CoreEventsProvider.LOGOUT, {}, 'b');
        expect([registry.isBlocked('scorm', 1), registry.isBlocked('scorm', 1, 'b')]).toEqual([true, false]);
    });

    it('remembers when an item was synchronised, and its warnings, each without losing the other', async () => {
        expect([await sync.getSyncTime(1), await sync.isSyncNeeded(1), await sync.getSyncWarnings(1)]).toEqual([0, true, []]);
        expect(await sync.getReadableSyncTime(1)).toBe('core.never');

        await sync.setSyncWarnings(1, ['careful']);
        await sync.setSyncTime(1);
        expect([await sync.isSyncNeeded(1), await sync.getSyncWarnings(1)]).toEqual([false, ['careful']]);
        await sync.setSyncWarnings(1, []);
        expect([await sync.isSyncNeeded(1), await sync.getSyncWarnings(1)]).toEqual([false, []]);

        const now = Date.now();
        vi.useFakeTimers({ toFake: ['Date'], now: now + sync.syncInterval + 1000 });
        expect(await sync.isSyncNeeded(1)).toBe(true);
        // The clock was set back.
        vi.setSystemTime(now - 1000000);
        expect(await sync.isSyncNeeded(1)).toBe(true);

        // A full device may have no room for it.
        vi.spyOn(registry, 'updateSyncRecord').mockRejectedValue(new Error('Full'));
        await sync.setSyncTime(2);
        expect([await sync.isSyncNeeded(2), await sync.getSyncTime(2, 'b')]).toEqual([false, 0]);
    });

    it('runs for every account that is logged in, and not at all without a connection', async () => {
        const isOnline = vi.spyOn(TestBed.inject(CoreAppProvider), 'isOnline').mockReturnValue(true);
        const run = vi.fn(async (siteId: string, _force: boolean) => {
            if (siteId === 'a') {
                throw new Error('Broken');
            }
        });

        await expect(sync.syncOnSites('tests', run, [true])).rejects.toThrow('Broken');
        expect(run.mock.calls).toEqual([
            ['a', true],
            ['b', true],
        ]);

        isOnline.mockReturnValue(false);
        await expect(sync.syncOnSites('tests', run, [true], 'b')).rejects.toBeUndefined();
        expect(run).toHaveBeenCalledTimes(2);
    });

    // What decides whether a learner's work is dropped or kept.
    it.each([
        ['the site refused it', { errorcode: 'nopermission', message: 'No' }, true],
        ['the site warned about it', { warningcode: 'cannotsave' }, true],
        ['the session ended', { errorcode: 'invalidtoken' }, false],
        ['the token expired', { errorcode: 'accessexception', message: 'Invalid token - token expired' }, false],
        ['the token expired in another language', { errorcode: 'accessexception', message: 'Kein Zugriff' }, false],
        ['the site is in maintenance', { errorcode: 'sitemaintenance' }, false],
        ['there was no connection', { message: 'No connection' }, false],
        ['the app is broken', new TypeError('x is undefined'), false],
        ['nobody knows why', undefined, false],
    ])('when %s, decides what becomes of the work', (_, error, isRefusal) => {
        expect(sync.isRefusal(error)).toBe(isRefusal);
    });

    it('takes for refused what the site answered without doing it, but never a lost connection', () => {
        const utils = TestBed.inject(CoreUtilsProvider);

        expect(sync.isRefusal(utils.createFakeWSError(''))).toBe(true);
        expect(sync.isRefusal(utils.createFakeWSError({ message: 'No connection' }))).toBe(false);
    });
});
