import { followRequests, ScreenLooks } from './screen-looks';

describe('ScreenLooks', () => {
    const warn = vi.fn();
    const ask = vi.fn(() => Promise.resolve(new Response()));
    let element: HTMLElement;
    let looks: ScreenLooks;
    let draw: () => void;
    let drawn: number;
    const drawnWithin = async (time: number) => {
        const before = drawn;
        await vi.advanceTimersByTimeAsync(time);

        return drawn - before;
    };

    beforeAll(() => {
        vi.stubGlobal('fetch', ask);
        vi.spyOn(XMLHttpRequest.prototype, 'send').mockImplementation(() => void ask());
        followRequests();
    });

    beforeEach(() => {
        vi.useFakeTimers();
        vi.clearAllMocks();
        element = document.body.appendChild(document.createElement('div'));
        drawn = 0;
        draw = () => undefined;
        const count = () => {
            drawn++;
            draw();
        };
        looks = new ScreenLooks(element, count, warn);
    });

    afterEach(() => looks.end());

    afterAll(() => {
        vi.unstubAllGlobals();
        vi.restoreAllMocks();
    });

    it('looks ever more rarely, and soon again when people do something or the screen changes', async () => {
        looks.look();
        await drawnWithin(60_000);
        expect(await drawnWithin(10_000)).toBeLessThanOrEqual(10);

        document.dispatchEvent(new Event('pointerdown'));
        expect(await drawnWithin(1000)).toBeGreaterThan(5);
        await drawnWithin(60_000);
        draw = () => void (element.textContent = String(drawn));
        await drawnWithin(1000);
        expect(await drawnWithin(1000)).toBe(10);
        expect(warn).not.toHaveBeenCalled();
    });

    it.each<[string, () => unknown]>([
        ['fetches', () => fetch('/')],
        ['sends a request', () => new XMLHttpRequest().send()],
        ['fetches later', () => Promise.resolve().then(() => fetch('/'))],
    ])('draws what %s each time ever more rarely, until people do something', async (_what, start) => {
        draw = () => {
            start();
            element.textContent = String(drawn);
            void Promise.resolve().then(() => looks.noteUse(drawn));
        };
        looks.look();
        await drawnWithin(60_000);
        expect(warn).toHaveBeenCalledTimes(1);
        expect(ask.mock.calls.length).toBeLessThan(50);
        expect(await drawnWithin(3_600_000)).toBeLessThan(50);
        document.dispatchEvent(new Event('pointerdown'));
        expect(await drawnWithin(1000)).toBeGreaterThan(5);
    });

    it('leaves the app its time when drawing has the script draw again at once', async () => {
        draw = () => void Promise.resolve().then(() => looks.lookSoon(true));
        looks.look();
        await drawnWithin(1000);
        expect(warn).toHaveBeenCalledTimes(1);
        expect(await drawnWithin(1000)).toBeLessThanOrEqual(10);
    });

    it('does nothing while nobody can see the screen', async () => {
        const isVisible = vi.spyOn(element, 'checkVisibility').mockReturnValue(false);
        looks.look();
        looks.noteUse(1);
        expect(await drawnWithin(60_000)).toBe(0);
        expect(vi.getTimerCount()).toBe(0);
        isVisible.mockReturnValue(true);
        document.dispatchEvent(new Event('visibilitychange'));
        expect(await drawnWithin(100)).toBe(1);
    });
});
