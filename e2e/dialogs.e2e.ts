/*
 * Checks that what opens over a page does not get in the way: a toast must leave the tabs
 * reachable, and a double tap must not act on the overlay that its first tap brings up. The
 * double-tap test goes through a select, a page menu, a confirmation and an action sheet in one
 * session. tapTwice sets its listeners in the page before the real click, so the second tap
 * follows from the overlay's own event. After a double tap the test uses the overlay, which works
 * if it is still open and nothing was chosen.
 */
import type { Locator } from '@playwright/test';

import { offerServices } from './services.ts';
import { courseButton, dialog, expect, logInAs, openActivity, openTab, screen, test } from './support.ts';

interface Dom {
    showToast(text: string, needsTranslate: boolean, duration: number): void;
}

test('a short message leaves the tabs below it free', async ({ app, site }) => {
    await offerServices(app);
    await logInAs(app, site);
    await app.reload();
    await expect(screen(app, 'mainmenu')).toBeVisible();

    // The long duration keeps the toast up while the tab is tapped, so the tap cannot succeed
    // merely because the toast has gone.
    await app.evaluate(() => findService<Dom>('showToast').showToast('Saved', false, 60_000));
    await expect(app.getByText('Saved', { exact: true })).toBeVisible();
    await openTab(app, 'More');
    await expect(app.getByRole('tab', { name: 'More' })).toHaveAttribute('aria-selected', 'true');
});

/** The second tap comes in the same place as soon as something has opened there. However slow the machine is, it was made soon. */
async function tapTwice(target: Locator): Promise<void> {
    await target.evaluate(() => {
        const done = new AbortController();
        // One signal covers the click listener and the four overlay listeners, so a single abort
        // removes them together.
        const listen = (name: string, act: (event: Event) => void) =>
            document.addEventListener(name, act, { signal: done.signal });
        let first: MouseEvent;
        listen('click', (event) => (first = event as MouseEvent));
        for (const kind of ['Alert', 'ActionSheet', 'Popover', 'Modal']) {
            listen(`ion${kind}DidPresent`, () => {
                // The abort comes before the second click is dispatched, or that click would
                // itself be recorded as the first.
                done.abort();
                const { clientX, clientY, timeStamp } = first;
                let hit = document.elementFromPoint(clientX, clientY)!;
                // elementFromPoint stops at a shadow host, so the loop descends through open
                // shadow roots to the innermost element under the finger, and ends where a root
                // has nothing deeper to offer.
                for (let root = hit.shadowRoot; root; root = hit.shadowRoot) {
                    const inner = root.elementFromPoint(clientX, clientY);
                    if (!inner || inner === hit) {
                        break;
                    }
                    hit = inner;
                }
                const tap = { bubbles: true, cancelable: true, composed: true, detail: 2, clientX, clientY };
                const second = new MouseEvent('click', tap);
                // An event's own timeStamp is read-only and would show the real delay. Redefined,
                // a first tap at 1000 ms gives a second at 1400 ms, even if the overlay took three
                // seconds.
                Object.defineProperty(second, 'timeStamp', { value: timeStamp + 400 });
                hit.dispatchEvent(second);
            });
        }
    });
    await target.click();
}

test('the second tap of a double tap neither closes what the first one has opened, nor chooses anything there', async ({
    app,
    site,
}) => {
    await logInAs(app, site);
    const overview = app.locator('addon-block-myoverview');
    await tapTwice(overview.locator('ion-select', { hasText: 'By name' }));
    await app.locator('ion-popover').getByText('Last opened first').click();
    await expect(overview.locator('ion-select', { hasText: 'Last opened first' })).toBeVisible();

    await courseButton(app).first().click();
    await tapTwice(screen(app, 'course-section').getByRole('button', { name: 'Options' }));
    await app.locator('ion-popover').getByText('Show what can be downloaded').click();
    await expect(app.locator('ion-popover')).toHaveCount(0);

    const choice = await openActivity(app, site, 'A choice');
    await choice.getByRole('checkbox', { name: 'Sandals' }).check();
    await tapTwice(choice.getByRole('button', { name: 'Save my choice' }));
    await dialog(app).getByRole('button', { name: 'OK', exact: true }).click();
    await expect(choice.getByRole('checkbox', { name: 'Sandals' })).toBeDisabled();

    await openTab(app, 'More');
    await app.getByRole('button', { name: 'Parts of the interface' }).click();
    await app.getByRole('button', { name: 'Writing' }).click();
    await tapTwice(screen(app, 'examples-writing').getByRole('button', { name: 'Add file' }));
    const choosing = app.waitForEvent('filechooser');
    await app.locator('ion-action-sheet').getByRole('button', { name: 'Choose a file' }).click();
    await choosing;
});
