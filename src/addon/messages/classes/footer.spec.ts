import type { AddonMessagesMember } from '../providers/records';
import { AddonMessagesFooter, getFooter } from './footer';

describe('What stands below a conversation', () => {
    const ME = 2;
    const asked = (userid: number, requesteduserid: number) => ({ contactrequests: [{ userid, requesteduserid }] });
    const cases: [AddonMessagesFooter, Partial<AddonMessagesMember>][] = [
        ['blocked', { isblocked: true, canmessage: true, ...asked(3, ME) }],
        ['requestReceived', { canmessage: true, ...asked(3, ME) }],
        ['message', { canmessage: true, ...asked(ME, 3) }],
        ['message', { canmessage: true, iscontact: true, ...asked(3, ME) }],
        ['requestSent', { canmessage: false, requirescontact: true, ...asked(ME, 3) }],
        ['requiresContact', { canmessage: false, requirescontact: true }],
        ['unable', { canmessage: false }],
    ];

    it.each(cases)('is "%s" for %o', (footer, member) => {
        expect(getFooter({ id: 3, fullname: 'Jonas', ...member }, ME)).toBe(footer);
        expect(getFooter(undefined, ME)).toBe('message');
    });
});
