import { TestBed } from '@angular/core/testing';

import { DeviceDatabases } from '@device/databases';
import { CoreSitesProvider } from '@providers/sites';
import { CoreSyncProvider } from '@providers/sync';
import { MemoryDatabases } from '@testing/databases';
import { logIn, type RunningDemoSite, startDemoSite } from '@testing/demo-site';
import { setOnline } from '@testing/network';
import { provideTesting } from '@testing/providers';
import { useTexts } from '@testing/texts';

import texts from '../../../.cache/lang/en.json';
import { AddonMessagesProvider } from './providers/messages';
import { AddonMessagesOfflineProvider } from './providers/messages-offline';
import { AddonMessagesSyncProvider } from './providers/messages-sync';
import type { AddonMessagesConversation } from './providers/records';

describe('Messages', () => {
    const MATEO = 11;
    let site: RunningDemoSite;
    let siteId: string;
    let databases: MemoryDatabases;
    let messages: AddonMessagesProvider;

    const startApp = () => {
        TestBed.configureTestingModule({ providers: [provideTesting(), { provide: DeviceDatabases, useValue: databases }] });
        useTexts(texts);
        messages = TestBed.inject(AddonMessagesProvider);
    };
    /** Kills the app, and starts it again with what it has stored. */
    const restart = async () => {
        databases = databases.kill();
        TestBed.resetTestingModule();
        startApp();
        await TestBed.inject(CoreSitesProvider).loadSite(siteId);
    };
    /** Completes when the app wants to write or read something after so many times. It never gets further. */
    const stopAfter = (steps: number) =>
        new Promise<void>((resolve) => {
            const run = databases.run.bind(databases);
            databases.run = async (...args) => {
                if (steps-- <= 0) {
                    resolve();
                    await new Promise(() => undefined);
                }

                return run(...args);
            };
        });

    beforeAll(async () => void (site = await startDemoSite({ port: 0, quiet: true })));
    afterAll(() => site.close());
    beforeEach(async () => {
        site.control.reset();
        for (const level of ['log', 'debug', 'info', 'warn', 'error'] as const) {
            vi.spyOn(console, level).mockReturnValue();
        }
        databases = new MemoryDatabases();
        startApp();
        siteId = await logIn(site.url);
    });
    afterEach(() => vi.restoreAllMocks());

    const syncNow = () => TestBed.inject(AddonMessagesSyncProvider).syncWaiting(siteId);
    const getWaiting = () => TestBed.inject(AddonMessagesOfflineProvider).getAllMessages(siteId);
    const getConversation = () => messages.getConversationBetweenUsers(MATEO, { includePrivacyInfo: true, siteId });
    const send = (conversation: AddonMessagesConversation, text: string) =>
        messages.sendMessageToConversation(conversation, text, siteId);
    /** The last messages that the site has, oldest first. */
    const getOnSite = async ({ id }: AddonMessagesConversation, count: number) => {
        const data = { currentuserid: 2, convid: id, limitnum: count, newest: 1 };
        const answer = await site.control.act('student', 'core_message_get_conversation_messages', data);

        return (answer as { messages: { text: string }[] }).messages.map(({ text }) => text.replace(/<[^>]*>/g, '')).reverse();
    };

    it('arrive in order, each once, also the same word twice, though the app is stopped again and again', async () => {
        const conversation = await getConversation();
        setOnline(false);
        const written = Array.from({ length: 20 }, (_, index) => (index % 7 === 3 ? 'ok' : `${index + 1}`));
        for (const text of written) {
            expect(await send(conversation, text)).toMatchObject({ sent: false, message: { text } });
        }

        await restart();
        for (let kill = 0, seed = 7; kill < 50 && (await getWaiting()).length; kill++) {
            seed = (seed * 16807) % 2147483647;
            const stop = stopAfter(seed % 40);
            await Promise.race([stop, syncNow().catch(() => undefined)]);
            await restart();
        }
        // What may still be on its way is asked for again a little later.
        await vi.waitFor(async () => {
            await syncNow();
            expect(await getWaiting()).toEqual([]);
        });

        expect(await getOnSite(conversation, 21)).toEqual([expect.stringContaining('Rain until noon'), ...written]);
    });

    it('are told apart from the same word that was there before, when an answer gets lost', async () => {
        const conversation = await getConversation();
        expect(await send(conversation, 'ok')).toMatchObject({ sent: true, message: { text: '<p>ok</p>' } });

        // This one does not get through,
        site.control.fail('error500', 'core_message_send_messages_to_conversation', 1);
        expect(await send(conversation, 'ok')).toMatchObject({ sent: false });
        await syncNow();
        // and of this one only the answer does not.
        site.control.fail('truncated', 'core_message_send_messages_to_conversation', 1);
        expect(await send(conversation, 'ok')).toMatchObject({ sent: false });
        await syncNow();

        expect(await getOnSite(conversation, 4)).toEqual([expect.stringContaining('Rain until noon'), 'ok', 'ok', 'ok']);
    });

    it.each([
        ['ahead', -1800],
        ['behind', 1800],
    ])('are told apart on sites without conversations too, also by a device whose clock is %s', async (_where, lead) => {
        site.control.olderMessaging();
        site.control.setClock(lead);
        try {
            siteId = await logIn(site.url);
            expect(await messages.sendMessage(MATEO, 'ok', siteId)).toMatchObject({ sent: true });
            for (const fault of ['error500', 'truncated', 'truncated'] as const) {
                site.control.fail(fault, 'core_message_send_instant_messages', 1);
                expect(await messages.sendMessage(MATEO, 'ok', siteId)).toMatchObject({ sent: false });
                await syncNow();
            }
            const { messages: sent } = await messages.getDiscussion(MATEO);
            expect(sent.filter(({ text }) => text === '<p>ok</p>')).toHaveLength(4);
        } finally {
            site.control.setClock(0);
        }
    });

    it('are told apart from one that was read at once, and show with those before them without a network', async () => {
        site.control.olderMessaging();
        siteId = await logIn(site.url);
        const readAll = () =>
            site.control.act('member1', 'core_message_mark_all_messages_as_read', { useridto: MATEO, useridfrom: 2 });
        const send = messages.sendMessageOnline.bind(messages);
        vi.spyOn(messages, 'sendMessageOnline').mockImplementationOnce(async (...args) => {
            const answer = await send(...args);
            await readAll();

            return answer;
        });
        await messages.getDiscussion(MATEO);
        await messages.sendMessage(MATEO, 'ok', siteId);
        site.control.fail('truncated', 'core_message_send_instant_messages', 1);
        await messages.sendMessage(MATEO, 'ok', siteId);
        await syncNow();
        await messages.sendMessage(MATEO, 'Bye', siteId);
        setOnline(false);
        const { messages: sent } = await messages.getDiscussion(MATEO);
        expect(sent.slice(-3).map(({ text }) => text)).toEqual(['<p>ok</p>', '<p>ok</p>', '<p>Bye</p>']);
    });

    it('are not sent again to sites without conversations when what was read there cannot be asked for', async () => {
        site.control.olderMessaging();
        siteId = await logIn(site.url);
        site.control.fail('truncated', 'core_message_send_instant_messages', 1);
        expect(await messages.sendMessage(MATEO, 'Once', siteId)).toMatchObject({ sent: false });
        await site.control.act('member1', 'core_message_mark_all_messages_as_read', { useridto: MATEO, useridfrom: 2 });
        // The unread ones come first.
        site.control.fail('error500', 'core_message_get_messages', 1, 2);
        await expect(syncNow()).rejects.toBeDefined();
        site.control.behave();
        await syncNow();
        const { messages: sent } = await messages.getDiscussion(MATEO);
        expect(sent.filter(({ text }) => text === '<p>Once</p>')).toHaveLength(1);
        expect(await getWaiting()).toEqual([]);
    });

    it('reach a conversation in which there is nothing yet, also at the second try', async () => {
        const conversation = await getConversation();
        await messages.deleteConversation(conversation.id, siteId);
        site.control.fail('error500', 'core_message_send_messages_to_conversation', 1);
        expect(await send(conversation, 'Hello again')).toMatchObject({ sent: false });
        await syncNow();
        expect([await getWaiting(), await getOnSite(conversation, 4)]).toEqual([[], ['Hello again']]);
    });

    it('wait for those before them, and take the way that these took', async () => {
        // The two have not talked yet.
        const LI = 23;
        setOnline(false);
        await messages.sendMessage(LI, 'first', siteId);
        await messages.sendMessage(LI, 'second', siteId);
        setOnline(true);
        const { sent, message } = await messages.sendMessage(LI, 'third', siteId);
        expect([sent, await getWaiting()]).toEqual([true, []]);

        const conversation = await messages.getConversation((message as { conversationid: number }).conversationid);
        setOnline(false);
        await messages.sendMessage(LI, 'fourth', siteId);
        await send(conversation, 'fifth');
        setOnline(true);
        await syncNow();
        expect(await getOnSite(conversation, 9)).toEqual(['first', 'second', 'third', 'fourth', 'fifth']);
    });

    it('that the site refuses are told with their text, and do not hold up others', async () => {
        const conversation = await getConversation();
        await expect(send(conversation, 'spam')).rejects.toMatchObject({ message: 'This message is not allowed here.' });
        expect(await getWaiting()).toEqual([]);

        setOnline(false);
        await send(conversation, 'Buy spam');
        await send(conversation, 'Hello');
        setOnline(true);
        await syncNow();
        expect(await getOnSite(conversation, 1)).toEqual(['Hello']);
        const place = { itemId: `conversation-${conversation.id}` };
        expect(await TestBed.inject(CoreSyncProvider).getRefusedWork('AddonMessages', place, siteId)).toMatchObject([
            { text: 'Buy spam', warning: 'A message to Mateo Quispe could not be sent. This message is not allowed here.' },
        ]);
    });

    it('come back where the site can store nothing of them, and do not hold up others', async () => {
        const narrow = await startDemoSite({ port: 0, quiet: true, habits: ['narrow'] });
        try {
            siteId = await logIn(narrow.url);
            const conversation = await getConversation();
            setOnline(false);
            await send(conversation, '👍');
            await send(conversation, 'Hello 👋');
            setOnline(true);
            await syncNow();
            expect(await getWaiting()).toEqual([]);
            const place = { itemId: `conversation-${conversation.id}` };
            expect(await TestBed.inject(CoreSyncProvider).getRefusedWork('AddonMessages', place, siteId)).toMatchObject([
                { text: '👍', warning: expect.stringContaining(texts['core.unicodenotsupportedcleanerror']) },
            ]);
            await expect(send(conversation, '👍')).rejects.toMatchObject({ errorcode: 'notdone' });
        } finally {
            await narrow.close();
        }
    });

    it('show without a network once they were sent, in the conversation and in the list', async () => {
        const conversation = await getConversation();
        await messages.getConversations(1, false);
        await messages.getConversationMessages(conversation.id);
        await send(conversation, 'On my way');
        setOnline(false);
        const { messages: stored } = await messages.getConversationMessages(conversation.id);
        const { conversations } = await messages.getConversations(1, false);
        expect(stored[0]).toMatchObject({ text: '<p>On my way</p>', useridfrom: 2 });
        expect(conversations.find(({ id }) => id === conversation.id)?.lastmessage).toBe('<p>On my way</p>');
    });

    it('do not come back without a network once their conversation was deleted', async () => {
        const conversation = await getConversation();
        await messages.getConversations(1, false);
        await messages.getConversationMessages(conversation.id);
        await messages.deleteConversation(conversation.id);
        setOnline(false);
        const { conversations } = await messages.getConversations(1, false);
        expect(conversations.map(({ id }) => id)).not.toContain(conversation.id);
        expect((await messages.getConversationMessages(conversation.id)).messages).toEqual([]);
    });
});
