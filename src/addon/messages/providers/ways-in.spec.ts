import { TestBed } from '@angular/core/testing';

import { CoreContentLinksHelperProvider } from '@core/contentlinks/providers/contentlinks-helper';
import { CoreContentLinksDelegate } from '@core/contentlinks/providers/delegate';
import { CoreUserDelegate } from '@core/user/providers/user-delegate';
import type { CoreUserProfile } from '@core/user/providers/records';
import { CoreEventsProvider } from '@providers/events';
import { CoreSitesProvider } from '@providers/sites';
import { logIn, RunningDemoSite, startDemoSite } from '@testing/demo-site';
import { TestOverlays } from '@testing/overlays';
import { provideTesting } from '@testing/providers';
import { useTexts } from '@testing/texts';

import {
    AddonMessagesContactRequestLinkHandler,
    AddonMessagesDiscussionLinkHandler,
    AddonMessagesIndexLinkHandler,
} from './link-handlers';
import { AddonMessagesProvider } from './messages';
import { AddonMessagesPushClickHandler } from './push-click-handler';
import { AddonMessagesAddContactUserHandler, AddonMessagesBlockContactUserHandler } from './user-contact-handlers';

describe('Ways to the messages', () => {
    const studentId = 2;
    const tariq = { id: 14, fullname: 'Tariq Haddad' } as CoreUserProfile;
    let demo: RunningDemoSite;
    let siteId: string;
    const goInSite = vi.fn().mockResolvedValue(undefined);

    beforeAll(async () => void (demo = await startDemoSite({ port: 0, quiet: true })));
    afterAll(() => demo.close());

    beforeEach(async () => {
        demo.control.reset();
        goInSite.mockClear();
        TestBed.configureTestingModule({ providers: [provideTesting()] });
        useTexts();
        vi.spyOn(TestBed.inject(CoreContentLinksHelperProvider), 'goInSite').mockImplementation(goInSite);
        const links = TestBed.inject(CoreContentLinksDelegate);
        [AddonMessagesIndexLinkHandler, AddonMessagesDiscussionLinkHandler, AddonMessagesContactRequestLinkHandler].forEach(
            (handler) => links.registerHandler(TestBed.inject<AddonMessagesIndexLinkHandler>(handler as never)),
        );
        siteId = await logIn(demo.url);
    });

    const follow = async (path: string) => {
        const [action] = await TestBed.inject(CoreContentLinksDelegate).getActionsFor(demo.url + path);
        await action?.action(siteId);

        return goInSite.mock.lastCall?.slice(1, 3);
    };

    it.each([
        ['index.php', ['AddonMessagesGroupConversationsPage', {}]],
        ['index.php?convid=4&userid=7', ['AddonMessagesGroupConversationsPage', {}]],
        ['index.php?id=5&user2=7', ['AddonMessagesDiscussionPage', { userId: 5 }]],
        [`index.php?user1=${studentId}&user2=7`, ['AddonMessagesDiscussionPage', { userId: 7 }]],
        // The messages of somebody else.
        ['index.php?user1=3&user2=7', undefined],
        ['index.php?user1=2', undefined],
        ['pendingcontactrequests.php', ['AddonMessagesContactsPage', {}]],
    ])('/message/%s opens %j', async (path, expected) => {
        expect(await follow(`/message/${path}`)).toEqual(expected);
    });

    it('leaves a link to those whose messages it is about, while nobody is logged in', async () => {
        await logIn(demo.url, 'teacher');
        await TestBed.inject(CoreSitesProvider).logout();
        const find = async (query: string) =>
            (await TestBed.inject(CoreContentLinksDelegate).getActionsFor(`${demo.url}/message/index.php?${query}`))[0]?.sites;

        expect(await find(`user1=${studentId}&user2=7`)).toEqual([siteId]);
        expect(await find('id=7')).toHaveLength(2);
    });

    it('opens what a push is about, on older sites too', async () => {
        const handler = TestBed.inject(AddonMessagesPushClickHandler);
        const click = async (data: object) => {
            await handler.handleClick({ site: siteId, ...data });

            return goInSite.mock.lastCall!.slice(1, 3);
        };

        expect(await handler.handles({ site: siteId, notif: '1', name: 'posts' })).toBe(false);
        expect(await handler.handles({ site: siteId, notif: '1', name: 'messagecontactrequests' })).toBe(true);
        expect(await handler.handles({ site: siteId, notif: '0' })).toBe(true);
        expect(await click({ convid: '9', userfromid: '3' })).toEqual([
            'AddonMessagesGroupConversationsPage',
            { conversationId: 9 },
        ]);
        expect(await click({ userfromid: '3' })).toEqual(['AddonMessagesGroupConversationsPage', { discussionUserId: 3 }]);

        demo.control.olderMessaging();
        await TestBed.inject(CoreSitesProvider).updateSiteInfo(siteId);
        expect(await click({ convid: '9', userfromid: '3' })).toEqual(['AddonMessagesIndexPage', { discussionUserId: 3 }]);
    });

    it('know at once whom somebody has blocked, also on sites without conversations', async () => {
        demo.control.olderMessaging();
        await TestBed.inject(CoreSitesProvider).updateSiteInfo(siteId);
        const messages = TestBed.inject(AddonMessagesProvider);
        const isBlocked = () => messages.isBlocked(tariq.id, siteId);
        const states = [await isBlocked()];
        await messages.blockContact(tariq.id, siteId);
        states.push(await isBlocked());
        await messages.unblockContact(tariq.id, siteId);
        expect([...states, await isBlocked()]).toEqual([false, true, false]);
    });

    it.each([
        ['who gets messages only from contacts', 17, ['addcontactconfirm', 'contactrequestsent'], false],
        ['whom the user can write to already', tariq.id, ['addcontactconfirm', 'yourcontactrequestpending'], false],
        ['who has asked the user', 24, ['wantstobecontact'], true],
    ])('profiles tell what is true of somebody %s', async (_, id, expected, isContact) => {
        const overlays = TestBed.inject(TestOverlays);
        const added = TestBed.inject(AddonMessagesAddContactUserHandler).addContact({ id } as CoreUserProfile);
        await (await overlays.nextAlert()).press('Add');
        await added;
        expect(overlays.alerts.map(({ textContent }) => textContent)).toEqual(expected.map((key) => `addon.messages.${key}`));
        expect(await TestBed.inject(AddonMessagesProvider).isContact(id)).toBe(isContact);
    });

    it('profiles ask nobody else when another account was opened before the site has answered', async () => {
        const handler = TestBed.inject(AddonMessagesBlockContactUserHandler);
        const isBlocked = vi.spyOn(TestBed.inject(AddonMessagesProvider), 'isBlocked').mockResolvedValueOnce(false);
        const { action } = handler.getDisplayData(tariq);
        isBlocked.mockImplementationOnce(async () => !(await logIn(demo.url, 'teacher')));
        const isDone = new Promise((resolve) =>
            TestBed.inject(CoreEventsProvider).on(AddonMessagesBlockContactUserHandler.UPDATED_EVENT, () => resolve('nobody')),
        );
        action!(new Event('click'), {} as never, tariq);
        expect(await Promise.race([isDone, TestBed.inject(TestOverlays).nextAlert()])).toBe('nobody');
    });

    it('profiles ask for a contact once, and follow a block', async () => {
        const delegate = TestBed.inject(CoreUserDelegate);
        delegate.registerHandler(TestBed.inject(AddonMessagesAddContactUserHandler));
        delegate.registerHandler(TestBed.inject(AddonMessagesBlockContactUserHandler));
        await delegate.updateHandlers();
        const overlays = TestBed.inject(TestOverlays);
        const entries = delegate.getProfileHandlersFor(tariq);
        const titles = () => entries().map(({ data }) => !data.spinner && data.title);
        const tap = (index: number) => entries()[index].data.action!(new Event('click'), {} as never, tariq);
        const settled = (...expected: string[]) => vi.waitFor(() => expect(titles()).toEqual(expected));
        await settled('addon.messages.addtoyourcontacts', 'addon.messages.blockuser');

        tap(0);
        await (await overlays.nextAlert()).press('Add');
        await (await overlays.nextAlert()).press('OK');
        await settled('addon.messages.addtoyourcontacts', 'addon.messages.blockuser');
        demo.control.forgetRequests();
        tap(0);
        await (await overlays.nextAlert()).press('OK');
        await settled('addon.messages.addtoyourcontacts', 'addon.messages.blockuser');
        const asked = demo.control.calls();
        expect(asked).not.toContain('core_message_create_contact_request');

        tap(1);
        await (await overlays.nextAlert()).press('addon.messages.blockuser');
        await settled('addon.messages.addtoyourcontacts', 'addon.messages.unblockuser');
    });
});
