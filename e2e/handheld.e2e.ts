// What people have in the browser of a phone, and not at a desk.
import type { Page } from '@playwright/test';
import encodeQR from 'qr';

import { iPhone } from './devices.ts';
import { openExam, player } from './exams.ts';
import { addSite, dialog, demoPassword, expect, goOffline, logInAs, openActivity, openTab, screen, test } from './support.ts';

test.use(iPhone);

/**
 * Makes the property known to the type checker, both in the camera's code and in show(), which run
 * in the page.
 */
declare global {
    interface Window {
        /** The address of the picture that the camera sees. */
        seen?: string;
    }
}

/** Has the camera see a picture, a bit aslant as people hold their phones. */
async function useCamera(app: Page): Promise<void> {
    // The replacement lives in the page that is open now, so it has to be made before the first
    // scan and would be lost with a reload.
    await app.evaluate(() => {
        navigator.mediaDevices.getUserMedia = async () => {
            const canvas = Object.assign(document.createElement('canvas'), { width: 720, height: 1280 });
            const context = canvas.getContext('2d')!;
            const image = new Image();
            // The picture is drawn anew every 50 milliseconds, so a code that is shown while the
            // camera runs comes into view without opening it again.
            setInterval(() => {
                // The address is set only when it differs, as setting it at each turn would start
                // loading the image over and over.
                if (window.seen && image.src !== window.seen) {
                    image.src = window.seen;
                }
                // Shifts and turns add up on a canvas. Without the reset, the second drawing would
                // already be turned by 0.3 instead of 0.15, and the picture would soon wander out
                // of sight.
                context.resetTransform();
                context.fillStyle = '#b9b2a8';
                context.fillRect(0, 0, 720, 1280);
                // The origin moves to the middle of the 720 by 1280 canvas, so that the turn of
                // 0.15 radians, about 9 degrees, goes around the centre. The picture then reaches
                // from -250 to 250 both ways.
                context.translate(360, 640);
                context.rotate(0.15);
                // An image without an address also counts as complete, so its width is checked
                // too. Until there is something to draw, the camera sees plain background.
                if (image.complete && image.width) {
                    context.drawImage(image, -250, -250, 500, 500);
                }
            }, 50);

            return canvas.captureStream();
        };
    });
}

/**
 * The void keeps the long address from being sent back as the result.
 */
const show = (app: Page, picture: string) => app.evaluate((address) => void (window.seen = address), picture);
/**
 * The drawing is encoded because signs such as # would otherwise end the data address early. The
 * border leaves the four empty modules around the code that scanners look for.
 */
const codeOf = (text: string) => `data:image/svg+xml,${encodeURIComponent(encodeQR(text, 'svg', { border: 4 }))}`;

test('codes are scanned to log in, to open what they lead to, and into a text', async ({ app, site, context }) => {
    const web = await context.newPage();
    await web.goto(`${site.url}/user/profile.php`);
    await web.getByLabel('Username').fill('student');
    await web.getByLabel('Password').fill(demoPassword);
    await web.getByRole('button', { name: 'Log in' }).click();
    // The code is taken as a picture while the site's page is still open, and is held up to the
    // camera later as a PNG.
    const picture = await web.locator('#login-code svg').screenshot();
    await web.close();

    await useCamera(app);
    const scanner = screen(app, 'viewer-qr-scanner');
    const scan = app.getByRole('button', { name: 'Scan QR code' });
    await scan.click();
    await dialog(app).getByRole('button', { name: 'Next' }).click();
    await expect(scanner).toBeVisible();
    await expect(app.locator('body')).toHaveClass(/core-scanning-qr/);
    await expect(scanner.getByRole('button', { name: 'Close' })).toBeVisible();
    await show(app, `data:image/png;base64,${picture.toString('base64')}`);
    await dialog(app).getByRole('button', { name: 'Yes' }).click();
    await expect(screen(app, 'mainmenu')).toBeVisible();
    await expect(app.locator('video.core-scanner-picture')).toHaveCount(0);

    // The camera is let go when nothing is scanned.
    await show(app, codeOf(' The tide comes at six. '));
    await openTab(app, 'More');
    await scan.click();
    await expect(app.getByText('The tide comes at six.')).toBeVisible();
    await app.getByRole('button', { name: 'Close' }).last().click();

    await app.getByRole('button', { name: 'Parts of the interface' }).click();
    await screen(app, 'examples-index').getByRole('button', { name: 'Writing' }).click();
    const page = screen(app, 'examples-writing');
    const editor = page.getByRole('textbox', { name: 'Write something' });
    await expect(editor).toBeVisible();
    // Scanning into a text has to work without a connection, since the words come from the code
    // itself.
    await goOffline(app);
    await editor.click();
    await page.getByRole('button', { name: 'Scan QR code' }).click();
    await expect(editor).toContainText('The tide comes at six.');
});

test('"next" leads to the password, and one that Safari fills in counts though it tells of only one field', async ({
    app,
    site,
}) => {
    await addSite(app, site.url);
    const name = app.getByLabel('Username', { exact: true });
    const password = app.getByLabel('Password', { exact: true });
    await name.fill('student');
    await name.press('Enter');
    await expect(password).toBeFocused();
    // A value set by script raises no input event, so the app hears nothing of the password, just
    // as when the browser fills it in. Return must still log in with what stands in the field.
    await password.evaluate((field: HTMLInputElement, saved) => void (field.value = saved), demoPassword);
    await password.press('Enter');
    await expect(screen(app, 'mainmenu')).toBeVisible();
});

test('an editor stays above the keyboard', async ({ app, site }) => {
    await logInAs(app, site);
    const assignment = await openActivity(app, site, 'A letter to the harbour master');
    await assignment.getByRole('button', { name: 'Add your work' }).click();
    const form = screen(app, 'addon-mod-assign-edit');
    const last = form.getByRole('button', { name: 'Add file' });
    const getEnd = () => last.evaluate((element) => element.getBoundingClientRect().bottom);
    // The button has to begin below 650, or the later check for less than 620 would hold without
    // the page having moved at all.
    await expect.poll(getEnd).toBeGreaterThan(650);
    // Safari lays it over the page.
    await app.evaluate(() => {
        // The property on the object itself hides the browser's own height. Nothing is raised by
        // that, so the resize event has to be sent by hand.
        Object.defineProperty(visualViewport, 'height', { value: 620 });
        visualViewport!.dispatchEvent(new Event('resize'));
    });
    await expect.poll(getEnd).toBeLessThan(620);
});

test('a long answer stands still while it is written', async ({ app, site }) => {
    await logInAs(app, site);
    await openExam(app, site, 'Start the quiz');
    await player(app).getByRole('button', { name: 'Next' }).click();
    const answer = player(app).getByRole('textbox');
    await expect(player(app).getByText('Draw your course')).toBeVisible();
    // Beside a keyboard there is not much room.
    await app.setViewportSize({ width: 390, height: 480 });
    // These 2400 characters make the answer far taller than the window of 480. They are put in at
    // once, and the real key press after them lets the browser bring the line with the cursor into
    // view.
    await answer.fill('We leave with the tide. '.repeat(100));
    await answer.press('x');
    const getEnd = () => answer.evaluate((field) => field.getBoundingClientRect().bottom);
    await expect.poll(getEnd).toBeLessThan(500);
    // All later positions are compared with this one, not with the step before, so that small
    // shifts which add up are noticed too.
    const end = await getEnd();

    // Phones hand over whole words, after which their browsers look for no line.
    for (const words of [' ', 'Then', ' ', 'north', ' ']) {
        // insertText raises an input event but no key events, which is how whole words arrive
        // here.
        await app.keyboard.insertText(words);
        expect(Math.abs((await getEnd()) - end)).toBeLessThan(50);
    }
    // The field must shrink again with its text, and not keep the height of the long answer.
    await answer.fill('North.');
    await expect.poll(() => answer.evaluate((field: HTMLElement) => field.offsetHeight)).toBeLessThan(200);
});

test('pictures come from the album, and Safari says how to keep what waits', async ({ app, site }) => {
    // With this limit the first picture, 12 bytes long, is refused, and the second with its 5
    // bytes is taken.
    site.control.limitUploads(10);
    await logInAs(app, site);
    await openTab(app, 'More');
    await app.getByRole('button', { name: 'Parts of the interface' }).click();
    await screen(app, 'examples-index').getByRole('button', { name: 'Writing' }).click();
    const page = screen(app, 'examples-writing');
    await page.getByRole('button', { name: 'Add file' }).click();
    const choose = async (content: string) => {
        // The wait begins before the click, as the chooser could otherwise open before anybody
        // listens. The function expects the action sheet to be open already, which also holds
        // after the refused picture.
        const choosing = app.waitForEvent('filechooser');
        await app.locator('ion-action-sheet').getByRole('button', { name: 'Choose a photo' }).click();
        const chooser = await choosing;
        expect(await chooser.element().getAttribute('accept')).toBe('image/*,video/*');
        await chooser.setFiles({ name: 'beach.png', mimeType: 'image/png', buffer: Buffer.from(content) });
    };
    await choose('a long beach');
    await expect(dialog(app)).toContainText('“Take a photo” makes pictures that fit');
    await dialog(app).getByRole('button', { name: 'OK' }).click();
    await choose('beach');
    await expect(page.getByText('beach.png')).toBeVisible();

    await goOffline(app);
    await page.getByRole('button', { name: 'Save' }).click();
    const advice = app.getByText('Add to Home Screen');
    await expect(advice).toBeVisible();
    const banner = app.locator('core-store-banner');
    await banner.getByRole('button', { name: 'Synchronise now' }).click();
    await expect(dialog(app)).toContainText('Check your connection');
    // Both the message and the banner have an OK button. The message is closed first, and only the
    // banner's own button takes the advice away.
    await dialog(app).getByRole('button', { name: 'OK' }).click();
    await banner.getByRole('button', { name: 'OK' }).click();
    await expect(advice).toBeHidden();
});

test('a menu opens in full sight also where the camera takes an edge of the screen', async ({ app, site }) => {
    await logInAs(app, site);
    // An inline style on the root element wins over the style sheets, so the page is laid out as
    // if 59 pixels on the left were taken.
    await app.evaluate(() => document.documentElement.style.setProperty('--safe-area-inset-left', '59px'));
    await openTab(app, 'Calendar');
    await screen(app, 'addon-calendar-index').getByRole('button', { name: 'Options' }).click();
    // A ratio of 1 asks for the whole entry. Without it, a sliver at the edge of the screen would
    // be enough.
    await expect(app.getByRole('menuitem').first()).toBeInViewport({ ratio: 1 });
});

test('a swipe from the edge leads back, and takes no form away in which somebody writes', async ({ app, site }) => {
    // Starts 3 pixels from the left edge and goes 347 to the right, with a drift of 10 downwards.
    // The steps in between make it a movement that can be followed, and not one jump.
    const swipe = async () => {
        await app.mouse.move(3, 400);
        await app.mouse.down();
        await app.mouse.move(350, 410, { steps: 10 });
        await app.mouse.up();
    };
    await logInAs(app, site);
    const forum = await openActivity(app, site, 'What did you find?');
    await forum.getByRole('button', { name: 'Start a discussion' }).click();
    const form = screen(app, 'addon-mod-forum-new-discussion');
    await form.getByLabel('Subject').fill('A heron');
    await swipe();
    // This click succeeds only if the swipe has left the form where it was. The way out goes
    // through the button and its question.
    await form.locator('core-back-button').getByRole('button').click();
    await dialog(app).getByRole('button', { name: 'OK', exact: true }).click();
    await expect(form).toHaveCount(0);
    // A swipe during the change of pages may come to nothing, so it is repeated until the forum is
    // gone. The short limit inside leaves time for another try.
    await expect(async () => {
        await swipe();
        await expect(forum).toHaveCount(0, { timeout: 2000 });
    }).toPass();
});
