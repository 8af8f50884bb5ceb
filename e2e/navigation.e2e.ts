// Moving between pages, on an example page that opens itself again, in a modal too, and may ask before it is left.
import type { Page } from '@playwright/test';

import { dialog, expect, logInAs, openActivity, openTab, screen, test } from './support.ts';

/**
 * Ionic leaves covered pages in the document under the class `ion-page-hidden`, so the locator
 * skips them and finds a page only while it is on top. The exact match keeps 2 from finding pages
 * 20 and 21 too.
 */
const page = (app: Page, number: number) =>
    app.locator('page-core-examples-stack:not(.ion-page-hidden)', { has: app.getByText(`Page ${number}`, { exact: true }) });

const goBack = (app: Page) => app.evaluate(() => history.back());

/** As a site does that no longer knows the account. */
function logOut(): void {
    // Playwright sends this function to the browser as source text, so it can use nothing from the
    // module around it.
    const { injector } = (window as unknown as { appRef: { injector: { records: Map<unknown, { value: unknown }> } } }).appRef;
    const services = [...injector.records.values()].map((record) => record?.value as { logout?(): void; newSite?: unknown });
    // The service is known by its `newSite` member. If no record has one, nothing is called and
    // nothing thrown, and the test fails only later, when it waits for the list of sites.
    services.find((service) => service?.newSite)?.logout?.();
}

async function openFirstPage(app: Page): Promise<void> {
    await openTab(app, 'More');
    await app.getByRole('button', { name: 'Parts of the interface' }).dblclick();
    await app.getByRole('button', { name: 'Pages and modals' }).click();
    await expect(page(app, 1)).toBeVisible();
}

test('each tab and modal keeps its own pages, and the ways back lead through them', async ({ app, site }) => {
    await logInAs(app, site);
    await openFirstPage(app);
    // Each double click must open one page. Were both taps counted, page 3 would cover page 2
    // after the first round, and the second round would not find its page. The loop ends on page
    // 4.
    for (const number of [1, 2, 3]) {
        await page(app, number).getByText('Open the next page').dblclick();
        await expect(page(app, number + 1)).toBeVisible();
    }

    await openTab(app, 'Home');
    await expect(page(app, 4)).toBeHidden();
    await openTab(app, 'More');
    // This skips page 3, so the way back can cross more than one page.
    await page(app, 4).getByText('Go back to page 2').click();
    await expect(page(app, 2)).toBeVisible();
    await expect(page(app, 2).getByText('Go back to page')).toHaveCount(1);

    // Twice, for a modal takes a slow phone a moment.
    await page(app, 2).getByText('Open a modal').dblclick();
    // Pages in a modal count from ten times the page that opened it: 20 and 21 from page 2, 10
    // from page 1.
    await page(app, 20).getByText('Open the next page').click();
    await page(app, 21).getByText('Close the modal').click();
    await expect(page(app, 2).getByRole('status')).toHaveText('The modal was closed on page 21.');

    await page(app, 2).getByText('Open a modal').click();
    await page(app, 20).getByText('Open the next page').click();
    await expect(page(app, 21)).toBeVisible();
    for (const number of [20, 2, 1]) {
        await goBack(app);
        await expect(page(app, number)).toBeVisible();
        // The page just left must be gone too: 21 on the way to 20, and 2 * 10 = 20 when the modal
        // closes over page 2.
        await expect(page(app, number === 20 ? 21 : number * 10)).toBeHidden();
    }

    // The examples were opened once, although they were tapped twice.
    await goBack(app);
    // The wait keeps the two steps back apart. The first lands on the list of examples; had that
    // been opened twice, the second would end on it again and not on the menu.
    await expect(page(app, 1)).toBeHidden();
    await goBack(app);
    await expect(screen(app, 'mainmenu-more')).toBeVisible();
});

test('a page that asks before it is left stays until the user agrees, whatever leads out of it', async ({ app, site }) => {
    await logInAs(app, site);
    await openFirstPage(app);
    await page(app, 1).getByText('Open the next page').click();
    await page(app, 2).getByText('Ask before leaving').click();
    const question = dialog(app).getByText('Leave this page?');

    const ways = {
        header: () => page(app, 2).getByRole('button', { name: 'Back', exact: true }).click(),
        browser: () => goBack(app),
        'next page': () => page(app, 2).getByText('Open the next page').click(),
        'first page': () => page(app, 2).getByText('Go back to page 1').click(),
        // Here another dialog comes first, and its OK only leads to the question.
        tab: async () => {
            await openTab(app, 'More');
            await dialog(app).getByRole('button', { name: 'OK' }).click();
        },
    };
    for (const [way, leave] of Object.entries(ways)) {
        await test.step(way, async () => {
            await leave();
            await expect(question).toBeVisible();
            await dialog(app).getByRole('button', { name: 'Cancel' }).click();
            // A dialog that is still closing could be taken for that of the next way, so it has to
            // leave the document first.
            await expect(app.locator('ion-alert')).toHaveCount(0);
            await expect(page(app, 2)).toBeVisible();
        });
    }
    await ways.header();
    await dialog(app).getByRole('button', { name: 'OK' }).click();
    await expect(page(app, 1)).toBeVisible();

    // A modal asks as well, but not when its account is left.
    await page(app, 1).getByText('Open a modal').click();
    await page(app, 10).getByText('Ask before leaving').click();
    await page(app, 10).getByText('Close the modal').click();
    await expect(question).toBeVisible();
    await dialog(app).getByRole('button', { name: 'Cancel' }).click();
    await expect(page(app, 10)).toBeVisible();
    // The modal is still asking to stay at this moment, so a question would hold up the way to the
    // list of sites.
    await app.evaluate(logOut);
    await expect(screen(app, 'login-sites')).toBeVisible();
    await expect(app.locator('ion-modal')).toHaveCount(0);
});

test('an open menu goes with the page that it belongs to when a link from outside leads on', async ({ app, site }) => {
    await logInAs(app, site);
    const activity = await openActivity(app, site, 'Who lives where');
    await activity.getByRole('button', { name: 'Options' }).click();
    await expect(app.locator('ion-popover').getByRole('menuitem').first()).toBeVisible();
    await openActivity(app, site, 'A book');
    // Ionic shows a popover beside the pages and not inside one, so it does not vanish just
    // because its page does.
    await expect(app.locator('ion-popover')).toHaveCount(0);
});
