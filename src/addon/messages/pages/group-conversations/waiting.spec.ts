import type { AddonMessagesConversation } from '../../providers/records';
import { addWaiting } from './waiting';

describe('What waits to be sent', () => {
    const known = (id: number, values: Partial<AddonMessagesConversation> = {}): AddonMessagesConversation => ({
        id,
        type: 1,
        lastmessage: `site ${id}`,
        lastmessagedate: 1000 + id,
        ...values,
    });
    const waiting = (text: string, timecreated: number, conversation: object) => ({
        text,
        timecreated,
        conversation: { type: 1 as const, ...conversation },
    });

    it('is the last message of its conversation, also when a later one came from the site', () => {
        const list = addWaiting(
            [known(1, { userid: 7 }), known(2, { lastmessagedate: 9000 })],
            [
                waiting('second', 2_000_500, { id: 2 }),
                waiting('first', 2_000_000, { id: 2 }),
                waiting('to 7', 3_000_000, { userid: 7 }),
            ],
        );

        expect(list.map(({ id, lastmessage, lastmessagepending }) => [id, lastmessage, lastmessagepending])).toEqual([
            [1, 'to 7', true],
            [2, 'second', true],
        ]);
    });

    it('shows a conversation that the site has not told of, once', () => {
        const list = addWaiting(
            [known(1)],
            [
                waiting('a', 1, { userid: 8, name: 'Ann' }),
                waiting('b', 2_000_000, { userid: 8, name: 'Ann' }),
                waiting('c', 3_000_000, { id: 5, name: 'Group', type: 2 }),
            ],
        );

        expect(list.map(({ name, lastmessage }) => [name, lastmessage])).toEqual([
            ['Group', 'c'],
            ['Ann', 'b'],
            [undefined, 'site 1'],
        ]);
    });
});
