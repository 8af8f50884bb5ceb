import { TestBed } from '@angular/core/testing';

import { CoreSiteSilence } from '@providers/site/silence';
import { provideTesting } from '@testing/providers';

import { CoreFailedMedia } from './failed-media';

describe('CoreFailedMedia', () => {
    beforeEach(() => {
        vi.useFakeTimers();
        TestBed.configureTestingModule({ providers: [provideTesting()] });
    });
    afterEach(() => {
        vi.useRealTimers();
        vi.unstubAllGlobals();
        vi.restoreAllMocks();
        document.body.replaceChildren();
    });

    const start = () => TestBed.runInInjectionContext(() => new CoreFailedMedia(vi.fn()));
    const returnFromDeadSpot = async (): Promise<void> => {
        TestBed.inject(CoreSiteSilence).ended.next('https://school.example');
        await vi.advanceTimersByTimeAsync(60_000);
    };

    it.each([
        ['asks no more for what its server does not have', true, 2, 2],
        ['goes on asking each time that the line comes back for what no server was reached for', false, 3, 6],
    ])('%s', async (_, doesAnswer, afterFirst, afterSecond) => {
        // The emulated browser loads no pictures.
        vi.spyOn(HTMLImageElement.prototype, 'complete', 'get').mockReturnValue(true);
        const ask = vi.fn();
        vi.stubGlobal('Image', function () {
            const copy = document.createElement('img');
            const load = (address: string): void => {
                ask(address);
                queueMicrotask(() => copy.dispatchEvent(new Event('error')));
            };

            return Object.defineProperty(copy, 'src', { set: load, get: () => 'https://school.example/crab.png' });
        });
        vi.stubGlobal('fetch', () => (doesAnswer ? Promise.resolve() : Promise.reject(new TypeError())));
        const media = start();

        // It had failed before it stood in the page.
        document.body.innerHTML = '<img src="https://school.example/crab.png" alt=""><img alt="">';
        await returnFromDeadSpot();
        expect(ask).toHaveBeenCalledTimes(afterFirst);
        await returnFromDeadSpot();
        expect(ask).toHaveBeenCalledTimes(afterSecond);

        void media.loadAnew(document, true);
        expect(ask).toHaveBeenCalledTimes(afterSecond + 1);
    });

    it.each([
        ['goes on by itself', 20_000, undefined, true],
        ['waits for a tap, long after it fell silent', 3_600_000, undefined, false],
        ['waits for a tap, since the phone was locked meanwhile', 20_000, 'visibilitychange', false],
        ['waits for a tap, since somebody had paused it', 20_000, 'pause', false],
    ])('has a recording go on where it was when the line is back: it %s', async (_, gap, event, plays) => {
        start();
        const player = document.createElement('audio');
        const state = { paused: false, currentTime: 42, readyState: 4, networkState: HTMLMediaElement.NETWORK_LOADING };
        for (const name of Object.keys(state) as (keyof typeof state)[]) {
            Object.defineProperty(player, name, { get: () => state[name], set: (value) => (state[name] = value as never) });
        }
        player.load = () => {
            Object.assign(state, { paused: true, currentTime: 0, readyState: 0, networkState: HTMLMediaElement.NETWORK_LOADING });
            player.dispatchEvent(new Event('timeupdate'));
        };
        player.play = vi.fn(async () => void (state.paused = false));
        document.body.append(player);
        player.dispatchEvent(new Event('timeupdate'));

        if (event) {
            (event === 'pause' ? player : document).dispatchEvent(new Event(event));
        }
        Object.assign(state, { paused: true, networkState: HTMLMediaElement.NETWORK_NO_SOURCE });
        player.dispatchEvent(new Event('pause'));
        await vi.advanceTimersByTimeAsync(gap);
        await returnFromDeadSpot();
        expect(state).toMatchObject({ currentTime: 42, paused: !plays });
    });
});
