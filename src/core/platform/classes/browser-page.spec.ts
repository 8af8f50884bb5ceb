/*
 * Checks that an update which the server refuses rejects and sends the worker no message.
 */
import { BrowserAppWindow } from './browser-page';

describe('The page of the app', () => {
    afterEach(() => vi.unstubAllGlobals());

    it('keeps what it starts from as long as its server gives nothing newer', async () => {
        const postMessage = vi.fn();
        vi.stubGlobal('navigator', { serviceWorker: { controller: { postMessage } } });
        // A 503 makes ok false, so update() throws before it posts 'forget' or reloads.
        vi.stubGlobal('fetch', () => Promise.resolve(new Response(null, { status: 503 })));

        await expect(new BrowserAppWindow().update()).rejects.toThrow('503');
        expect(postMessage).not.toHaveBeenCalled();
    });
});
