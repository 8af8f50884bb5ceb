/*
 * A test uses the app while a script replaces its text nodes with translated ones inside font
 * elements. It edits a wiki page, sends a message and starts a quiz, and checks both that the site
 * stores the user's own words and that labels which change still do so on screen.
 */
import { expect, followLink, launch, logInAs, openActivity, screen, test } from './support.ts';
import { TRANSLATED, translatePages } from './translator.ts';
import { findWikiPage } from './wikis.ts';

test('whoever reads the app in a translation hands in their own words, and sees what happens', async ({
    context,
    page: app,
    site,
}) => {
    // Init scripts run in pages that load after they were added, so this comes before the first
    // visit.
    await translatePages(context);
    await app.goto('/');
    await app.getByRole('button', { name: 'Skip' }).click();
    await logInAs(app, site);

    const read = app.locator('page-core-course-module-index:not(.ion-page-hidden)').last();
    const link = read.getByRole('link', { name: 'Old pier' });
    await followLink(app, site.control.findAddress('All about the harbour'), link);
    await link.click();
    await expect(read.getByText('Built in 1874')).toBeVisible();
    // Without this the later checks could pass just because nothing was translated.
    expect(await read.innerText()).toContain(TRANSLATED);
    await read.getByRole('button', { name: 'Edit' }).click();
    const text = screen(app, 'addon-mod-wiki-edit').locator('[contenteditable=true]');
    await expect(text).toContainText('Built in 1874');
    await text.press('Control+End');
    await text.pressSequentially(' Mind the gap.');
    await screen(app, 'addon-mod-wiki-edit').getByRole('button', { name: 'Save' }).click();
    await expect(read.getByText('Mind the gap.')).toBeVisible();
    const pageid = await findWikiPage(site, 'All about the harbour', 'Old pier');
    // Asks the site itself for the stored text, as the screen shows the translation.
    const { pagesection } = (await site.control.act('student', 'mod_wiki_get_page_for_editing', { pageid })) as {
        pagesection: { content: string };
    };
    expect(pagesection.content).toMatch(/Built in 1874.*Mind the gap\./s);
    expect(pagesection.content).not.toMatch(new RegExp(`${TRANSLATED}|<font`));

    await launch(app, `${site.url}/message/index.php?id=3`);
    const talk = screen(app, 'addon-messages-discussion');
    // The delay keeps "Sending" on screen long enough to be seen, and then its text has to go
    // although the translator has replaced its node.
    site.control.slow(1500, 'core_message_send_messages_to_conversation');
    await talk.getByRole('textbox').fill('On my way');
    await talk.getByRole('button', { name: 'Send' }).click();
    const message = talk.locator('addon-messages-message').last();
    await expect(message).toContainText('Sending');
    await expect(message).not.toContainText('Sending');
    site.control.behave();

    // The button changes while the screen loads.
    const quiz = await openActivity(app, site, 'Do you know the tides?');
    await quiz.getByRole('button', { name: 'Start the quiz' }).click();
    const player = app.locator('page-addon-mod-quiz-player');
    await player.getByLabel('Two').check();
    await player.getByRole('button', { name: 'Back', exact: true }).click();
    await expect(quiz.getByRole('button', { name: 'Go on with your attempt' })).toBeVisible();
});
