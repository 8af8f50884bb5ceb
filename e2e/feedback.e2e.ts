import type { Locator, Page } from '@playwright/test';

import type { RunningDemoSite } from '../demo-site/server.ts';
import { expect, goOffline, logInAs, openActivity, screen, test } from './support.ts';

const TRIP = 'A feedback form';

const next = (form: Locator) => form.getByRole('button', { name: 'Next page' }).click();

/** What the student has handed in, by question. */
async function getHandedIn(site: RunningDemoSite, name: string): Promise<Record<string, string>[]> {
    const { attempts, anonattempts } = (await site.control.act('teacher', 'mod_feedback_get_responses_analysis', {
        feedbackid: await findFeedback(site, name),
        perpage: 1000,
    })) as { attempts: Attempt[]; anonattempts: Attempt[] };

    return [...attempts.filter(({ fullname }) => fullname === 'Amara Okafor'), ...anonattempts].map(({ responses }) =>
        Object.fromEntries(responses.map(({ name: question, printval }) => [question, printval])),
    );
}

interface Attempt {
    fullname?: string;
    responses: { name: string; printval: string }[];
}

async function findFeedback(site: RunningDemoSite, name: string): Promise<number> {
    const { feedbacks } = (await site.control.act('teacher', 'mod_feedback_get_feedbacks_by_courses')) as {
        feedbacks: { id: number; name: string }[];
    };

    return feedbacks.find((feedback) => feedback.name === name)!.id;
}

async function startAnswering(app: Page, site: RunningDemoSite, name = TRIP): Promise<Locator> {
    const activity = await openActivity(app, site, name);
    await activity.getByRole('button', { name: /Answer the questions|Go on answering/ }).click();

    return app.locator('page-addon-mod-feedback-form');
}

test('people answer over five pages, and are asked only what their answers lead to', async ({ app, site }) => {
    await logInAs(app, site);
    const form = await startAnswering(app, site);
    await next(form);
    await expect(form.getByText('Choose an answer to go on.')).toBeVisible();
    await form.getByText('Yes').click();
    await next(form);
    await form.getByRole('textbox', { name: 'Where do you live?' }).fill('By the harbour');
    await form.getByRole('combobox', { name: 'Your year' }).selectOption('Year 9');
    await next(form);
    await form.getByText('A seal').click();
    await form.getByText('Mud').click();
    await form.getByRole('textbox', { name: 'How many kilometres' }).fill('13');
    await next(form);
    await expect(form.getByText('Enter a number within the bounds.')).toBeVisible();
    await form.getByRole('textbox', { name: 'How many kilometres' }).fill('12.5');
    await next(form);
    await form.getByText('Splendid').click();
    await form.getByRole('textbox', { name: 'What did the seal do?' }).fill('It yawned.');
    await next(form);
    await form.getByRole('button', { name: 'Previous page' }).click();
    await expect(form.getByRole('textbox', { name: 'What did the seal do?' })).toHaveValue('It yawned.');
    await next(form);
    await form.getByRole('button', { name: 'Submit your answers' }).click();
    await expect(form.getByText('The next trip will be better for it.')).toBeVisible();

    expect(await getHandedIn(site, TRIP)).toEqual([
        expect.objectContaining({
            'Did you come along?': 'Yes',
            'Where do you live?': 'By the harbour',
            'Your year': 'Year 9',
            'What did you see?': 'A seal, Mud',
            'How many kilometres did you walk?': '12.5',
            'How good was the lunch?': 'Splendid',
            'What did the seal do?': 'It yawned.',
        }),
    ]);
});

test('what was begun online is ended offline, and arrives whole; going back hands in nothing', async ({ app, site, context }) => {
    await logInAs(app, site);
    const form = await startAnswering(app, site);
    await form.getByText('Yes').click();
    await next(form);
    await form.getByRole('textbox', { name: 'Where do you live?' }).fill('On a boat');

    await goOffline(app);
    await next(form);
    await form.getByText('A seal').click();
    await next(form);
    await form.getByRole('textbox', { name: 'What did the seal do?' }).fill('It dived.');
    await next(form);
    await form.getByRole('textbox', { name: 'What should we do better?' }).fill('More seals.');
    await form.getByRole('button', { name: 'Previous page' }).click();
    await expect(form.getByRole('textbox', { name: 'What did the seal do?' })).toHaveValue('It dived.');
    await context.setOffline(false);
    const activity = screen(app, 'course-module-index');
    await form.getByRole('button', { name: 'Back', exact: true }).click();
    await expect(activity.getByRole('button', { name: 'Go on answering' })).toBeVisible();
    await expect(activity.getByText('still on this device')).toBeHidden();
    expect(await getHandedIn(site, TRIP)).toEqual([]);

    await activity.getByRole('button', { name: 'Go on answering' }).click();
    await expect(form.getByRole('textbox', { name: 'What should we do better?' })).toHaveValue('More seals.');
    await goOffline(app);
    await form.getByRole('button', { name: 'Submit your answers' }).click();
    await expect(form.getByText('They are sent as soon as there is a connection.')).toBeVisible();
    await context.setOffline(false);
    await expect
        .poll(() => getHandedIn(site, TRIP))
        .toEqual([
            expect.objectContaining({
                'Did you come along?': 'Yes',
                'Where do you live?': 'On a boat',
                'What did the seal do?': 'It dived.',
                'What should we do better?': 'More seals.',
            }),
        ]);
});
