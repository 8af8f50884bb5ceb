import { BrowserWakefulness } from './wakefulness';

describe('BrowserWakefulness', () => {
    it('keeps the screen on as long as anything runs, and again after people were elsewhere', async () => {
        let held = 0;
        const request = async () => {
            held++;

            return { release: async () => void held-- };
        };
        vi.stubGlobal('navigator', { wakeLock: { request } });
        const isHidden = vi.spyOn(document, 'hidden', 'get').mockReturnValue(false);
        const show = (hidden: boolean) => {
            isHidden.mockReturnValue(hidden);
            document.dispatchEvent(new Event('visibilitychange'));
        };
        const wakefulness = new BrowserWakefulness();
        const [short, long] = [Promise.withResolvers<void>(), Promise.withResolvers<void>()];
        const works = [short, long].map(({ promise }) => wakefulness.during(() => promise));
        const seen = [];
        for (const step of [() => undefined, short.resolve, () => show(true), () => show(false), long.resolve]) {
            step();
            await new Promise((resolve) => setTimeout(resolve));
            seen.push(held);
        }
        await Promise.all(works);
        vi.unstubAllGlobals();

        expect(seen).toEqual([1, 1, 0, 1, 0]);
    });
});
