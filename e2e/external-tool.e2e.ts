/*
 * Opens an external tool from its activity page and from the course page, checks what the tool
 * receives in its own browser page, and collects the nonce of each launch. The nonces are compared
 * and finally looked for in what the app has stored.
 */
import { expect, findStored, logInAs, openActivity, screen, test } from './support.ts';

test('a tool opens in the browser and knows who comes, each time anew, and nothing of it stays in the app', async ({
    app,
    site,
    context,
}) => {
    await logInAs(app, site);
    const activity = await openActivity(app, site, 'Tide table “Nordsee” <&> more');
    const launch = async (tap: () => Promise<void>) => {
        // The wait begins before the tap, or a page that opens quickly would be missed.
        const opened = context.waitForEvent('page');
        await tap();
        const tool = await opened;
        await expect(tool.getByText('Welcome, ')).toBeVisible();
        await expect(tool.getByText('Tide table “Nordsee” <&> more')).toBeVisible();
        await expect(tool.getByText('Press to launch')).toBeHidden();
        // Without an opener the tool has no handle on the window of the app.
        expect(await tool.evaluate(() => window.opener)).toBeNull();

        const nonce = await tool.locator('dt:text("oauth_nonce") + dd').innerText();
        await tool.close();

        return nonce;
    };
    const button = activity.getByRole('button', { name: 'Open the tool' });
    const nonces = [await launch(() => button.click()), await launch(() => button.click())];
    // A set drops duplicates, so a reused nonce would leave a size of 1.
    expect(new Set(nonces).size).toBe(2);

    await activity.getByRole('button', { name: 'Back' }).click();
    const row = screen(app, 'course-section').locator('core-course-module', { hasText: 'Tide table' });
    nonces.push(await launch(() => row.getByRole('button', { name: 'Open the tool' }).click()));

    expect(await findStored(app, nonces)).toEqual([]);
});
