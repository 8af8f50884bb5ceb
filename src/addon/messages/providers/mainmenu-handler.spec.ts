import { TestBed } from '@angular/core/testing';
import { Platform } from '@ionic/angular/platform';

import { AddonNotificationsMainMenuHandler } from '@addon/notifications/providers/mainmenu-handler';
import { AddonNotificationsProvider } from '@addon/notifications/providers/notifications';
import { CorePushNotificationsProvider } from '@core/pushnotifications/providers/pushnotifications';
import { CoreEventsProvider } from '@providers/events';
import { CoreSitesProvider, CoreSitesReadingStrategy } from '@providers/sites';
import { whenSettled } from '@singletons/idle';
import { logIn, type RunningDemoSite, startDemoSite } from '@testing/demo-site';
import { provideTesting } from '@testing/providers';

import { AddonMessagesMainMenuHandler } from './mainmenu-handler';
import { AddonMessagesProvider } from './messages';
import type { AddonMessagesConversationOptions } from './records';

describe('The tab of the messages', () => {
    let site: RunningDemoSite;

    beforeAll(async () => void (site = await startDemoSite({ port: 0, quiet: true })));
    afterAll(() => site.close());
    beforeEach(() => {
        site.control.reset();
        for (const level of ['log', 'debug', 'info', 'warn', 'error'] as const) {
            vi.spyOn(console, level).mockReturnValue();
        }
        TestBed.configureTestingModule({ providers: [provideTesting()] });
    });
    afterEach(() => vi.restoreAllMocks());

    const getPushCount = (siteId: string) =>
        TestBed.inject(CorePushNotificationsProvider).getAddonBadge(siteId, 'AddonMessages').then(Number);

    it('counts for each account alone, and keeps the last count while its site does not tell', async () => {
        const events = TestBed.inject(CoreEventsProvider);
        const handler = TestBed.inject(AddonMessagesMainMenuHandler);
        const teacherId = await logIn(site.url, 'teacher');
        const studentId = await logIn(site.url);
        const messages = TestBed.inject(AddonMessagesProvider);

        // Three conversations and two people who would like to be contacts.
        await handler.refreshBadge();
        expect(handler.getDisplayData()).toMatchObject({
            badge: '5',
            loading: false,
            page: 'AddonMessagesGroupConversationsPage',
        });
        events.trigger(
            AddonMessagesProvider.UNREAD_CONVERSATION_COUNTS_EVENT,
            { favourites: 40, individual: 11, group: 0, self: 0, orMore: true },
            teacherId,
        );
        await vi.waitFor(async () => expect([await getPushCount(teacherId), await getPushCount(studentId)]).toEqual([51, 5]));
        expect(handler.getDisplayData().badge).toBe('5');

        site.control.fail('error500');
        await handler.refreshBadge();
        expect([handler.getDisplayData().badge, await getPushCount(studentId)]).toEqual(['5', 5]);

        site.control.behave();
        const { conversations } = await messages.getConversations(1, false);
        const { id, userid } = conversations.find(({ isread }) => !isread)!;
        // It opens from a list, or from the person.
        const open = (options?: AddonMessagesConversationOptions) =>
            Promise.all([messages.getConversation(id, options), messages.getConversationBetweenUsers(userid!, options)]);
        for (const { unreadcount } of await open()) {
            expect(unreadcount).toBeGreaterThan(0);
        }
        await messages.markAllConversationMessagesRead(id, undefined, userid);
        // What is read without a network next time.
        for (const { unreadcount } of await open({ readingStrategy: CoreSitesReadingStrategy.OnlyCache })) {
            expect(unreadcount).toBeFalsy();
        }
        events.trigger(AddonMessagesProvider.READ_CHANGED_EVENT, {}, studentId);
        await vi.waitFor(() => expect(handler.getDisplayData().badge).toBe('4'));

        // What was done on another device meanwhile.
        const { requests } = await messages.getContactRequests();
        const request = { userid: requests[0].id, requesteduserid: TestBed.inject(CoreSitesProvider).getCurrentSiteUserId() };
        await site.control.act('student', 'core_message_decline_contact_request', request);
        TestBed.inject(Platform).resume.next();
        await vi.waitFor(() => expect(handler.getDisplayData().badge).toBe('3'));
    });

    it('asks once after a login, though the background work begins then too', async () => {
        await logIn(site.url);
        const handler = TestBed.inject(AddonMessagesMainMenuHandler);
        const events = TestBed.inject(CoreEventsProvider);
        const notifications = TestBed.inject(AddonNotificationsMainMenuHandler);
        const counts = [vi.spyOn(handler, 'refreshBadge'), vi.spyOn(notifications, 'updateBadge')];
        handler.getDisplayData();
        notifications.getDisplayData();
        await handler.execute();
        events.trigger(AddonNotificationsProvider.READ_CRON_EVENT, {}, TestBed.inject(CoreSitesProvider).getCurrentSiteId());
        await whenSettled();
        expect(counts.map(({ mock }) => mock.calls.length)).toEqual([1, 1]);
    });

    it('hears of a request that was accepted, though nothing else can be read then', async () => {
        await logIn(site.url);
        const messages = TestBed.inject(AddonMessagesProvider);
        const changes: object[] = [];
        TestBed.inject(CoreEventsProvider).on(AddonMessagesProvider.MEMBER_INFO_CHANGED_EVENT, (data) => changes.push(data));
        const { requests } = await messages.getContactRequests();
        site.control.fail('error500', 'core_message_get_received_contact_requests_count');

        await messages.confirmContactRequest(requests[0].id);
        expect(changes).toMatchObject([{ userId: requests[0].id, contactRequestConfirmed: true }]);
        expect(await messages.isContact(requests[0].id)).toBe(true);
    });

    it('hears of no request that the site refuses with a warning', async () => {
        await logIn(site.url);
        const messages = TestBed.inject(AddonMessagesProvider);
        const userid = TestBed.inject(CoreSitesProvider).getCurrentSiteUserId();
        await site.control.act('teacher', 'core_message_block_user', { userid: 3, blockeduserid: userid });
        const changes: object[] = [];
        TestBed.inject(CoreEventsProvider).on(AddonMessagesProvider.MEMBER_INFO_CHANGED_EVENT, (data) => changes.push(data));
        await expect(messages.createContactRequest(3)).rejects.toThrow('unable to send a contact request');
        expect(changes).toEqual([]);
    });

    it('reads what older sites have from one person to another, page by page', async () => {
        site.control.olderMessaging();
        await logIn(site.url);
        const messages = TestBed.inject(AddonMessagesProvider);
        // All that the student writes stays unread; the teacher has written less than a page.
        for (let number = 1; number <= 60; number++) {
            await messages.sendMessageOnline(3, String(number));
        }
        const newest = await messages.getDiscussion(3);
        expect([newest.messages.length, newest.canLoadMore]).toEqual([50, true]);
        const counts = [0, 0, 0, 0] as [number, number, number, number];
        newest.messages.forEach(({ useridfrom, read }) => counts[(useridfrom === 3 ? 0 : 2) + (read ? 1 : 0)]++);
        const older = await messages.getDiscussion(3, true, ...counts);
        const texts = [...older.messages, ...newest.messages].map(({ text }) => text.replace(/<[^>]*>/g, ''));
        expect(texts.slice(-60)).toEqual(Array.from({ length: 60 }, (_, index) => String(index + 1)));
        expect(older.canLoadMore).toBe(false);
    });
});
