/*
 * Puts a made-up package into the demo site, plays it in the app and checks what the lesson shows
 * from inside its frame. Both tests go through start, which hands back the frame of the running
 * lesson. The lesson reports on itself in its text and in the width of its slide, so the tests
 * mostly read those.
 */
import type { FrameLocator, Page } from '@playwright/test';

import type { RunningDemoSite } from '../demo-site/server.ts';
import { boughtPackage } from './bought-package.ts';
import { packageName, played, press } from './scorm-packages.ts';
import { expect, logInAs, openActivity, packagesPlay, test } from './support.ts';

test.use(packagesPlay);

/**
 * Changes the package before logging in, so that the app has not yet seen another one under this
 * name.
 */
async function start(app: Page, site: RunningDemoSite): Promise<FrameLocator> {
    site.control.changePackage(packageName, boughtPackage);
    await logInAs(app, site);
    const page = await openActivity(app, site, packageName);
    await page.getByRole('button', { name: 'Start' }).click();

    return played(app);
}

test('a package finds its interface however it looks for it, shows what it writes itself, and copies', async ({ app, site }) => {
    const lesson = await start(app, site);
    await expect(lesson.getByText('Searches that fail: none')).toBeVisible();
    await expect(lesson.frameLocator('iframe').getByText('Interactive content')).toBeVisible();
    await press(lesson, 'Copy');
    await expect(lesson.getByText('Copied')).toBeVisible();
});

// Other browsers can be given no phone's touch.
test('slides follow a phone that is turned', { tag: '@chromium' }, async ({ app, site, context }) => {
    // That of an iPhone stays as it is.
    await context.addInitScript(() => Object.defineProperty(Screen.prototype, 'height', { get: () => 844, configurable: true }));
    const lesson = await start(app, site);
    const slide = lesson.getByText('Slide', { exact: true });
    await expect(slide).toHaveCSS('width', '390px');
    // 340 is less than 0.7 × 844 = 590.8, so a lesson that read 844 as its screen height would
    // take this for a keyboard and stay at 390px. It reaches 750px only if the height it reads is
    // at most about 485.
    await app.setViewportSize({ width: 750, height: 340 });
    await expect(slide).toHaveCSS('width', '750px');
    // A keyboard is one still, or the slide would move under what somebody writes.
    await lesson.getByLabel('Notes').focus();
    await app.setViewportSize({ width: 740, height: 200 });
    // Waits until the new size has reached the lesson's own window. Otherwise the 750px below
    // could be the width from before the change, and the check would prove nothing.
    await expect.poll(() => slide.evaluate(() => innerWidth)).toBe(740);
    await expect(slide).toHaveCSS('width', '750px');
});
