// Some sites hand their files to browsers only. What a task is about is there all the same.
import { allKinds } from '../demo-site/quiz/all-kinds.ts';
import { EXAM, openExam, player } from './exams.ts';
import { courseButton, expect, logInAs, screen, test } from './support.ts';

// Holds for every test in this file.
test.use({ habits: 'withholding' });

test('pages and questions say what the site keeps from the app, and lead to it in the browser', async ({
    app,
    context,
    site,
}) => {
    // Both files are added first because the question text needs the addresses that addFile
    // returns.
    const picture = site.control.addFile(EXAM, 'question/questiontext/1/harbour.png');
    const sheet = site.control.addFile(EXAM, 'question/questiontext/1/worksheet.png');
    const places = allKinds.flat().find(({ type }) => type === 'ddimageortext')!;
    const text = `<p>Read <a href="${sheet}">the worksheet</a> and describe: <img src="${picture}" alt="The harbour"></p>`;
    const questions = [[{ type: 'shortanswer', text, right: ['a'] }, places]];
    // Has to be done before the quiz is opened, so that the attempt is made of these two
    // questions.
    site.control.changeModule(site.control.findModule(EXAM), { settings: { questions } });
    await logInAs(app, site);
    await courseButton(app).click();
    await screen(app, 'course-section').getByRole('button', { name: 'Who lives where Page' }).click();
    await expect(screen(app, 'course-unsupported-module')).toContainText('This site does not let the app download files.');

    await openExam(app, site, 'Start the quiz');
    // The alt text stands in the sentence where the picture would be.
    await expect(player(app).getByText('Read the worksheet and describe: The harbour')).toBeVisible();
    // Looks in the site's own list of requests: a file counts once it was answered with status
    // 200.
    const isSaved = (file: string) =>
        site.control
            .requests()
            .some(({ path, status }) => path.startsWith('/pluginfile.php/') && path.endsWith(file) && status === 200);
    for (const [name, file] of [
        ['The harbour', 'harbour.png'],
        ['the worksheet', 'worksheet.png'],
    ]) {
        await player(app).getByRole('link', { name }).click();
        // The click returns before the file has been fetched, so the list is asked repeatedly.
        await expect.poll(() => isSaved(file)).toBe(true);
    }
    await expect(player(app)).toContainText('does not let the app show the picture');
    // Starts listening before the click and is awaited after it; otherwise the new page could open
    // unnoticed.
    const opening = context.waitForEvent('page');
    await player(app).getByRole('link', { name: 'Open in a browser' }).click();
    await (await opening).waitForURL(/mod\/quiz\/view/);
});
