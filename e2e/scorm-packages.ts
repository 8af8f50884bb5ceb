// Packages that keep score, for flows that play them.
import { expect, type FrameLocator, type Locator, type Page } from '@playwright/test';

import type { RunningDemoSite } from '../demo-site/server.ts';

/** One lesson of three pages and a question, which says after each of them that it is to be kept. */
export const packageName = 'Safe on the shore';

/** The page of the package, in the frame of the player. */
export const playedIn = (player: Locator): FrameLocator =>
    player.locator('core-iframe iframe').contentFrame().frameLocator('iframe');

export const played = (app: Page): FrameLocator => playedIn(app.locator('page-addon-mod-scorm-player'));

export async function findPackage(site: RunningDemoSite, name: string): Promise<number> {
    const { scorms } = (await site.control.act('student', 'mod_scorm_get_scorms_by_courses')) as {
        scorms: { id: number; name: string }[];
    };

    return scorms.find((scorm) => scorm.name === name)!.id;
}

export async function countAttempts(site: RunningDemoSite, name: string): Promise<number> {
    const { userid } = (await site.control.act('student', 'core_webservice_get_site_info')) as { userid: number };
    const params = { scormid: await findPackage(site, name), userid };
    const answer = await site.control.act('student', 'mod_scorm_get_scorm_attempt_count', params);

    return (answer as { attemptscount: number }).attemptscount;
}

/** What the site has of an attempt, object by object. */
export async function readAttempt(site: RunningDemoSite, name: string, attempt = 1): Promise<Record<string, string>[]> {
    const scormid = await findPackage(site, name);
    const { data } = (await site.control.act('student', 'mod_scorm_get_scorm_user_data', { scormid, attempt })) as {
        data: { userdata: { element: string; value: string }[] }[];
    };

    return data.map(({ userdata }) => Object.fromEntries(userdata.map(({ element, value }) => [element, value])));
}

/** Browsers lead no tap to a frame that has only just appeared. */
export async function press(frame: FrameLocator, name: string): Promise<void> {
    const button = frame.getByRole('button', { name, exact: true });
    await expect(async () => {
        await button.hover();
        expect(await button.evaluate((element) => element.matches(':hover'))).toBe(true);
    }).toPass();
    await button.click();
}
