/*
 * Drives the questionnaires of the demo site as a student and as a teacher: answering page by
 * page, with and without a connection, and reading the results. Most tests log in, open the form
 * through `startAnswering` or a link, and move on with `next`. What the screen says is then held
 * against what the site has, which `getHandedIn` reads as the teacher, or against what the app
 * keeps on the device, which `getDraft` reads. Tests change the demo site through `site.control`,
 * and do so before the app opens the page in question, or on purpose behind its back.
 */
import type { Locator, Page } from '@playwright/test';

import type { RunningDemoSite } from '../demo-site/server.ts';
import { offerServices } from './services.ts';
import { beforeAnswer, dialog, expect, followLink, goOffline, logInAs, openActivity, screen, test, UNSENT } from './support.ts';

const TRIP = 'A feedback form';
const COURSE = 'How is this course for you?';

/**
 * Only clicks. The caller has to check which page follows, or that the form stayed where it was.
 */
const next = (form: Locator) => form.getByRole('button', { name: 'Next page' }).click();

/** What the student has handed in, by question. */
async function getHandedIn(site: RunningDemoSite, name: string): Promise<Record<string, string>[]> {
    // The size of 1000 is there to get the attempts in one call, so that none is missed on a later
    // page.
    const { attempts, anonattempts } = (await site.control.act('teacher', 'mod_feedback_get_responses_analysis', {
        feedbackid: await findFeedback(site, name),
        perpage: 1000,
    })) as { attempts: Attempt[]; anonattempts: Attempt[] };

    // Named attempts are narrowed to the student, but anonymous ones carry no name to go by and
    // are all returned. Questions become keys, so of two questions with the same text only the
    // last answer would remain.
    return [...attempts.filter(({ fullname }) => fullname === 'Amara Okafor'), ...anonattempts].map(({ responses }) =>
        Object.fromEntries(responses.map(({ name: question, printval }) => [question, printval])),
    );
}

/**
 * Serves for named and anonymous attempts alike, hence the optional `fullname`.
 */
interface Attempt {
    fullname?: string;
    responses: { name: string; printval: string }[];
}

/**
 * Gives the id that the web services take as `feedbackid`. It is not the one from `findModule`,
 * which belongs into links and `changeModule`. The title has to match exactly, and an unknown one
 * throws.
 */
async function findFeedback(site: RunningDemoSite, name: string): Promise<number> {
    const { feedbacks } = (await site.control.act('teacher', 'mod_feedback_get_feedbacks_by_courses')) as {
        feedbacks: { id: number; name: string }[];
    };

    return feedbacks.find((feedback) => feedback.name === name)!.id;
}

/**
 * The part of an app service that `getDraft` needs. `hasFeedbackOfflineData` is never called here:
 * its name is what the service is looked up by.
 */
interface Drafts {
    hasFeedbackOfflineData: unknown;
    drafts: { getAll(conditions: object): Promise<{ responses: Record<string, { value: unknown }> }[]> };
}

/** The answers on a page, counted from 0, that would outlive the app now. */
const getDraft = (app: Page, page: number): Promise<unknown[]> =>
    app.evaluate(async (number) => {
        // This runs in the browser and cannot see variables of the test, so the page number is
        // handed over as an argument.
        const [draft] = await findService<Drafts>('hasFeedbackOfflineData').drafts.getAll({ page: number });

        // Without a draft this is an empty list and not an error, so that tests can poll until the
        // answers are stored.
        return Object.values(draft?.responses ?? {}).map(({ value }) => value);
    }, page);

/**
 * The label of the button tells whether something was begun before, and either will do. Answers
 * that are complete but not sent have another button, `Change your answers`, which a test has to
 * click itself.
 */
async function startAnswering(app: Page, site: RunningDemoSite): Promise<Locator> {
    const activity = await openActivity(app, site, TRIP);
    await activity.getByRole('button', { name: /Answer the questions|Go on answering/ }).click();

    // A locator is looked up anew at each use, so the result still works after the form was closed
    // and opened again.
    return app.locator('page-addon-mod-feedback-form');
}

test('people answer over five pages, and are asked only what their answers lead to', async ({ app, site }) => {
    await logInAs(app, site);
    const form = await startAnswering(app, site);
    // Nothing is chosen yet, so the form has to stay on this page and say why.
    await next(form);
    await expect(form.getByText('Choose an answer to go on.')).toBeVisible();
    await form.getByText('Yes').click();
    await next(form);
    await form.getByRole('textbox', { name: 'Where do you live?' }).fill('By the harbour');
    await form.getByRole('combobox', { name: 'Your year' }).selectOption('Year 8');
    await next(form);
    await form.getByText('A seal').click();
    await form.getByText('Mud').click();
    // 13 is out of bounds, so `next` must not leave the page. The 12,5 that follows is within
    // them.
    await form.getByRole('textbox', { name: 'How many kilometres' }).fill('13');
    await next(form);
    await expect(form.getByText('Enter a number within the bounds.')).toBeVisible();
    // Typed with a comma, the number is kept with a point: it shows as `12.5` on the way back and
    // is handed in like that.
    await form.getByRole('textbox', { name: 'How many kilometres' }).fill('12,5');
    await next(form);
    await form.getByText('Splendid').click();
    await form.getByRole('textbox', { name: 'What did the seal do?' }).fill('It yawned.');
    // A browser keeps the answer of the site's page from the app.
    await expect(form.getByText('Answer it on the site, in a browser.')).toBeVisible();
    await form.getByRole('button', { name: 'Previous page' }).click();
    await expect(form.getByRole('textbox', { name: 'How many kilometres' })).toHaveValue('12.5');
    await form.getByRole('button', { name: 'Previous page' }).click();
    // A change two pages back must not cost the answers on the pages after it, which are checked
    // one by one on the way forward.
    await form.getByRole('combobox', { name: 'Your year' }).selectOption('Year 9');
    await next(form);
    await expect(form.getByRole('textbox', { name: 'How many kilometres' })).toHaveValue('12.5');
    await next(form);
    await expect(form.getByRole('textbox', { name: 'What did the seal do?' })).toHaveValue('It yawned.');
    await next(form);
    await form.getByRole('button', { name: 'Submit your answers' }).click();
    await expect(form.getByText('The next trip will be better for it.')).toBeVisible();

    // One attempt is expected, although some pages were passed twice. `objectContaining` leaves
    // room for questions that were not answered here, such as the one on the last page.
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
    // The kilometres stay empty, which does not hold up the page. The one that asks about the seal
    // has to come without the help of the site.
    await form.getByText('A seal').click();
    await next(form);
    await form.getByRole('textbox', { name: 'What did the seal do?' }).fill('It dived.');
    await next(form);
    await form.getByRole('textbox', { name: 'What should we do better?' }).fill('More seals.');
    await form.getByRole('button', { name: 'Previous page' }).click();
    await expect(form.getByRole('textbox', { name: 'What did the seal do?' })).toHaveValue('It dived.');
    // The connection is back before the form is left, so answers would reach the site now if
    // leaving counted as submitting.
    await context.setOffline(false);
    const activity = screen(app, 'course-module-index');
    await form.getByRole('button', { name: 'Back', exact: true }).click();
    await expect(activity.getByRole('button', { name: 'Go on answering' })).toBeVisible();
    await expect(activity.getByText(UNSENT)).toHaveCount(0);
    expect(await getHandedIn(site, TRIP)).toEqual([]);

    await activity.getByRole('button', { name: 'Go on answering' }).click();
    await expect(form.getByRole('textbox', { name: 'What should we do better?' })).toHaveValue('More seals.');
    // Offline again before the button is clicked, so that the app has to keep the finished answers
    // and send them later by itself. When that happens is not known here, which is why the result
    // is polled.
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

test('complete answers are not handed in while somebody changes them', async ({ app, site, context }) => {
    // The page break makes two pages of one question each, so that somebody can be in the middle
    // of changing answers that are complete.
    const items = [
        { typ: 'textfield', name: 'First?', presentation: '30|255' },
        { typ: 'pagebreak', name: '', presentation: '' },
        { typ: 'textfield', name: 'Second?', presentation: '30|255' },
    ];
    site.control.changeModule(site.control.findModule(TRIP), { settings: { items, canRepeat: false } });
    await logInAs(app, site);
    const form = await startAnswering(app, site);
    // These serve for both visits to the form, as each use looks the field up again.
    const [first, second] = ['First?', 'Second?'].map((name) => form.getByRole('textbox', { name }));
    await expect(first).toBeVisible();
    await goOffline(app);
    await first.fill('a');
    await next(form);
    await second.fill('b');
    await form.getByRole('button', { name: 'Submit your answers' }).click();
    await expect(form.getByText('All answered')).toBeVisible();
    await form.getByRole('button', { name: 'Back', exact: true }).click();
    const activity = screen(app, 'course-module-index');
    // From here on the answers wait to be sent and are being changed at the same time.
    await activity.getByRole('button', { name: 'Change your answers' }).click();
    await expect(first).toHaveValue('a');
    // Emptied before the connection returns, so that the wait below ends only with a request made
    // after this. Without it, older requests would end the wait at once, and the app might not
    // have had its chance to send anything.
    site.control.forgetRequests();
    await context.setOffline(false);
    await expect.poll(() => site.control.requests().length).toBeGreaterThan(0);
    await next(form);
    await expect(second).toHaveValue('b');
    await form.getByRole('button', { name: 'Previous page' }).click();
    await first.fill('A');
    await next(form);
    await second.fill('B');
    // The new values are typed and the site can be reached, yet neither `a` and `b` nor `A` and
    // `B` may have arrived before the button is clicked.
    expect(await getHandedIn(site, TRIP)).toEqual([]);
    await form.getByRole('button', { name: 'Submit your answers' }).click();
    await expect(form.getByText('Your answers have been sent.')).toBeVisible();
    // Compared exactly: a second attempt with the old answers would fail here as well.
    expect(await getHandedIn(site, TRIP)).toEqual([{ 'First?': 'A', 'Second?': 'B' }]);

    // It may be answered once, and says so.
    await followLink(
        app,
        `${site.url}/mod/feedback/complete.php?id=${site.control.findModule(TRIP)}&gopage=1`,
        form.getByText('You have answered this already.'),
    );
});

test('a link to a page that is not there leads to the questions, and one to a closed questionnaire says so', async ({
    app,
    site,
}) => {
    await logInAs(app, site);
    const id = site.control.findModule(TRIP);
    const form = app.locator('page-addon-mod-feedback-form');
    const address = `${site.url}/mod/feedback/complete.php?id=${id}&gopage=`;
    // There is no page 99, so the link has to end at the first question.
    await followLink(app, `${address}99`, form.getByText('Did you come along?'));
    // `timeclose` counts seconds from 1970, so 1 is long past and the questionnaire is closed.
    const settings = { items: [{ typ: 'textfield', name: 'Why?', presentation: '30|255' }], timeclose: 1 };
    site.control.changeModule(id, { settings });
    await followLink(app, `${address}0`, form.getByText('This questionnaire is not open.'));
    await expect(form.getByRole('button', { name: 'Submit your answers' })).toBeHidden();
});

test('what is typed on a page is still there when the app was stopped, until it is given up', async ({ app, site }) => {
    await offerServices(app);
    await logInAs(app, site);
    await app.reload();
    await expect(screen(app, 'mainmenu')).toBeVisible();
    const form = await startAnswering(app, site);
    await form.getByText('Yes').click();
    await next(form);
    const home = form.getByRole('textbox', { name: 'Where do you live?' });
    await home.fill('In a lighthouse');
    await form.getByRole('combobox', { name: 'Your year' }).selectOption('Year 8');
    // Stored drafts are waited for, since a reload that comes sooner could lose them. Pages count
    // from 0, so this is the second one. `Year 8` is stored as 1, the value of its option.
    await expect.poll(() => getDraft(app, 1)).toEqual(['In a lighthouse', 1]);
    // The reload stands for the app being stopped. `next` was not clicked, so the answers on this
    // page can only come back from the draft.
    await app.reload();
    await expect(screen(app, 'mainmenu')).toBeVisible();
    await startAnswering(app, site);
    await expect(home).toHaveValue('In a lighthouse');
    await expect(form.getByRole('combobox', { name: 'Your year' })).toHaveValue('1');

    // The page before is the one that was open this time.
    await form.getByRole('button', { name: 'Previous page' }).click();
    await form.getByText('No', { exact: true }).click();
    // The value behind `No` is 2. It has to be in the draft of the first page before the app is
    // stopped again.
    await expect.poll(() => getDraft(app, 0)).toContain(2);
    await app.reload();
    await expect(screen(app, 'mainmenu')).toBeVisible();
    await startAnswering(app, site);
    await expect(form.getByRole('radio', { name: 'No', exact: true })).toBeChecked();

    // Giving up drops the change on the page that is open, and no more: the first page goes back
    // to `Yes`, which was sent with `next`, while the lighthouse on the second page stays.
    await form.getByRole('button', { name: 'Back', exact: true }).click();
    await dialog(app).getByRole('button', { name: 'OK' }).click();
    await screen(app, 'course-module-index').getByRole('button', { name: 'Go on answering' }).click();
    await expect(home).toHaveValue('In a lighthouse');
    await form.getByRole('button', { name: 'Previous page' }).click();
    await expect(form.getByRole('radio', { name: 'Yes', exact: true })).toBeChecked();
});

test('nobody is asked about a page that is on its way, and who comes back finds the next one', async ({ app, site }) => {
    await logInAs(app, site);
    const form = await startAnswering(app, site);
    await form.getByText('Yes').click();
    const leave = () => form.getByRole('button', { name: 'Back', exact: true }).click();
    // Leaves the form while the site has not answered yet. No dialog is confirmed here, so a
    // question about unsaved answers would block the next step and fail the test.
    await beforeAnswer(site, 'mod_feedback_process_page', () => next(form), leave);
    await screen(app, 'course-module-index').getByRole('button', { name: 'Go on answering' }).click();
    await expect(form.getByRole('textbox', { name: 'Where do you live?' })).toBeVisible();
});

// The same conflict in two ways: the form stays open while time passes, or it is opened offline
// and the connection returns later.
for (const [how, isOffline] of [
    ['lay open', false],
    ['was opened without a connection', true],
] as const) {
    test(`a page that ${how} does not undo what was answered elsewhere meanwhile`, async ({ app, site, context }) => {
        // Installed before the login, so that the app runs on this clock from then on and ten
        // minutes can be skipped below.
        await app.clock.install();
        await logInAs(app, site);
        const form = await startAnswering(app, site);
        await form.getByText('Yes').click();
        await next(form);
        const home = form.getByRole('textbox', { name: 'Where do you live?' });
        await expect(home).toHaveValue('');
        // Leaving and coming back offline makes the form show what the app has kept, which is
        // older than the answer sent below.
        if (isOffline) {
            await form.getByRole('button', { name: 'Back' }).click();
            await goOffline(app);
            await screen(app, 'course-module-index').getByRole('button', { name: 'Go on answering' }).click();
            await expect(home).toHaveValue('');
        }
        const year = form.getByRole('combobox', { name: 'Your year' });
        // The only answer changed in the app. The address is left alone, so that the two kinds can
        // be told apart after the conflict.
        await year.selectOption('Year 8');

        const feedbackid = await findFeedback(site, TRIP);
        // Page 1 is the second page, and its first item is the question about the address.
        const { items } = (await site.control.act('student', 'mod_feedback_get_page_items', { feedbackid, page: 1 })) as {
            items: { id: number }[];
        };
        // An answer is named by the type and the id of its item: with an id of 12, it would be
        // `textfield_12`.
        const responses = [{ name: `textfield_${items[0].id}`, value: 'On a boat' }];
        // Sent as the same student but past the app, which cannot know of it.
        await site.control.act('student', 'mod_feedback_process_page', { feedbackid, page: 1, responses, goprevious: 1 });
        // `10:00` is ten minutes, which pass for the app at once.
        await (isOffline ? context.setOffline(false) : app.clock.fastForward('10:00'));
        await next(form);
        await expect(dialog(app)).toContainText('Newer answers were given elsewhere.');
        await dialog(app).getByRole('button', { name: 'OK' }).click();
        // The answer from elsewhere wins where nothing was changed here, and the year chosen here
        // stays, with 1 for `Year 8`.
        await expect(home).toHaveValue('On a boat');
        await expect(year).toHaveValue('1');
        // The conflict is settled, so the same click now has to lead on to the next page.
        await next(form);
        await expect(home).toBeHidden();
    });
}

test('who has answered without a name sees what everybody did, as charts that can be read too', async ({ app, site }) => {
    await logInAs(app, site);
    const form = app.locator('page-addon-mod-feedback-form');
    const id = site.control.findModule(COURSE);
    await followLink(app, `${site.url}/mod/feedback/complete.php?id=${id}&gopage=0`, form.getByText('Just right'));
    await form.getByText('Just right').click();
    await form.getByText('Trips').click();
    await form.getByRole('button', { name: 'Submit your answers' }).click();
    await form.getByRole('button', { name: 'See what everybody answered' }).click();
    const activity = screen(app, 'course-module-index');
    await expect(activity.getByRole('tab', { name: 'Analysis', selected: true })).toBeVisible();
    // The pattern fixes the layout but not the count. `(2) Just right (40.00 %): 4` would match,
    // while a share of 45.00 % would not, as it has to be a multiple of ten.
    await expect(activity.getByRole('listitem').filter({ hasText: /\(2\) Just right \(\d0\.00 %\): \d/ })).toBeVisible();
    await activity.getByRole('combobox', { name: 'Visible groups' }).selectOption('Afternoon group');
    await expect(activity.getByText('There are insufficient responses for this group')).toBeVisible();
    await activity.getByRole('tab', { name: 'Overview' }).click();
    await expect(activity.getByText('You have answered this already.')).toBeVisible();
});

test('a teacher sees who of 2,000 people has answered, and what, and who has not yet', async ({ app, site }) => {
    await logInAs(app, site, 'teacher');
    const activity = await openActivity(app, site, 'What visitors say');
    await activity.getByText('Who has not answered').click();
    const missing = app.locator('page-addon-mod-feedback-nonrespondents');
    // Together with the 200 answers checked below, this makes up the 2,000 people.
    await expect(missing.getByText('Have not answered yet: 1800')).toBeVisible();
    await expect(missing.locator('ion-item').first()).toContainText('Started');
    const last = missing.getByText('Visitor 111', { exact: true });
    // The last name need not be in the list from the start. Each round scrolls to the end as it is
    // then and waits just one second, so that the next round can scroll further.
    await expect(async () => {
        await missing.locator('ion-item').last().scrollIntoViewIfNeeded();
        await expect(last).toBeAttached({ timeout: 1000 });
    }).toPass();
    await missing.getByRole('button', { name: 'Back' }).click();

    await activity.getByText('Who has answered').click();
    const list = app.locator('page-addon-mod-feedback-respondents');
    await expect(list.getByText('Answers: 200')).toBeVisible();
    // Without `exact`, `Visitor 100` would match too.
    await list.getByText('Visitor 10', { exact: true }).click();
    await expect(app.locator('page-addon-mod-feedback-attempt')).toContainText('Would you come again?');
});

test('links lead to the pages of a questionnaire', async ({ app, site }) => {
    await logInAs(app, site, 'teacher');
    const id = site.control.findModule(TRIP);
    const open = (path: string, target: Locator) => followLink(app, `${site.url}/mod/feedback/${path}`, target);
    // The average, like the 16 answers below, comes from the demo data and changes with it.
    await open(`analysis.php?id=${id}`, screen(app, 'course-module-index').getByText('Average: 3.47'));
    await open(`show_entries.php?id=${id}`, app.locator('page-addon-mod-feedback-respondents').getByText('Answers: 16'));
    await open(`show_nonrespondents.php?id=${id}`, app.locator('page-addon-mod-feedback-nonrespondents ion-item').first());
    await open(`print.php?id=${id}`, app.getByText('What should we do better?'));
    const { attempts } = (await site.control.act('teacher', 'mod_feedback_get_responses_analysis', {
        feedbackid: await findFeedback(site, TRIP),
    })) as { attempts: (Attempt & { id: number })[] };
    // The id of an attempt is known only at run time, so one is picked from what the site returns,
    // and its name tells whether the link led to the right person.
    const attempt = app.locator('page-addon-mod-feedback-attempt ion-title', { hasText: attempts[3].fullname });
    await open(`show_entries.php?id=${id}&showcompleted=${attempts[3].id}`, attempt);
});
