import type { Page } from '@playwright/test';

import { expect, expectNames, goOffline, logInAs, openTab, paste, screen, test } from './support.ts';

const openWriting = async (app: Page) => {
    await openTab(app, 'More');
    await app.getByRole('button', { name: 'Parts of the interface' }).click();
    await screen(app, 'examples-index').getByRole('button', { name: 'Writing' }).click();
    const page = screen(app, 'examples-writing');

    return { page, editor: page.getByRole('textbox', { name: 'Write something' }) };
};

test('a text is written with the keyboard, found again as a draft, and shown with its formulas offline', async ({
    app,
    site,
    context,
}) => {
    await logInAs(app, site);
    let { page, editor } = await openWriting(app);
    // A picture is kept for offline use soon after it was seen, and shown from there the next time.
    await expect(async () => {
        await page.getByRole('button', { name: 'Back' }).click();
        await screen(app, 'examples-index').getByRole('button', { name: 'Writing' }).click();
        await expect(editor.locator('img')).toHaveAttribute('src', /stored/, { timeout: 2000 });
    }).toPass();
    await expectNames(app);

    // A heading, a list and a formula, by keyboard alone.
    await editor.focus();
    await app.keyboard.press('Control+End');
    await app.keyboard.press('Enter');
    await app.keyboard.type('Light');
    await app.keyboard.press('Shift+Tab');
    await expect(page.getByRole('button', { name: 'Bold' })).toBeFocused();
    for (let step = 0; step < 7; step++) {
        await app.keyboard.press('ArrowRight');
    }
    await app.keyboard.press('Enter');
    await expect(page.getByRole('button', { name: 'Heading (large)' })).toHaveAttribute('aria-pressed', 'true');
    await expect(editor).toBeFocused();
    await app.keyboard.press('Enter');
    // A line that is begun goes on where it was.
    await app.keyboard.type('fast: ');
    await page.getByRole('button', { name: 'Bulleted list' }).click();
    await app.keyboard.type('\\(c=3\\cdot10^8\\)');
    await app.keyboard.press('Enter');
    await app.keyboard.type('and ');
    await paste(app, '<p class="MsoNormal" style="color:red"><b>warm</b><img src="file:///C:/Temp/sun.png"><o:p></o:p></p>');
    await expect(app.getByText("Pictures can't be pasted into this text.")).toBeVisible();
    const getWords = async () => (await editor.innerText()).split(/\s+/);
    const written = await getWords();

    // The window is closed in the middle, and opened again without a network.
    await goOffline(app);
    await app.close();
    app = await context.newPage();
    await app.goto('/');
    ({ page, editor } = await openWriting(app));
    await expect(page.getByRole('status').filter({ hasText: 'A draft of this text was restored' })).toBeVisible();
    await expect.poll(getWords).toEqual(written);
    await expect(editor.locator('img')).toHaveAttribute('src', /stored/);

    await page.getByRole('button', { name: 'Save' }).click();
    const text = page.locator('core-format-text');
    await expect(text.getByRole('heading', { name: 'Light' })).toBeVisible();
    await expect(text.locator('li')).toHaveCount(2);
    await expect(text.locator('li strong')).toHaveText('warm');
    await expect(text.locator('li mjx-container')).toHaveCount(1);

    // Sent, the text is whole: with the site's address of its picture, and without a trace of the app.
    await context.setOffline(false);
    await expect(page.getByText('Saved on this device')).toBeHidden();
    await expect(text.locator('li mjx-container')).toHaveCount(1);
    await page.getByRole('button', { name: 'Edit' }).click();
    await page.getByRole('button', { name: 'HTML source' }).click();
    const source = page.locator('textarea');
    await expect(source).toHaveValue(
        /<h3>Light<\/h3><ul><li>fast: \\\(c=3\\cdot10\^8\\\)<\/li><li>and&nbsp;<strong>warm<\/strong>/,
    );
    await expect(source).toHaveValue(/<img src="[^"]+theme\/image\.php/);

    // Twenty formulas, one of them broken.
    const formulas = Array.from({ length: 20 }, (_, index) => `<p>\\(\\frac{${index}}{x^2}\\)</p>`).join('');
    await source.fill(`${formulas}<p>\\(\\frac{1}{2\\) is broken</p>`);
    await page.getByRole('button', { name: 'Save' }).click();
    await expect(text.locator('mjx-container')).toHaveCount(20);
    await expect(text.getByText('\\(\\frac{1}{2\\) is broken')).toBeVisible();
    await goOffline(app);
    await app.reload();
    ({ page } = await openWriting(app));
    await expect(page.locator('core-format-text mjx-container')).toHaveCount(20);
});

test('styles are chosen before there are words to have them, and a phrase is taken back at once', async ({ app, site }) => {
    await logInAs(app, site);
    const { page, editor } = await openWriting(app);
    const press = (name: string) => page.getByRole('button', { name, exact: true }).click();
    const pressed = page.getByRole('button', { name: /Bold|Italic|Underline/, pressed: true });
    await editor.focus();
    await app.keyboard.press('Control+End');
    await app.keyboard.press('Enter');
    await press('Bold');
    await press('Italic');
    await press('Underline');
    await press('Underline');
    await press('Bulleted list');
    await expect(pressed).toHaveText(['B', 'I']);
    await app.keyboard.type('Mind the gap');
    await expect(editor.locator('li :is(b > i, i > b)')).toHaveText('Mind the gap');
    await expect(editor.locator('u')).toHaveCount(0);

    await press('Bold');
    await expect(pressed).toHaveText(['I']);
    await app.keyboard.press('Control+z');
    await expect(editor.getByText('Mind')).toHaveCount(0);
});

test('parts of a text arrive whole where they are put, and writing goes on after them', async ({ app, site }) => {
    await logInAs(app, site);
    const { page, editor } = await openWriting(app);
    const toggle = page.getByRole('button', { name: 'HTML source' });
    const list = '<ul>\n<li>One</li>\n<li>Two</li>\n</ul>';
    const table = '<table><tbody><tr><td>A</td><td>B</td></tr><tr><td>C</td><td>D</td></tr></tbody></table>';
    /** A text, the words from and to which it is copied or cut (three taps without the latter), where they are put, and the result. */
    const moves: [text: string, from: string, to: string, keys: string[], result: string][] = [
        [
            `${list}<p>End</p>`,
            'One',
            'Two',
            ['c', 'End', 'Enter'],
            `${list}<p>End</p><ul><li>One</li>\n<li>Two!</li></ul><p>more</p>`,
        ],
        [`${list}<p>End</p>`, 'One', '', ['c', 'End'], `${list}<p>EndOne!</p><p>more</p>`],
        [`${table}<p>End</p>`, 'B', '', ['c', 'End'], `${table}<p>EndB!</p><p>more</p>`],
        ['<p>One</p><p>Two</p><p>End</p>', 'One', '', ['x', 'End', 'Enter'], '<p>Two</p><p>End</p><p>One!</p><p>more</p>'],
        ['<p>One</p><p>Two</p><p>End</p>', 'Two', '', ['x', 'Home'], '<p>Two!</p><p>more</p><p>One</p><p>End</p>'],
        ['<p>One</p><p>Two three</p>', 'One', '', ['x', 'Home', 'ArrowRight'], '<p>TwoOne!</p><p>more</p><p>&nbsp;three</p>'],
        [
            '<p>One<sup>1</sup></p><p>End</p>',
            'One',
            '1',
            ['c', 'End'],
            '<p>One<sup>1</sup></p><p>EndOne<sup>1</sup>!</p><p>more</p>',
        ],
    ];
    for (const [text, from, to, keys, result] of moves) {
        await toggle.click();
        await page.getByRole('textbox').fill(text);
        await toggle.click();
        if (to) {
            await editor.evaluate(
                (area, ends) => {
                    const words = document.createTreeWalker(area, NodeFilter.SHOW_TEXT);
                    const find = (word: string) => {
                        while (words.nextNode()!.nodeValue !== word);

                        return words.currentNode;
                    };
                    getSelection()!.setBaseAndExtent(find(ends[0]), 0, find(ends[1]), ends[1].length);
                },
                [from, to],
            );
        } else {
            await editor.getByText(from, { exact: true }).click({ clickCount: 3 });
        }
        for (const key of [...keys, 'v']) {
            await app.keyboard.press(key === 'Enter' ? key : `Control+${key}`);
        }
        await app.keyboard.type('!');
        await app.keyboard.press('Enter');
        if (result.endsWith('</ul><p>more</p>')) {
            await app.keyboard.press('Enter');
        }
        await app.keyboard.type('more');
        await toggle.click();
        await expect(page.getByRole('textbox')).toHaveValue(result);
        await toggle.click();
    }
});

test('a line becomes a list in the middle of a word', { tag: '@chromium' }, async ({ app, site, context }) => {
    await logInAs(app, site);
    const { page, editor } = await openWriting(app);
    await editor.focus();
    await app.keyboard.press('Control+End');
    await app.keyboard.press('Enter');
    const ended = await editor.evaluateHandle((area) => {
        const words: string[] = [];
        area.addEventListener('compositionend', (event) => words.push((event as CompositionEvent).data));

        return words;
    });
    const keyboard = await context.newCDPSession(app);
    await keyboard.send('Input.imeSetComposition', { text: 'Shopping', selectionStart: 8, selectionEnd: 8 });
    await page.getByRole('button', { name: 'Bulleted list' }).click();
    // Keyboards of phones go on with a word until they hear that it has ended.
    const [word] = await ended.jsonValue();
    await keyboard.send('Input.insertText', { text: word ? ' list' : 'Shopping list' });
    await expect(editor.locator('li')).toHaveText('Shopping list');
});
