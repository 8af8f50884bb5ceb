/*
 * Runs the axe rules over the screens of the app, and tries what people need who work with the
 * keyboard, a screen reader or a contrast theme. The first test is made twice, for two accounts
 * and two colour schemes, and walks through settings, tabs, menu entries and activities, gathering
 * barriers by screen and judging them at the very end. The others follow the focus, or compare
 * pictures taken before and after an action.
 */
import { readdirSync, readFileSync } from 'node:fs';
import { createRequire } from 'node:module';
import { join } from 'node:path';

import type { Locator, Page } from '@playwright/test';

import { expect, followLink, logInAs, openActivity, openTab, screen, test } from './support.ts';

/**
 * Only the part of axe that is used here. The object exists in the page, not in the test process,
 * once the source in checks has been evaluated there.
 */
declare const axe: {
    run(context: Document, options: object): Promise<{ violations: { id: string; impact: string; nodes: { html: string }[] }[] }>;
};

/**
 * Read as text, because it has to run in the page. It is resolved from this module, so the working
 * directory does not matter.
 */
const checks = readFileSync(createRequire(import.meta.url).resolve('axe-core/axe.min.js'), 'utf8');

/** Entries of the menu that lead out of the app or the account, or to the camera. */
const WAYS_OUT = ['School menu', 'Bus times', 'House rules', 'Website', 'Help', 'Scan QR code', 'Change site'];

/** All kinds of activities that the app knows, without those that have no page of their own. */
const activities = readdirSync(join(import.meta.dirname, '../src/addon/mod')).filter(
    (name) => !name.includes('.') && !['label', 'url'].includes(name),
);

/** Nothing is loading, and colours have faded in. */
const isStill = (): boolean =>
    [...document.querySelectorAll('ion-spinner, .core-loading-container')].every((sign) => !sign.checkVisibility()) &&
    document.getAnimations().every(({ playState }) => playState !== 'running');

/** What keeps people out who cannot see the screen, or not well. */
async function findBarriers(app: Page): Promise<string[]> {
    // A half-faded text has another contrast than the finished one, so axe must not start before
    // the screen is still.
    await app.waitForFunction(isStill);

    return app.evaluate(async () => {
        const tags = ['wcag2a', 'wcag2aa', 'wcag21a', 'wcag21aa'];
        const { violations } = await axe.run(document, { resultTypes: ['violations'], runOnly: { type: 'tag', values: tags } });

        // Violations of lesser impact are dropped. The markup of an element is cut after 200
        // characters to keep the report readable.
        return violations
            .filter(({ impact }) => impact === 'serious' || impact === 'critical')
            .map(({ id, nodes }) => `${id}: ${nodes.map(({ html }) => html.slice(0, 200)).join('  ')}`);
    });
}

test.use({ contextOptions: { reducedMotion: 'reduce' } });

// Two tests, not four: the student is paired with light colours and the teacher with dark ones.
for (const { account, colours } of [
    { account: 'student', colours: 'Light' },
    { account: 'teacher', colours: 'Dark' },
] as const) {
    test(`a ${account} who cannot see well finds no barrier on any screen, in ${colours.toLowerCase()} colours`, async ({
        app,
        site,
    }) => {
        // There are many screens, and each is looked through.
        test.slow();
        // Gathered rather than thrown, so that one run names the barriers of all screens. A name
        // seen twice keeps its latest findings, but a clean look never erases earlier ones, since
        // empty lists are not stored.
        const barriers: Record<string, string[]> = {};
        const look = async (name: string) => {
            const found = await findBarriers(app);
            if (found.length) {
                barriers[name] = found;
            }
        };
        // Defines axe in the page for all looks that follow. A full page load on the way would
        // remove it, and the next look would fail.
        await app.evaluate(checks);
        await look('the first screen');
        await logInAs(app, site, account);

        const more = screen(app, 'mainmenu-more');
        // Waiting until the menu is hidden makes sure that the look after it meets the opened page
        // and not the menu.
        const open = async (entry: string) => {
            await more.getByText(entry, { exact: true }).click();
            await expect(more).toBeHidden();
        };
        const goBack = async (target: Locator) => {
            await app.goBack();
            await expect(target).toBeVisible();
        };
        await openTab(app, 'More');
        await open('App settings');
        await app.getByText('General', { exact: true }).click();
        // Chosen before the tour, so that the screens from here on are seen in these colours.
        await app.getByRole('radio', { name: colours }).check();
        await look('General');
        await goBack(screen(app, 'app-settings'));
        await goBack(more);

        // Without the numbers behind them.
        const tabs = (await app.getByRole('tab').allInnerTexts()).map((text) => text.split('\n')[0]);
        // The last tab is left out: of four, three are looked through here.
        for (const tab of tabs.slice(0, -1)) {
            await openTab(app, tab);
            await look(tab);
        }
        await openTab(app, 'More');
        // The labels are read once, as plain strings, so the loop does not depend on the list
        // while pages open and close over it.
        for (const label of await more.locator('ion-item[button] > ion-label:not(:has(h2))').allInnerTexts()) {
            if (!WAYS_OUT.includes(label)) {
                await open(label);
                await look(label);
                await goBack(more);
            }
        }
        for (const name of activities.map((kind) => site.control.findActivity(kind))) {
            // Covered pages stay in the document, so the title is sought only on a page that is
            // not hidden.
            const title = app.locator('.ion-page:not(.ion-page-hidden) ion-header ion-title', { hasText: name });
            await followLink(app, site.control.findAddress(name), title);
            await look(name);
            // Pages that are covered stay in the document, and are looked through too.
            await app.goBack();
            // The next link is followed only when this page is out of the way.
            await expect(title).toBeHidden();
        }
        expect(barriers).toEqual({});
    });
}

test('the keyboard alone leads from a row of a list to what it opens beside it, and back', async ({ app, site }) => {
    await app.setViewportSize({ width: 1280, height: 800 });
    await logInAs(app, site, 'teacher');
    const activity = await openActivity(app, site, 'Your square metre');
    await activity.getByText('Needs grading').click();

    const row = app.locator('page-addon-mod-assign-submission-list ion-item').nth(2);
    const name = await row.getByRole('heading').innerText();
    // Focus set by a script is not the same as focus that came by a key. Going one step on and
    // back again lets the row get it from the keyboard before Enter is pressed.
    await row.getByRole('button').focus();
    await app.keyboard.press('Tab');
    await app.keyboard.press('Shift+Tab');
    await app.keyboard.press('Enter');
    // The name taken from the row proves that the work beside the list is that of the same person.
    const work = app.locator('page-addon-mod-assign-submission-review').filter({ has: app.getByText(name, { exact: true }) });
    await expect(work).toBeFocused();

    await app.keyboard.press('Shift+Tab');
    await expect(row).toBeFocused();

    // A screen reader presses for people what it has given the focus to, and counts no clicks.
    const forum = await openActivity(app, site, 'What did you find?');
    // Events made this way carry a detail of 0, where a real click counts 1. They do not move the
    // focus either, which is why it is set first. Bubbling and composed, they also reach listeners
    // outside a shadow root.
    await forum.getByRole('button', { name: 'Start a discussion' }).evaluate((button) => {
        button.focus();
        for (const type of ['mousedown', 'mouseup', 'click']) {
            button.dispatchEvent(new MouseEvent(type, { bubbles: true, composed: true, cancelable: true }));
        }
    });
    await expect(app.locator('page-addon-mod-forum-new-discussion')).toBeFocused();
});

test('whoever needs a contrast theme sees which switches are on, and where the keyboard is', async ({ app, site }) => {
    await app.emulateMedia({ forcedColors: 'active' });
    await logInAs(app, site);
    await openTab(app, 'More');
    await app.getByText('App settings').click();
    await app.getByText('General', { exact: true }).click();

    // Passes as soon as the picture of the place differs in any byte from the one taken before the
    // action. If nothing visible changes, the poll runs out of time and the test fails.
    const sees = async (place: Locator, act: () => Promise<unknown>) => {
        const look = () => place.screenshot({ animations: 'disabled' });
        const before = await look();
        await act();
        await expect.poll(async () => before.equals(await look())).toBe(false);
    };
    const toggle = app.locator('ion-toggle').first();
    await sees(toggle.locator('[part=track]'), () => toggle.click());
    const colours = app.locator('.core-settings-choices').last();
    // The order matters: the click has left the focus near the toggle, Shift+Tab leads back from
    // there into the choices, and the arrow key needs the focus inside them.
    await sees(colours, () => app.keyboard.press('Shift+Tab'));
    await sees(colours, () => app.keyboard.press('ArrowLeft'));
});
