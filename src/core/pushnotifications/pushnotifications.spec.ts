import { TestBed } from '@angular/core/testing';
import { Subject } from 'rxjs';

import { DeviceBadge } from '@device/badge';
import { DeviceCredentials } from '@device/credentials';
import { DeviceInformation } from '@device/information';
import { DevicePush, DevicePushEvents } from '@device/push';
import { CoreEventsProvider } from '@providers/events';
import { CoreInitDelegate } from '@providers/init';
import { CoreLocalNotificationsProvider } from '@providers/local-notifications';
import { CoreSitesProvider } from '@providers/sites';
import { logIn, RunningDemoSite, startDemoSite } from '@testing/demo-site';
import { provideTesting } from '@testing/providers';

import { CorePushNotificationsDelegate, CorePushNotificationsNotificationData } from './providers/delegate';
import { CorePushNotificationsProvider } from './providers/pushnotifications';
import { CorePushNotificationsStore, PENDING_UNREGISTER_TABLE } from './providers/store';
import { CorePushNotificationsModule } from './pushnotifications.module';
import { CorePushNotificationsProviderForScripts } from './providers/pushnotifications-for-scripts';

const turn = (text: string) => [...text].reverse().join('');

describe('Pushes on a phone', () => {
    let site: RunningDemoSite;
    let streams: { [Name in keyof DevicePushEvents]: Subject<DevicePushEvents[Name]> };
    let device: { shell: string; system: string; systemVersion: string; manufacturer: string; model: string; uuid: string };
    const init = vi.fn();
    const setBadge = vi.fn();
    const schedule = vi.fn();

    const push = (additionalData: Record<string, unknown>) =>
        streams.notification.next({ title: 'Title', message: 'Text', additionalData });
    /** The functions about devices that the site was asked for since this was called last. */
    const getCalls = () => {
        const names = site.control.calls();
        site.control.forgetRequests();

        return names.filter((name) => name.includes('user_device')).map((name) => name.replace('core_user_', ''));
    };
    const getPending = () => TestBed.inject(CorePushNotificationsStore).db.getAllRecords(PENDING_UNREGISTER_TABLE);
    const getService = () => TestBed.inject(CorePushNotificationsProvider);

    beforeAll(async () => void (site = await startDemoSite({ port: 0, quiet: true })));
    afterAll(() => site.close());

    beforeEach(async () => {
        site.control.reset();
        [init, setBadge, schedule].forEach((mock) => mock.mockReset().mockResolvedValue(undefined));
        init.mockImplementation(() => {
            streams = { notification: new Subject(), registration: new Subject(), error: new Subject() };
            const mine = streams;

            return { on: (name: keyof DevicePushEvents) => mine[name] };
        });
        device = { shell: 'phone', system: 'android', systemVersion: '7', manufacturer: 'Maker', model: 'M1', uuid: 'u1' };
        TestBed.configureTestingModule({
            imports: [CorePushNotificationsModule],
            providers: [
                provideTesting(),
                { provide: DeviceInformation, useValue: device },
                { provide: DevicePush, useValue: { init, createChannel: vi.fn().mockResolvedValue(undefined) } },
                { provide: DeviceBadge, useValue: { set: setBadge } },
                {
                    provide: DeviceCredentials,
                    useValue: { protect: async (text: string) => turn(text), reveal: async (text: string) => turn(text) },
                },
            ],
        });
        const notifications = TestBed.inject(CoreLocalNotificationsProvider);
        vi.spyOn(notifications, 'isAvailable').mockReturnValue(true);
        vi.spyOn(notifications, 'schedule').mockImplementation(schedule);
        vi.spyOn(TestBed.inject(CoreInitDelegate), 'ready').mockResolvedValue();
        await vi.waitUntil(() => init.mock.calls.length);
    });

    it('tells each site of the device, but only what it does not know yet', async () => {
        const register = async (pushId: string) => {
            streams.registration.next({ registrationId: pushId });
            await getService().registerDeviceOnBrelvo();
        };
        const siteId = await logIn(site.url);
        expect(getCalls()).toEqual([]);

        await getService()
            .registerDeviceOnBrelvo()
            .catch(() => undefined);
        streams.registration.next({ registrationId: 'first' });
        await vi.waitUntil(() =>
            site.control.requests().some(({ functions }) => functions.includes('core_user_add_user_device')),
        );
        const db = await TestBed.inject(CoreSitesProvider).getSiteDb(siteId);
        await vi.waitUntil(() => db.countRecords('addon_pushnotifications_registered_devices'));
        getCalls();

        await register('first');
        expect(getCalls()).toEqual([]);
        device.systemVersion = '8';
        await getService().registerDeviceOnBrelvo();
        expect(getCalls()).toEqual(['add_user_device']);
        device.model = 'M2';
        await getService().registerDeviceOnBrelvo();
        expect(getCalls()).toEqual(['remove_user_device', 'add_user_device']);
    });

    it('takes the device away from sites whose accounts are deleted, later if it must, but does not try for ever', async () => {
        const sites = TestBed.inject(CoreSitesProvider);
        const deleteAccount = async () => {
            const siteId = await logIn(site.url);
            const token = (await sites.getSite(siteId)).getToken();
            streams.registration.next({ registrationId: 'p' });
            await getService().registerDeviceOnBrelvo(siteId, true);
            site.control.fail('error500', 'core_user_remove_user_device', 1);
            getCalls();
            await sites.deleteSite(siteId);
            await vi.waitUntil(async () => (await getPending()).length);

            return token;
        };

        const token = await deleteAccount();
        expect(JSON.stringify(await getPending())).not.toContain(token);
        await getService().retryUnregisters();
        expect([await getPending(), getCalls()]).toEqual([[], ['remove_user_device', 'remove_user_device']]);

        await deleteAccount();
        site.control.maintenance('Closed');
        await expect(getService().retryUnregisters()).rejects.toBeDefined();
        expect(await getPending()).toHaveLength(1);
        site.control.maintenance();
        site.control.expireTokens('student');
        await expect(getService().retryUnregisters()).rejects.toBeDefined();
        expect(await getPending()).toEqual([]);
    });

    it('shows what comes while the app is in front, once, and opens what is tapped, for the right user of the site', async () => {
        const student = await logIn(site.url);
        const teacher = await logIn(site.url, 'teacher');
        const { userid } = (await TestBed.inject(CoreSitesProvider).getSite(teacher)).getInfo()!;
        const delegate = TestBed.inject(CorePushNotificationsDelegate);
        const clicked = vi.spyOn(delegate, 'clicked').mockResolvedValue();
        const received: CorePushNotificationsNotificationData[] = [];
        delegate.on('receive').subscribe((notification) => received.push(notification));
        TestBed.inject(CoreEventsProvider).trigger(CoreEventsProvider.NOTIFICATION_SOUND_CHANGED, { enabled: false }, student);
        await vi.waitUntil(() => init.mock.calls.length === 2);

        const group = { extrafeatures: 1, notif: 0, conversationtype: 2, userfromfullname: 'Ada', customdata: '{' };
        push({ siteurl: site.url, usertoid: userid, foreground: true, notId: 7, ...group });
        await vi.waitUntil(() => received.length);
        expect(received).toMatchObject([{ site: teacher, title: 'Title', message: 'Text', customdata: {} }]);
        expect(schedule.mock.calls).toMatchObject([
            [{ id: 7, text: [{ message: 'Text', person: 'Ada' }] }, CorePushNotificationsProvider.COMPONENT, teacher, true],
        ]);

        push({ siteurl: site.url, usertoid: 4711 });
        push({ site: 'gone' });
        push({ site: student, customdata: '{"cmid":3}' });
        await vi.waitUntil(() => clicked.mock.calls.length);
        expect(clicked.mock.calls).toEqual([[{ site: student, customdata: { cmid: 3 } }]]);
    });

    it('adds up what is unread, and forgets accounts that are gone', async () => {
        const service = getService();
        const delegate = TestBed.inject(CorePushNotificationsDelegate);
        ['a', 'b'].forEach((name) => delegate.registerCounterHandler(name));
        const student = await logIn(site.url);
        const teacher = await logIn(site.url, 'teacher');

        await service.updateAddonCounter('a', 3, student);
        await service.updateAddonCounter('b', '2+', student);
        await service.updateAddonCounter('a', 2, teacher);
        expect([await service.getSiteCounter(student), await service.getSiteCounter(teacher)]).toEqual(['5+', 2]);
        expect(setBadge).toHaveBeenLastCalledWith(7);

        const account = await TestBed.inject(CoreSitesProvider).getSite(student);
        account.setConfig({ tool_mobile_disabledfeatures: 'CoreMainMenuDelegate_a' });
        expect(await TestBed.inject(CorePushNotificationsProviderForScripts).updateSiteCounter(student)).toBe('2+');

        await TestBed.inject(CoreSitesProvider).deleteSite(student);
        await vi.waitUntil(() => setBadge.mock.lastCall?.[0] === 2);
        expect(await service.getSiteCounter(student)).toBe(0);
    });
});
