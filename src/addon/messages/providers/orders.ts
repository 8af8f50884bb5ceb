import type { AddonMessagesConversation, AddonMessagesMessage, AddonMessagesSiteConversation } from './records';

/** What has no id yet comes last. */
function compareIds(a?: number, b?: number): number {
    return (a ?? Infinity) - (b ?? Infinity) || 0;
}

/** Newest first, in place. */
export function sortConversations<T extends Pick<AddonMessagesConversation, 'lastmessagedate'> & { id?: number }>(
    list: T[],
): T[] {
    const dateOf = ({ lastmessagedate }: T) => Number(lastmessagedate) || 0;

    return list.sort((a, b) => dateOf(b) - dateOf(a) || (a.id && b.id ? b.id - a.id : compareIds(a.id, b.id)));
}

type Placed = Pick<AddonMessagesMessage, 'pending' | 'id'> & { timecreated: number | string };

/** Oldest first, with what waits to be sent at the end. */
export function compareMessages(a: Placed, b: Placed): number {
    return (
        Number(!!a.pending) - Number(!!b.pending) ||
        parseInt(String(a.timecreated), 10) - parseInt(String(b.timecreated), 10) ||
        compareIds(a.id, b.id)
    );
}

/** Puts them in order in place. */
export function sortMessages<T extends Placed>(messages: T[]): T[] {
    return messages.sort(compareMessages);
}

/** Adds, in place, what lists and headers show of a conversation. */
export function formatConversation(record: AddonMessagesSiteConversation, userId: number): AddonMessagesConversation {
    const conversation: AddonMessagesConversation = record;
    const last = conversation.messages?.at(-1);
    conversation.lastmessage = last?.text ?? null;
    conversation.lastmessagedate = last?.timecreated ?? null;
    conversation.sentfromcurrentuser = last ? Number(last.useridfrom) === userId : null;

    const isSelf = conversation.type === 3;
    const other =
        conversation.type === 2
            ? undefined
            : conversation.members?.find(({ id }) => (isSelf ? Number(id) === userId : Number(id) !== userId));
    if (other) {
        conversation.name ||= other.fullname;
        conversation.imageurl ||= other.profileimageurl;
        conversation.userid = other.id;
        conversation.showonlinestatus = other.showonlinestatus;
        conversation.isonline = other.isonline;
        conversation.isblocked = other.isblocked;
        conversation.otherUser = other;
    }

    return conversation;
}
