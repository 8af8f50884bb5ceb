import { Component } from '@angular/core';
import { TestBed } from '@angular/core/testing';

import { provideTesting } from '@testing/providers';
import { useActivities } from '@testing/activities';
import { CoreCourseModulePrefetchDelegate } from '@core/course/downloads/module-prefetch-delegate';
import { CompletionState, CompletionTracking } from '@core/course/constants';
import { CoreCourseProvider } from '@core/course/providers/course';
import { CoreCourseLogHelperProvider } from '@core/course/providers/log-helper';
import { CoreGroupsProvider } from '@core/course/providers/groups';
import { CoreEditorMessageDraft } from '@core/editor/classes/message-draft';
import { CoreEditorOfflineProvider } from '@core/editor/providers/editor-offline';
import { CoreApp } from '@providers/app';
import { CoreSitesProvider } from '@providers/sites';
import { CoreWSHttp } from '@providers/ws/http';

import { AddonModChatModule } from './chat.module';
import { AddonModChatRoom } from './classes/room';
import { AddonModChatProvider } from './providers/chat';
import { AddonModChatHelperProvider } from './providers/chat-helper';
import type { AddonModChatMessage } from './providers/records';

describe('Messages of a chat', () => {
    const format = (...messages: Partial<AddonModChatMessage>[]) => {
        TestBed.configureTestingModule({ providers: provideTesting() });

        return TestBed.inject(AddonModChatHelperProvider).formatMessages(
            1,
            messages.map((message) => ({ userid: 2, message: 'Hi', timestamp: 1_700_000_000, ...message })),
        );
    };

    it.each([
        ['beep 42', 'beep 42', '42', true],
        ['beep all', 'beep all', 'all', true],
        [' beep ', 'beep', false, false],
        ['/me waves', 'waves', false, true],
        ['/me', '/me', false, false],
        ['To Ann: see you\nat nine', '<b>addon.mod_chat.saidto</b> <i>Ann</i>:  see you\nat nine', false, false],
        ['to Ann: see you', 'to Ann: see you', false, false],
        ['Tomorrow: meeting', 'Tomorrow: meeting', false, false],
        ['To see it go to https://example.org', 'To see it go to https://example.org', false, false],
        ['To see <b>it</b>: wait', 'To see <b>it</b>: wait', false, false],
    ])('may mean more than they say: "%s"', (text, message, beep, special) => {
        expect(format({ message: text })[0]).toMatchObject({ message, beep, special });
    });

    it('stand together as long as one person talks on one day', () => {
        const shown = format(
            {},
            { userid: '2' },
            { issystem: 1, message: 'To Ann: x' },
            {},
            { timestamp: 1_700_086_400 },
            { userid: 1, timestamp: 1_700_086_400 },
        );
        expect(shown.map(({ showUserData }) => showUserData)).toEqual([true, false, false, true, true, false]);
        expect(shown.map(({ showTail }) => showTail)).toEqual([false, true, false, true, true, true]);
        expect(shown.map(({ showDate }) => showDate)).toEqual([true, false, false, false, true, false]);
        expect(shown[2].message).toBe('To Ann: x');
    });
});

describe('A chat', () => {
    const tests = useActivities(AddonModChatModule);
    const texts = (room: AddonModChatRoom) =>
        room
            .messages()
            .filter(({ special }) => !special)
            .map(({ message }) => message);

    @Component({ selector: 'addon-test-room', template: '' })
    class RoomComponent {
        static chatId = 0;
        readonly room = new AddonModChatRoom(() => ({ chatId: RoomComponent.chatId, courseId: 11 }));
    }

    // The tests ask for what is new themselves.
    const { POLL_INTERVAL } = AddonModChatProvider;
    beforeAll(() => void Object.assign(AddonModChatProvider, { POLL_INTERVAL: 1_000_000 }));
    afterAll(() => void Object.assign(AddonModChatProvider, { POLL_INTERVAL }));

    const enter = async () => {
        RoomComponent.chatId = Number((await tests.getModule('A chat')).instance);
        const fixture = TestBed.createComponent(RoomComponent);
        const { room } = fixture.componentInstance;
        await room.open();
        const { chatsid } = (await tests.site.control.act('teacher', 'mod_chat_login_user', {
            chatid: RoomComponent.chatId,
        })) as {
            chatsid: string;
        };
        const say = (messagetext: string) =>
            tests.site.control.act('teacher', 'mod_chat_send_chat_message', { chatsid, messagetext });

        return { fixture, room, say };
    };

    it('loses nothing and says nothing twice when answers get lost, nor when several talk within a second', async () => {
        const { room, say } = await enter();
        const { control } = tests.site;
        const expected: string[] = [];
        for (let index = 0; index < 6; index++) {
            await say(`Teacher ${index}`);
            expected.push(`Teacher ${index}`);
            if (index % 3) {
                // The message gets lost, or only the news that the site has it.
                control.fail(index % 3 === 1 ? 'cut' : 'truncated', 'mod_chat_send_chat_message', 1);
            }
            const isSent = room.send(`Me ${index}`);
            expected.push(`Me ${index}`);
            await vi.waitFor(
                async () => {
                    await room.poll();
                    expect(room.pending()).toBeUndefined();
                },
                { timeout: 10_000 },
            );
            await isSent;
        }
        await room.poll();
        expect(texts(room)).toEqual(expected);
    });

    it.each([
        ['completes where that is all it asks', true, CompletionState.complete],
        ['leaves nothing behind where the site cannot be told', false, CompletionState.incomplete],
    ])('that is looked at %s', async (_, canTell, state) => {
        const { control } = tests.site;
        control.allow('mod_chat_view_chat', canTell);
        await TestBed.inject(CoreSitesProvider).updateSiteInfo(tests.siteId);
        const id = control.findModule('A chat');
        control.changeModule(id, { completion: CompletionTracking.automatic });
        control.setCompletion('student', id, CompletionState.incomplete);
        const check = vi.spyOn(TestBed.inject(CoreCourseProvider), 'checkModuleCompletion');
        const log = vi.spyOn(TestBed.inject(CoreCourseLogHelperProvider), 'logSingle');
        await tests.open('A chat');
        if (canTell) {
            await vi.waitFor(() => expect(check).toHaveBeenCalled());
        }
        expect(log).toHaveBeenCalledTimes(Number(canTell));
        expect(control.completion('student', id)).toBe(state);
    });

    it('names people whose account was deleted, however the site says so', async () => {
        const chat = TestBed.inject(AddonModChatProvider);
        // Outside of courses, sites leave them out.
        const names = await Promise.all([11, 0].map((courseId) => chat.getUserName(9999, courseId)));
        expect(names).toEqual(['Deleted user 9999', 'Deleted user 9999']);
    });

    it('goes on when a message has no text', async () => {
        const { room, say } = await enter();
        const site = TestBed.inject(CoreSitesProvider).getCurrentSite()!;
        const { write } = site;
        vi.spyOn(site, 'write').mockImplementation(async (...call: Parameters<typeof write>) => {
            const answer = await write.apply(site, call);
            const { messages } = answer as { messages?: unknown[] };
            messages?.unshift({ id: 1, userid: 2, message: null, timestamp: 1 }, null);

            return answer;
        });
        await say('Still here');
        await room.poll();
        expect(room.state()).toBe('live');
        expect(texts(room)).toEqual(['Still here']);
    });

    it('keeps a message that is under way when the user leaves, until it has arrived', async () => {
        const { fixture, room } = await enter();
        const openDraft = async () => {
            const draft = TestBed.runInInjectionContext(() => new CoreEditorMessageDraft(tests.siteId));
            await draft.restore('module', 5);

            return draft;
        };
        const draft = await openDraft();
        const { control } = tests.site;
        const readKept = async () =>
            (await TestBed.inject(CoreEditorOfflineProvider).getDraft('module', 5, 'message', undefined, tests.siteId)).drafttext;
        control.slow(500, 'mod_chat_send_chat_message');
        const isSent = draft.sendUnstored('Is anybody<br>there?', () => room.send('Is anybody<br>there?'));
        await vi.waitFor(async () => expect(await readKept()).toBe('Is anybody\nthere?'));
        fixture.destroy();
        const next = await openDraft();
        expect(next.text()).toBe('Is anybody\nthere?');
        await isSent;
        expect(next.text()).toBe('');

        control.behave();
        const { fixture: second, room: other } = await enter();
        control.fail('cut', 'mod_chat_send_chat_message');
        const sending = next.sendUnstored('Hello?', () => other.send('Hello?'));
        second.destroy();
        await expect(sending).rejects.toBeDefined();
        expect(next.text()).toBe('Hello?');
    });

    it('repeats a message to a site in trouble no more often than it asks for what is new', async () => {
        const { room } = await enter();
        const { control } = tests.site;
        const chat = TestBed.inject(AddonModChatProvider);
        const sending = vi.spyOn(chat, 'sendMessage');
        const asking = vi.spyOn(chat, 'getLatestMessages');
        control.fail('error500', 'mod_chat_send_chat_message');
        const isSent = room.send('Hello?');
        await vi.waitFor(() => expect(sending).toHaveBeenCalledTimes(2), { timeout: 10_000 });
        await Promise.allSettled(sending.mock.results.map(({ value }) => value as Promise<void>));
        await control.act('teacher', 'core_webservice_get_site_info');
        expect([sending.mock.calls.length, asking.mock.calls.length]).toEqual([2, 1]);

        control.behave();
        await vi.waitFor(
            async () => {
                await room.poll();
                expect(room.pending()).toBeUndefined();
            },
            { timeout: 10_000 },
        );
        await isSent;
        expect(texts(room)).toEqual(['Hello?']);
    });

    it('is quiet about a broken connection, and goes on by itself', async () => {
        const { fixture, room, say } = await enter();
        const { control } = tests.site;
        control.fail('error500', 'mod_chat_get_chat_latest_messages');
        await say('While nobody hears');
        await room.poll();
        expect([room.state(), room.canSend()]).toEqual(['interrupted', false]);
        control.behave();
        await room.poll();
        expect([room.state(), room.canSend(), texts(room).at(-1)]).toEqual(['live', true, 'While nobody hears']);

        const ask = vi.spyOn(TestBed.inject(AddonModChatProvider), 'getLatestMessages');
        fixture.destroy();
        await room.poll();
        expect(ask).not.toHaveBeenCalled();
    });

    it('does not look live for long when what it asked was lost on the way', async () => {
        const { room } = await enter();
        const { control } = tests.site;
        vi.spyOn(CoreWSHttp.prototype, 'requestTimeout', 'get').mockReturnValue(500);
        control.fail('silence', 'mod_chat_get_chat_latest_messages');
        await room.poll();
        expect(room.state()).toBe('interrupted');
        control.behave();
        control.fail('silence', 'mod_chat_login_user');
        await expect(room.open()).rejects.toBeTruthy();
    });

    it('can be read without a connection once it was downloaded, in every group of the user', async () => {
        const module = await tests.getModule('A chat in groups');
        await TestBed.inject(CoreCourseModulePrefetchDelegate).prefetchModule(module, 11);
        CoreApp.instance.forceOffline = true;

        const chat = TestBed.inject(AddonModChatProvider);
        const { groups } = await TestBed.inject(CoreGroupsProvider).getActivityGroupInfo(module.id);
        expect(groups).toHaveLength(1);
        const [session] = await chat.getSessions(Number(module.instance), groups[0].id);
        const messages = await chat.getSessionMessages(
            Number(module.instance),
            session.sessionstart,
            session.sessionend,
            groups[0].id,
        );
        expect(messages).toHaveLength(2);
    });
});
