/*
 * Answers the quiz 'Every kind of question' in different ways: with pointer and keys, with bare
 * clicks as screen readers send them, and with touches on a phone. Each test logs in, opens the
 * quiz and starts an attempt, then works on the player page. Where the layout is at stake, a test
 * changes the texts in the browser or gives the quiz other questions before the log-in. The test
 * over all types goes on to hand in, and compares the marks that come back with the answers it
 * gave.
 */
import type { Locator } from '@playwright/test';

import { drawing } from '../demo-site/school/drawings.ts';
import { dialog, expect, logInAs, openActivity, test } from './support.ts';

test(
    'a sentence that was chosen, and a line of code among the answers, can be read to their ends',
    {
        tag: '@chromium',
    },
    async ({ app, site }) => {
        await logInAs(app, site);
        const quiz = await openActivity(app, site, 'Every kind of question');
        await quiz.getByRole('button', { name: 'Start the quiz' }).click();
        const list = app.getByRole('combobox').first();
        // Measured with the short text, as the yardstick for the long one.
        const { height } = (await list.boundingBox())!;
        // Changes the page and not the quiz. Setting selectedIndex from a script fires no change
        // event, so this tests the layout alone and gives no answer.
        await list.evaluate((element: HTMLSelectElement) => {
            element.options[1].text = 'It eats the algae that grow on the rocks around its home';
            element.selectedIndex = 1;
        });
        // The closed list has to grow with its text. More than twice the height is reached only
        // when the text wraps, not when it is cut off after a line.
        expect((await list.boundingBox())!.height).toBeGreaterThan(2 * height);

        const answer = app.locator('.core-field-check core-format-text').first();
        // Nine times 13 characters make a line of 117, which a pre element does not wrap. The bold
        // 0 marks its end.
        await answer.evaluate((element) => (element.innerHTML = `<pre>${'const legs = '.repeat(9)}<b>0</b></pre>`));
        const end = answer.locator('b');
        // Proves that the line is really too long for the screen. Without this the last check
        // could pass with no scrolling at all.
        await expect(end).not.toBeInViewport();
        // The browser stops at the furthest place it can scroll to, so any number that is large
        // enough will do. It has to be the pre element itself that scrolls.
        await answer.locator('pre').evaluate((element) => element.scrollTo({ left: 10_000 }));
        await expect(end).toBeInViewport({ ratio: 0.99 });
    },
);

test('questions of every type are answered in the app, and marked by their site', async ({ app, site }) => {
    await logInAs(app, site);
    const quiz = await openActivity(app, site, 'Every kind of question');
    await quiz.getByRole('button', { name: 'Start the quiz' }).click();
    const player = app.locator('page-addon-mod-quiz-player');
    const question = (text: string) => player.locator('addon-mod-quiz-question').filter({ hasText: text });
    // Goes to the next page and waits until the old one is gone. The handle stays with the element
    // it was taken from, whereas a locator would find the first question of the new page as well.
    // Without the wait, the next answer could land in a field of the old page.
    const next = async () => {
        const old = await player.locator('addon-mod-quiz-question').first().elementHandle();
        await player.getByRole('button', { name: 'Next' }).click();
        await old!.waitForElementState('hidden');
    };
    // Options go to the lists of a question by position: for 'Who eats what?' the first list gets
    // 'Algae' and the second 'Mussels'.
    const choose = async (text: string, ...options: string[]) => {
        for (const [index, option] of options.entries()) {
            await question(text).getByRole('combobox').nth(index).selectOption(option);
        }
    };

    const clear = player.getByRole('radio', { name: 'Clear my choice' });
    // There is nothing to clear before a choice is made. Once Limpet is chosen the entry can be
    // checked, and has to take the choice back; Limpet is then chosen again so that the question
    // counts as answered.
    await expect(clear).toBeHidden();
    await player.getByRole('radio', { name: 'Limpet' }).check();
    await clear.check();
    await expect(player.getByRole('radio', { name: 'Limpet' })).not.toBeChecked();
    await player.getByRole('radio', { name: 'Limpet' }).check();
    await player.getByRole('radio', { name: 'False' }).check();
    await question('crabs walk on').getByRole('textbox').fill('Ten legs');
    await question('How many legs').getByRole('textbox').fill('10');
    await choose('Who eats what?', 'Algae', 'Mussels');
    await choose('comes the', 'ebb', 'flood');
    await next();

    await question('How fast').getByRole('textbox').fill('3');
    await choose('How fast', 'km/h');
    await question('in 3 hours').getByRole('textbox').fill('2');
    await player.getByLabel('1852 m').check();
    await choose('What is it called?', 'Spring tide', 'Neap tide');
    await player.getByLabel('Answer 1').last().fill('sea');
    await player.getByLabel('Answer 2').last().selectOption('salty');
    await next();

    // On a phone, in whose width the pictures shrink.
    await app.setViewportSize({ width: 390, height: 844 });
    // Picks an item, by its text or its position, and then the place for it. The item is picked
    // anew for each place, so with several places it must still be on offer after the first:
    // 'rare' goes into gaps 3 and 4 this way.
    const put = async (text: string, item: string | number, ...places: Locator[]) => {
        const items = question(text).locator('addon-qtype-homes button');
        for (const place of places) {
            await (typeof item === 'number' ? items.nth(item) : items.filter({ hasText: item })).click();
            await place.click();
        }
    };
    // Gaps are counted from 1 as in the text of the question, and nth from 0: gap(1) is nth(0).
    const gap = (number: number) =>
        question('Water is')
            .locator('span.drop')
            .nth(number - 1)
            .getByRole('button');
    // The first word goes by the keyboard alone, Enter on the word and Enter on the gap. That it
    // arrived is checked below, where gap 1 holds H2O.
    await question('Water is').locator('addon-qtype-homes button').first().press('Enter');
    await gap(1).press('Enter');
    await put('Water is', 'NaCl', gap(2));
    await put('Water is', 'rare', gap(3), gap(4));
    await expect(gap(1)).toContainText('H2O');
    const place = (text: string, name: string) => question(text).getByTitle(name);
    await put('Who lives where?', 'Lichen', place('Who lives where?', 'Under water'));
    // Kelp goes where Lichen already lies. Lichen has to be among the words on offer again
    // afterwards, as the next line picks it from there for another place.
    await put('Who lives where?', 'Kelp', place('Who lives where?', 'Under water'));
    await put('Who lives where?', 'Lichen', place('Who lives where?', 'Dry rock'));
    await put('Who lives where?', 2, place('Who lives where?', 'In the surf'));
    await put('The same once more', 0, place('The same once more', 'Up'), place('The same once more', 'Down'));

    /** Taps at a place of the picture, in pixels of the picture as its author drew it. */
    const point = async (text: string, item: string, x: number, y: number) => {
        const picture = question(text).locator('addon-qtype-picture');
        await question(text).locator('addon-qtype-homes button').filter({ hasText: item }).click();
        // Measured after the item is picked, right before the tap. The picture was drawn 600 by
        // 400: shown 300 wide and 200 high, the point 420, 120 would be tapped at 210, 60.
        const { width, height } = (await picture.boundingBox())!;
        // Makes sure that the picture has shrunk. At its full width the conversion would change
        // nothing and prove nothing.
        expect(width).toBeLessThan(390);
        await picture.click({ position: { x: (x * width) / 600, y: (y * height) / 400 } });
    };
    await point('pulls at the sea', 'Moon', 420, 120);
    // The phone is turned and turned back between two items. The Moon has to keep its place in the
    // picture, or the question would not be marked as correct later.
    await app.setViewportSize({ width: 700, height: 390 });
    await app.setViewportSize({ width: 390, height: 844 });
    await point('pulls at the sea', 'Sun', 60, 330);
    await point('where is the land', 'Land', 500, 325);
    await next();

    await question('like best').getByRole('textbox').click();
    await app.keyboard.type('Crabs & snails');
    // What is typed here and above holds characters that mean something in HTML. The review has to
    // show them as they were typed, not as markup.
    await question('line of a program').getByRole('textbox').fill('if (a<b) x();');
    await next();
    await player.getByRole('button', { name: 'Hand in' }).click();
    await dialog(app).getByRole('button', { name: 'OK', exact: true }).click();

    const results = app.locator('page-addon-mod-quiz-review addon-mod-quiz-question');
    await expect(results).toHaveCount(20);
    // Takes one word of marking from each header. The capital C keeps 'Partially correct' from
    // matching, and 'Incorrect' is found whole because the search starts from the left. A header
    // with none of these words gives undefined.
    const marks = (await results.locator('header').allInnerTexts()).map(
        (text) => /(?:Inc|C)orrect|Requires grading|Not answered/.exec(text)?.[0],
    );
    const right = (count: number) => Array.from({ length: count }, () => 'Correct');
    // The list is in the order of the quiz: 1 + 1 + 1 + 14 + 2 + 1 make the 20 questions. The
    // first has no mark, and answers in free text wait for somebody to grade them.
    expect(marks).toEqual([
        undefined,
        'Correct',
        'Incorrect',
        ...right(14),
        'Requires grading',
        'Requires grading',
        'Not answered',
    ]);
    await expect(results.filter({ hasText: 'like best' })).toContainText('Crabs & snails');
    await expect(results.filter({ hasText: 'line of a program' })).toContainText('if (a<b) x();');
});

test('who only hears the screen puts words into gaps, and keeps them', async ({ app, site }) => {
    await logInAs(app, site);
    const quiz = await openActivity(app, site, 'Every kind of question');
    await quiz.getByRole('button', { name: 'Start the quiz' }).click();
    const player = app.locator('page-addon-mod-quiz-player');
    // Names match as a whole. They change with what a place holds: 'Place 1 Group 1' becomes
    // 'Place 1 NaCl Group 1' once the word is in it.
    const button = (name: string) => player.getByRole('button', { name, exact: true });
    // Screen readers send a click, and nothing before it.
    const activate = (control: Locator) => control.evaluate((element: HTMLElement) => element.click());
    // A click sent from a script does not wait until a page is ready. Seeing a text of each page
    // first keeps the second click from falling on the page that is just being left.
    for (const text of ['Limpet', 'How fast']) {
        await expect(player).toContainText(text);
        await activate(button('Next'));
    }

    await activate(button('NaCl Group 1'));
    // The word belongs to group 1 and the place to group 2, so it is refused with a spoken
    // message. The word stays picked, and the next place takes it without picking it again.
    await activate(button('Place 3 Group 2'));
    await expect(player.getByRole('status').filter({ hasText: 'does not fit' })).toBeVisible();
    await activate(button('Place 1 Group 1'));
    await activate(button('Place 1 NaCl Group 1'));
    await activate(button('Put it back'));
    // The button that was pressed goes away with the word, so the focus has to move to the word
    // among those on offer. Otherwise a listener would lose their place.
    await expect(button('NaCl Group 1')).toBeFocused();
    await activate(button('NaCl Group 1'));
    await activate(button('Place 2 Group 1'));
    await expect(button('Place 2 NaCl Group 1')).toBeVisible();
    await activate(button('Back'));
    await quiz.getByRole('button', { name: 'Go on with your attempt' }).click();
    await expect(button('Place 2 NaCl Group 1')).toBeVisible();
});

test('on a phone words land where they are put, also between places that stand close together, and cover no others', async ({
    app,
    site,
}) => {
    const words = ['Cell membrane', 'Nucleus', 'Mitochondrion', 'Ribosome', 'Golgi body', 'Vacuole', 'Cytoplasm', 'Cell wall'];
    // Builds a question with one box for each word. Items are counted from 1, so the word at index
    // 0 belongs into 'Box 1'; placeAt gives each box its place in a picture of 800 by 500.
    const diagram = (name: string, placeAt: (index: number) => [number, number]) => ({
        type: 'ddimageortext',
        text: `<p>${name}</p>`,
        picture: drawing(`${name}.svg`, 800, 500, '<rect width="800" height="500" fill="#dff1f5"/>'),
        items: words.map((label) => ({ label })),
        places: words.map((_, index) => ({ item: index + 1, at: placeAt(index), label: `Box ${index + 1}` })),
    });
    // Spreads the boxes over a number of columns, row by row. With 4 columns they stand 187.5
    // apart: index 5 is in the second column and second row, at 197.5, 80. With 1 column all stand
    // at 10, one below the other in steps of 50.
    const columns =
        (count: number) =>
        (index: number): [number, number] => [10 + (750 / count) * (index % count), 30 + 50 * Math.floor(index / count)];
    const table = '<table><tr><td>[[1]]</td><td>[[2]]</td></tr></table>';
    // Each inner list is a page of the quiz: both diagrams on the first, the gaps in a table on
    // the second.
    const questions = [
        [diagram('In a column', columns(1)), diagram('In rows', columns(4))],
        [{ type: 'ddwtos', text: table, items: words.map((label) => ({ label })) }],
    ];
    site.control.changeModule(site.control.findModule('Every kind of question'), { settings: { questions } });
    await logInAs(app, site);
    const quiz = await openActivity(app, site, 'Every kind of question');
    await quiz.getByRole('button', { name: 'Start the quiz' }).click();
    const player = app.locator('page-addon-mod-quiz-player');

    for (const name of ['In a column', 'In rows']) {
        const question = player.locator('addon-mod-quiz-question').filter({ hasText: name });
        const boxes = question.locator('addon-qtype-picture button');
        for (const [index, word] of words.entries()) {
            await question.locator('addon-qtype-homes').getByRole('button', { name: word }).tap();
            // Where people see it once it stands still, whatever lies there.
            await boxes.nth(index).scrollIntoViewIfNeeded();
            // Measured after scrolling, since the touch below takes its place from the visible
            // part of the window.
            const { x, y, width, height } = (await boxes.nth(index).boundingBox())!;
            // A touch at bare coordinates, with no check of what it hits. If a neighbour covers
            // the middle of the box, the word lands there, and the comparison in order at the end
            // fails.
            await app.touchscreen.tap(x + width / 2, y + height / 2);
            await expect(question.locator('addon-qtype-homes').getByRole('button', { name: word })).toBeHidden();
        }
        await expect(boxes).toContainText(words);
    }
    // Boxes 5 to 8 of 'In rows' form its second row. Their rectangles are turned into plain
    // objects so that they come over from the browser with their numbers.
    const row = await player
        .locator('addon-mod-quiz-question')
        .last()
        .locator('addon-qtype-picture button')
        .evaluateAll((all) => all.slice(4).map((box) => box.getBoundingClientRect().toJSON() as DOMRect));
    // As slice drops the first box, index points at the neighbour to the left. Each box has to
    // begin where that one ends, with less than a pixel of overlap allowed for rounding.
    row.slice(1).forEach(({ left }, index) => expect(left).toBeGreaterThan(row[index].right - 1));

    await player.getByRole('button', { name: 'Next' }).click();
    const gap = player.locator('span.drop button').first();
    // The cells of the table hold nothing but gaps, so no text keeps them wide. An empty gap still
    // has to be wide enough to be hit.
    await expect.poll(async () => (await gap.boundingBox())?.width).toBeGreaterThan(60);
});
