import type { AddonMessagesMember } from '../providers/records';

/** What stands below a conversation: the form for a message, or why there is none. */
export type AddonMessagesFooter = 'message' | 'blocked' | 'requestReceived' | 'requestSent' | 'requiresContact' | 'unable';

/** @param member The one whom the user talks to; absent in groups. */
export function getFooter(member: AddonMessagesMember | undefined, userId: number): AddonMessagesFooter {
    if (!member) {
        return 'message';
    }
    const hasAsked = (asking: number, asked: number) =>
        !member.iscontact &&
        !!member.contactrequests?.some(
            (request) => Number(request.userid) === Number(asking) && Number(request.requesteduserid) === Number(asked),
        );
    const states: [AddonMessagesFooter, unknown][] = [
        ['blocked', member.isblocked],
        ['requestReceived', hasAsked(member.id, userId)],
        ['message', member.canmessage],
        ['requestSent', hasAsked(userId, member.id)],
        ['requiresContact', member.requirescontact],
    ];

    return states.find(([, holds]) => holds)?.[0] ?? 'unable';
}
