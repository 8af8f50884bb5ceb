import type { Page } from '@playwright/test';

import { dialog, expect, logInAs, screen, test } from './support.ts';

/** Lets the app store no more than it has already, or as much as it likes. */
async function limitSpace(app: Page, isFull: boolean): Promise<void> {
    const session = await app.context().newCDPSession(app);
    const { origin } = new URL(app.url());
    await session.send('Storage.overrideQuotaForOrigin', isFull ? { origin, quotaSize: 1000 } : { origin });
}

test('a full device shows all that is stored, says what it cannot keep, and goes on by itself', async ({ app, site }) => {
    const banner = app.locator('core-store-banner');
    const courses = screen(app, 'mainmenu').locator('.core-course-open');
    await logInAs(app, site);
    await expect(courses.first()).toBeVisible();

    await limitSpace(app, true);
    await app.reload();
    await expect(courses.first()).toBeVisible();
    await expect(banner).toContainText('This device is full');
    await courses.first().click();
    await expect(screen(app, 'course-section').getByRole('heading').first()).toBeVisible();
    await expect(dialog(app)).toHaveCount(0);

    await banner.getByRole('button', { name: 'Free some space' }).click();
    await expect(dialog(app)).toContainText(/delete/i);
    await dialog(app).getByRole('button').first().click();

    await limitSpace(app, false);
    await expect(banner).toBeHidden();
});
