/*
 * These tests look up, filter and group the entries of a glossary, add new ones, and read it
 * without a connection. A word that it has already is refused online, while the site fails and
 * offline; an entry written offline is changed before it is sent. The small helpers find the
 * editor and the entry page afresh at each call, so they work before those pages are open and
 * after they have been opened again.
 */
import type { Page } from '@playwright/test';

import { addFile, dialog, expect, goOffline, logInAs, openActivity, screen, test, UNSENT } from './support.ts';

const editor = (app: Page) => screen(app, 'addon-mod-glossary-edit');
const entry = (app: Page) => screen(app, 'addon-mod-glossary-entry');

/**
 * Needs an open editor. As fill replaces what a field holds, this also corrects a refused word or
 * changes an unsent entry. It does not wait for the outcome: callers look for the dialog or for
 * the entry in the list.
 */
async function write(app: Page, concept: string, definition: string): Promise<void> {
    await editor(app).getByLabel('Word or phrase').fill(concept);
    await editor(app).locator('[contenteditable="true"]').fill(definition);
    await editor(app).getByRole('button', { name: 'Send' }).click();
}

test('a class explains its words: they are browsed, found while one types, and added, with and without a connection', async ({
    app,
    site,
    context,
}) => {
    await logInAs(app, site);
    const page = await openActivity(app, site, 'A glossary');
    await page.getByRole('button', { name: 'Groyne' }).click();
    await expect(entry(app).getByText('A row of posts or stones')).toBeVisible();
    await entry(app).locator('core-back-button').getByRole('button').click();

    await page.getByRole('searchbox').fill('tid');
    await expect(page.getByRole('button', { name: 'Neap tide' })).toBeVisible();
    await expect(page.getByRole('button', { name: 'Groyne' })).toBeHidden();
    await page.getByRole('button', { name: 'Clear' }).click();

    await page.getByRole('button', { name: 'By alphabet' }).click();
    await app.getByRole('menuitemradio', { name: 'By category' }).click();
    await expect(page.getByText('Boats and people')).toBeVisible();

    await page.getByRole('button', { name: 'Add an entry' }).click();
    await write(app, 'Ebb', 'Again');
    // The dialogs further down say "the glossary" instead of "this glossary", so neither check can
    // pass with the text of the other.
    await expect(dialog(app)).toContainText('explained in this glossary already');
    await dialog(app).getByRole('button').click();
    // After the refusal the editor is still open, and the next write turns Ebb into Dune in place.
    await editor(app).getByLabel('Land').check();
    await write(app, 'Dune', 'A hill of sand');
    await expect(page.getByRole('button', { name: 'Dune' })).toBeVisible();

    // A site that cannot be reached does not say it either.
    await page.getByRole('button', { name: 'Add an entry' }).click();
    site.control.fail('cut');
    await write(app, 'Groyne', 'Again');
    await expect(dialog(app)).toContainText('explained in the glossary already');
    await dialog(app).getByRole('button').click();
    // From here on the site would answer again, and it is the connection of the app that is
    // missing.
    site.control.behave();
    await goOffline(app);
    await write(app, 'Groyne', 'Again');
    await expect(dialog(app)).toContainText('explained in the glossary already');
    await dialog(app).getByRole('button').click();
    await addFile(editor(app), 'fog.txt', { buffer: Buffer.from('Grey') });
    await write(app, 'Haar', 'Fog');
    // Pressing an unsent entry leads back to the editor. Word and definition are replaced there,
    // but fog.txt is not touched and must still be with the entry at the end.
    await page.getByRole('button', { name: 'Haar Not sent yet' }).click();
    await write(app, 'Sea fog', 'Fog that comes in from the sea');
    await expect(page.getByRole('button', { name: 'Sea fog Not sent yet' })).toBeVisible();
    // The old word has to go, or the change would have made a second entry.
    await expect(page.getByRole('button', { name: 'Haar' })).toBeHidden();
    await context.setOffline(false);
    await expect(page.getByText(UNSENT)).toHaveCount(0);
    await page.getByRole('searchbox').fill('sea fog');
    await page.getByRole('button', { name: 'Sea fog' }).click();
    await expect(entry(app).getByText('fog.txt')).toBeVisible();
});

test('a word of a text leads to what it means, and a downloaded glossary is there as a whole without a connection', async ({
    app,
    site,
}) => {
    await logInAs(app, site);
    const page = await openActivity(app, site, 'A glossary');
    await page.locator('core-context-menu').getByRole('button').click();
    await app.locator('ion-popover').getByText('Download', { exact: true }).click();
    // The menu closes when it is done.
    await expect(app.locator('ion-popover')).toHaveCount(0);

    const text = await openActivity(app, site, 'A page');
    await goOffline(app);
    await text.getByRole('link', { name: 'groyne' }).click();
    await expect(entry(app).getByText('A row of posts or stones')).toBeVisible();
    await expect(entry(app).getByText('groynes.pdf')).toBeVisible();
    // An image that has not loaded has a naturalWidth of 0. The expected list thus asks for
    // exactly two pictures, both loaded without a connection; one more or one fewer fails as well.
    const isDrawn = (pictures: HTMLImageElement[]) => pictures.map(({ naturalWidth }) => naturalWidth > 0);
    await expect.poll(() => entry(app).locator('core-format-text img').evaluateAll(isDrawn)).toEqual([true, true]);
});
