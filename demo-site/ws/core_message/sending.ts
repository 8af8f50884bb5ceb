/*
 * Sends messages, either into a conversation that exists or straight to a user. Both calls put the
 * text through refusal before anything is written, then store it with Messaging.write and answer
 * with messageRecord. They differ when a text is refused: the conversation call throws for the
 * whole batch, the instant one reports it in that message's own entry.
 */
import type { Call } from '../../call.ts';
import { SiteError } from '../../errors.ts';
import { fn, int, list, optional, record, text } from '../../functions.ts';
import { canMessage, person } from './people.ts';
import { ConversationType, conversationOf, messageRecord, messagingOf, type Conversation } from './store.ts';

/**
 * Measured on the text as it arrives, markup included: 4096 UTF-16 units pass, 4097 do not.
 */
const MAX_LENGTH = 4096;

/** Why the user may not send this text, if so. */
function refusal(call: Call, members: number[], content: string): string | undefined {
    // Matches the whole word in any case: "Spam!" is refused, "spammer" passes.
    if (/\bspam\b/i.test(content)) {
        return 'This message is not allowed here.';
    }
    if (content.length > MAX_LENGTH) {
        return 'The message is longer than allowed.';
    }

    // An empty list passes. An unknown id does not yield a reason but makes person throw.
    return members.every((id) => canMessage(call, person(call, id))) ? undefined : 'You are unable to message this user.';
}

/**
 * Groups hand over no members, so neither privacy settings nor blocks count there; belonging to
 * the group, which conversationOf has checked, is enough.
 */
const refuse = (call: Call, { type, members }: Conversation, content: string): string | undefined =>
    refusal(call, type === ConversationType.group ? [] : members, content);

export const core_message_send_messages_to_conversation = fn(
    { conversationid: int, messages: list(record({ text, textformat: optional(int, 0) })) },
    (call, { conversationid, messages }) => {
        const conversation = conversationOf(call, conversationid);
        // All texts are examined before the first is written, so a refused one leaves the
        // conversation untouched. The first reason found is the one reported.
        const why = messages.map((message) => refuse(call, conversation, message.text)).find(Boolean);
        if (why) {
            throw new SiteError('usercantbemessaged', why);
        }

        return messages.map((message) => messageRecord(messagingOf(call.site).write(conversation, call.user.id, message.text)));
    },
);

/** Also begins conversations. */
export const core_message_send_instant_messages = fn(
    { messages: list(record({ touserid: int, text, textformat: optional(int, 0), clientmsgid: optional(text) })) },
    (call, { messages }) =>
        messages.map(({ touserid, text: content, clientmsgid }) => {
            // Echoed only if it was given, and on refusals too, so that the sender can match each
            // answer to its message.
            const answer = clientmsgid === undefined ? {} : { clientmsgid };
            const why = refusal(call, [touserid], content);
            if (why) {
                return { ...answer, msgid: -1, errormessage: why };
            }
            const messaging = messagingOf(call.site);
            // Oneself must be handled first: between with the same id twice would match any
            // one-to-one conversation the caller is in.
            const conversation =
                touserid === call.user.id
                    ? messaging.self(touserid)
                    : (messaging.between(call.user.id, touserid) ??
                      messaging.add(ConversationType.individual, [call.user.id, touserid]));
            const { id, ...sent } = messageRecord(messaging.write(conversation, call.user.id, content));

            // Sites with this habit answer with the bare message id, without text, time or
            // conversation.
            return call.site.habits.has('old')
                ? { ...answer, msgid: id }
                : { ...answer, msgid: id, ...sent, conversationid: conversation.id };
        }),
);
