import { TestBed } from '@angular/core/testing';

import { CoreWSHttp } from '@providers/ws/http';
import { useActivities } from '@testing/activities';

import { AddonMessagesModule } from '../messages.module';
import { AddonMessagesProvider } from '../providers/messages';
import { AddonMessagesOpenConversation } from './open-conversation';

const TEACHER = 3;

describe('An open conversation', () => {
    const tests = useActivities(AddonMessagesModule);

    it('shows a message that comes while the site is still telling what was there before', async () => {
        const messages = TestBed.inject(AddonMessagesProvider);
        const talk = TestBed.runInInjectionContext(() => new AddonMessagesOpenConversation(tests.siteId));
        await talk.showStored(undefined, TEACHER);
        await talk.load();
        const { id } = talk.conversation()!;
        const early = await messages.getConversationMessages(id, { excludePending: true, siteId: tests.siteId });
        const late = Promise.withResolvers<typeof early>();
        const read = vi.spyOn(messages, 'getConversationMessages').mockReturnValueOnce(late.promise);

        void talk.refresh();
        await vi.waitUntil(() => read.mock.calls.length);
        const text = 'Bring an umbrella';
        await tests.site.control.act('teacher', 'core_message_send_messages_to_conversation', {
            conversationid: id,
            messages: [{ text }],
        });
        const looking = talk.lookForNews();
        late.resolve(early);
        await looking;
        expect(talk.timeline.messages().at(-1)?.text).toContain(text);
    });

    it('shows and reads the first message of somebody with whom nobody had talked', async () => {
        const somebody = 19;
        const messages = TestBed.inject(AddonMessagesProvider);
        const mark = vi.spyOn(messages, 'markAllConversationMessagesRead');
        const talk = TestBed.runInInjectionContext(() => new AddonMessagesOpenConversation(tests.siteId));
        await talk.showStored(undefined, somebody);
        await talk.load();
        expect(talk.conversation()).toBeUndefined();

        await tests.site.control.act('member9', 'core_message_send_instant_messages', {
            messages: [{ touserid: 2, text: 'Salut!' }],
        });
        await talk.refresh();
        expect(talk.timeline.messages().at(-1)?.text).toContain('Salut!');
        expect(mark).toHaveBeenCalledOnce();
        // Where all is unread, nobody has to be told so.
        expect(talk.readMarks.unreadFrom()).toBeUndefined();
    });

    it('does not stand still for long when the site was told in vain that it is read', async () => {
        const talk = TestBed.runInInjectionContext(() => new AddonMessagesOpenConversation(tests.siteId));
        await talk.showStored(undefined, TEACHER);
        await talk.load();
        const say = (text: string) =>
            tests.site.control.act('teacher', 'core_message_send_messages_to_conversation', {
                conversationid: talk.conversation()!.id,
                messages: [{ text }],
            });
        vi.spyOn(CoreWSHttp.prototype, 'requestTimeout', 'get').mockReturnValue(2000);
        tests.site.control.fail('silence', 'core_message_mark_all_conversation_messages_as_read');
        await say('Bring an umbrella');
        await talk.refresh();
        await say('And boots');
        await vi.waitFor(async () => {
            await talk.refresh();
            expect(talk.timeline.messages().at(-1)?.text).toContain('And boots');
        });
    });

    it('marks where the first answer to what the user wrote begins', async () => {
        const somebody = 19;
        await TestBed.inject(AddonMessagesProvider).sendMessage(somebody, 'Anybody there?', tests.siteId);
        await tests.site.control.act('member9', 'core_message_send_instant_messages', {
            messages: [{ touserid: 2, text: 'Salut!' }],
        });
        const talk = TestBed.runInInjectionContext(() => new AddonMessagesOpenConversation(tests.siteId));
        await talk.showStored(undefined, somebody);
        await talk.load();
        expect(talk.readMarks.unreadFrom()).toBe(talk.timeline.messages().at(-1)!.id);
    });
});
