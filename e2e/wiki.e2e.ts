/*
 * Drives the wiki screens of the app while other accounts change the same pages directly on the
 * demo site through site.control.act. Each test signs in, reaches a wiki through followLink and
 * then works with locators that are looked up afresh at every use, so one constant serves however
 * many editors are opened in turn. What the site does must come at a fixed moment: a change made
 * after the editor has loaded its text, but before Save, is what produces a conflict.
 */
import type { Page } from '@playwright/test';

import { dialog, expect, followLink, goOffline, logInAs, screen, test, UNSENT } from './support.ts';
import { findWiki, findWikiPage } from './wikis.ts';

/** The one on top, also while the one below it is still leaving. */
const shownPage = (app: Page) => app.locator('page-core-course-module-index:not(.ion-page-hidden)').last();
const editor = (app: Page) => screen(app, 'addon-mod-wiki-edit');

test('a class writes together: pages are read, edited by section, and begun from links, with and without a connection', async ({
    app,
    site,
    context,
}) => {
    await logInAs(app, site);
    const page = shownPage(app);
    await followLink(app, site.control.findAddress('All about the harbour'), page.getByText('Everything that this class knows'));

    // The menu stands at the end of the header, as everywhere.
    await expect(page.locator('ion-buttons > ion-button ~ core-context-menu').first()).toBeVisible();

    await page.getByRole('link', { name: 'Old pier' }).click();
    await expect(page.getByText('Built in 1874')).toBeVisible();
    await page.getByRole('button', { name: 'Edit' }).click();
    // Lazy: the same locator finds the editor of the old pier, of the section and of the new page
    // below.
    const text = editor(app).locator('[contenteditable="true"]');
    await expect(text).toContainText('Built in 1874');
    // Typing goes in at the caret, so it is moved to the end first; the old text has to stay in
    // front of the addition.
    await text.press('Control+End');
    await text.pressSequentially(' Mind the gap.');
    await editor(app).getByRole('button', { name: 'Save' }).click();
    await expect(page.getByText('Mind the gap.')).toBeVisible();
    await page.locator('core-back-button').getByRole('button').click();

    // This link edits one section rather than the page, so the editor must hold the text on gulls
    // but not the words 'What lives here'.
    await page.locator('h2').getByRole('link', { name: '[edit]' }).click();
    await expect(text).toContainText('Mostly gulls');
    await expect(text).not.toContainText('What lives here');
    await text.press('Control+End');
    await text.pressSequentially(' And one heron.');
    await editor(app).getByRole('button', { name: 'Save' }).click();
    await expect(page.getByText('And one heron.')).toBeVisible();

    await goOffline(app);
    await page.getByRole('link', { name: 'Seals' }).click();
    // Nothing has to be kept on a page just begun, so fill can replace the whole content.
    await text.fill('They sleep on the slipway.');
    await editor(app).getByRole('button', { name: 'Save' }).click();
    await expect(page.getByText('They sleep on the slipway.')).toBeVisible();
    await expect(page.getByText('Not sent yet')).toBeVisible();
    // No button is pressed after this: the mark has to go by itself once the connection is back,
    // and the text has to outlast the sending.
    await context.setOffline(false);
    await expect(page.getByText(UNSENT)).toHaveCount(0);
    await expect(page.getByText('They sleep on the slipway.')).toBeVisible();
});

test('nobody overwrites what others write, and a downloaded wiki is there for each group without a connection', async ({
    app,
    site,
}) => {
    await logInAs(app, site);
    const page = shownPage(app);
    const text = editor(app).locator('[contenteditable="true"]');
    const save = editor(app).getByRole('button', { name: 'Save' });
    const openPage = async (title: string) => {
        await page.getByRole('button', { name: 'All pages' }).click();
        await app.locator('page-addon-mod-wiki-map ion-item').filter({ hasText: title }).click();
    };
    const pageid = await findWikiPage(site, 'All about the harbour', 'Limpets');

    // Opening the page for editing as the teacher keeps others out, so this has to come before
    // Edit is pressed in the app.
    await site.control.act('teacher', 'mod_wiki_get_page_for_editing', { pageid });
    await followLink(app, site.control.findAddress('All about the harbour'), page.getByText('Everything that this class knows'));
    await openPage('Limpets');
    await page.getByText('They come home').waitFor();
    await page.getByRole('button', { name: 'Edit' }).click();
    await expect(editor(app).getByText('being edited by somebody else')).toBeVisible();
    // The teacher's save ends that wait. Trying again must load the new text, not what the app
    // read before.
    await site.control.act('teacher', 'mod_wiki_edit_page', { pageid, content: '<p>From the teacher.</p>' });
    await editor(app).getByRole('button', { name: 'Try again' }).click();
    await expect(text).toHaveText('From the teacher.');

    await text.fill('From the phone.');
    // Saved behind the open editor, which still builds on 'From the teacher.', so the next Save
    // has to ask.
    await site.control.act('student', 'mod_wiki_edit_page', { pageid, content: '<p>From the other device.</p>' });
    await save.click();
    // Cancel sends nothing and leaves the editor open with a notice. The second Save asks again,
    // and OK puts the phone's text in place.
    await dialog(app).getByRole('button', { name: 'Cancel' }).click();
    await expect(editor(app).getByText('changed elsewhere')).toBeVisible();
    await save.click();
    await dialog(app).getByRole('button', { name: 'OK' }).click();
    await expect(page.getByText('From the phone.')).toBeVisible();

    await followLink(app, site.control.findAddress('A wiki for groups'), page.getByText('The Harbour group meets'));
    await page.locator('core-context-menu').getByRole('button').click();
    await app.locator('ion-popover').getByText('Download', { exact: true }).click();
    // The menu closes when it is done.
    await expect(app.locator('ion-popover')).toHaveCount(0);
    await goOffline(app);
    // This group's page was not opened while online, so its text can come from the download alone.
    await page.getByLabel('Whose wiki').selectOption({ label: 'Lighthouse group' });
    await expect(page.getByText('The Lighthouse group meets')).toBeVisible();
    await expect(page.getByRole('button', { name: 'Edit' })).toBeHidden();
});

test('a page in markup shows what a classmate wrote, and beside it what was begun before the app was stopped', async ({
    app,
    site,
}) => {
    await logInAs(app, site);
    const page = shownPage(app);
    const wikiid = await findWiki(site, 'All about the harbour');
    // Written in creole, so the editor is a plain text field whose value is the markup itself.
    const { pageid } = (await site.control.act('teacher', 'mod_wiki_new_page', {
        wikiid,
        title: 'Ropes',
        content: '= Ropes =',
        contentformat: 'creole',
    })) as { pageid: number };
    const source = editor(app).getByRole('textbox');
    // Runs before and after the reload. It waits for '= Ropes' without the closing sign because
    // that matches both '= Ropes =' and '= Ropes and knots ='.
    const open = async () => {
        await followLink(app, site.control.findAddress('All about the harbour'), page.getByText('Everything that this class'));
        await page.getByRole('button', { name: 'All pages' }).click();
        await app.locator('page-addon-mod-wiki-map ion-item').filter({ hasText: 'Ropes' }).click();
        await page.getByText('= Ropes').waitFor();
        await page.getByRole('button', { name: 'Edit' }).click();
    };
    await open();
    await expect(source).toHaveValue('= Ropes =');
    await source.fill('An hour of work');
    // Save was not pressed, so after the reload the text can come only from what the app stored
    // while it was being typed.
    await app.reload();
    // Comes before the page is opened again, so that the stored text belongs to an older version
    // than the one the site now has.
    await site.control.act('student', 'mod_wiki_edit_page', { pageid, content: '= Ropes and knots =' });

    await open();
    await expect(source).toHaveValue('= Ropes and knots =');
    // Show exchanges the two texts: the site's version comes up first, then the unsaved one, and
    // after the cancelled save the site's again. Neither is lost.
    await editor(app).getByRole('button', { name: 'Show' }).click();
    await expect(source).toHaveValue('An hour of work');
    await editor(app).getByRole('button', { name: 'Save' }).click();
    await expect(dialog(app)).toContainText('changed on the site');
    await dialog(app).getByRole('button', { name: 'Cancel' }).click();
    await editor(app).getByRole('button', { name: 'Show' }).click();
    await expect(source).toHaveValue('= Ropes and knots =');
});
