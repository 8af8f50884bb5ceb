import type { Locator } from '@playwright/test';

import { type ScreenGroup, screenGroups, visitScreens } from './screens.ts';
import { expect, logInAs, packagesPlay, test } from './support.ts';

/** What is new on every screen. */
const NEWS = 'afresh';
/** How long each answer takes, in milliseconds: longer than people wait for it where something is stored. */
const SLOWNESS = 5000;

test.use({ ...packagesPlay, contextOptions: { reducedMotion: 'reduce' } });

for (const group of Object.keys(screenGroups) as ScreenGroup[]) {
    test(`what a slow site says at last shows on the screens that are open (${group})`, async ({ app, site }) => {
        test.setTimeout(900_000);
        if (group === 'courses') {
            site.control.installPlugins();
        }
        await logInAs(app, site, screenGroups[group]);
        await visitScreens(app, site, group);

        // A day later.
        await app.addInitScript(() => {
            const { now } = Date;
            Date.now = () => now() + 24 * 60 * 60 * 1000;
        });
        await app.reload();
        await expect(app.getByText('Functions and change').first()).toBeVisible();
        site.control.addToTexts(NEWS);
        site.control.slow(SLOWNESS);
        const missing: string[] = [];
        await visitScreens(app, site, group, {
            look: async (name: string, sight: Locator) => {
                const content = app.locator('ion-content').filter({ visible: true }).getByText(NEWS).filter({ visible: true });
                const age = app.locator('ion-toast').getByText('This is from');
                const isNew = await expect(content.or(age).first())
                    .toBeVisible({ timeout: 20_000 })
                    .then(
                        () => true,
                        () => false,
                    );
                console.log(isNew, group, name, (await sight.innerText({ timeout: 1000 }).catch(() => '?')).slice(0, 60));
                if (!isNew) {
                    missing.push(name);
                }
            },
        });

        expect(missing).toEqual([]);
    });
}
