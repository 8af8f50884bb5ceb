import { type ScreenGroup, screenGroups, visitScreens } from './screens.ts';
import { expect, logInAs, packagesPlay, test } from './support.ts';

/** What is new on every screen. */
const NEWS = 'afresh';
/** How long each answer takes, in milliseconds: longer than people wait for it where something is stored. */
const SLOWNESS = 5000;

/**
 * Screens with nothing that the site writes into its answers: settings, forms for something new, numbers of events, pages and files that
 * were downloaded, and what the screen before handed on.
 */
const WITHOUT_NEWS =
    /^More(: (Preferences|Downloaded courses|Change site))?$|^Calendar(: (Next month|New event))?$|^Map of the meeting points$|^Home: School rules$|id=5$|: How to learn, and still sleep$/;

test.use({ ...packagesPlay, contextOptions: { reducedMotion: 'reduce' } });

for (const group of Object.keys(screenGroups) as ScreenGroup[]) {
    test(`what a slow site says at last shows on the screens that are open (${group})`, async ({ app, site }) => {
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
        await app.reload();
        await expect(app.getByText('Functions and change').first()).toBeVisible();
        site.control.addToTexts(NEWS);
        site.control.slow(SLOWNESS);
        const missing: string[] = [];
        await visitScreens(app, site, group, {
            look: async (name) => {
                const content = app.locator('ion-content').filter({ visible: true }).getByText(NEWS).filter({ visible: true });
                const age = app.locator('ion-toast').getByText('This is from');
                const isNew = () =>
                    expect(content.or(age).first())
                        .toBeVisible()
                        .then(
                            () => true,
                            () => false,
                        );
                if (!WITHOUT_NEWS.test(name) && !(await isNew())) {
                    missing.push(name);
                }
            },
        });

        expect(missing).toEqual([]);
    });
}
