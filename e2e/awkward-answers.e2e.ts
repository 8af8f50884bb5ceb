import type { Locator, Page } from '@playwright/test';

import type { RunningDemoSite } from '../demo-site/server.ts';
import { dialog, expect, goOffline, logInAs, openActivity, screen, test } from './support.ts';

/** What people may well answer, and what something on the way may take for something else. */
const answers = [
    '2H2 + O2 --> 2H2O',
    'if (a[i]>max) max = a[i];',
    '<![CDATA[x]]>',
    '<!-- a note -->',
    'a note ends with --!>',
    '</textarea><b>bold',
    '</title>',
    '<script>alert(1)</script>',
    '<img src="x" onerror="alert(1)">',
    'a < b && c > d',
    '&lt;p&gt; is <p>',
    '&amp; &nbsp; &copy',
    '"quoted" and \'quoted\'',
    '`x` ${y} {{ z }}',
    '\\(x^2\\) and \\[y\\]',
    '$$\\frac{1}{2}$$ $& $1',
    '<span lang="de" class="multilang">ja</span><span lang="en" class="multilang">yes</span>',
    '{mlang de}ja{mlang}',
    '12,50 €',
    '-0.5',
    '1.250',
    '007',
    '0',
    '  spaces at the ends  ',
    'Größe: 5 µm, e\u0301',
    'שלום, العالم',
    '日本語 Ελληνικά',
    '100 %20 + %2B',
    'C:\\new\\table',
    '🦀 :-)',
];

const backwards = answers.toReversed();
const inOneLine = (texts: string[]) => texts.map((text) => text.trim()).join(' · ');

const getValues = (fields: Locator): Promise<string[]> =>
    fields.evaluateAll((all) => all.map((field) => (field as HTMLInputElement).value));

async function fillAll(fields: Locator, texts: string[]): Promise<void> {
    await expect(fields).toHaveCount(texts.length);
    for (const [index, text] of texts.entries()) {
        await fields.nth(index).fill(text);
    }
}

async function restart(app: Page): Promise<void> {
    await app.reload();
    await expect(screen(app, 'mainmenu')).toBeVisible();
}

test('each answer to a question of a quiz reaches the site to the letter', async ({ app, site, context }) => {
    test.slow();
    const name = 'Lights and buoys';
    const each = <Entry>(make: (right: string) => Entry) => answers.map(make);
    const questions = [
        each((right) => ({ type: 'shortanswer', text: '<p>What?</p>', right: [right] })),
        each((right) => ({ type: 'shortanswer', text: '<p>It is _____, is it not?</p>', right: [right] })),
        each(() => ({ type: 'numerical', text: '<p>How many?</p>', right: 1 })),
        [{ type: 'multianswer', text: `<p>${answers.map((_, index) => `[[${index + 1}]]`).join(' ')}</p>`, parts: answers }],
        [
            { type: 'essay', text: '<p>Why?</p>', format: 'plain' },
            { type: 'essay', text: '<p>Why not?</p>', format: 'monospaced' },
            { type: 'essay', text: '<p>Say more.</p>' },
        ],
    ];
    site.control.changeModule(site.control.findModule(name), { settings: { questions } });
    await logInAs(app, site);
    const player = app.locator('page-addon-mod-quiz-player');
    const turn = async (button: string) => {
        const old = await player.locator('addon-mod-quiz-question').first().elementHandle();
        await player.getByRole('button', { name: button }).click();
        await old!.waitForElementState('hidden');
    };
    const fields = player.locator('addon-mod-quiz-question input[type=text]');
    const texts = player.locator('.core-question-textarea');
    const editor = player.locator('[contenteditable=true]');

    const write = async (given: string[]) => {
        for (const _ of questions.slice(0, -1)) {
            await fillAll(fields, given);
            await turn('Next');
        }
        await fillAll(texts, [given.join('\n'), given.join('\n')]);
        await editor.fill(inOneLine(given));
    };
    const readBack = async (given: string[]) => {
        await expect(editor).toHaveText(inOneLine(given).replaceAll(/\s+/g, ' '));
        expect(await getValues(texts)).toEqual([given.join('\n'), given.join('\n')]);
        for (const _ of questions.slice(0, -1)) {
            await turn('Previous');
            await expect(fields).toHaveCount(given.length);
            expect(await getValues(fields)).toEqual(given);
        }
    };
    /** What the site has, page by page. */
    const getKept = async (): Promise<string[][]> => {
        const { quizzes } = (await site.control.act('student', 'mod_quiz_get_quizzes_by_courses')) as {
            quizzes: { id: number; name: string }[];
        };
        const quizid = quizzes.find((quiz) => quiz.name === name)!.id;
        const { attempts } = (await site.control.act('student', 'mod_quiz_get_user_attempts', { quizid, status: 'all' })) as {
            attempts: { id: number }[];
        };
        const pages = questions.map(async (_, page) => {
            const data = await site.control.act('student', 'mod_quiz_get_attempt_data', { attemptid: attempts[0].id, page });

            return (data as { questions: { html: string }[] }).questions.map(({ html }) => html).join('');
        });

        return app.evaluate(
            (all) =>
                all.map((html) => {
                    const page = new DOMParser().parseFromString(html, 'text/html');
                    const found = page.querySelectorAll<HTMLInputElement>('input[type=text], textarea');

                    return [...found].map(({ value }) => value);
                }),
            await Promise.all(pages),
        );
    };
    const expectKept = async (given: string[]) => {
        await expect.poll(async () => (await getKept())[4][0]).toBe(given.join('\n'));
        const [kept, essays] = [(await getKept()).slice(0, -1), (await getKept()).at(-1)!];
        expect(kept).toEqual(kept.map(() => given));
        expect(essays[1]).toBe(given.join('\n'));
        const shown = await app.evaluate((html) => new DOMParser().parseFromString(html, 'text/html').body.textContent, essays[2]);
        expect(shown.replaceAll(/\s+/g, ' ').trim()).toBe(inOneLine(given).replaceAll(/\s+/g, ' '));
    };

    let quiz = await openActivity(app, site, name);
    await quiz.getByRole('button', { name: 'Start the quiz' }).click();
    await write(answers);
    await turn('Previous');
    await turn('Next');
    await readBack(answers);
    await expectKept(answers);

    await goOffline(app);
    await write(backwards);
    await turn('Previous');
    await turn('Next');
    await restart(app);
    quiz = await openActivity(app, site, name);
    await quiz.getByRole('button', { name: 'Go on with your attempt' }).click();
    await readBack(backwards);
    await player.getByRole('button', { name: 'Back', exact: true }).click();
    await context.setOffline(false);
    await expectKept(backwards);
});
