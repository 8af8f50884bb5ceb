// The shared parts of the interface for people with a keyboard or a screen reader, on the pages that show them.
import type { Page } from '@playwright/test';

import { expect, logInAs, openTab, screen, test } from './support.ts';

/**
 * Expects to be logged in with the tab bar in reach, and leaves the named example open.
 */
const openExamples = async (app: Page, name: string) => {
    await openTab(app, 'More');
    await app.getByRole('button', { name: 'Parts of the interface' }).click();
    await screen(app, 'examples-index').getByRole('button', { name }).click();
};

test('tabs are reached with arrow keys, and have names', async ({ app, site }) => {
    await logInAs(app, site);
    await openExamples(app, 'Tabs, buttons and menus');
    const page = screen(app, 'examples-tabs');
    const tab = (name: string) => page.getByRole('tab', { name });

    await expect(page.getByRole('tabpanel', { name: 'Contents' })).toContainText('Chapter 1');
    await tab('Contents').focus();
    // Arrow keys move only the focus. The panel changes with Enter, so both steps are checked
    // apart.
    await app.keyboard.press('ArrowRight');
    await expect(tab('People')).toBeFocused();
    await app.keyboard.press('Enter');
    await expect(tab('People')).toHaveAttribute('aria-selected', 'true');
    await expect(page.getByRole('tabpanel', { name: 'People' })).toContainText('Nobody is here yet.');
    await expect(tab('Closed')).toBeDisabled();

    // The header holds the buttons of the tab shown, and no others.
    await expect(page.getByRole('button', { name: 'Add a person' })).toBeVisible();
    // End jumps to the last tab, Notes, from wherever the focus is.
    await app.keyboard.press('End');
    await app.keyboard.press('Enter');
    await expect(page.getByRole('tabpanel', { name: 'Notes' })).toBeVisible();
    await expect(page.getByRole('button', { name: 'Add a person' })).toBeHidden();

    // The device's back button goes through the tabs before it leaves the page.
    const goBack = () =>
        app.evaluate(() => (window as never as { appProvider: { backButtonAction(): void } }).appProvider.backButtonAction());
    // The tabs were visited in the order Contents, People, Notes. Going back retraces them one by
    // one, and only the third call, with no earlier tab left, closes the page.
    await goBack();
    await expect(tab('People')).toHaveAttribute('aria-selected', 'true');
    await goBack();
    await expect(tab('Contents')).toHaveAttribute('aria-selected', 'true');
    await goBack();
    await expect(page).toBeHidden();
});

test('a menu is used with the keyboard alone', async ({ app, site }) => {
    await logInAs(app, site);
    await openExamples(app, 'Tabs, buttons and menus');
    const page = screen(app, 'examples-tabs');
    // That of the contents comes into the header too, before it.
    const opener = page.locator('ion-header').getByRole('button', { name: 'Options' }).last();
    const menu = app.getByRole('menu');
    const item = (name: string) => menu.getByRole('menuitem', { name });

    await opener.focus();
    await app.keyboard.press('Enter');
    // Checks the order as well as the names, which the key presses below rely on. The last entry
    // is a pattern because more text follows its name.
    await expect(menu.getByRole('menuitem')).toHaveText(['Open in a browser', 'Refresh', /^Show the people/]);
    await expect(item('Open in a browser')).toBeFocused();
    // From the first entry the focus wraps round to the last.
    await app.keyboard.press('ArrowUp');
    await expect(item('Show the people')).toBeFocused();
    await app.keyboard.press('Escape');
    await expect(menu).toBeHidden();
    // The next Enter is sent to whatever has the focus, so the menu opens again only if Escape
    // gave the focus back to its button.
    await expect(opener).toBeFocused();

    await app.keyboard.press('Enter');
    await expect(item('Open in a browser')).toBeFocused();
    await app.keyboard.press('ArrowDown');
    await app.keyboard.press('Enter');
    // This has to come before the check that the menu is hidden, because a search by role finds
    // nothing in a menu that has gone.
    await expect(item('Refresh')).toHaveAttribute('aria-disabled', 'true');
    await expect(menu).toBeHidden();
});

test('an item beside its list stays as it is when the window changes', async ({ app, site }) => {
    // At 1100 pixels the list and the item stand side by side and no Back button is needed. At 400
    // the item covers the list.
    await app.setViewportSize({ width: 1100, height: 800 });
    await logInAs(app, site);
    await openExamples(app, 'Fields and messages');
    const list = screen(app, 'examples-index').getByRole('button', { name: 'People and long lists' });
    const message = screen(app, 'examples-forms').getByRole('textbox', { name: 'Write a message' });
    const back = screen(app, 'examples-forms').getByRole('button', { name: 'Back' });

    // The text is not sent anywhere, so it survives the changes of width only if the field is kept
    // and not built anew.
    await message.fill('Half a thought');
    await expect(list).toBeVisible();
    await expect(back).toBeHidden();

    await app.setViewportSize({ width: 400, height: 800 });
    await expect(back).toBeVisible();
    // What lies below is not there for keys and screen readers.
    await list.focus();
    // The list is still in the document, so a call to focus it does go through, but it must have
    // no effect.
    await expect(list).not.toBeFocused();
    await expect(message).toHaveValue('Half a thought');

    await app.setViewportSize({ width: 1100, height: 800 });
    await expect(list).toBeVisible();
    await expect(message).toHaveValue('Half a thought');

    await app.setViewportSize({ width: 400, height: 800 });
    // The button was hidden at full width, so this also shows that it still leads to the list
    // after the window has changed twice.
    await back.click();
    await list.click();
    await expect(screen(app, 'examples-people')).toBeVisible();
});
