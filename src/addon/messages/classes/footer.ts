import type { AddonMessagesMember } from '../providers/records';

/** What stands below a conversation: the form for a message, or why there is none. */
export type AddonMessagesFooter = 'message' | 'blocked' | 'requestReceived' | 'requestSent' | 'requiresContact' | 'unable';

/** Whether one of two people has asked the other to become a contact, and waits for the answer. */
export function hasAsked(member: AddonMessagesMember, asking: number, asked: number): boolean {
    return (
        !member.iscontact &&
        !!member.contactrequests?.some(
            ({ userid, requesteduserid }) => Number(userid) === Number(asking) && Number(requesteduserid) === Number(asked),
        )
    );
}

/** @param member The one whom the user talks to; absent in groups. */
export function getFooter(member: AddonMessagesMember | undefined, userId: number): AddonMessagesFooter {
    if (!member) {
        return 'message';
    }
    const states: [AddonMessagesFooter, unknown][] = [
        ['blocked', member.isblocked],
        ['requestReceived', hasAsked(member, member.id, userId)],
        ['message', member.canmessage],
        ['requestSent', hasAsked(member, userId, member.id)],
        ['requiresContact', member.requirescontact],
    ];

    return states.find(([, holds]) => holds)?.[0] ?? 'unable';
}
