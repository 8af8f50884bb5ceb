import { TestBed } from '@angular/core/testing';

import { CoreSiteSilence } from '@providers/site/silence';
import { provideTesting } from '@testing/providers';

import { CoreFailedMedia } from './failed-media';

describe('CoreFailedMedia', () => {
    afterEach(() => {
        vi.useRealTimers();
        vi.unstubAllGlobals();
        document.body.replaceChildren();
    });

    it.each([
        ['asks no more for what its server does not have', true, 2, 2],
        ['goes on asking each time that the line comes back for what no server was reached for', false, 3, 6],
    ])('%s', async (_, doesAnswer, afterFirst, afterSecond) => {
        vi.useFakeTimers();
        TestBed.configureTestingModule({ providers: [provideTesting()] });
        const media = TestBed.runInInjectionContext(() => new CoreFailedMedia(vi.fn()));
        const ask = vi.fn();
        const load = function (this: HTMLImageElement, address: string): void {
            ask(address);
            queueMicrotask(() => this.onerror!(''));
        };
        vi.stubGlobal('Image', function (this: object) {
            Object.defineProperty(this, 'src', { set: load });
        });
        vi.stubGlobal('fetch', () => (doesAnswer ? Promise.resolve() : Promise.reject(new TypeError())));
        const returnFromDeadSpot = async (): Promise<void> => {
            TestBed.inject(CoreSiteSilence).ended.next('https://school.example');
            await vi.advanceTimersByTimeAsync(60_000);
        };

        document.body.innerHTML = '<img src="https://school.example/crab.png" alt=""><img src="data:," alt="">';
        document.querySelector('img')!.dispatchEvent(new Event('error'));
        await returnFromDeadSpot();
        expect(ask).toHaveBeenCalledTimes(afterFirst);
        await returnFromDeadSpot();
        expect(ask).toHaveBeenCalledTimes(afterSecond);

        void media.loadAnew(document, true);
        expect(ask).toHaveBeenCalledTimes(afterSecond + 1);
    });
});
