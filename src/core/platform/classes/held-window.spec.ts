import { holdWindow, openWindow } from './held-window';

describe('The window that opens with a tap', () => {
    it('is that of its own file, and closes if nobody waits for that any more', async () => {
        const windows: { document: Document; closed: boolean; close: () => void }[] = [];
        vi.spyOn(window, 'open').mockImplementation(() => {
            const page = {
                document: document.implementation.createHTMLDocument(),
                closed: false,
                close: () => (page.closed = true),
            };
            windows.push(page);

            return page as unknown as Window;
        });
        const files = ['left', 'first', 'second'].map(() => Promise.withResolvers<void>());
        const [left, first, second] = files.map(({ promise }, index) =>
            holdWindow(async () => {
                await promise;

                // What opens something has a window held too, in case nobody has done so.
                return index ? holdWindow(async () => openWindow(), '') : null;
            }, 'Loading'),
        );
        expect(windows.map(({ document: { body } }) => body.textContent)).toEqual(['Loading', 'Loading', 'Loading']);
        files.forEach(({ resolve }) => resolve());

        expect(await Promise.all([second, first, left])).toEqual([windows[2], windows[1], null]);
        expect(windows.map(({ closed }) => closed)).toEqual([true, false, false]);
    });
});
