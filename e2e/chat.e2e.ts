/*
 * Lets one person chat in the app while others write to the same chat straight through the site.
 * The tests cut the connection, lose an answer, leave the room or reload, and then check the order
 * of the messages and what is left in the field. Comparisons of the bubbles take the whole list,
 * so a message that is missing, doubled or out of place fails them.
 */
import { expect, goOffline, logInAs, openActivity, screen, test } from './support.ts';

test('three people talk on a network that comes and goes: all arrives once and in order, and nothing disturbs who types', async ({
    app,
    site,
    context,
}) => {
    await logInAs(app, site);
    const activity = await openActivity(app, site, 'A chat');
    await activity.getByRole('button', { name: 'Enter the chat' }).click();
    const room = app.locator('page-addon-mod-chat-chat');
    const field = room.getByPlaceholder('Write a message');
    const send = room.getByRole('button', { name: 'Send' });
    // Waits until the app is in the room before the others write, so that their messages arrive
    // while somebody is there.
    await expect(room.getByText('has come in.').first()).toBeVisible();

    const chatid = [
        ...((await site.control.act('teacher', 'mod_chat_get_chats_by_courses')) as { chats: { id: number; name: string }[] })
            .chats,
    ].find(({ name }) => name === 'A chat')!.id;
    // Enters the chat for another user and returns a function that sends under that user's own
    // chatsid. The session is thus opened once and used for each later message.
    const join = async (username: string) => {
        const { chatsid } = (await site.control.act(username, 'mod_chat_login_user', { chatid })) as { chatsid: string };

        return (messagetext: string) => site.control.act(username, 'mod_chat_send_chat_message', { chatsid, messagetext });
    };
    const [teacher, mateo] = [await join('teacher'), await join('member1')];
    const bubbles = room.locator('.addon-chat-bubble core-format-text');

    // Types key by key, without clearing the field as fill would. The second half of the sentence
    // is added the same way, so text lost when the two messages arrive would show in what is sent.
    await field.pressSequentially('I am in the middle of');
    await teacher('One');
    await mateo('Two');
    await expect(bubbles).toHaveText(['One', 'Two']);
    await expect(field).toBeFocused();
    await field.pressSequentially(' a sentence');
    await send.click();
    await expect(bubbles).toHaveText(['One', 'Two', 'I am in the middle of a sentence']);
    await expect(field).toHaveValue('');

    // In a tunnel.
    await goOffline(app);
    await expect(room.getByText('You are offline')).toBeVisible();
    await field.fill('Four');
    await field.press('Enter');
    await teacher('Three');
    // Looks only at the beginning, so a line break left by Enter does not matter. What counts is
    // that the text was not lost when it could not be sent.
    await expect(field).toHaveValue(/^Four/);
    await context.setOffline(false);
    // 'Three' was written while the app was offline and has to be fetched afterwards. 'Four' must
    // not be here yet: it waits in the field until somebody sends it.
    await expect(bubbles).toHaveText(['One', 'Two', 'I am in the middle of a sentence', 'Three']);
    await expect(room.getByText('You are offline')).toBeHidden();

    // The site gets the message, but its answer never comes through.
    site.control.fail('truncated', 'mod_chat_send_chat_message', 1);
    // The 1 limits the failure to a single call. If the app simply sent the text again after the
    // lost answer, 'Four' would stand twice and the full list below would not match.
    await field.fill('Four');
    await send.click();
    await expect(bubbles).toHaveCount(5);
    await mateo('Five');
    await expect(bubbles).toHaveText(['One', 'Two', 'I am in the middle of a sentence', 'Three', 'Four', 'Five']);
    await expect(room.locator('.addon-chat-pending')).toBeHidden();

    await room.getByRole('button', { name: 'Who is here' }).click();
    await app
        .getByRole('button', { name: /^Beep / })
        .first()
        .click();
    await expect(room.getByText(/Amara Okafor beeps /)).toBeVisible();
});

test('what somebody was writing in a chat is there when they come back', async ({ app, site }) => {
    await logInAs(app, site);
    const field = app.locator('page-addon-mod-chat-chat').getByPlaceholder('Write a message');
    const enter = async () => (await openActivity(app, site, 'A chat')).getByRole('button', { name: 'Enter the chat' }).click();
    await enter();
    await field.fill('Has anybody seen');
    await app.locator('page-addon-mod-chat-chat').getByRole('button', { name: 'Back', exact: true }).click();
    // Waits until the room has really been left, so that the reload does not cut that short.
    await expect(field).toHaveCount(0);
    await app.reload();
    await expect(screen(app, 'mainmenu')).toBeVisible();
    await enter();
    await expect(field).toHaveValue('Has anybody seen');
    // Puts the cursor behind the restored text, as the typing that follows goes in wherever the
    // cursor stands.
    await field.press('End');
    await field.pressSequentially(' my boat?');
    await app.getByRole('button', { name: 'Send', exact: true }).click();
    await expect(app.locator('.addon-chat-bubble').getByText('Has anybody seen my boat?')).toBeVisible();
    await expect(field).toHaveValue('');
});

test('what was said before is there without a network once the chat was downloaded', async ({ app, site }) => {
    await logInAs(app, site);
    const activity = await openActivity(app, site, 'A chat in groups');
    await activity.locator('core-context-menu').getByRole('button').click();
    await app.locator('ion-popover').getByText('Download').click();
    // The menu closes when it is done.
    await expect(app.locator('ion-popover')).toHaveCount(0);
    // Must come after the menu has closed, or the download would be cut off. The past sessions
    // have not been opened in this test before, so what they show has to come from the download.
    await goOffline(app);
    await activity.getByRole('button', { name: 'See past sessions' }).click();
    const sessions = app.locator('page-addon-mod-chat-sessions');
    await sessions.locator('.addon-chat-session').first().click();
    await expect(app.getByText('We wait for the tide.')).toBeVisible();
});
