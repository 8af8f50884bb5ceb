import { screenGroups, visitScreens } from './screens.ts';
import { expect, logInAs, packagesPlay, test } from './support.ts';

/** How long people may wait for what they saw before, in milliseconds, on a machine that does nothing else. */
const LIMIT = 5000;
/** How long such a machine takes for a screen while the site answers, in milliseconds: the mean of those below. */
const USUAL_TIME = 350;
/** How many screens of each account find out by themselves that the site is silent; the others know it from them. */
const silences = Number(process.env['E2E_SILENCES'] ?? 3);

test.use({ ...packagesPlay, contextOptions: { reducedMotion: 'reduce' } });

for (const { group, failure } of [
    { group: 'student', failure: 'silence' },
    { group: 'teacher', failure: 'stall' },
    { group: 'people', failure: 'silence' },
    { group: 'courses', failure: 'silence' },
    { group: 'activities', failure: 'stall' },
] as const) {
    test(`a site that goes silent hides nothing for long that was read before (${group})`, async ({ app, site }) => {
        test.setTimeout(900_000);
        if (group === 'courses') {
            site.control.installPlugins();
        }
        await logInAs(app, site, screenGroups[group]);
        const usual = Object.values(await visitScreens(app, site, group));
        const slowness = Math.max(1, usual.reduce((sum, time) => sum + time, 0) / usual.length / USUAL_TIME);

        site.control.fail(failure);
        // By such a clock all that is stored is old.
        await app.addInitScript(() => {
            const { now } = Date;
            Date.now = () => now() - 60 * 60 * 1000;
        });
        await app.reload();
        await expect(app.getByText('Functions and change').first()).toBeVisible();
        const times = await visitScreens(app, site, group, {
            prepare: async (index) => {
                if (index < silences) {
                    // After a change of networks nobody knows any more that the site is silent.
                    await app.evaluate(() => window.dispatchEvent(new Event('online')));
                }
            },
        });
        console.log(`The machine is ${slowness.toFixed(1)} times as slow as a quiet one.`);
        console.table(times);

        expect(Object.entries(times).filter(([, time]) => time > LIMIT * slowness)).toEqual([]);
    });
}
