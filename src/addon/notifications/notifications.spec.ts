import { Component } from '@angular/core';
import { TestBed } from '@angular/core/testing';
import { Platform } from '@ionic/angular/platform';

import { CorePlatformHelperProvider } from '@core/platform/providers/platform-helper';
import { CoreContentLinksHelperProvider } from '@core/contentlinks/providers/contentlinks-helper';
import { CoreRouter } from '@core/mainmenu/providers/router';
import { CoreMainMenuDelegate } from '@core/mainmenu/providers/delegate';
import { CorePushNotificationsDelegate } from '@core/pushnotifications/providers/delegate';
import { CorePushNotificationsProvider } from '@core/pushnotifications/providers/pushnotifications';
import { NavController } from '@navigation/nav-controller';
import { DeviceInformation } from '@device/information';
import { CoreEventsProvider } from '@providers/events';
import { CoreInitDelegate } from '@providers/init';
import { CoreSitesProvider } from '@providers/sites';
import { CoreDomUtilsProvider } from '@providers/utils/dom';
import { CoreUtilsProvider } from '@providers/utils/utils';
import { logIn, RunningDemoSite, startDemoSite } from '@testing/demo-site';
import { provideTesting } from '@testing/providers';
import { TestStack } from '@testing/stack';

import { AddonNotificationsActionsComponent } from './components/actions/actions';
import { AddonNotificationsRowDirective } from './components/actions/row';
import { AddonNotificationsModule } from './notifications.module';
import { AddonNotificationsCronHandler } from './providers/cron-handler';
import { AddonNotificationsMainMenuHandler } from './providers/mainmenu-handler';
import { AddonNotificationsProvider } from './providers/notifications';
import { AddonNotificationsHelperProvider } from './providers/notifications-helper';
import { AddonNotificationsRecord } from './providers/records';

const COUNT = 'message_popup_get_unread_popup_notification_count';
const LIST = 'message_popup_get_popup_notifications';

@Component({
    template: '<article addonNotificationsRow [notification]="notification"><p>Low water is at noon</p></article>',
    imports: [AddonNotificationsRowDirective],
})
class TestRow {
    readonly notification = { id: 1, contexturl: 'https://school.example/' } as AddonNotificationsRecord;
}

describe('Notifications', () => {
    let site: RunningDemoSite;
    let device: { shell: string; system: string };
    /** Notifications of the system, as the user sees them. */
    let shown: { title: string; body: string; onclick?: () => void }[];
    const goTo = vi.fn();
    const stack = new TestStack();

    const settle = () => new Promise((resolve) => setTimeout(resolve, 300));
    const isAsked = (name: string) => site.control.requests().some(({ functions }) => functions.includes(name));

    beforeAll(async () => void (site = await startDemoSite({ port: 0, quiet: true })));
    afterAll(() => site.close());

    beforeEach(() => {
        site.control.reset();
        for (const level of ['log', 'debug', 'info', 'warn', 'error'] as const) {
            vi.spyOn(console, level).mockReturnValue();
        }
        shown = [];
        vi.stubGlobal(
            'Notification',
            class {
                static permission = 'granted';
                onclick?: () => void;
                body: string;
                constructor(
                    readonly title: string,
                    options: { body: string },
                ) {
                    this.body = options.body;
                    shown.push(this);
                }
            },
        );
        goTo.mockReset().mockResolvedValue(undefined);
        device = { shell: 'browser', system: 'linux' };
        TestBed.configureTestingModule({
            imports: [AddonNotificationsModule],
            providers: [
                provideTesting(),
                { provide: DeviceInformation, useFactory: () => device },
                { provide: CoreRouter, useValue: { goTo } },
                { provide: NavController, useValue: stack.controller },
            ],
        });
    });

    afterEach(() => {
        vi.restoreAllMocks();
        vi.unstubAllGlobals();
    });

    it('come to the desktop once, from every account, and open there', async () => {
        device.shell = 'desktop';
        vi.spyOn(TestBed.inject(CoreInitDelegate), 'ready').mockResolvedValue();
        const cron = TestBed.inject(AddonNotificationsCronHandler);
        const student = await logIn(site.url);
        await logIn(site.url, 'teacher');
        /** Runs it until it is known which notification was the newest. */
        const check = async (newest: number) => {
            const { PUSH_SIMULATION_COMPONENT } = AddonNotificationsProvider;
            await cron.execute();
            await vi.waitUntil(async () => {
                const last = await TestBed.inject(CorePlatformHelperProvider).getLastReceivedNotification(
                    PUSH_SIMULATION_COMPONENT,
                    student,
                );

                return last && last.id === newest;
            });
            await settle();
        };

        await check(900);
        expect(shown).toEqual([]);

        const created = Math.floor(Date.now() / 1000) + 1;
        const text = 'First line\n-----\nSecond line';
        const boots = site.control.notify('student', { subject: 'Boots', text, created });
        // Of two checks at once, the one whose answer comes late finds nothing new any more.
        const helper = TestBed.inject(AddonNotificationsHelperProvider);
        const read = helper.getNotifications.bind(helper);
        let isLate = true;
        vi.spyOn(helper, 'getNotifications').mockImplementation(async (...args) => {
            const page = await read(...args);
            if (args[5] === student && isLate) {
                isLate = false;
                await Promise.race([vi.waitUntil(() => shown.length), settle()]);
            }

            return page;
        });
        void cron.execute();
        await check(boots);
        await vi.waitUntil(() => shown.length);
        await check(boots);
        expect(shown).toMatchObject([{ title: 'Boots', body: 'core.platform.noticeaccount\nFirst line\n\nSecond line' }]);

        const clicked = vi.spyOn(TestBed.inject(CorePushNotificationsDelegate), 'clicked');
        shown[0].onclick?.();
        await vi.waitUntil(() => goTo.mock.calls.length);
        expect(clicked.mock.lastCall).toMatchObject([{ site: student, notif: 1, name: 'instantmessage' }]);
        expect(goTo.mock.lastCall).toEqual([{ siteId: student, page: 'AddonNotificationsListPage' }]);

        // What was read on another device meanwhile is no news.
        await check(site.control.notify('student', { subject: 'Read', created: created + 1, read: created + 1 }));
        expect(shown).toHaveLength(1);
    });

    it('are counted for the account that is open, and the last count stands while the site does not tell', async () => {
        const handler = TestBed.inject(AddonNotificationsMainMenuHandler);
        const counter = TestBed.inject(CorePushNotificationsProvider);
        const events = TestBed.inject(CoreEventsProvider);
        const getBadge = () =>
            TestBed.inject(CoreMainMenuDelegate)
                .getHandlers()
                .find(({ name }) => name === handler.name)?.badge;
        site.control.notify('teacher', {});
        const teacher = await logIn(site.url, 'teacher');
        await vi.waitUntil(() => getBadge() === '1');
        await TestBed.inject(CoreSitesProvider).logout();
        const student = await logIn(site.url);
        await vi.waitUntil(() => getBadge() === '2');

        site.control.notify('teacher', {});
        events.trigger(AddonNotificationsProvider.READ_CHANGED_EVENT, {}, teacher);
        await vi.waitUntil(async () => (await counter.getSiteCounter(teacher)) === 2);
        expect(getBadge()).toBe('2');
        site.control.notify('teacher', {});
        await counter.recount(teacher);
        await vi.waitUntil(async () => (await counter.getSiteCounter(teacher)) === 3);

        site.control.notify('student', {});
        site.control.fail('error500', COUNT);
        site.control.forgetRequests();
        events.trigger(AddonNotificationsProvider.READ_CRON_EVENT, {}, student);
        await vi.waitUntil(() => isAsked(COUNT));
        await settle();
        expect([getBadge(), await counter.getSiteCounter(student)]).toEqual(['2', 2]);
        site.control.behave();
        await TestBed.inject(AddonNotificationsCronHandler).execute();
        await vi.waitUntil(() => getBadge() === '3');
        // Nothing told of it while the app was away.
        site.control.notify('student', {});
        TestBed.inject(Platform).resume.next();
        await vi.waitUntil(() => getBadge() === '4');

        // A count that ends after the logout is nobody's.
        site.control.slow(200, COUNT);
        const count = handler.updateBadge();
        await TestBed.inject(CoreSitesProvider).logout();
        await count;
        expect(handler.getDisplayData()).toMatchObject({ badge: '', loading: true });

        // Nor does a menu that is built in between keep the next account from being counted.
        await logIn(site.url);
        await vi.waitUntil(() => getBadge() === '4');

        // Nobody waits for a silent site to give the count up.
        await TestBed.inject(CoreSitesProvider).logout();
        site.control.fail('silence', COUNT);
        await logIn(site.url);
        await vi.waitUntil(() => getBadge() === '4');
    });

    it.each([
        ['one list', []],
        ['a list of the read and one of the others', [LIST, COUNT]],
        ['other ids for those that were read', [LIST, COUNT, 'core_message_mark_notification_read']],
    ])('are all read, each once, from a site with %s', async (_, missing) => {
        site.control.beOlder('3.1', '2016052300', missing);
        const read = 1;
        for (let id = 1; id <= 50; id++) {
            site.control.notify('student', { subject: `${id}`, created: id, read: id % 3 ? 0 : read });
        }
        const siteId = await logIn(site.url);
        const provider = TestBed.inject(AddonNotificationsProvider);
        const list: AddonNotificationsRecord[] = [];
        for (let canLoadMore = true; canLoadMore;) {
            const page = await TestBed.inject(AddonNotificationsHelperProvider).getNotifications(list);
            canLoadMore = page.canLoadMore;
            list.push(...page.notifications);
            for (const notification of page.notifications.filter((entry) => !entry.read)) {
                await provider.markNotificationRead(notification.id, siteId);
                notification.isMarkedRead = true;
            }
            await provider.invalidateNotificationsList(siteId);
        }
        expect([list.length, new Set(list.map(({ id }) => id)).size]).toEqual([54, 54]);
    });

    it('open their own links, but nothing that would start something on the device', async () => {
        const siteId = await logIn(site.url);
        const utils = TestBed.inject(CoreUtilsProvider);
        const opened = vi.spyOn(utils, 'openInBrowser').mockReturnValue();
        const tap = async (customdata: Record<string, unknown>) => {
            goTo.mockClear();
            await TestBed.inject(CorePushNotificationsDelegate).clicked({
                notif: 1,
                brelvocomponent: 'x',
                id: 900,
                site: siteId,
                customdata,
            });
        };

        await tap({ appurl: 'https://news.example/1', appurlopenin: 'browser' });
        await vi.waitUntil(() => opened.mock.calls.length);
        expect([opened.mock.lastCall, goTo.mock.calls]).toEqual([['https://news.example/1'], []]);

        await tap({ appurl: 'intent://pay#Intent;end', appurlopenin: 'browser' });
        await vi.waitUntil(() => goTo.mock.calls.length);
        expect([opened.mock.calls.length, goTo.mock.lastCall?.[0].page]).toEqual([1, 'AddonNotificationsListPage']);
    });

    it('say in the list, too, who sent them and which course they are about, as their pushes do', async () => {
        const siteId = await logIn(site.url);
        const record = { id: 1, useridfrom: 3, timecreated: 1, fullmessagehtml: '<p>It ends on Friday.</p>' };
        const [learner, teacher] = await TestBed.inject(AddonNotificationsProvider).formatNotificationsData(
            [
                { ...record, contexturl: `${site.url}/course/view.php?id=7` },
                { ...record, contexturl: `${site.url}/user/index.php?id=8` },
            ],
            false,
            siteId,
        );
        expect([learner.userfromid, learner.courseid, teacher.courseid]).toEqual([3, 7, 8]);
    });

    it('say why they can not be opened', async () => {
        const delegate = TestBed.inject(CorePushNotificationsDelegate);
        const showError = vi.spyOn(TestBed.inject(CoreDomUtilsProvider), 'showErrorModal').mockResolvedValue(undefined);
        const reason = new Error('It was deleted.');
        delegate.registerClickHandler({
            name: 'Fails',
            priority: 1000,
            handles: () => true,
            handleClick: () => Promise.reject(reason),
        });
        await delegate.open({ notif: 1 });
        await vi.waitUntil(() => showError.mock.calls.length);
        expect(showError.mock.lastCall).toEqual([reason]);
    });

    it.each([
        ['what the app has a screen for', true],
        ['a page of the site where it has none', false],
    ])('open from the list, on its stack, as they do from outside: %s', async (_, isHandled) => {
        const siteId = await logIn(site.url);
        const contexturl = `${site.url}/course/view.php?id=5`;
        const handleLink = vi.spyOn(TestBed.inject(CoreContentLinksHelperProvider), 'handleLink').mockResolvedValue(isHandled);
        const openInBrowser = vi.fn();
        (await TestBed.inject(CoreSitesProvider).getSite(siteId)).openInBrowserWithAutoLoginIfSameSite = openInBrowser;
        const markRead = vi.spyOn(TestBed.inject(AddonNotificationsProvider), 'markNotificationRead');
        const fixture = TestBed.createComponent(AddonNotificationsActionsComponent);
        const notification = { id: 1, notif: 1, brelvocomponent: 'x', eventtype: 'y', contexturl };
        fixture.componentRef.setInput('notification', notification);
        await fixture.whenStable();
        fixture.nativeElement.querySelector('ion-button').click();
        await vi.waitUntil(() => (isHandled ? handleLink : openInBrowser).mock.calls.length);
        expect(handleLink.mock.calls).toEqual([[contexturl, undefined, stack.controller, false, true]]);
        expect(openInBrowser.mock.calls).toEqual(isHandled ? [] : [[contexturl]]);
        // The list has done so.
        expect(markRead).not.toHaveBeenCalled();
    });

    it('open with a click on their words, but not when somebody selects these', async () => {
        await logIn(site.url);
        const open = vi.spyOn(TestBed.inject(CorePushNotificationsDelegate), 'open').mockResolvedValue();
        const fixture = TestBed.createComponent(TestRow);
        await fixture.whenStable();
        const words = fixture.nativeElement.querySelector('p') as HTMLElement;
        document.body.append(fixture.nativeElement);
        getSelection()!.selectAllChildren(words);
        words.click();
        expect(open).not.toHaveBeenCalled();
        getSelection()!.removeAllRanges();
        words.click();
        expect(open).toHaveBeenCalledOnce();
    });
});
