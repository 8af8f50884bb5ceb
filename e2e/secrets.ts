import type { BrowserContext } from '@playwright/test';

import { demoPassword } from '../demo-site/accounts.ts';

declare const reportDialog: (text: string) => void;

/**
 * Listens to all that a browser shows and sends. Gives an operation that tells where a password, token or private token was in
 * the console, in a dialog, in the address of a window, or in an address that went elsewhere than to the site.
 */
export async function watchSecrets(context: BrowserContext, siteUrl: string): Promise<() => Promise<string[]>> {
    const secrets = new Set([demoPassword]);
    const seen: { where: string; text: string }[] = [];
    const answers: Promise<unknown>[] = [];

    context.on('console', (message) => seen.push({ where: 'console', text: message.text() }));
    context.on('weberror', (error) => seen.push({ where: 'error', text: String(error.error()) }));
    context.on('request', (request) => {
        const isOwn = request.url().startsWith(siteUrl);
        // Files of the site are asked for with the token; nothing else may hold it, and nothing at all a password.
        seen.push({ where: 'request', text: isOwn ? request.url().replace(/(token=)\w+/, '$1') : request.url() });
        if (request.isNavigationRequest() && !request.frame().parentFrame()) {
            seen.push({ where: 'address', text: request.url() });
        }
    });
    context.on('response', (response) => {
        if (response.url().endsWith('/login/token.php')) {
            answers.push(
                response.json().then(
                    ({ token, privatetoken }: { token?: string; privatetoken?: string }) =>
                        [token, privatetoken].forEach((secret) => secret && secrets.add(secret)),
                    // The page that asked is gone.
                    () => undefined,
                ),
            );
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

    return async () => {
        await Promise.all(answers);

        return seen.flatMap(({ where, text }) =>
            [...secrets].filter((secret) => text.includes(secret)).map((secret) => `${where}: ${text.replaceAll(secret, '***')}`),
        );
    };
}
