import { TestBed } from '@angular/core/testing';

import { CoreAppProvider } from '@providers/app';
import { CoreWaitingWork } from '@providers/sync/waiting-work';
import { CoreWSError } from '@providers/ws';
import { logIn, RunningDemoSite, startDemoSite } from '@testing/demo-site';
import { provideTesting } from '@testing/providers';

import { CoreUserModule } from '../user.module';
import { CoreUserOfflineProvider } from './offline';
import { CoreUserPreferences } from './preferences';
import { CoreUserSyncProvider } from './sync';

const NAME = 'block_myoverview_user_sort_preference';

describe('CoreUserPreferences', () => {
    let demo: RunningDemoSite;
    let preferences: CoreUserPreferences;
    let offline: CoreUserOfflineProvider;
    let isOnline: boolean;
    let siteId: string;

    const readOnline = async () => {
        await preferences.invalidate(NAME);

        return preferences.getOnline(NAME);
    };

    beforeAll(async () => void (demo = await startDemoSite({ port: 0, quiet: true })));
    afterAll(() => demo.close());

    beforeEach(async () => {
        demo.control.reset();
        TestBed.configureTestingModule({ imports: [CoreUserModule], providers: [provideTesting()] });
        isOnline = true;
        vi.spyOn(TestBed.inject(CoreAppProvider), 'isOnline').mockImplementation(() => isOnline);
        preferences = TestBed.inject(CoreUserPreferences);
        offline = TestBed.inject(CoreUserOfflineProvider);
        siteId = await logIn(demo.url);
        await preferences.set(NAME, 'title');
    });

    afterEach(() => vi.restoreAllMocks());

    it('keeps a change made offline, and sends it later', async () => {
        isOnline = false;
        await preferences.set(NAME, 'lastaccessed');
        await expect(preferences.get(NAME)).resolves.toBe('lastaccessed');
        isOnline = true;
        await expect(preferences.get(NAME)).resolves.toBe('lastaccessed');
        await expect(readOnline()).resolves.toBe('title');

        await TestBed.inject(CoreWaitingWork).execute(siteId, true);
        await expect(readOnline()).resolves.toBe('lastaccessed');
        await expect(offline.getChangedPreferences()).resolves.toEqual([]);
    });

    it('forgets a change that the site refuses, and one that the site has overtaken', async () => {
        const update = vi.spyOn(preferences, 'update').mockRejectedValue(CoreWSError.refused('No'));
        await expect(preferences.set(NAME, 'nonsense')).rejects.toThrow('No');
        await expect(preferences.get(NAME)).resolves.toBe('title');

        isOnline = false;
        await preferences.set(NAME, 'nonsense');
        isOnline = true;
        await expect(TestBed.inject(CoreUserSyncProvider).syncPreferencesFunc()).resolves.toEqual(['No']);
        await expect(preferences.get(NAME)).resolves.toBe('title');
        update.mockRestore();

        isOnline = false;
        await preferences.set(NAME, 'old');
        isOnline = true;
        await preferences.update([{ type: NAME, value: 'new' }]);
        await preferences.invalidate(NAME);
        await TestBed.inject(CoreUserSyncProvider).syncPreferencesFunc();
        await expect(preferences.get(NAME)).resolves.toBe('new');
    });

    it('does not let an older change wipe a newer one', async () => {
        const answer = Promise.withResolvers<void>();
        vi.spyOn(preferences, 'update').mockReturnValueOnce(answer.promise);
        const first = preferences.set(NAME, 'first');
        isOnline = false;
        await preferences.set(NAME, 'second');
        answer.resolve();
        await first;
        await expect(offline.getPreference(NAME)).resolves.toMatchObject({ value: 'second', onlinevalue: 'first' });
    });

    it.each([
        ['reading', () => preferences.get(NAME)],
        ['sending what waited', () => TestBed.inject(CoreUserSyncProvider).syncPreferencesFunc()],
    ])('keeps what the user changes during %s', async (_what, run) => {
        isOnline = false;
        await preferences.set(NAME, 'waiting');
        isOnline = true;
        const answer = Promise.withResolvers<string>();
        const ask = vi.spyOn(preferences, 'getOnline').mockReturnValueOnce(answer.promise);
        const running = run();
        await vi.waitUntil(() => ask.mock.calls.length);
        isOnline = false;
        await preferences.set(NAME, 'latest');
        answer.resolve('from elsewhere');
        await running;
        await expect(offline.getPreference(NAME)).resolves.toMatchObject({ value: 'latest', onlinevalue: 'title' });
    });
});
