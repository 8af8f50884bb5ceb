import { TestBed } from '@angular/core/testing';

import { CoreEventsProvider } from '@providers/events';
import { CoreSitesProvider } from '@providers/sites';
import { logIn, RunningDemoSite, startDemoSite } from '@testing/demo-site';
import { TestOverlays } from '@testing/overlays';
import { provideTesting } from '@testing/providers';
import { TestStackModule } from '@testing/stack';

import { AddonNotificationsModule } from '../notifications.module';
import { AddonNotificationsProvider } from '../providers/notifications';
import { AddonNotificationsHelperProvider } from '../providers/notifications-helper';
import type {
    AddonNotificationsPreferenceKind,
    AddonNotificationsPreferences,
    AddonNotificationsRecord,
} from '../providers/records';
import { AddonNotificationsListPage } from './list/list';
import { AddonNotificationsSettingsPage } from './settings/settings';

describe('On a slow connection', () => {
    let site: RunningDemoSite;
    let siteId: string;

    beforeAll(async () => void (site = await startDemoSite({ port: 0, quiet: true })));
    afterAll(() => site.close());
    beforeEach(async () => {
        site.control.reset();
        vi.stubGlobal(
            'IntersectionObserver',
            class {
                observe = () => undefined;
                disconnect = () => undefined;
            },
        );
        TestBed.configureTestingModule({ imports: [AddonNotificationsModule, TestStackModule], providers: [provideTesting()] });
        for (const page of [AddonNotificationsListPage, AddonNotificationsSettingsPage]) {
            TestBed.overrideComponent(page, { set: { template: '', imports: [] } });
        }
        siteId = await logIn(site.url);
    });
    afterEach(() => {
        vi.restoreAllMocks();
        vi.unstubAllGlobals();
    });

    const openList = async (count: number) => {
        for (let created = 1; created <= count; created++) {
            site.control.notify('student', { subject: `${created}`, created, read: created });
        }
        const fixture = TestBed.createComponent(AddonNotificationsListPage);
        const page = fixture.componentInstance as unknown as {
            notifications(): AddonNotificationsRecord[];
            fetchNotifications(refresh?: boolean): Promise<void>;
        };
        const subjects = () => page.notifications().map(({ subject }) => subject);
        fixture.detectChanges();
        await vi.waitUntil(() => subjects().length);

        return { page, subjects, helper: TestBed.inject(AddonNotificationsHelperProvider) };
    };

    it('one that was read shows once, also where it has another id then', async () => {
        const missing = ['message_popup_get_popup_notifications', 'core_message_mark_notification_read'];
        site.control.beOlder('3.1', '2016052300', missing);
        await TestBed.inject(CoreSitesProvider).updateSiteInfo(siteId);
        site.control.notify('student', { subject: 'Low tide at nine' });
        const { page, subjects, helper } = await openList(0);
        await vi.waitUntil(() => page.notifications()[0].isMarkedRead);
        site.control.notify('student', { subject: 'Bring a sandwich' });
        const find = vi.spyOn(helper, 'getNotifications');
        TestBed.inject(CoreEventsProvider).trigger(AddonNotificationsProvider.READ_CRON_EVENT, {}, siteId);
        await vi.waitUntil(() => subjects().includes('Bring a sandwich'));
        expect(find).toHaveBeenCalled();
        expect(subjects().slice(0, 3)).toEqual(['Bring a sandwich', 'Low tide at nine', 'Field trip on Saturday']);
        expect(new Set(subjects()).size).toBe(subjects().length);
    });

    it('a notification that comes while older ones are loaded stays in the list', async () => {
        const { page, subjects, helper } = await openList(30);
        const older = await helper.getNotifications(page.notifications());
        const late = Promise.withResolvers<typeof older>();
        const find = vi.spyOn(helper, 'getNotifications').mockReturnValueOnce(late.promise);
        const loading = page.fetchNotifications();
        await vi.waitUntil(() => find.mock.calls.length);
        site.control.notify('student', { subject: 'Bring a sandwich' });
        TestBed.inject(CoreEventsProvider).trigger(AddonNotificationsProvider.READ_CRON_EVENT, {}, siteId);
        await vi.waitUntil(() => subjects().includes('Bring a sandwich'));
        late.resolve(older);
        await loading;
        expect(subjects()[0]).toBe('Bring a sandwich');
        expect(subjects().at(-1)).toBe('1');
    });

    it('older ones that were asked for before the list was read anew leave no gap in it', async () => {
        const { page, subjects, helper } = await openList(60);
        await page.fetchNotifications();
        const newest = await helper.getNotifications();
        const older = await helper.getNotifications(page.notifications());
        const [early, late] = [Promise.withResolvers<typeof older>(), Promise.withResolvers<typeof older>()];
        const find = vi.spyOn(helper, 'getNotifications');
        find.mockReturnValueOnce(early.promise).mockReturnValueOnce(late.promise);
        const loads = [page.fetchNotifications(true), page.fetchNotifications()];
        await vi.waitUntil(() => find.mock.calls.length === 2);
        early.resolve(newest);
        await loads[0];
        late.resolve(older);
        await loads[1];
        expect(subjects()).toEqual(newest.notifications.map(({ subject }) => subject));
    });

    it('marking all as read says that it failed, and can be tried again', async () => {
        const unread = 30;
        for (let created = 1; created <= unread; created++) {
            site.control.notify('student', { subject: `${created}`, created });
        }
        const page = (await openList(0)).page as unknown as {
            notifications(): AddonNotificationsRecord[];
            canMarkAllNotificationsAsRead(): boolean;
            loadingMarkAllNotificationsAsRead(): boolean;
            markAllNotificationsAsRead(): Promise<void>;
            refreshNotifications(): Promise<void>;
        };
        const areNew = () => page.notifications().some(({ read }) => !read);
        await vi.waitUntil(() => page.canMarkAllNotificationsAsRead() && !page.loadingMarkAllNotificationsAsRead());

        site.control.fail('error500', 'core_message_mark_all_notifications_as_read', 1);
        await page.markAllNotificationsAsRead();
        expect((await TestBed.inject(TestOverlays).nextAlert()).isOpen).toBe(true);
        expect([areNew(), page.canMarkAllNotificationsAsRead()]).toEqual([true, true]);

        // A site that does not tell how many are left may have some.
        site.control.fail('error500', 'message_popup_get_unread_popup_notification_count');
        await page.refreshNotifications();
        await (page as unknown as { marking: Promise<void> }).marking;
        expect(page.canMarkAllNotificationsAsRead()).toBe(true);

        site.control.behave();
        await page.markAllNotificationsAsRead();
        expect([areNew(), page.canMarkAllNotificationsAsRead()]).toEqual([false, false]);
    });

    it('an answer from before a change does not put the switch back', async () => {
        const provider = TestBed.inject(AddonNotificationsProvider);
        const page = TestBed.createComponent(AddonNotificationsSettingsPage).componentInstance as unknown as {
            preferences(): AddonNotificationsPreferences | undefined;
            components(): { notifications: AddonNotificationsPreferenceKind[] }[];
            refreshPreferences(): Promise<void>;
            changePreference(kind: AddonNotificationsPreferenceKind, state: 'loggedin', isOn: boolean): Promise<void>;
        };
        const getKind = () => page.components()[0].notifications[0];
        const isOn = () => getKind().processors.find(({ name }) => name === 'airnotifier')?.loggedin.checked;
        await vi.waitUntil(() => page.preferences());
        const wasOn = !!isOn();

        const early = structuredClone(page.preferences()!);
        const late = Promise.withResolvers<typeof early>();
        const read = vi.spyOn(provider, 'getNotificationPreferences').mockReturnValueOnce(late.promise);
        const refreshing = page.refreshPreferences();
        await vi.waitUntil(() => read.mock.calls.length);
        await page.changePreference(getKind(), 'loggedin', !wasOn);
        late.resolve(early);
        await refreshing;
        expect(isOn()).toBe(!wasOn);
    });
});
