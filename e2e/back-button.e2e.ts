import { expect, test } from '@playwright/test';

declare const appProvider: { registerBackButtonAction(action: () => boolean, priority: number): () => void };

test("the browser's back button is the app's, until there is nothing to go back to", async ({ page }) => {
    await page.goto('/assets/img/home-screen.png');
    await page.goto('/');
    await page.waitForFunction(() => 'appProvider' in window);
    await page.evaluate(() => {
        let left = 2;
        appProvider.registerBackButtonAction(() => left-- > 0, 2000);
    });

    for (let press = 0; press < 2; press++) {
        await page.evaluate(() => history.back());
        await page.waitForFunction(() => history.state !== null);
        await expect(page).toHaveURL('/');
    }
    await page.evaluate(() => history.back());
    await expect(page).toHaveURL('/assets/img/home-screen.png');
});
