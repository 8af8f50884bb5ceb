import type { Locator, Page } from '@playwright/test';

import { escapeHtml } from '../demo-site/filters.ts';
import { answers } from './awkward-answers.ts';
import { expect, followLink, goOffline, logInAs, openActivity, screen, test } from './support.ts';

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

for (const isOffline of [false, true]) {
    test(`each answer to a question of a quiz reaches the site to the letter, ${isOffline ? 'from the ferry' : 'at once'}`, async ({
        app,
        site,
        context,
    }) => {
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
        site.control.changeModule(site.control.findModule(name), { settings: { questions, allowofflineattempts: isOffline } });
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
            for (let page = 1; page < questions.length; page++) {
                await fillAll(fields, given);
                await turn('Next');
            }
            await fillAll(texts, [given.join('\n'), given.join('\n')]);
            await editor.fill(inOneLine(given));
        };
        const readBack = async (given: string[]) => {
            await expect(editor).toHaveText(inOneLine(given).replaceAll(/\s+/g, ' '));
            expect(await getValues(texts)).toEqual([given.join('\n'), given.join('\n')]);
            for (let page = 1; page < questions.length; page++) {
                await turn('Previous');
                await expect(fields).toHaveCount(given.length);
                expect(await getValues(fields)).toEqual(given);
            }
        };
        const preflightdata = [{ name: 'confirmdatasaved', value: '1' }];
        const findAttempt = async (): Promise<number> => {
            const { quizzes } = (await site.control.act('student', 'mod_quiz_get_quizzes_by_courses')) as {
                quizzes: { id: number; name: string }[];
            };
            const quizid = quizzes.find((quiz) => quiz.name === name)!.id;
            const { attempts } = (await site.control.act('student', 'mod_quiz_get_user_attempts', { quizid, status: 'all' })) as {
                attempts: { id: number }[];
            };

            return attempts[0].id;
        };
        /** What the site has, page by page. */
        const getKept = async (): Promise<string[][]> => {
            const attemptid = await findAttempt();
            const pages = questions.map(async (_, page) => {
                const data = await site.control.act('student', 'mod_quiz_get_attempt_data', {
                    attemptid,
                    page,
                    preflightdata,
                });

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
            const shown = await app.evaluate(
                (html) => new DOMParser().parseFromString(html, 'text/html').body.textContent,
                essays[2],
            );
            expect(shown.replaceAll(/\s+/g, ' ').trim()).toBe(inOneLine(given).replaceAll(/\s+/g, ' '));
        };

        const quiz = await openActivity(app, site, name);
        await quiz.getByRole('button', { name: 'Start the quiz' }).click();
        await expect(fields).toHaveCount(answers.length);
        if (isOffline) {
            await goOffline(app);
        }
        await write(answers);
        await turn('Next');
        if (isOffline) {
            await restart(app);
            await openActivity(app, site, name);
            await quiz.getByRole('button', { name: 'Go on with your attempt' }).click();
        } else {
            await player.getByRole('button', { name: 'Question 94' }).click();
        }
        await readBack(answers);
        await player.getByRole('button', { name: 'Back', exact: true }).click();
        await context.setOffline(false);
        await expectKept(answers);

        const attemptid = await findAttempt();
        const end = { attemptid, finishattempt: true, preflightdata };
        await site.control.act('student', 'mod_quiz_process_attempt', end);
        const essay = app.locator('page-addon-mod-quiz-review addon-qtype-essay .answer').first();
        await followLink(app, `${site.url}/mod/quiz/review.php?attempt=${attemptid}`, essay);
        expect(await essay.innerText()).toContain(answers.slice(0, 12).join('\n'));
    });
}

test('each answer in a questionnaire reaches the site to the letter, and is read there as it was written', async ({
    app,
    site,
    context,
}) => {
    const name = 'A feedback form';
    const numbers = { '-0.5': '-0.5', '1.7': '1.7', '1,25': '1.25', '0.05': '0.05', '−3': '-3' };
    const items = [
        ...answers.map((_, index) => ({ typ: 'textfield', name: `Word ${index}`, presentation: '30|255' })),
        { typ: 'textarea', name: 'All of them', presentation: '30|5' },
        ...Object.keys(numbers).map((_, index) => ({ typ: 'numeric', name: `Number ${index}`, presentation: '-10|10' })),
        { typ: 'pagebreak', name: '', presentation: '' },
        { typ: 'textfield', name: 'The end?', presentation: '30|255' },
    ];
    site.control.changeModule(site.control.findModule(name), { settings: { items, canRepeat: true } });
    await logInAs(app, site);
    const form = app.locator('page-addon-mod-feedback-form');
    const turn = async (button: string, target: Locator) => {
        await form.getByRole('button', { name: button }).click();
        await expect(target).toBeVisible();
    };
    const last = form.getByRole('textbox', { name: 'The end?' });
    const area = form.getByRole('textbox', { name: 'All of them' });
    const fields = form.locator('input');
    const open = async (button: RegExp) => {
        const activity = await openActivity(app, site, name);
        await activity.getByRole('button', { name: button }).click();
        await expect(fields.first()).toBeVisible();
    };
    const write = async (given: string[]) => {
        await fillAll(fields, [...given, ...Object.keys(numbers).map(() => '')]);
        await area.fill(given.join('\n'));
        for (const [index, number] of Object.keys(numbers).entries()) {
            // Key by key, and with a slip that is mended.
            const field = fields.nth(given.length + index);
            await field.pressSequentially(`${number}5`);
            await field.press('Backspace');
            await expect(field).toHaveValue(number);
        }
    };
    const readBack = async (given: string[]) => {
        await expect(area).toHaveValue(given.join('\n'));
        expect(await getValues(fields)).toEqual([...given, ...Object.values(numbers)]);
    };
    const getKept = async () => {
        const { feedbacks } = (await site.control.act('teacher', 'mod_feedback_get_feedbacks_by_courses')) as {
            feedbacks: { id: number; name: string }[];
        };
        const { attempts } = (await site.control.act('teacher', 'mod_feedback_get_responses_analysis', {
            feedbackid: feedbacks.find((feedback) => feedback.name === name)!.id,
            perpage: 1000,
        })) as { attempts: { fullname: string; responses: { rawval: string }[] }[] };

        return attempts
            .filter(({ fullname }) => fullname === 'Amara Okafor')
            .map(({ responses }) => responses.map(({ rawval }) => rawval));
    };
    // The site keeps it as HTML.
    const kept = (given: string[]) => [...given, given.join('\n'), ...Object.values(numbers), 'Yes'].map(escapeHtml);

    await open(/Answer the questions/);
    await write(answers);
    await turn('Next page', last);
    await turn('Previous page', area);
    await readBack(answers);
    await turn('Next page', last);
    await last.fill('Yes');
    await turn('Submit your answers', form.getByText('Your answers have been sent.'));
    expect(await getKept()).toEqual([kept(answers)]);

    await restart(app);
    await open(/Answer the questions/);
    await goOffline(app);
    await write(backwards);
    await turn('Next page', last);
    await restart(app);
    await openActivity(app, site, name);
    await screen(app, 'course-module-index').getByRole('button', { name: 'Go on answering' }).click();
    await expect(last).toBeVisible();
    await turn('Previous page', area);
    await readBack(backwards);
    await turn('Next page', last);
    await last.fill('Yes');
    await turn('Submit your answers', form.getByText('They are sent as soon as there is a connection.'));
    await context.setOffline(false);
    await expect.poll(getKept).toEqual([kept(answers), kept(backwards)]);
});

test('a teacher reads answers to a questionnaire as they were written', async ({ app, site }) => {
    const name = 'A feedback form';
    const text = answers.join('\n');
    const items = [{ typ: 'textarea', name: 'All of them', presentation: '30|5' }];
    site.control.changeModule(site.control.findModule(name), { settings: { items } });
    const { feedbacks } = (await site.control.act('student', 'mod_feedback_get_feedbacks_by_courses')) as {
        feedbacks: { id: number; name: string }[];
    };
    const feedbackid = feedbacks.find((feedback) => feedback.name === name)!.id;
    const { items: shown } = (await site.control.act('student', 'mod_feedback_get_items', { feedbackid })) as {
        items: { id: number }[];
    };
    await site.control.act('student', 'mod_feedback_process_page', {
        feedbackid,
        page: 0,
        responses: [{ name: `textarea_${shown[0].id}`, value: text }],
    });

    await logInAs(app, site, 'teacher');
    const activity = await openActivity(app, site, name);
    await activity.getByText('Who has answered').click();
    await app.locator('page-addon-mod-feedback-respondents').getByText('Amara Okafor').click();
    const answer = app.locator('page-addon-mod-feedback-attempt dd');
    await expect(answer).toContainText('<script>alert(1)</script>');
    await expect(answer).toContainText('&lt;p&gt; is <p>');
});

test('each answer in a lesson reaches the site to the letter, and no question comes with the last answer', async ({
    app,
    site,
    context,
}) => {
    const name = 'Into the harbour at night';
    const ask = (kind: string, index: number) => ({
        title: `${kind} ${index}`,
        kind,
        contents: `<p>Question ${index} of the kind ${kind}</p>`,
        answers: [{ text: '*', score: 1 }],
    });
    const pages = [...answers.map((_, index) => ask('shortAnswer', index)), ask('essay', 0), ask('essay', 1)];
    // Nothing stands between one question and the next.
    site.control.changeModule(site.control.findModule(name), { settings: { pages, feedback: false, retake: true } });
    await logInAs(app, site);
    const player = app.locator('page-addon-mod-lesson-player');
    const field = player.locator('addon-mod-lesson-question input');
    const editor = player.locator('[contenteditable=true]');
    const send = () => player.getByRole('button', { name: 'Answer', exact: true }).click();
    const play = async (given: string[], interrupt?: () => Promise<void>) => {
        for (const [index, text] of given.entries()) {
            await expect(player).toContainText(`Question ${index} of the kind shortAnswer`);
            await expect(field).toHaveValue('');
            await field.fill(text);
            await send();
            if (index === 3) {
                await expect(player).toContainText('Question 4');
                await interrupt?.();
            }
        }
        for (const index of [0, 1]) {
            await expect(player).toContainText(`Question ${index} of the kind essay`);
            // Whoever takes a lesson again finds the essay of the last time.
            await expect(editor).toHaveText(given === answers ? '' : inOneLine(answers.slice(index)).replaceAll(/\s+/g, ' '));
            await editor.fill(inOneLine(given.slice(index)));
            await send();
        }
        await expect(player).toContainText('The end of the lesson');
    };
    const open = async (button: RegExp) => {
        const lesson = await openActivity(app, site, name);
        await lesson.getByRole('button', { name: button }).click();
    };
    /** What the site has of the first way through the lesson, or of the second. */
    const getKept = async (lessonattempt: number) => {
        const { lessons } = (await site.control.act('student', 'mod_lesson_get_lessons_by_courses')) as {
            lessons: { id: number; name: string }[];
        };
        const lessonid = lessons.find((lesson) => lesson.name === name)!.id;
        const { userid } = (await site.control.act('student', 'core_webservice_get_site_info')) as { userid: number };
        const { answerpages } = (await site.control.readStored('student', 'mod_lesson_get_user_attempt', {
            lessonid,
            userid,
            lessonattempt,
        })) as { answerpages: { answerdata: { answers: string[][] } }[] };

        return app.evaluate(
            (pages) =>
                pages.map((html) => {
                    const { body } = new DOMParser().parseFromString(html, 'text/html');

                    return body.querySelector('input')?.value ?? body.textContent;
                }),
            answerpages.map(({ answerdata }) => answerdata.answers[0][0]),
        );
    };
    // Sites take the blanks at the ends of short answers away.
    const kept = (given: string[]) => [
        ...given.map((text) => text.trim()),
        ...[0, 1].map((index) => inOneLine(given.slice(index))),
    ];

    await open(/Start/);
    await play(answers);
    expect(await getKept(0)).toEqual(kept(answers));
    await restart(app);
    await open(/Start/);
    await expect(field).toBeVisible();
    await goOffline(app);
    await play(backwards, async () => {
        await restart(app);
        await open(/Go on/);
    });
    await player.getByRole('button', { name: 'Back', exact: true }).click();
    await context.setOffline(false);
    await expect.poll(() => getKept(1)).toEqual(kept(backwards));
});

test('each answer to a survey reaches the site to the letter', async ({ app, site, context }) => {
    await logInAs(app, site);
    const survey = await openActivity(app, site, 'A survey');
    await goOffline(app);
    for (const question of await survey.getByRole('radiogroup').all()) {
        await question.getByText('Seldom').click();
    }
    await survey.getByRole('textbox').fill(answers.join('\n'));
    await survey.getByRole('button', { name: 'Send my answers' }).click();
    await app.getByRole('button', { name: 'OK', exact: true }).click();
    await expect(survey.getByText('still on this device')).toBeVisible();
    await restart(app);
    await context.setOffline(false);
    const getSent = () =>
        site.control
            .requests()
            .filter(({ functions }) => functions.includes('mod_survey_submit_answers'))
            .flatMap(({ params }) => params as { answers?: object }[])
            .flatMap((params) => Object.values(params.answers ?? {}).map(({ value }: { value: string }) => value));
    await expect.poll(getSent).toContain(answers.join('\n'));
});
