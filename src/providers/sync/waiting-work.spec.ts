import { TestBed } from '@angular/core/testing';
import { Subject } from 'rxjs';

import { DeviceNetwork } from '@device/network';
import { CoreAppProvider } from '../app';
import { CoreConfigProvider } from '../config';
import { CoreEventsProvider } from '../events';
import { CoreSiteSilence } from '../site/silence';
import { CoreSitesProvider } from '../sites';
import { provideTesting } from '@testing/providers';

import type { CoreSyncBaseProvider } from './base-sync';
import { CoreWaitingWork } from './waiting-work';

describe('Work that waits for a connection', () => {
    const connections = new Subject<void>();
    let work: CoreWaitingWork;
    let isOnline: boolean;
    let isWifi: boolean;
    let onIdle: (run: () => void) => unknown;
    let send: ReturnType<typeof vi.fn<(siteId: string) => Promise<void>>>;
    const sent = () => send.mock.calls.map(([siteId]) => siteId).join('');

    beforeEach(() => {
        vi.stubGlobal('requestIdleCallback', (run: () => void) => void onIdle(run));
        onIdle = (run) => run();
        TestBed.configureTestingModule({
            providers: [
                provideTesting(),
                { provide: DeviceNetwork, useValue: { onConnect: () => connections } },
                {
                    provide: CoreSitesProvider,
                    useValue: { getLoggedInSitesIds: async () => ['b', 'a'], isCurrentSite: (id: string) => id === 'a' },
                },
            ],
        });
        isOnline = isWifi = true;
        const app = TestBed.inject(CoreAppProvider);
        vi.spyOn(app, 'isOnline').mockImplementation(() => isOnline);
        vi.spyOn(app, 'isWifi').mockImplementation(() => isWifi);
        vi.spyOn(TestBed.inject(CoreConfigProvider), 'isSyncOnlyOnWifi').mockResolvedValue(true);
        vi.useFakeTimers({ toFake: ['setTimeout', 'clearTimeout', 'performance'] });
        send = vi.fn().mockResolvedValue(undefined);
        work = TestBed.inject(CoreWaitingWork);
        work.add({ syncWaiting: send } as unknown as CoreSyncBaseProvider);
        work.watch();
    });

    afterEach(() => {
        vi.useRealTimers();
        vi.restoreAllMocks();
        vi.unstubAllGlobals();
    });

    it('of the open account goes first when people come back, and that of others does not hold up what they do', async () => {
        const idle = vi.fn<(run: () => void) => void>();
        onIdle = idle;
        document.dispatchEvent(new Event('visibilitychange'));
        await vi.advanceTimersByTimeAsync(0);
        expect(sent()).toBe('a');
        idle.mock.calls[0][0]();
        await vi.advanceTimersByTimeAsync(0);
        expect(sent()).toBe('ab');
    });

    it('leaves with the connection, and one account does not wait for another', async () => {
        isOnline = false;
        await vi.advanceTimersByTimeAsync(10000);
        expect(sent()).toBe('');

        // The site of the first account never answers.
        send.mockImplementation((siteId) => (siteId === 'a' ? new Promise(() => undefined) : Promise.resolve()));
        isOnline = true;
        connections.next();
        await vi.advanceTimersByTimeAsync(0);
        connections.next();
        await vi.advanceTimersByTimeAsync(0);
        expect(sent()).toBe('abb');
    });

    it('is tried again in growing steps, and also sends what came while it was under way', async () => {
        send.mockRejectedValue(new Error('Lost'));
        await vi.advanceTimersByTimeAsync(5000);
        expect(sent()).toBe('ab');
        await vi.advanceTimersByTimeAsync(9999);
        expect(sent()).toBe('ab');
        await vi.advanceTimersByTimeAsync(1);
        expect(sent()).toBe('abab');

        const first = Promise.withResolvers<void>();
        send.mockReset().mockReturnValueOnce(first.promise).mockResolvedValue(undefined);
        const sending = work.execute('a', true);
        void work.execute('a', true);
        first.resolve();
        await sending;
        expect(sent()).toBe('aa');
    });

    it('leaves soon after what was sent before the connection was back proves lost, however often it failed before', async () => {
        send.mockRejectedValue(new Error('Lost'));
        await vi.advanceTimersByTimeAsync(160000);
        const lost = Promise.withResolvers<void>();
        send.mockReset().mockReturnValue(lost.promise);
        connections.next();
        await vi.advanceTimersByTimeAsync(15000);
        lost.reject(new Error('Lost'));
        send.mockReset().mockResolvedValue(undefined);
        await vi.advanceTimersByTimeAsync(10000);
        expect(sent()).toBe('ab');
    });

    it('is tried ever more seldom also when the site answers all but that', async () => {
        const { returned } = TestBed.inject(CoreSiteSilence);
        send.mockImplementation(async () => {
            returned.next('');
            await new Promise((resolve) => setTimeout(resolve, 100));
            throw new Error('Lost');
        });
        await vi.advanceTimersByTimeAsync(300000);
        expect(send.mock.calls.length).toBeGreaterThan(6);
        expect(send.mock.calls.length).toBeLessThan(16);
    });

    it('leaves soon after the site has returned, also if it failed once more just before that', async () => {
        const { returned } = TestBed.inject(CoreSiteSilence);
        send.mockRejectedValue(new Error('Lost'));
        // It is tried after 5, 15, 35 and 75 seconds.
        await vi.advanceTimersByTimeAsync(76000);
        send.mockReset().mockResolvedValue(undefined);
        returned.next('');
        await vi.advanceTimersByTimeAsync(4000);
        expect(sent()).toBe('ab');
    });

    it('leaves soon after the user has logged in anew, however often it failed before', async () => {
        send.mockRejectedValue(new Error('The session has ended'));
        await vi.advanceTimersByTimeAsync(40000);
        send.mockReset().mockResolvedValue(undefined);
        TestBed.inject(CoreEventsProvider).trigger(CoreEventsProvider.LOGIN, {}, 'a');
        await vi.advanceTimersByTimeAsync(5000);
        expect(sent()).toBe('a');
    });

    it('waits for a connection that the user allows, unless the user asks for it', async () => {
        isWifi = false;
        await vi.advanceTimersByTimeAsync(5000);
        expect(sent()).toBe('');
        await work.execute('b', true);
        expect(sent()).toBe('b');
    });
});
