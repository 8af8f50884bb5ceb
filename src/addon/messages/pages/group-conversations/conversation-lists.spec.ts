import { TestBed } from '@angular/core/testing';

import { logIn, RunningDemoSite, startDemoSite } from '@testing/demo-site';
import { provideTesting } from '@testing/providers';

import { AddonMessagesProvider } from '../../providers/messages';
import { AddonMessagesConversationLists } from './conversation-lists';
import { AddonMessagesOfflineProviderForScripts } from '@addon/messages/providers/messages-offline-for-scripts';

describe('Lists of conversations', () => {
    let demo: RunningDemoSite;

    beforeAll(async () => void (demo = await startDemoSite({ port: 0, quiet: true })));
    afterAll(() => demo.close());
    beforeEach(() => {
        demo.control.reset();
        TestBed.configureTestingModule({ providers: [provideTesting()] });
    });

    const create = (siteId: string) => TestBed.runInInjectionContext(() => new AddonMessagesConversationLists(siteId));

    it.each([
        [{}, {}, 'individual'],
        [{ favourites: 2, group: 5, individual: 3 }, {}, 'favourites'],
        [{ favourites: 2, group: 5, individual: 3 }, { group: 1 }, 'group'],
        [{ favourites: 2, group: 5, individual: 3 }, { group: 1, individual: 1 }, 'individual'],
        [{ favourites: 2, group: 5, self: 1 }, { self: 1 }, 'individual'],
        [{ group: 5 }, {}, 'group'],
    ] as const)('%j, of which %j are unread: %s opens first', async (counts, unread, expected) => {
        const none = { favourites: 0, group: 0, individual: 0, self: 0 };
        vi.spyOn(TestBed.inject(AddonMessagesProvider), 'getConversationCounts').mockResolvedValue({ ...none, ...counts });
        const lists = create('');
        await lists.fetchCounts();
        lists.setUnreadCounts({ ...none, ...unread });

        expect(lists.chooseOption()).toBe(lists[expected]);
    });

    it('hold each conversation once, also when one changes its list between two pages', async () => {
        const siteId = await logIn(demo.url, 'collector');
        const lists = create(siteId);
        const names = () => lists.group.conversations().map(({ name }) => name!.split(':')[0]);
        await lists.load(lists.group);
        expect(names()).toEqual(Array.from({ length: 50 }, (_, index) => `Study group ${index + 1}`));

        const { id } = lists.group.conversations()[3];
        await demo.control.act('collector', 'core_message_set_favourite_conversations', { userid: 4, conversations: [id] });
        lists.change((conversation) => conversation.id === id, { isfavourite: true });
        expect(lists.favourites.conversations().map((conversation) => conversation.id)).toEqual([id]);
        for (let page = 1; lists.group.canLoadMore(); page++) {
            expect(page).toBeLessThan(10);
            await lists.load(lists.group, true);
        }

        const all = Array.from({ length: 500 }, (_, index) => `Study group ${index + 1}`);
        expect(names()).toEqual(all.filter((name) => name !== 'Study group 4'));
    });

    it('stay as long as they were scrolled when something new comes, unless people want to see them anew', async () => {
        const siteId = await logIn(demo.url, 'collector');
        const lists = create(siteId);
        const names = () => lists.group.conversations().map(({ name }) => name!.split(':')[0]);
        await lists.load(lists.group);
        await lists.load(lists.group, true);
        await lists.load(lists.group, true);
        const groups = Array.from({ length: 150 }, (_, index) => `Study group ${index + 1}`);
        expect(names()).toEqual(groups);

        const { id } = lists.group.conversations()[119];
        await demo.control.act('collector', 'core_message_send_messages_to_conversation', {
            conversationid: id,
            messages: [{ text: 'Who has the key?' }],
        });
        await lists.load(lists.group);
        expect(names()).toEqual(['Study group 120', ...groups.filter((name) => name !== 'Study group 120')]);
        await lists.load(lists.group, true);
        expect([names().length, names().at(-1)]).toEqual([200, 'Study group 200']);

        lists.startOver();
        await lists.load(lists.group);
        expect([names().length, lists.group.canLoadMore()]).toEqual([50, true]);
    });

    it('leave as read what the user reads while the site still says that it is not', async () => {
        const siteId = await logIn(demo.url);
        const messages = TestBed.inject(AddonMessagesProvider);
        const lists = create(siteId);
        await lists.load(lists.individual);
        const { id } = lists.individual.conversations().find(({ unreadcount }) => unreadcount)!;
        const early = await messages.getConversations(1, false, 0, siteId);
        const late = Promise.withResolvers<typeof early>();
        vi.spyOn(messages, 'getConversations').mockReturnValueOnce(late.promise);

        const loading = lists.load(lists.individual);
        await messages.markAllConversationMessagesRead(id!, siteId);
        lists.change((conversation) => conversation.id === id, { isread: true, unreadcount: null });
        late.resolve(early);
        await loading;
        expect(lists.findConversation(id)?.unreadcount).toBeFalsy();

        // What a slow site says late may be from before, too.
        await Promise.all([lists.fetchCounts(), messages.getUnreadConversationCounts(siteId)]);
        lists.change((conversation) => conversation.id === id, { ismuted: true });
        await lists.takeOver(lists.individual);
        expect(lists.findConversation(id)?.ismuted).toBe(true);
    });

    it('show what is stored, and what waits, while the site says nothing', async () => {
        const siteId = await logIn(demo.url);
        const seen = create(siteId);
        await seen.load(seen.individual);
        demo.control.fail('error500');
        await TestBed.inject(AddonMessagesOfflineProviderForScripts).saveMessage(19, '<p>Salut!</p>', siteId);

        const lists = create(siteId);
        await lists.showStored(lists.individual);
        expect(lists.individual.conversations().map(({ id, lastmessagepending }) => [!!id, !!lastmessagepending])).toEqual([
            [false, true],
            ...seen.individual.conversations().map(() => [true, false]),
        ]);
        await expect(lists.showStored(lists.group)).rejects.toThrow();
        demo.control.behave();
    });
});
