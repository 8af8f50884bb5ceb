import { TestBed } from '@angular/core/testing';

import { CoreEditorMessageDraft } from '@core/editor/classes/message-draft';
import { useActivities } from '@testing/activities';
import { killInEachStep } from '@testing/killed';

import { AddonMessagesModule } from '../messages.module';
import { AddonMessagesProvider } from '../providers/messages';
import { AddonMessagesSyncProvider } from '../providers/messages-sync';
import type { AddonMessagesSiteMessage } from '../providers/records';
import { AddonMessagesOpenConversation } from './open-conversation';

const MATEO = 11;

describe('A message', () => {
    const tests = useActivities(AddonMessagesModule);

    it.each([
        ['Greetings', 'is either a draft or sent'],
        ['Spam', 'is not lost when the site refuses it'],
    ])('of "%s" %s, in whatever step the app is killed', async (words) => {
        const findConversation = () =>
            TestBed.inject(AddonMessagesProvider).getConversationBetweenUsers(MATEO, { siteId: tests.siteId });
        const { id } = await findConversation();
        const places = await killInEachStep(tests, {
            words,
            draft: { contextLevel: 'user', contextInstanceId: MATEO, elementId: 'message' },
            tables: 'addon_messages',
            component: AddonMessagesSyncProvider.COMPONENT,
            activityId: TestBed.inject(AddonMessagesSyncProvider).getSyncId(id),
            async write(text) {
                const [draft, talk] = TestBed.runInInjectionContext(
                    () => [new CoreEditorMessageDraft(tests.siteId), new AddonMessagesOpenConversation(tests.siteId)] as const,
                );
                await talk.showStored(undefined, MATEO);
                await talk.load();
                await draft.restore('user', MATEO);
                draft.text.set(text);
                await draft.save();

                return () => {
                    // As the form does.
                    draft.text.set('');

                    return talk.send(text, draft);
                };
            },
            synchronise: () => TestBed.inject(AddonMessagesSyncProvider).syncWaiting(tests.siteId),
            async readSite() {
                const data = { currentuserid: 2, convid: id, limitnum: 50, newest: 1 };
                const answer = await tests.site.control.act('student', 'core_message_get_conversation_messages', data);

                return (answer as { messages: AddonMessagesSiteMessage[] }).messages.map(({ text }) => text);
            },
        });
        expect(places.length).toBeGreaterThan(1);
        // Of what is refused, the draft may be there beside the notice.
        expect(words === 'Spam' ? places.map((count) => Math.min(count, 1)) : places).toEqual(places.map(() => 1));
    });
});
