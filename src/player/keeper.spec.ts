import { ChangeKeeper } from './keeper';
import { MessageToApp } from './messages';
import { getAppOrigin, getPlayerOrigin } from './origins';

describe('the player', () => {
    beforeEach(() => localStorage.clear());

    it('keeps what a package changes until the app has stored just that', async () => {
        const sent: (MessageToApp & { type: 'changes' })[] = [];
        const open = () => new ChangeKeeper('p1', (message) => sent.push(message as (typeof sent)[0]));
        const keeper = open();
        keeper.change('score', '1');
        keeper.change('place', 'a');
        await Promise.resolve();
        keeper.change('score', '2');
        await Promise.resolve();
        expect(sent.map(({ changes }) => changes)).toEqual([
            { score: '1', place: 'a' },
            { score: '2', place: 'a' },
        ]);
        keeper.confirm(1);

        // The window was closed before the last one was stored.
        const next = open();
        expect(next.left).toEqual({ score: '2' });
        expect(sent.at(-1)).toEqual({ type: 'changes', number: 1, changes: { score: '2' } });
        const confirmed = next.whenConfirmed();
        next.confirm(1);
        await confirmed;
        expect(open().left).toEqual({});
        expect(sent).toHaveLength(3);

        // What a killed browser has not forgotten, though the app has it.
        localStorage.setItem('unsaved:p1', '{"score":"1"}');
        expect(new ChangeKeeper('p1', () => undefined, true).left).toEqual({});
    });

    it('hands changes on though the package has filled the storage', async () => {
        const send = vi.fn();
        vi.spyOn(Storage.prototype, 'setItem').mockImplementation(() => {
            throw new DOMException('', 'QuotaExceededError');
        });
        new ChangeKeeper('p1', send).change('score', '1');
        await Promise.resolve();
        expect(send).toHaveBeenCalledWith({ type: 'changes', number: 1, changes: { score: '1' } });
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
