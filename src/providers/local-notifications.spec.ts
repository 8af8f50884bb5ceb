import { TestBed } from '@angular/core/testing';

import { BrowserLocalNotifications } from '@core/platform/classes/local-notifications';
import { completeNotification, parseInterval } from '@core/platform/classes/notification-properties';
import { DeviceInformation } from '@device/information';
import { DeviceLocalNotification } from '@device/local-notifications';
import { provideTesting } from '@testing/providers';

import { CoreAppProvider } from './app';
import { CoreEventsProvider } from './events';
import { CoreLocalNotificationsProvider } from './local-notifications';
import { CoreLocalNotificationsProviderForScripts } from './local-notifications-for-scripts';

const MINUTE = 60000;
const DAY = 86400000;

describe('CoreLocalNotificationsProvider', () => {
    let notifications: CoreLocalNotificationsProvider;
    let device: BrowserLocalNotifications;
    let shown: string[];
    /** Lets time pass, and everything come to an end that does not wait for a timer. */
    const pass = async (time: number) => {
        // Only the last minutes are lived through: the app looks at the clock in each, which takes a test longer than all others.
        const last = Math.min(time, 2 * MINUTE);
        vi.setSystemTime(Date.now() + time - last);
        await vi.advanceTimersByTimeAsync(last);
        for (let turn = 0; turn < 100; turn++) {
            await Promise.resolve();
        }
        await vi.advanceTimersByTimeAsync(1);
    };
    const remind = (id: number, at: number, siteId = 'a', until?: number) =>
        notifications.schedule({ id, title: `${siteId}${id}`, text: 'Soon', trigger: { at }, until }, 'calendar', siteId);
    const getScheduled = async () => (await device.getAllScheduled()).map(({ title }) => title);

    beforeEach(async () => {
        vi.spyOn(console, 'debug').mockReturnValue();
        shown = [];
        vi.stubGlobal(
            'Notification',
            class {
                static permission = 'granted';
                constructor(title: string) {
                    shown.push(title);
                }
            },
        );
        TestBed.configureTestingModule({ providers: [provideTesting()] });
        // The engine needs real time to load.
        await TestBed.inject(CoreAppProvider).getDB().tableExists('schema_versions');
        vi.useFakeTimers({ toFake: ['setTimeout', 'clearTimeout', 'Date'] });
        notifications = TestBed.inject(CoreLocalNotificationsProvider);
        device = TestBed.inject(BrowserLocalNotifications);
        await pass(0);
    });

    afterEach(() => {
        vi.useRealTimers();
        vi.unstubAllGlobals();
        vi.restoreAllMocks();
    });

    it('gives every item of every feature and account an id of its own, which a phone can take', async () => {
        const items = ['a', 'b', 'c'].flatMap((site) =>
            ['calendar', 'push'].flatMap((component) => [1, 2, 130000].map((id) => [id, component, site] as const)),
        );
        const getIds = () => Promise.all(items.map((item) => notifications.getUniqueNotificationId(...item)));
        const ids = await getIds();

        expect(new Set(ids).size).toBe(items.length);
        expect(Math.max(...ids)).toBeLessThan(2 ** 31);
        expect(await getIds()).toEqual(ids);

        await TestBed.inject(CoreLocalNotificationsProviderForScripts).updateComponentName('push', 'pushes');
        expect(await notifications.getUniqueNotificationId(2, 'pushes', 'a')).toBe(ids[4]);
    });

    it('shows a reminder once for each time that it is set to, even a month ahead, and tells its feature', async () => {
        const events: unknown[] = [];
        notifications.registerObserver('trigger', 'calendar', (data) => events.push(data));
        notifications.registerObserver('trigger', 'other', (data) => events.push(data)).off();
        const at = Date.now() + 30 * DAY;
        await remind(1, at);
        await pass(29 * DAY);
        expect(shown).toEqual([]);

        await pass(DAY);
        expect(shown).toEqual(['a1']);
        expect(events).toEqual([{ component: 'calendar', siteId: 'a' }]);

        await remind(1, at);
        await pass(DAY);
        expect(shown).toEqual(['a1']);

        await remind(1, Date.now() + 1000);
        await pass(1000);
        expect(shown).toEqual(['a1', 'a1']);
    });

    it('shows what came due while the device slept as soon as it is awake, or people look at the page, but not what is over', async () => {
        const scheduled = vi.fn();
        device.on('schedule').subscribe(scheduled);
        await remind(1, Date.now() + 20 * DAY);
        await remind(2, Date.now() + 21 * DAY);
        await remind(3, Date.now() + 18 * DAY, 'a', Date.now() + 19 * DAY);
        await remind(4, Date.now() + 18 * DAY, 'a', Date.now() + 30 * DAY);
        await pass(0);
        vi.setSystemTime(Date.now() + 20 * DAY);
        await pass(60000);
        expect(shown).toEqual(['a1', 'a4']);

        vi.setSystemTime(Date.now() + DAY);
        document.dispatchEvent(new Event('visibilitychange'));
        await pass(0);
        expect([shown, scheduled.mock.calls.length]).toEqual([['a1', 'a4', 'a2'], 4]);
    });

    it('shows after a restart of the desktop app what came due a moment ago, and nothing twice', async () => {
        const minutes = (count: number) => Date.now() - count * 60000;
        const rows = [
            { id: 1, title: 'just missed', at: minutes(30), triggered: 0 },
            { id: 2, title: 'long over', at: minutes(120), triggered: 0 },
            { id: 3, title: 'shown', at: minutes(10), triggered: 1 },
            { id: 4, title: 'to come', at: minutes(-10), triggered: 0 },
        ];
        const db = TestBed.inject(CoreAppProvider).getDB();
        await db.insertRecords(
            'desktop_local_notifications',
            rows.map((row) => ({ ...row, text: '', data: '{"component":"calendar"}' })),
        );
        await device.load();
        // A phone's browser shows by itself what it was given, and may still have it.
        expect((await device.getAllScheduled()).map(({ id }) => id)).toEqual([3]);

        Object.defineProperty(TestBed.inject(DeviceInformation), 'shell', { value: 'desktop' });
        await device.load();
        await pass(0);
        expect([shown, await device.isTriggered(3)]).toEqual([['just missed'], true]);
        await pass(600000);
        expect(shown).toEqual(['just missed', 'to come']);
    });

    it('cancels what belongs to an item, or to an account that is deleted or logged out', async () => {
        await Promise.all([remind(1, Date.now() + DAY), remind(2, Date.now() + DAY), remind(1, Date.now() + DAY, 'b')]);
        await notifications.cancel(1, 'calendar', 'a');
        expect((await getScheduled()).toSorted()).toEqual(['a2', 'b1']);

        TestBed.inject(CoreEventsProvider).trigger(CoreEventsProvider.SITE_DELETED, {}, 'a');
        await pass(0);
        expect(await getScheduled()).toEqual(['b1']);
        TestBed.inject(CoreEventsProvider).trigger(CoreEventsProvider.SITE_LOGGED_OUT, {}, 'b');
        await pass(0);
        expect(await getScheduled()).toEqual([]);
        await expect(notifications.cancelSiteNotifications('')).rejects.toThrow('No site ID supplied.');
    });
});

describe('completeNotification', () => {
    const at = new Date(2026, 1, 1);

    it.each<[Partial<DeviceLocalNotification>, Partial<DeviceLocalNotification>]>([
        [{ priority: 'high' }, { priority: 1 }],
        [{ priority: 'unheard of' }, { priority: 0 }],
        [{ priority: 0, foreground: true }, { priority: 1 }],
        [{ priority: 2, foreground: false }, { priority: 0 }],
        [{ actions: [{ id: 3 }, { title: 'none' }] }, { actions: [{ id: '3' }] }],
        [{ progressBar: true }, { progressBar: { enabled: true, value: 0 }, clock: 'chronometer' }],
        [{}, { progressBar: { enabled: false, value: 0 }, clock: true }],
        [{ trigger: { at } }, { trigger: { type: 'calendar', at: at.getTime(), count: 1 } }],
        [{ trigger: { at, every: 'day' } }, { trigger: { type: 'calendar', at, count: 5 } }],
    ])('turns %j into %j', (given, expected) => {
        expect(completeNotification({ id: 1, ...given })).toMatchObject(expected);
    });

    it('knows intervals by their words', () => {
        expect(['Day', '15', 'soon', ''].map(parseInterval)).toEqual([DAY, 900000, 0, 0]);
    });
});
