/*
 * Drives the app through lists and profiles of people, once as a collector and once as a teacher.
 * The first flow searches the participants of a course, reaches a profile by a tag, then goes
 * offline and opens a profile by its address, which has to come from what earlier visits left on
 * the device. The second goes from a course profile through a conversation to a profile outside of
 * the course, and steps back again.
 */
import { dialog, expect, goOffline, launch, logInAs, screen, test } from './support.ts';

test('people of a course are found, and known again without a network; tags lead to what carries them', async ({ app, site }) => {
    const open = (path: string) => launch(app, site.url + path);
    await logInAs(app, site, 'collector');

    // One of 5,000.
    await open('/user/index.php?id=1004');
    const people = app.locator('core-user-participants');
    await expect(people.getByRole('heading', { name: 'Amina Abbott 1', exact: true })).toBeVisible();
    await people.getByPlaceholder('Search by name').fill('priya nowak 12');
    await people.getByPlaceholder('Search by name').press('Enter');
    await people.getByText('Priya Nowak 12').click();
    await expect(app.getByText('Tidewater, United Kingdom')).toBeVisible();
    await app.getByText('Contact and details').click();
    await expect(screen(app, 'user-about').getByRole('link', { name: /crowd\d+@tidewater\.example/ })).toBeVisible();
    await screen(app, 'user-about').getByRole('button', { name: 'Back' }).click();
    await app.locator('page-core-user-profile').getByRole('button', { name: 'Back' }).click();
    await people.getByRole('button', { name: 'Clear' }).click();
    // This name does not match the search, so seeing it shows that the list is no longer filtered.
    await expect(people.getByText('Amina Abbott 1', { exact: true })).toBeVisible();

    await open('/tag/index.php?tc=1&tag=shore');
    await screen(app, 'tag-index').getByText('People').click();
    await screen(app, 'tag-index-area').getByText('Jonas Lindqvist').click();
    await expect(app.locator('page-core-user-profile').getByText('Visby, Sweden')).toBeVisible();

    await goOffline(app);
    await open('/user/profile.php?id=3');
    await expect(app.locator('page-core-user-profile').last().getByText('Visby, Sweden')).toBeVisible();
    await expect(dialog(app)).toBeHidden();
});

test('a look at somebody outside of a course changes nothing of their profile in it', async ({ app, site }) => {
    await logInAs(app, site, 'teacher');
    await launch(app, `${site.url}/user/view.php?id=5&course=2`);
    // Resolved anew at each use and blind to pages that Ionic has hidden, so this constant and the
    // notes below mean whichever profile is in front.
    const profile = app.locator('page-core-user-profile:not(.ion-page-hidden)');
    const notes = profile.getByText('Notes', { exact: true });
    await expect(notes).toBeVisible();

    await profile.getByText('Message', { exact: true }).click();
    const conversation = app.locator('page-addon-messages-discussion');
    await conversation.getByRole('button', { name: 'Information' }).click();
    await expect(profile.getByText('Blog entries')).toBeVisible();
    // An absent element counts as hidden too, so this says something only after the blog entries
    // have shown that the profile is drawn.
    await expect(notes).toBeHidden();

    await profile.getByRole('button', { name: 'Back' }).click();
    await conversation.getByRole('button', { name: 'Back' }).click();
    await expect(notes).toBeVisible();
});
