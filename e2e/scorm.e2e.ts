import type { FrameLocator, Page } from '@playwright/test';

import { expect, logInAs, openActivity, packagesPlay, test } from './support.ts';
import type { RunningDemoSite } from '../demo-site/server.ts';

test.use(packagesPlay);

/** The page of the package, in the frame of the player. */
const played = (app: Page): FrameLocator =>
    app.locator('page-addon-mod-scorm-player core-iframe iframe').contentFrame().frameLocator('iframe');

/** What the site has of an attempt, by object. */
async function readAttempt(site: RunningDemoSite, name: string, attempt = 1): Promise<Record<string, string>[]> {
    const scormid = (
        (await site.control.act('student', 'mod_scorm_get_scorms_by_courses')) as { scorms: { id: number; name: string }[] }
    ).scorms.find((scorm) => scorm.name === name)!.id;
    const { data } = (await site.control.act('student', 'mod_scorm_get_scorm_user_data', { scormid, attempt })) as {
        data: { userdata: { element: string; value: string }[] }[];
    };

    return data.map(({ userdata }) => Object.fromEntries(userdata.map(({ element, value }) => [element, value])));
}

test('a package remembers the page, and its score arrives', async ({ app, site }) => {
    await logInAs(app, site);
    const page = await openActivity(app, site, 'Safe on the shore');
    await page.getByRole('button', { name: 'Start' }).click();
    await expect(played(app).getByText('Page 1 of 3')).toBeVisible();
    await played(app).getByRole('button', { name: 'Next' }).click();
    await expect.poll(async () => (await readAttempt(site, 'Safe on the shore'))[1]['cmi.core.lesson_location']).toBe('1');
    await app.locator('page-addon-mod-scorm-player').getByRole('button', { name: 'Back' }).first().click();

    await page.getByRole('button', { name: 'Continue' }).click();
    await expect(played(app).getByText('Page 2 of 3')).toBeVisible();
    await played(app).getByRole('button', { name: 'Next' }).click();
    await played(app).getByRole('button', { name: 'Next' }).click();
    await played(app).getByRole('button', { name: 'Go back to the beach' }).click();
    await app.locator('page-addon-mod-scorm-player').getByRole('button', { name: 'Back' }).first().click();
    await expect(page.getByText('Your grade: 100%')).toBeVisible();
    expect((await readAttempt(site, 'Safe on the shore'))[1]).toMatchObject({ status: 'passed', score_raw: '100' });
});
