import type { BrowserContext, Page } from '@playwright/test';

import { addFile, expect, logInAs, openActivity, test, UNSENT } from './support.ts';

/** What the app offers to programs that drive it. */
declare const appProvider: { forceOffline: boolean };

// Its answers do not pass the flow, which changes the script of the databases.
test.use({ serviceWorkers: 'block' });

/**
 * Makes the stored files fail as on an iPhone that has ended its storage process while it was locked: all that was open is closed, and
 * no folder or file leads anywhere until it is asked for anew, from the root on.
 */
function failAsLocked(): void {
    type Method = (this: object, ...values: unknown[]) => Promise<object | undefined>;
    const ages = new WeakMap<object, number>();
    const open = new Set<{ close(): void }>();
    let age = 0;
    const change = (owner: object | undefined, ...names: string[]): void => {
        const methods = (owner ?? {}) as Record<string, Method>;
        for (const name of names.filter((known) => known in methods)) {
            const method = methods[name];
            methods[name] = async function (...values) {
                if ((ages.get(this) ?? age) < age) {
                    throw new DOMException('Connection is lost', 'UnknownError');
                }
                const result = await method.apply(this, values);
                if (result) {
                    ages.set(result, age);
                }
                if (name === 'createSyncAccessHandle') {
                    open.add(result as { close(): void });
                }

                return result;
            };
        }
    };
    change(globalThis.StorageManager?.prototype, 'getDirectory');
    change(globalThis.FileSystemDirectoryHandle?.prototype, 'getDirectoryHandle', 'getFileHandle', 'removeEntry');
    change(globalThis.FileSystemFileHandle?.prototype, 'getFile', 'createWritable', 'createSyncAccessHandle', 'move');

    const channel = new BroadcastChannel('storage-process');
    channel.onmessage = ({ data }) => {
        if (data === 'end') {
            age++;
            open.forEach((file) => file.close());
            channel.postMessage(open.size);
            open.clear();
        }
    };
}

async function prepare(context: BrowserContext): Promise<void> {
    const script = `(${failAsLocked})();`;
    await context.addInitScript(script);
    await context.route('**/worker-*.js', async (route) => {
        const response = await route.fetch();
        await route.fulfill({ response, body: script + (await response.text()) });
    });
}

/** Locks the phone, and unlocks it when the storage process has ended. */
async function lock(app: Page): Promise<void> {
    const closed = await app.evaluate(
        () =>
            new Promise<number>((resolve) => {
                const channel = new BroadcastChannel('storage-process');
                // The page has no open files.
                channel.onmessage = ({ data }) => data && resolve(data);
                channel.postMessage('end');
            }),
    );
    expect(closed).toBeGreaterThan(3);
    await app.evaluate(() => document.dispatchEvent(new Event('visibilitychange')));
}

test.beforeEach(({ context }) => prepare(context));

test('what is written after a phone was locked is kept, though the browser has closed the stored files', async ({
    app,
    site,
}) => {
    await logInAs(app, site);
    const discussion = app.locator('page-addon-mod-forum-discussion');
    const field = discussion.locator('[contenteditable=true]');
    const openForum = async () => {
        const forum = await openActivity(app, site, 'What did you find?');
        await forum.locator('addon-mod-forum-index ion-item', { hasText: 'A crab without a shell' }).click();
    };
    const reply = () => discussion.locator('addon-mod-forum-post').first().getByRole('button', { name: 'Reply' }).click();
    const setOffline = (isOffline: boolean) => app.evaluate((value) => void (appProvider.forceOffline = value), isOffline);
    await openForum();
    await reply();
    await field.fill('I saw');

    await setOffline(true);
    await lock(app);
    await field.fill('I saw one too.');
    await discussion.getByRole('button', { name: 'Send', exact: true }).click();
    await expect(discussion.getByText('Waits to be sent')).toBeVisible();

    await lock(app);
    await reply();
    await field.fill('It was blue.');
    await addFile(discussion, 'crab.jpg', { mimeType: 'image/jpeg', buffer: Buffer.alloc(400_000, 'crab') });
    await lock(app);
    await discussion.getByRole('button', { name: 'Send', exact: true }).click();
    await expect(discussion.getByText('Waits to be sent')).toHaveCount(2);

    // What is only in memory is gone then.
    await app.reload();
    await openForum();
    for (const text of ['I saw one too.', 'It was blue.']) {
        await expect(discussion.locator('addon-mod-forum-post', { hasText: text })).toHaveCount(1);
    }
    await expect(discussion.getByText(UNSENT)).toHaveCount(0);
    // No real picture.
    await expect(discussion.getByRole('img', { name: 'crab.jpg' })).toBeAttached();
});
