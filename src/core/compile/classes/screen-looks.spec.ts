import { ScreenLooks } from './screen-looks';

describe('ScreenLooks', () => {
    let element: HTMLElement;
    let looks: ScreenLooks;
    let draw: () => void;
    let drawn: number;
    const drawnWithin = async (time: number) => {
        const before = drawn;
        await vi.advanceTimersByTimeAsync(time);

        return drawn - before;
    };

    beforeEach(() => {
        vi.useFakeTimers();
        element = document.body.appendChild(document.createElement('div'));
        drawn = 0;
        draw = () => undefined;
        const count = () => {
            drawn++;
            draw();
        };
        looks = new ScreenLooks(element, count);
    });

    afterEach(() => looks.end());

    it('looks ever more rarely, and soon again when people do something or the text changes', async () => {
        await drawnWithin(60_000);
        expect(await drawnWithin(10_000)).toBeLessThanOrEqual(10);

        document.dispatchEvent(new Event('pointerdown'));
        expect(await drawnWithin(1000)).toBeGreaterThan(5);
        await drawnWithin(60_000);
        draw = () => void (element.textContent = String(drawn));
        await drawnWithin(1000);
        expect(await drawnWithin(1000)).toBe(10);
    });

    it('is not kept from looking by somebody who types fast', async () => {
        await drawnWithin(60_000);
        const before = drawn;
        for (let key = 0; key < 50; key++) {
            document.dispatchEvent(new Event('keydown'));
            await drawnWithin(20);
        }
        expect(drawn - before).toBeGreaterThan(5);
    });

    it('rarely draws what starts work each time, however that comes back', async () => {
        draw = () => {
            element.replaceChildren(document.createElement('p'));
            setTimeout(() => looks.redraw());
            void Promise.resolve().then(() => looks.redraw());
        };
        looks.draw();
        await drawnWithin(60_000);
        expect(await drawnWithin(10_000)).toBeLessThanOrEqual(10);
        document.dispatchEvent(new Event('pointerdown'));
        expect(await drawnWithin(1000)).toBeLessThan(100);
    });

    it('does nothing while nobody can see the screen, once it has taken its buttons away', async () => {
        const isVisible = vi.spyOn(element, 'checkVisibility').mockReturnValue(false);
        expect(await drawnWithin(100)).toBe(1);
        expect(await drawnWithin(60_000)).toBe(0);
        expect(vi.getTimerCount()).toBe(0);

        // Nobody sees what it was before, also when a tap led back to it.
        document.dispatchEvent(new Event('pointerdown'));
        isVisible.mockReturnValue(true);
        document.dispatchEvent(new Event('visibilitychange'));
        expect(await drawnWithin(1)).toBe(1);
    });
});
