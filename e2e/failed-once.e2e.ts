/*
 * Runs the app against a server that cuts off the first request for each path, and walks from the
 * site address to activities in a course while many steps need a second try. The fixtures and the
 * test share the `failed` set: the server adds a path as it breaks it, and the test reads the size
 * at the end to prove that enough files were hit. `insist` repeats a step until its target shows
 * and no error dialog does, and a counter of load events proves that the page was not loaded
 * again.
 */
import type { RequestListener } from 'node:http';
import type { AddressInfo } from 'node:net';

import { serveApp } from '../tools/serve.ts';
import { addSite, dialog, expect, fillIn, launch, screen, test as base } from './support.ts';

import type { Locator, Page } from '@playwright/test';

/** Each file of the build breaks off the first time that somebody asks for it, as in a tunnel. */
const test = base.extend<{ failed: Set<string> }>({
    failed: async ({}, use) => use(new Set()),
    baseURL: async ({ failed }, use) => {
        const server = await serveApp({ port: 0 });
        // The app's own handler is taken off the server but kept, so that requests can be passed
        // on to it or cut short here.
        const [serve] = server.listeners('request') as RequestListener[];
        server.removeAllListeners('request');
        server.on('request', (request, response) => {
            const name = new URL(request.url!, 'http://localhost').pathname;
            // The document at `/` is spared, since without it there would be no app to try again.
            if (name === '/' || failed.has(name)) {
                serve(request, response);

                return;
            }
            // Noted before the answer breaks, so that a second request is served whole even within
            // the 50 ms.
            failed.add(name);
            // Browsers ask again by themselves as long as nothing has come.
            response.writeHead(200, { 'Content-Length': 1000 }).write(' ');
            // By now one byte of the promised 1000 was written, so the browser sees a broken
            // transfer and not a short file.
            setTimeout(() => response.destroy(), 50);
        });
        await use(`http://localhost:${(server.address() as AddressInfo).port}`);
        server.close();
        // `close` alone does not end connections that are still in use.
        server.closeAllConnections();
    },
});

/** Does what people do: reads what is wrong, and tries again. */
async function insist(app: Page, target: Locator, tryOnce: () => Promise<unknown>): Promise<void> {
    const ok = dialog(app).getByRole('button', { name: 'OK', exact: true });
    for (;;) {
        await tryOnce();
        // Both can be there at once, and `first` keeps Playwright from failing on two matches.
        await expect(target.or(ok).first()).toBeVisible();
        if (!(await ok.isVisible())) {
            return;
        }
        await ok.click();
        await expect(ok).toBeHidden();
    }
}

test('a file that did not come comes when it is needed again, without loading the app anew', async ({
    page: app,
    site,
    failed,
}) => {
    const content = '<p>Let \\(x \\in \\mathbb{R}\\) be one.</p>';
    site.control.changeModule(site.control.findModule('Parabolas'), { content });
    site.control.fail('error500', 'tool_mobile_get_public_config', 1);
    await app.goto('/');
    await expect(app.getByLabel('Site address')).toBeAttached();
    let loads = 0;
    // Counting starts after `goto` has waited for the first load, so 0 at the end means no reload.
    app.on('load', () => loads++);

    const skip = app.getByRole('button', { name: 'Skip' });
    await insist(app, app.getByLabel('Username', { exact: true }), async () => {
        if (await skip.isVisible()) {
            await skip.click();
        }
        await addSite(app, site.url);
    });
    await expect(app.getByRole('button', { name: 'Create an account' })).toBeVisible();
    await insist(app, screen(app, 'mainmenu'), () => fillIn(app, 'student'));
    await insist(app, screen(app, 'course-section'), () =>
        app.locator('.core-course-open', { hasText: 'The workbench' }).click(),
    );

    // Links, the first one to a text with signs that come in files of their own.
    let taps = 0;
    // The counter gives each try an address of its own, ending in `#0`, then `#1`.
    const follow = (name: string) => launch(app, `${site.control.findAddress(name)}#${taps++}`);
    const activity = screen(app, 'course-module-index');
    const formula = activity.locator('mjx-container svg');
    await insist(app, formula, () => follow('Parabolas'));
    await expect(activity.locator('.core-formula-source')).toHaveCount(1);
    await insist(app, activity.locator('addon-mod-glossary-index'), () => follow('A glossary'));

    // No button stays without its picture.
    const listEmpty = () =>
        app.evaluate(() =>
            [...document.querySelectorAll('core-icon ion-icon')]
                .filter((icon) => icon.checkVisibility() && !icon.shadowRoot?.querySelector('svg > *'))
                .map((icon) => icon.parentElement!.outerHTML),
        );
    await expect.poll(listEmpty).toEqual([]);

    // Guards against passing because hardly anything was broken.
    expect(failed.size).toBeGreaterThan(50);
    expect(loads).toBe(0);
});
