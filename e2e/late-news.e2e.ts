import { type ScreenGroup, screenGroups, visitScreens } from './screens.ts';
import { expect, logInAs, packagesPlay, test } from './support.ts';

/** What is new on every screen. */
const NEWS = 'afresh';
/** How long each answer takes, in milliseconds: longer than people wait for it where something is stored. */
const SLOWNESS = 5000;

/**
 * Screens with nothing that the site writes into its answers: settings, forms for something new, numbers of events, pages and files that
 * were downloaded, what the screen before handed on, and tags, which have their names inside of markup.
 */
const WITHOUT_NEWS =
    /^More(: (Preferences|Downloaded courses|Change site))?$|^Calendar(: (Next month|New event))?$|^Map of the meeting points$|^Home: School rules$|\?id=5$|: How to learn, and still sleep$|^A folder: |^\/tag\//;

/** Screens where the name of the activity is all that the site writes: their texts come from files, or there are none. */
const WITH_NEW_NAME =
    /^(Who lives where|A (book|folder|content package|picture|file|film|link to a picture)|Do you know the tides\?)(: |$)|: Add your work$/;

test.use({ ...packagesPlay, contextOptions: { reducedMotion: 'reduce' } });

for (const group of Object.keys(screenGroups) as ScreenGroup[]) {
    test(`what a slow site says at last shows on the screens that are open (${group})`, async ({ app, site }, info) => {
        test.skip(!process.env['E2E_LATE_NEWS'], 'takes some five minutes for each group');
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
        site.control.addToTexts(NEWS);
        site.control.slow(SLOWNESS);
        await app.reload();
        await expect(app.getByText('Functions and change').first()).toBeVisible();
        const missing: string[] = [];
        await visitScreens(app, site, group, {
            look: async (name) => {
                const place = WITH_NEW_NAME.test(name) ? 'ion-title' : 'ion-content';
                const content = app.locator(place).filter({ visible: true }).getByText(NEWS).filter({ visible: true });
                const age = app.locator('ion-toast').getByText('This is from');
                const fields = app.locator('ion-content input').filter({ visible: true });
                const isNew = () =>
                    expect
                        .poll(
                            async () =>
                                (await content.or(age).count()) > 0 ||
                                (await fields.evaluateAll(
                                    (inputs, news) => inputs.some((input) => (input as HTMLInputElement).value.includes(news)),
                                    NEWS,
                                )),
                            { timeout: 60_000 },
                        )
                        .toBe(true)
                        .then(
                            () => true,
                            () => false,
                        );
                if (!WITHOUT_NEWS.test(name) && !(await isNew())) {
                    missing.push(name);
                    await app.screenshot({ path: info.outputPath(`${missing.length}.png`) });
                }
            },
        });

        expect(missing).toEqual([]);
    });
}
