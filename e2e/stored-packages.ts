// Stored packages and pages, for flows that play them.
import type { Frame, Page } from '@playwright/test';

import type {} from './services.ts';
import { expect, screen } from './support.ts';

interface Files {
    calculateFreeSpace: unknown;
    writeFile(path: string, data: Blob): Promise<{ toURL(): string }>;
}

interface Sites {
    getCurrentSiteId(): string;
}

interface Router {
    goTo(destination: { page: string; params: object }): Promise<void>;
}

/** Stores a file of the account, as a download does, and gives its address. */
export const store = (app: Page, path: string, data: Uint8Array | string) =>
    app.evaluate(
        async ({ path, data }) => {
            const bytes = Uint8Array.from(atob(data), (letter) => letter.charCodeAt(0));
            const folder = `sites/${findService<Sites>('getCurrentSiteId').getCurrentSiteId()}/filepool`;
            const entry = await findService<Files>('calculateFreeSpace').writeFile(`${folder}/${path}`, new Blob([bytes]));

            return entry.toURL();
        },
        { path, data: Buffer.from(data).toString('base64') },
    );

/** Plays a stored page, and gives the frame that it stands in. */
export async function play(app: Page, url: string): Promise<Frame> {
    await app.evaluate((address) => {
        const params = { title: 'Package', url: address };
        void findService<Router>('goTo').goTo({ page: 'CoreViewerIframePage', params });
    }, url);
    const page = decodeURIComponent(url.slice(url.lastIndexOf('/')));
    // The player stands in the frame of the screen, and the page in a frame of the player.
    const findFrame = async () => {
        const frame = await screen(app, 'viewer-iframe').last().locator('core-iframe iframe').elementHandle({ timeout: 1000 });
        const player = await frame?.contentFrame();

        return player?.childFrames().find((child) => decodeURIComponent(child.url()).endsWith(page));
    };
    let frame: Frame | undefined;
    await expect.poll(async () => !!(frame = await findFrame().catch(() => undefined))).toBe(true);

    return frame!;
}
