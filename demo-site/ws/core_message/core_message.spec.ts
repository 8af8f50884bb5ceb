/*
 * Tests the messaging functions through real calls to a running demo site, as several people who
 * are logged in at once. All tests share the one site that `beforeAll` starts, so what one test
 * sends or deletes is still there for the next. Their order matters for the last one, which
 * switches the whole site to older messaging and never switches it back. Errors of the site come
 * back as ordinary answers with an `errorcode`, which is why they are compared and not caught.
 */
import { afterAll, beforeAll, describe, expect, it } from 'vitest';

import { startDemoSite, type RunningDemoSite } from '../../server.ts';
import { TestClient } from '../../testing.ts';

/**
 * Just the fields that the tests look at; the site sends more.
 */
interface Conversation {
    id: number;
    isread: boolean;
    unreadcount: number | null;
    members: { id: number }[];
    messages: { text: string; useridfrom: number }[];
}

describe('messages', () => {
    // These ids must fit the people of the demo site: the tests send them as the own ids of
    // `student`, `teacher` and `member9`, and a wrong one would be refused.
    const [studentId, teacherId, elodieId, mehmetId] = [2, 3, 19, 21];
    let site: RunningDemoSite;
    let student: TestClient;
    let teacher: TestClient;

    beforeAll(async () => {
        // Port 0 lets the system choose a free port, so that the tests do not collide with a site
        // that is already running.
        site = await startDemoSite({ port: 0, quiet: true });
        [student, teacher] = await Promise.all(['student', 'teacher'].map((name) => new TestClient(site).logIn(name)));
    });

    // The result of `close` is returned, so the runner waits if it is a promise.
    afterAll(() => site.close());

    // `more` is spread last and can override the defaults. `mergeself` brings in the conversation
    // with oneself, which the list leaves out otherwise.
    const conversations = async (client: TestClient, userid: number, more = {}) =>
        (
            await client.call<{ conversations: Conversation[] }>('core_message_get_conversations', {
                userid,
                mergeself: 1,
                limitnum: 51,
                ...more,
            })
        ).conversations;

    // The answer has an entry for the one message sent. A message that is refused shows as `msgid`
    // -1 in that entry, not as an error of the call.
    const send = (client: TestClient, touserid: number, text: string) =>
        client.call<{ msgid: number; errormessage?: string; conversationid: number }[]>('core_message_send_instant_messages', {
            messages: [{ touserid, text, textformat: 1 }],
        });

    it('a message to somebody new begins a conversation, unread for the other until it is marked', async () => {
        const [{ conversationid }] = await send(student, elodieId, 'Salut!');

        // The list puts the conversation with the newest message first, so the one just begun must
        // be at the top.
        const [first] = await conversations(student, studentId);
        expect(first).toMatchObject({ id: conversationid, isread: true, members: [{ id: elodieId }] });
        expect(first.messages).toMatchObject([{ text: '<p>Salut!</p>', useridfrom: studentId }]);

        const other = await new TestClient(site).logIn('member9');
        // Both sides are checked: the same message is read for its writer and unread for the other
        // person.
        expect((await conversations(other, elodieId))[0]).toMatchObject({ id: conversationid, unreadcount: 1 });
        await other.call('core_message_mark_all_conversation_messages_as_read', { userid: elodieId, conversationid });
        expect((await conversations(other, elodieId))[0]).toMatchObject({ id: conversationid, isread: true });
    });

    it('lists of favourites, groups and people add up to the counts', async () => {
        const counts = await student.call<{ favourites: number; types: Record<string, number> }>(
            'core_message_get_conversation_counts',
            { userid: studentId },
        );
        const [favourites, groups, people] = await Promise.all([
            conversations(student, studentId, { favourites: 1 }),
            conversations(student, studentId, { favourites: 0, type: 2 }),
            conversations(student, studentId, { favourites: 0, type: 1 }),
        ]);

        // With `mergeself`, asking for type 1 also gives the conversation with oneself, so the
        // people are the sum of types 1 and 3. The sums hold only while no list reaches the limit
        // of 51.
        expect([favourites.length, groups.length, people.length]).toEqual([
            counts.favourites,
            counts.types[2],
            counts.types[1] + counts.types[3],
        ]);
    });

    it('whoever deletes a conversation deletes it for themselves, a teacher deletes a message for all', async () => {
        const [{ conversationid, msgid }] = await send(teacher, studentId, 'Forget this');
        const has = async (client: TestClient, userid: number) =>
            (await conversations(client, userid)).some(({ id }) => id === conversationid);
        // `newest` turns the order round, so the message sent last is the first text.
        const texts = async () =>
            (
                await student.call<Conversation>('core_message_get_conversation_messages', {
                    currentuserid: studentId,
                    convid: conversationid,
                    newest: 1,
                })
            ).messages.map(({ text }) => text);

        // Seeing the text first gives the later check its meaning: without it, a message that
        // never arrived would pass as deleted.
        expect((await texts())[0]).toBe('<p>Forget this</p>');
        await teacher.call('core_message_delete_message_for_all_users', { messageid: msgid, userid: teacherId });
        expect(await texts()).not.toContain('<p>Forget this</p>');

        await teacher.call('core_message_delete_conversations_by_id', { userid: teacherId, conversationids: [conversationid] });
        // The student still sees the conversation only because it holds other messages: a talk of
        // two in which nothing is visible drops out of the list, and the one sent here is already
        // hidden from both.
        expect([await has(teacher, teacherId), await has(student, studentId)]).toEqual([false, true]);
    });

    it('refuses what is not allowed: strangers reading, blocked senders, unwanted texts', async () => {
        const [theirs] = await conversations(teacher, teacherId, { type: 1 });
        const outsider = await new TestClient(site).logIn('member20');

        // `member20` asks under an id of their own, but for a conversation of the teacher's.
        expect(
            await outsider.call('core_message_get_conversation_messages', { currentuserid: 30, convid: theirs.id }),
        ).toMatchObject({ errorcode: 'nopermissions' });
        // Here the conversation list itself is refused, because the id sent is not that of the
        // person logged in.
        expect(await student.call('core_message_get_conversations', { userid: teacherId })).toMatchObject({
            errorcode: 'nopermissions',
        });
        // Refused for two different reasons, the person written to and the text, yet both show in
        // the same way.
        expect(await send(student, mehmetId, 'Hello?')).toMatchObject([{ msgid: -1 }]);
        expect(await send(student, teacherId, 'Buy spam')).toMatchObject([{ msgid: -1 }]);
    });

    it('an accepted request makes contacts of two people', async () => {
        // The answer lists the people who asked, so `id` is the asker's user id and can be sent on
        // as `userid`. The test needs a request that is already waiting on the demo site.
        const requests = await student.call<{ id: number }[]>('core_message_get_contact_requests', { userid: studentId });
        await student.call('core_message_confirm_contact_request', { userid: requests[0].id, requesteduserid: studentId });

        const [asker] = await student.call<unknown[]>('core_message_get_member_info', {
            referenceuserid: studentId,
            userids: [requests[0].id],
            includecontactrequests: 1,
        });
        // Confirming has also used up the request, so none is left open between the two.
        expect(asker).toMatchObject({ iscontact: true, contactrequests: [] });
    });

    it('an older site knows the same messages, read and unread, without conversations', async () => {
        // This changes the site for everybody and is not undone, so a test that needs
        // conversations has to stand above this one.
        site.control.olderMessaging();
        const ask = async (read: number) =>
            (
                await student.call<{ messages: { useridfrom: number; timeread: number }[] }>('core_message_get_messages', {
                    useridto: studentId,
                    useridfrom: 11,
                    type: 'conversations',
                    read,
                    newestfirst: 1,
                    limitnum: 50,
                })
            ).messages.map(({ useridfrom, timeread }) => [useridfrom, timeread > 0]);

        // The two calls split what person 11 wrote to the student: two unread messages here and a
        // read one below, with none in both.
        expect(await ask(0)).toEqual([
            [11, false],
            [11, false],
        ]);
        expect(await ask(1)).toEqual([[11, true]]);
        // The functions for conversations must be gone now, not merely unused.
        expect(await student.call('core_message_get_conversations', { userid: studentId })).toMatchObject({
            errorcode: 'accessexception',
        });
    });
});
