import { TestBed } from '@angular/core/testing';

import { CoreSitesProvider } from '@providers/sites';
import { provideTesting } from '@testing/providers';

import { CorePackageOrigins } from './package-origins';
import type { CorePlayedPackage } from './played-package';

describe('CorePackageOrigins', () => {
    const accounts = ['1', '2'];
    const place = (name: string, siteid: string, origin = `https://${name}.example`) => ({ name, origin, siteid });

    const create = () => {
        const sites = { getSitesIds: async () => accounts };
        TestBed.configureTestingModule({ providers: [provideTesting(), { provide: CoreSitesProvider, useValue: sites }] });
        const origins = TestBed.inject(CorePackageOrigins);
        /** Plays the part of the player that removes what is stored. */
        const clear = vi.fn(async (_place: { name: string }, _what: string) => true);
        Object.assign(origins, { clear });
        const cleared = () => clear.mock.calls.splice(0).map(([{ name }, what]) => `${name} ${what}`);

        return { origins, clear, cleared };
    };

    it('has removed what accounts leave behind, sooner or later', async () => {
        const { origins, clear, cleared } = create();
        await origins.add(place('a', '1'));
        await origins.add(place('b', '2'));
        await origins.clearLeft();
        expect(cleared()).toEqual([]);

        accounts.shift();
        // A busy device may take too long for it.
        vi.useFakeTimers();
        clear.mockResolvedValueOnce(false).mockResolvedValueOnce(false);
        await origins.clearLeft();
        await vi.advanceTimersByTimeAsync(60_000);
        expect(cleared()).toEqual(['a all', 'a all', 'a all']);

        await origins.leave('2');
        await origins.clearLeft();
        expect(cleared()).toEqual(['b stored']);
    });

    it('lets packages play one after the other where they share an origin', async () => {
        const { origins, cleared } = create();
        const shared = 'https://all.example';
        const giveWay = vi.fn(async function (this: { isOver: boolean }) {
            this.isOver = true;
        });
        const enter = (name: string, isAlone = false) =>
            origins.enter(
                place(name, '2', shared),
                async () => ({ name, origin: shared, isOver: false, giveWay }) as unknown as CorePlayedPackage,
                isAlone,
            );

        await Promise.all([enter('a'), enter('a')]);
        expect([giveWay.mock.calls.length, cleared()]).toEqual([0, []]);
        await enter('b');
        expect([giveWay.mock.calls.length, cleared()]).toEqual([2, ['a stored']]);
        await enter('b');
        expect([giveWay.mock.calls.length, cleared()]).toEqual([2, []]);
        // One that goes on from what it has stored must not do so twice at a time.
        await enter('b', true);
        expect([giveWay.mock.calls.length, cleared()]).toEqual([4, []]);
    });

    it('begins once, also if that fails', async () => {
        const { origins } = create();
        const start = vi.fn(() => Promise.reject(new Error('The user said no')));
        await expect(origins.enter(place('a', '1'), start)).rejects.toThrow('The user said no');
        expect(start).toHaveBeenCalledOnce();
    });
});
