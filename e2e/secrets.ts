import type { BrowserContext } from '@playwright/test';

import { demoPassword } from '../demo-site/accounts.ts';
import type { RunningDemoSite } from '../demo-site/server.ts';

declare const reportDialog: (text: string) => void;

/**
 * Listens to all that a browser shows and sends. Gives an operation that tells where a password, token or private token was in
 * the console, in a dialog, or in an address.
 */
export async function watchSecrets(context: BrowserContext, site: RunningDemoSite): Promise<() => string[]> {
    const seen: { where: string; text: string }[] = [];

    context.on('console', (message) => seen.push({ where: 'console', text: message.text() }));
    context.on('weberror', (error) => seen.push({ where: 'error', text: String(error.error()) }));
    // Files of the site are asked for with a key that opens nothing else.
    context.on('request', (request) => seen.push({ where: 'address', text: request.url() }));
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
