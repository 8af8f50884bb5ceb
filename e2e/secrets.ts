import type { BrowserContext, Request } from '@playwright/test';

import { demoPassword } from '../demo-site/accounts.ts';
import type { RunningDemoSite } from '../demo-site/server.ts';

declare const reportDialog: (text: string) => void;

/**
 * Listens to all that a browser shows and sends. Gives an operation that tells where a password, token or private token was in
 * the console, in a dialog, in the address of a window, or in an address that went elsewhere than to the site.
 */
export async function watchSecrets(context: BrowserContext, site: RunningDemoSite): Promise<() => string[]> {
    const seen: { where: string; text: string }[] = [];

    context.on('console', (message) => seen.push({ where: 'console', text: message.text() }));
    context.on('weberror', (error) => seen.push({ where: 'error', text: String(error.error()) }));
    context.on('request', (request) => {
        // A site that moves changes its name, but stays on its port.
        const isOwn = new URL(request.url()).port === new URL(site.url).port;
        // Files of the site are asked for with the token; nothing else may hold it, and nothing at all a password.
        seen.push({ where: 'request', text: isOwn ? request.url().replace(/(token=)\w+/, '$1') : request.url() });
        if (request.isNavigationRequest() && !isInFrame(request)) {
            seen.push({ where: 'address', text: request.url() });
        }
    });
    await context.exposeFunction('reportDialog', (text: string) => seen.push({ where: 'dialog', text }));
    await context.addInitScript(() => {
        new MutationObserver((changes) => {
            for (const { addedNodes } of changes) {
                for (const node of addedNodes) {
                    if (node instanceof HTMLElement && /^ION-(ALERT|TOAST)$/.test(node.tagName)) {
                        setTimeout(() => reportDialog(node.innerText), 100);
                    }
                }
            }
        }).observe(document, { childList: true, subtree: true });
    });

    return () => {
        const secrets = [demoPassword, ...site.control.secrets()];

        return seen.flatMap(({ where, text }) =>
            secrets.filter((secret) => text.includes(secret)).map((secret) => `${where}: ${text.replaceAll(secret, '***')}`),
        );
    };
}

function isInFrame(request: Request): boolean {
    try {
        return !!request.frame().parentFrame();
    } catch {
        // The first request of a new window comes before the window itself.
        return false;
    }
}
