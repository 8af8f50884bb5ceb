/*
 * Tests the page of a single conversation against a demo site: writing between two people,
 * messages that wait for a network, the Return key, scrolling through a long history, and keeping
 * the place when the view changes. `talkTo` logs in, opens a conversation by its address and
 * returns the locators and actions the tests work with. What arrives from elsewhere is looked for
 * after `look`, which makes the app act as if its user had just come back.
 */
import type { BrowserContext, Page } from '@playwright/test';

import type { RunningDemoSite } from '../demo-site/server.ts';
import { computer } from './devices.ts';
import {
    type DemoAccount,
    dialog,
    expect,
    followLink,
    goOffline,
    launch,
    logInAs,
    openTab,
    screen,
    test,
    useDemoSite,
    UNSENT,
} from './support.ts';

/**
 * The demo site's user ids. They go into addresses and requests, while logging in takes the
 * account's name, so the two have to fit together: "student" writes to TEACHER at `id=3`.
 */
const STUDENT = 2;
const TEACHER = 3;
const COLLECTOR = 4;

/** Opens the app in a browser of its own, or in the given one, on the conversation with somebody. */
async function talkTo(app: Page, site: RunningDemoSite, account: DemoAccount, userId: number) {
    await logInAs(app, site, account);
    await launch(app, `${site.url}/message/index.php?id=${userId}`);
    const page = app.locator('page-addon-messages-discussion');
    const bubbles = page.locator('addon-messages-message');
    // The conversation needs at least one message, or this waits in vain.
    await expect(bubbles.first()).toBeVisible();

    return {
        page,
        bubbles,
        // Reads once, without waiting, hence the `expect.poll` around its calls. If there are
        // fewer than `count` texts it returns them all, and a comparison with a full list fails.
        getLastTexts: async (count: number) => (await bubbles.locator('core-format-text').allInnerTexts()).slice(-count),
        write: async (text: string) => {
            await page.getByRole('textbox').fill(text);
            await page.getByRole('button', { name: 'Send' }).click();
            // The field has to be empty before the next text is filled in, or emptying it late
            // could wipe that text.
            await expect(page.getByRole('textbox')).toHaveValue('');
            // Until the site has it, or it waits.
            await expect(bubbles.filter({ hasText: 'Sending' })).toHaveCount(0);
        },
        /** What the app does when somebody comes back to it. */
        look: () => app.evaluate(() => document.dispatchEvent(new Event('visibilitychange'))),
    };
}

async function openSecondApp(context: BrowserContext, site: RunningDemoSite, address: string): Promise<Page> {
    // Comes before the page is opened, so that its first requests already find the demo site.
    await useDemoSite(context, site);
    const app = await context.newPage();
    await app.goto(address);
    await app.getByRole('button', { name: 'Skip' }).click();

    return app;
}

test('two people talk to each other, and twenty messages written in a tunnel arrive in order', async ({
    app,
    site,
    context,
    browser,
}) => {
    const student = await talkTo(app, site, 'student', TEACHER);
    // A context of its own shares no storage with the first, so both accounts can be logged in at
    // once.
    const other = await browser.newContext(computer);
    const teacher = await talkTo(await openSecondApp(other, site, app.url()), site, 'teacher', STUDENT);

    // Characters that mean something in HTML have to arrive as they were typed.
    await student.write('Is <b> a letter & a tag?');
    await teacher.look();
    await expect(teacher.bubbles.last()).toContainText('Is <b> a letter & a tag?');
    await teacher.write('Both.');
    await student.look();
    await expect(student.bubbles.last()).toContainText('Both.');
    await expect(student.bubbles.last()).toBeInViewport();

    await goOffline(app);
    // The fifth and sixth texts are both "ok", the rest run from "Message 1" to "Message 20".
    // Equal neighbours show that neither is dropped as a repeat of the other.
    const written = Array.from({ length: 20 }, (_, index) => (index === 4 || index === 5 ? 'ok' : `Message ${index + 1}`));
    for (const text of written) {
        await student.write(text);
    }
    await expect(student.bubbles.filter({ hasText: 'Waits to be sent' })).toHaveCount(20);
    await expect.poll(() => student.getLastTexts(20)).toEqual(written);
    // The user thinks better of one, and the site of another.
    await student.write('spam');
    await student.write('Forget it');
    await student.page.getByRole('button', { name: 'Options' }).click();
    await app.getByRole('menuitem', { name: 'Delete messages' }).click();
    // "Forget it" is the last of 22 waiting messages. Once it is deleted, 21 are left and "spam"
    // is the last.
    await student.bubbles.last().getByRole('button', { name: 'Delete' }).click();
    await dialog(app).getByRole('button', { name: 'Delete' }).click();
    await expect(student.bubbles.last()).toContainText('spam');

    await context.setOffline(false);
    await expect(student.bubbles.filter({ hasText: UNSENT })).toHaveCount(0);
    await expect(student.page.locator('.core-refused-work')).toContainText('spam');
    await expect(student.page.locator('.core-refused-work')).toBeInViewport();
    await teacher.look();
    await expect(teacher.bubbles.last()).toContainText('Message 20');
    // 21 texts are "Both." and the twenty after it. Had "spam" or "Forget it" stayed among them,
    // "Both." would have been pushed out of the slice.
    await expect.poll(() => teacher.getLastTexts(21)).toEqual(['Both.', ...written]);
    await expect.poll(() => student.getLastTexts(21)).toEqual(['Both.', ...written]);

    // What was begun is still there when the user comes back.
    const field = teacher.page.getByRole('textbox');
    await field.fill('Before I forget');
    await teacher.page.getByRole('button', { name: 'Information' }).click();
    await teacher.page.page().locator('page-core-user-profile').getByText('Message', { exact: true }).click();
    // The way through the profile can leave two conversation pages in the document, and the last
    // is the one on top.
    await expect(field.last()).toHaveValue('Before I forget');
    await other.close();
});

test('Return begins a line on a phone until it is to send, also while the phone is busy', async ({ app, site }) => {
    const { page, bubbles } = await talkTo(app, site, 'student', TEACHER);
    const field = page.getByRole('textbox');
    await field.click();
    // The keyboard types "\n" by pressing Enter, so a line break in the value means that the key
    // did not send.
    await app.keyboard.type('First\nthen');
    await expect(field).toHaveValue('First\nthen');
    // Text left here would be kept, and would stand before "Yes" when the conversation is opened
    // again.
    await field.fill('');

    await openTab(app, 'More');
    await app.getByText('Preferences', { exact: true }).click();
    await screen(app, 'site-preferences').getByText('Messages', { exact: true }).click();
    const sends = app.getByRole('switch', { name: 'Enter sends' });
    // The role locator is content with part of a name; this asks for the whole of it.
    await expect(sends).toHaveAccessibleName('Enter sends');
    await expect(sends).not.toBeChecked();
    await sends.click();

    await followLink(app, `${site.url}/message/index.php?id=${TEACHER}`, field);
    await field.click();
    // Not awaited here, since the keys have to be pressed while the loop holds the page's thread
    // for a second.
    const busy = app.evaluate(() => {
        const end = performance.now() + 1000;
        while (performance.now() < end) {
            // What is typed meanwhile comes all at once.
        }
    });
    // The calls go out from left to right without waiting for each other. Enter has to send just
    // "Yes", and emptying the field afterwards must not take the "N" along.
    await Promise.all([busy, app.keyboard.insertText('Yes'), app.keyboard.press('Enter'), app.keyboard.press('N')]);
    await expect(bubbles.last()).toContainText('Yes');
    await expect(field).toHaveValue('N');
});

test('a long conversation opens at its end, and scrolls back without a jump', async ({ app, site }) => {
    const { page, bubbles } = await talkTo(app, site, 'collector', TEACHER);
    await expect(bubbles.last()).toContainText('5000.');
    await expect(bubbles.last()).toBeInViewport();

    // Whatever is added above while somebody scrolls back: what was in the middle of the view is where the scrolling took it.
    // Answers that take their time let the scrolling reach the first message before older ones are there.
    site.control.slow(500);
    const jumps = await page.locator('addon-messages-message-list').evaluate(async (list) => {
        const scroller = await list.closest('ion-content')!.getScrollElement();
        /** Completes when a frame is ready to be painted. */
        const frame = () =>
            new Promise<void>((resolve) =>
                requestAnimationFrame(() => {
                    // A resize observer reports once after it starts to observe, and does so after
                    // layout but before painting. Positions read then are those the user gets to
                    // see, which a bare animation frame would not ensure.
                    const last = new ResizeObserver(() => {
                        last.disconnect();
                        resolve();
                    });
                    last.observe(document.body);
                }),
            );
        const found: number[] = [];
        while (list.querySelectorAll('addon-messages-message').length < 200) {
            await frame();
            // The middle may fall between two rows. Then there is nothing to compare, and the
            // round counts as no jump.
            const row = document.elementFromPoint(innerWidth / 2, innerHeight / 2)?.closest('.addon-messages-row');
            const top = row?.getBoundingClientRect().top ?? 0;
            await new Promise((resolve) => setTimeout(resolve));
            // Near the top less than 60 is left to scroll: at 25 it moves by 25, and at 0 the row
            // has to stay where it is.
            const moved = Math.min(60, scroller.scrollTop);
            scroller.scrollTop -= moved;
            await frame();
            // Scrolling up moves a row down by the same amount. From 300 with 60 scrolled it
            // should stand at 360, and 360 - 300 - 60 is 0. If 40 pixels were added above without
            // being made up for, the result would be 40.
            const jump = row ? row.getBoundingClientRect().top - top - moved : 0;
            if (Math.abs(jump) > 2) {
                found.push(jump);
            }
        }

        return found;
    });
    // Compared as a list, so that a failure prints the size of each jump.
    expect(jumps).toEqual([]);
});

test('a keyboard hides neither the newest message nor the next, and who reads older ones finds their place again', async ({
    app,
    site,
}) => {
    await app.setViewportSize({ width: 320, height: 568 });
    const { page, bubbles, look } = await talkTo(app, site, 'collector', TEACHER);
    for (const size of [
        { width: 568, height: 320 },
        { width: 360, height: 560 },
    ]) {
        // Checked before each change of size, and once more after the loop for the last one.
        await expect(bubbles.last()).toBeInViewport({ ratio: 0.9 });
        await app.setViewportSize(size);
    }
    await expect(bubbles.last()).toBeInViewport({ ratio: 0.9 });

    await page.getByRole('textbox').tap();
    // Taking 260 pixels off the height stands for the keyboard that the tap would bring up.
    await app.setViewportSize({ width: 360, height: 300 });
    await expect(bubbles.last()).toBeInViewport({ ratio: 0.9 });
    const text = 'Low water is at noon';
    // Sent in the teacher's name directly at the site, so no second app is needed. The open one
    // learns of it through `look`.
    await site.control.act('teacher', 'core_message_send_instant_messages', { messages: [{ touserid: COLLECTOR, text }] });
    await look();
    await expect(bubbles.last()).toContainText(text);
    await expect(bubbles.last()).toBeInViewport({ ratio: 0.9 });

    await app.setViewportSize({ width: 360, height: 560 });
    const scroller = page.locator('ion-content .inner-scroll');
    /** Counted from the end, since older messages come above. */
    const getPlace = () => scroller.evaluate(({ scrollHeight, scrollTop }) => scrollHeight - scrollTop);
    await scroller.evaluate((element) => element.scrollBy(0, -700));
    const place = await getPlace();
    await page.getByRole('button', { name: 'Information' }).click();
    await app.locator('page-core-user-profile').getByRole('button', { name: 'Back' }).click();
    await expect(page).toBeVisible();
    await expect.poll(getPlace).toBe(place);
});
