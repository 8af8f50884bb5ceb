import { sortConversations } from '../../providers/orders';
import type { AddonMessagesConversation } from '../../providers/records';

/** A conversation as a list shows it. Without an id it has only begun on this device. */
export type AddonMessagesListedConversation = Omit<AddonMessagesConversation, 'id'> & {
    id?: number;
    /** Whether the last message still waits to be sent. */
    lastmessagepending?: boolean;
    /** Who of a group wrote the last message, where that is known. */
    writer?: string;
};

/** A message that waits, with what a list shows of its conversation if the site has not told of it. */
export interface AddonMessagesWaitingMessage {
    /** HTML. */
    text: string;
    /** Milliseconds. */
    timecreated: number;
    conversation: AddonMessagesListedConversation;
}

const isSame = (one: AddonMessagesListedConversation, other: AddonMessagesListedConversation): boolean =>
    one.id && other.id ? one.id === other.id : !!other.userid && one.userid === other.userid;

/** All conversations, newest first. What waits to be sent is the last message of its own, whatever came to it meanwhile. */
export function addWaiting(
    conversations: readonly AddonMessagesListedConversation[],
    waiting: readonly AddonMessagesWaitingMessage[],
): AddonMessagesListedConversation[] {
    const listed = [...conversations];
    for (const { text, timecreated, conversation } of waiting.toSorted((one, other) => one.timecreated - other.timecreated)) {
        const place = listed.findIndex((entry) => isSame(entry, conversation));
        const entry = {
            ...(listed[place] ?? conversation),
            lastmessage: text,
            lastmessagedate: timecreated / 1000,
            lastmessagepending: true,
            sentfromcurrentuser: true,
            writer: undefined,
        };
        if (place < 0) {
            listed.push(entry);
        } else {
            listed[place] = entry;
        }
    }

    return sortConversations(listed);
}
