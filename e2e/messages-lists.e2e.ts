/*
 * Walks the messaging pages in a browser against a demo site: the list of conversations with its
 * groups, search and contacts, the entries of a user's profile, and the index of a site that has
 * no conversations. Each test logs in and then goes from page to page. `page` picks the uppermost
 * page of a kind and `back` leaves it, so a step has to leave what it opened before the list
 * beneath can be used again. `site.control` changes how the site answers, and is called before the
 * requests it is meant to affect.
 */
import type { Page } from '@playwright/test';

import { dialog, expect, expectNames, goOffline, launch, logInAs, openTab, test, UNSENT } from './support.ts';

/** The uppermost page of a kind: the one below it may still be fading. */
const page = (app: Page, name: string) => app.locator(`page-addon-messages-${name}:not(.ion-page-hidden)`).last();

/**
 * `name` is the page to leave, not the one that comes to light.
 */
async function back(app: Page, name: string): Promise<void> {
    const button = page(app, name).getByRole('button', { name: 'Back' });
    // Until an item that lay above it has gone, there are two.
    await expect(button).toHaveCount(1);
    await button.click();
}

/** Turns the phone sideways and back. Nothing opens by that, beside the list or above it. */
async function turn(app: Page, list: string): Promise<void> {
    await app.setViewportSize({ width: 844, height: 390 });
    const beside = app.locator(`page-addon-messages-${list} page-core-split-view-placeholder`);
    // The placeholder shows that the wide layout has really been drawn. Without this wait the
    // second resize could follow at once, and the turn would test nothing.
    await expect(beside.getByText('Choose something from the list')).toBeVisible();
    await app.setViewportSize({ width: 390, height: 844 });
}

test('conversations are found by list, by search and by contact, also without a network', async ({ app, site, context }) => {
    await logInAs(app, site);
    await openTab(app, 'Messages');
    // Locators are looked up at each use. While another page covers the list this one finds
    // nothing, so an expectation made after `back` waits until the list is in view again.
    const lists = page(app, 'group-conversations');
    const row = (text: string) => lists.locator('addon-messages-row').filter({ hasText: text });

    // What is unread is open, and says so. Reading it ends that.
    await expect(row('Mateo Quispe')).toContainText('2 unread');
    await expectNames(app);
    await turn(app, 'group-conversations');
    // The same check as before the turn: had the wide layout opened the first conversation by
    // itself, the count would be gone.
    await expect(row('Mateo Quispe')).toContainText('2 unread');
    await row('Mateo Quispe').click();
    await expect(page(app, 'discussion')).toContainText('Have you seen the weather?');
    // Filled in but not sent. The text has to be there when the conversation is opened again.
    await page(app, 'discussion').getByRole('textbox').fill('I have not');
    await back(app, 'discussion');
    await expect(row('Mateo Quispe')).not.toContainText('unread');
    await row('Mateo Quispe').click();
    await expect(page(app, 'discussion').getByRole('textbox')).toHaveValue('I have not');
    await back(app, 'discussion');

    // A group leads to its members.
    await lists.getByRole('button', { name: 'Groups' }).click();
    // This row is a private conversation, so its going shows that the list has changed over to
    // groups.
    await expect(row('Mateo Quispe')).toBeHidden();
    await expect(row('Buckets and boots')).toContainText('Tariq Haddad: I will curl my toes');
    await row('Buckets and boots').click();
    await page(app, 'discussion').getByRole('button', { name: 'Information' }).click();
    await page(app, 'conversation-info').getByRole('button', { name: 'Tariq Haddad' }).click();
    // Two conversations now lie on each other, the group's below and the member's above. One step
    // back leads to the group itself and not to its information, so a second one reaches the list.
    await expect(page(app, 'discussion').locator('ion-title')).toHaveText('Tariq Haddad');
    await back(app, 'discussion');
    await expect(page(app, 'discussion').locator('ion-title')).toHaveText('Buckets and boots');
    await back(app, 'discussion');

    await lists.getByRole('button', { name: 'Search messages' }).click();
    await expect(page(app, 'search').getByRole('searchbox')).toBeFocused();
    await page(app, 'search').getByRole('searchbox').fill('bring the');
    await page(app, 'search').getByRole('searchbox').press('Enter');
    // An array asks for exactly as many elements as it has entries: one mark, with the whole
    // phrase in it.
    await expect(page(app, 'search').locator('mark')).toHaveText(['bring the']);
    await back(app, 'search');

    // Written without a network to somebody new: the list has it at once, and the site gets it later.
    await lists.getByRole('button', { name: 'Contacts' }).click();
    await expect(page(app, 'contacts')).toContainText('Élodie Marchand');
    await turn(app, 'contacts');
    // Only now, since the contacts have to be read while there is a network.
    await goOffline(app);
    await page(app, 'contacts').getByText('Élodie Marchand').click();
    await page(app, 'discussion').getByRole('textbox').fill('Salut!');
    await page(app, 'discussion').getByRole('button', { name: 'Send' }).click();
    await expect(page(app, 'discussion')).toContainText('Salut!');
    await back(app, 'discussion');
    await back(app, 'contacts');
    // The list still shows groups from the step further up, where a private conversation would not
    // appear.
    await lists.getByRole('button', { name: 'Private' }).click();
    await expect(row('Élodie Marchand').getByRole('img', { name: 'Not sent yet' })).toBeVisible();
    // What waits to be sent is added to the conversations known before, and does not take their
    // place.
    await expect(row('Yuki Tanabe')).toContainText('Deal.');

    await context.setOffline(false);
    await expect(row('Élodie Marchand').getByRole('img', { name: UNSENT })).toBeHidden();
    await expect(row('Élodie Marchand')).toContainText('Salut!');
});

test('a list that was read shows on a silent site, although news are in one that was not', async ({ app, site }) => {
    await logInAs(app, site);
    await openTab(app, 'Messages');
    const row = page(app, 'group-conversations').locator('addon-messages-row').filter({ hasText: 'Mateo Quispe' });
    await row.click();
    await expect(page(app, 'discussion')).toContainText('Have you seen the weather?');
    await back(app, 'discussion');
    await expect(row).not.toContainText('unread');

    site.control.fail('silence');
    // Reloading drops what the app held in memory, so the row has to come from what it had stored.
    await app.reload();
    await openTab(app, 'Messages');
    await expect(row).toBeVisible();
});

test('profiles offer to write, to add a contact and to block', async ({ app, site }) => {
    await logInAs(app, site);
    await launch(app, `${site.url}/user/profile.php?id=14`);
    const profile = app.locator('page-core-user-profile:not(.ion-page-hidden)');
    const entry = (name: string) => profile.locator('ion-item').filter({ hasText: name });

    await entry('Add to contacts').click();
    await dialog(app).getByRole('button', { name: 'Add' }).click();
    await expect(dialog(app)).toContainText('has not answered');
    await dialog(app).getByRole('button', { name: 'OK' }).click();
    // The entry is still there after the request. Pressed again, it leads to a dialog that names
    // the user and is closed with OK.
    await entry('Add to contacts').click();
    await expect(dialog(app)).toContainText('Tariq Haddad');
    await dialog(app).getByRole('button', { name: 'OK' }).click();

    await entry('Block user').click();
    await dialog(app).getByRole('button', { name: 'Block' }).click();
    // `hasText` takes any part of a text and ignores case, so a bare "Block" would match this
    // entry too.
    await expect(entry('Unblock')).toBeVisible();

    // Without `exact`, any button with "message" somewhere in its name would match.
    await profile.getByRole('button', { name: 'Message', exact: true }).click();
    await expect(page(app, 'discussion').locator('ion-title')).toHaveText('Tariq Haddad');
});

test('a site without conversations lists whom one wrote with, and contacts', async ({ app, site }) => {
    // Set before the login, so that the app meets the site in this state from its first request.
    site.control.olderMessaging();
    await logInAs(app, site);
    await openTab(app, 'Messages');
    const index = page(app, 'index');
    await expect(index.locator('addon-messages-row').filter({ hasText: 'Mateo Quispe' })).toContainText('unread');
    // Whoever searches while the contacts are still on their way keeps what was found.
    site.control.slow(1000, 'core_message_get_contacts');
    await index.getByRole('tab', { name: 'Contacts' }).click();
    // Until the contacts stand, the conversations' search box is the only one.
    const contacts = index.locator('addon-messages-contacts');
    await contacts.getByRole('searchbox').fill('leilani');
    await contacts.getByRole('searchbox').press('Enter');
    // Waits for the loading to end, so that the result pressed next has outlasted the late
    // contacts.
    await expect(contacts.locator('.core-refresh')).toBeEnabled();
    await contacts.getByRole('button', { name: 'Leilani Kahale' }).click();
    await expect(page(app, 'discussion').locator('ion-title')).toHaveText('Leilani Kahale');

    // Once it has covered the list, one step back leads there again.
    await expect(index.locator('core-tabs[inert]')).toHaveCount(1);
    // The browser's own step back, not the button in the page.
    await app.goBack();
    await expect(page(app, 'discussion')).toHaveCount(0);
    await expect(index.getByRole('tab', { name: 'Contacts', selected: true })).toBeVisible();
});
