import { TestBed } from '@angular/core/testing';
import { Platform } from '@ionic/angular/platform';
import { Subject } from 'rxjs';

import { DeviceNetwork } from '@device/network';
import { CoreConstants } from '@singletons/constants';
import { provideTesting } from '@testing/providers';

import { CoreAppProvider } from './app';
import { CoreConfigProvider } from './config';
import { CoreCronDelegate, CoreCronHandler } from './cron';

const MINUTE = 60000;

describe('CoreCronDelegate', () => {
    const connections = new Subject<void>();
    let cron: CoreCronDelegate;
    let app: CoreAppProvider;
    const runs: unknown[][] = [];
    const handler = (name: string, more: Partial<CoreCronHandler> = {}): CoreCronHandler => ({
        name,
        execute: (...args) => void runs.push([name, ...args]),
        getInterval: () => 5 * MINUTE,
        ...more,
    });
    /** Lets time pass, and everything come to an end that does not wait for a timer. */
    const pass = async (time: number) => {
        await vi.advanceTimersByTimeAsync(time);
        for (let turn = 0; turn < 50; turn++) {
            await Promise.resolve();
        }
        await vi.advanceTimersByTimeAsync(1);
    };
    const count = (name: string) => runs.filter(([ran]) => ran === name).length;

    beforeEach(async () => {
        runs.length = 0;
        TestBed.configureTestingModule({
            providers: [
                provideTesting(),
                { provide: DeviceNetwork, useValue: { onConnect: () => connections, onDisconnect: () => connections } },
            ],
        });
        app = TestBed.inject(CoreAppProvider);
        await TestBed.inject(CoreConfigProvider).set(CoreConstants.SETTINGS_SYNC_ONLY_ON_WIFI, 0);
        vi.useFakeTimers({ toFake: ['setTimeout', 'clearTimeout', 'Date'] });
        cron = TestBed.inject(CoreCronDelegate);
    });

    afterEach(() => {
        vi.useRealTimers();
        vi.restoreAllMocks();
    });

    it('runs a new handler at once and then after each interval, counting over a restart', async () => {
        cron.register(handler('a'));
        cron.register(handler('a', { execute: () => runs.push(['second']) }));
        await pass(0);
        expect(runs).toEqual([['a', undefined, false]]);

        await pass(4 * MINUTE);
        expect(count('a')).toBe(1);
        await pass(MINUTE);
        expect(count('a')).toBe(2);

        await cron.setHandlerLastExecutionTime('b', Date.now() - 2 * MINUTE);
        // The clock was set back since this one ran.
        await cron.setHandlerLastExecutionTime('c', Date.now() + 600 * MINUTE);
        cron.register(handler('b'));
        cron.register(handler('c'));
        await pass(MINUTE);
        expect([count('b'), count('c')]).toEqual([0, 1]);
        await pass(2 * MINUTE);
        expect(count('b')).toBe(1);
    });

    it('does at once what became due while the device slept, when somebody is back', async () => {
        cron.register(handler('a'));
        cron.register(handler('rare', { getInterval: () => 600 * MINUTE }));
        await pass(0);
        vi.setSystemTime(Date.now() + 480 * MINUTE);
        await pass(0);
        expect([count('a'), count('rare')]).toEqual([1, 1]);
        const { resume } = TestBed.inject(Platform);
        resume.next();
        resume.next();
        await pass(0);
        expect([count('a'), count('rare')]).toEqual([2, 1]);
        await pass(5 * MINUTE);
        expect(count('a')).toBe(3);
    });

    it('tries again soon after a failure, and does not let a stuck run hold up the others', async () => {
        const failing = vi.fn(() => Promise.reject(new Error()));
        cron.register(handler('failing', { execute: failing, getInterval: () => 600 * MINUTE }));
        cron.register(handler('stuck', { execute: () => new Promise(() => undefined) }));
        cron.register(handler('next'));
        await pass(0);
        expect([failing.mock.calls.length, count('next')]).toEqual([1, 0]);

        await pass(CoreCronDelegate.MAX_TIME_PROCESS);
        expect([failing.mock.calls.length, count('next')]).toEqual([2, 1]);
        expect(await cron.getHandlerLastExecutionTime('failing')).toBe(0);
        expect(await cron.getHandlerLastExecutionTime('stuck')).toBeGreaterThan(0);
    });

    it('waits for the network, and for Wi-Fi where the user wants that', async () => {
        const isOnline = vi.spyOn(app, 'isOnline').mockReturnValue(false);
        const isWifi = vi.spyOn(app, 'isWifi').mockReturnValue(false);
        cron.register(handler('sync'));
        await pass(60 * MINUTE);
        expect(runs).toEqual([]);

        isOnline.mockReturnValue(true);
        connections.next();
        await pass(0);
        expect(count('sync')).toBe(1);

        await TestBed.inject(CoreConfigProvider).set(CoreConstants.SETTINGS_SYNC_ONLY_ON_WIFI, 1);
        cron.register(handler('other', { isSync: () => false }));
        await pass(9 * MINUTE);
        expect([count('sync'), count('other')]).toEqual([1, 2]);

        await cron.forceSyncExecution('site');
        expect(runs.at(-1)).toEqual(['sync', 'site', true]);

        isWifi.mockReturnValue(true);
        await pass(5 * MINUTE);
        expect(count('sync')).toBe(3);
    });
});
