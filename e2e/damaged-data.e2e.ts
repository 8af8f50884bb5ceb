import { courseButton, expect, logInAs, refuseFiles, test } from './support.ts';

// They would answer with the app where another page of its address is asked for.
test.use({ serviceWorkers: 'block' });

/** Whether the next start will be answered before the databases are there. */
async function hasFirstAnswers(): Promise<boolean> {
    const root = await navigator.storage.getDirectory();

    return root.getFileHandle('.quenlark-first-answers').then(
        () => true,
        () => false,
    );
}

/** Overwrites the list of tables of the app's own database, and forgets what was written last. */
async function damageAccounts(): Promise<void> {
    const root = await navigator.storage.getDirectory();
    const folder = await (await root.getDirectoryHandle('.quenlark-databases')).getDirectoryHandle('.opaque');
    const pageStart = 4096;
    let isDamaged = false;
    for await (const handle of (folder as unknown as { values(): AsyncIterable<FileSystemFileHandle> }).values()) {
        const [name] = (await (await handle.getFile()).slice(0, 100).text()).split('\0');
        if (!name.startsWith('/BrelvoMobile')) {
            continue;
        }
        const writable = await handle.createWritable({ keepExistingData: true });
        if (name.endsWith('-wal')) {
            await writable.truncate(pageStart);
        } else {
            await writable.write({ type: 'write', position: pageStart, data: new Uint8Array(60).fill(7) });
            isDamaged = true;
        }
        await writable.close();
    }
    if (!isDamaged) {
        throw new Error('There is no such database.');
    }
}

test('accounts whose list was damaged are found again, though the last start has left its answers', async ({ app, site }) => {
    test.slow();
    await logInAs(app, site);
    await expect.poll(() => app.evaluate(hasFirstAnswers), { timeout: 60_000 }).toBe(true);

    await app.goto('/assets/lang/en.json');
    // The files are busy until the worker of the page before is gone.
    await expect(() => app.evaluate(damageAccounts)).toPass();
    await app.goto('/');

    await expect(app.getByText('Some of your stored data was damaged')).toBeVisible();
    await expect(app.locator('page-core-login-sites').getByText('Tidewater School')).toBeVisible();
});

test('accounts that a full device cannot read are not taken for none, and are there once it has room', async ({ app, site }) => {
    await logInAs(app, site);
    await refuseFiles(app, 'InvalidStateError');
    await app.reload();
    await expect(app.getByText('Your stored data cannot be opened')).toBeVisible();

    await app.unrouteAll();
    await app.getByRole('button', { name: 'Try again' }).click();
    await expect(app.getByRole('tablist', { name: 'Main menu' })).toBeVisible();
});

test('a browser that lets no page store anything opens the school all the same', async ({ app, site }) => {
    await refuseFiles(app, 'SecurityError');
    await app.addInitScript(() => {
        const get = () => {
            throw new DOMException('Access is denied for this document.', 'SecurityError');
        };
        Object.defineProperties(window, { localStorage: { get }, sessionStorage: { get } });
    });
    await app.reload();
    await app.getByRole('button', { name: 'Skip' }).click();
    await logInAs(app, site);
    await expect(courseButton(app)).toBeVisible();
});
