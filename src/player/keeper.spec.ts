import { ChangeKeeper } from './keeper';
import { MessageToApp } from './messages';
import { getAppOrigin, getPlayerOrigin } from './origins';

describe('the player', () => {
    beforeEach(() => localStorage.clear());

    it('keeps what a package changes until the app has stored just that', () => {
        const sent: (MessageToApp & { type: 'changes' })[] = [];
        const open = () => new ChangeKeeper('p1', (message) => sent.push(message as (typeof sent)[0]));
        const keeper = open();
        keeper.change('score', '1');
        keeper.change('place', 'a');
        keeper.change('score', '2');
        keeper.confirm(2);

        // The window was closed before the last one was stored.
        const next = open();
        expect(next.left).toEqual({ score: '2', place: 'a' });
        expect(sent.at(-1)).toEqual({ type: 'changes', number: 1, changes: { score: '2', place: 'a' } });
        next.confirm(1);
        expect(open().left).toEqual({});
        expect(sent).toHaveLength(4);
    });

    it.each([
        ['', 'https://app.school.example:8443', 'https://p1.app.school.example:8443'],
        ['https://*.packages.example', 'https://app.school.example', 'https://p1.packages.example'],
        ['https://packages.example', 'https://app.school.example', 'https://packages.example'],
    ])('stands where the setting "%s" says, and knows its app', (pattern, app, player) => {
        const origin = getPlayerOrigin('p1', new URL(app), pattern);

        expect(origin).toBe(player);
        expect(getAppOrigin(new URL(origin), pattern && app)).toBe(app);
    });
});
