// What a student handed in is on the site as it was chosen, whatever is changed beside it, and wherever.
import type { Page } from '@playwright/test';

import { addFile, dialog, expect, goOffline, logInAs, openActivity, screen, test, UNSENT, useHere } from './support.ts';

const name = 'A letter to the harbour master';

interface Assignments {
    courses: { assignments: { id: number; cmid: number }[] }[];
}

interface Status {
    lastattempt: {
        submission: { plugins: { fileareas?: { files: { filepath: string; filename: string; fileurl: string }[] }[] }[] };
    };
}

/**
 * The locator passes over hidden pages, so the file goes into the form on top even when another
 * form lies beneath it.
 */
const addText = (app: Page, name: string, content: string) =>
    addFile(app.locator('page-addon-mod-assign-edit:not(.ion-page-hidden)'), name, { buffer: Buffer.from(content) });

test('handed-in files stay as they are through five changes: their folders, their names, and the corrected one', async ({
    app,
    site,
    context,
}) => {
    const { control } = site;
    const cmid = control.findModule(name);
    const rules = control.findAddress(name);
    control.changeModule(cmid, {
        settings: { drafts: false, statement: `<p>My own work, as in <a href="${rules}">the rules</a>.</p>` },
    });
    const { courses } = (await control.act('student', 'mod_assign_get_assignments')) as Assignments;
    // The site takes a submission by the assignment's own id, whereas the control knows the
    // activity by its course module id. The list of all courses is searched for the one that has
    // both.
    const assignid = courses.flatMap(({ assignments }) => assignments).find((assignment) => assignment.cmid === cmid)!.id;
    // This record is the expected state for the whole test, and is changed only after each save
    // that changes files. Two files share the name index.html, so a form that told files apart by
    // name alone would lose one.
    const files: Record<string, string> = { '/essay.txt': 'first', '/a/index.html': 'one', '/b/index.html': 'the other' };
    await control.act('student', 'mod_assign_save_submission', {
        assignmentid: assignid,
        plugindata: { files_filemanager: control.fillDraft('student', files) },
    });

    // Reads back every handed-in file with its content, keyed by folder and name: '/a/' and
    // 'index.html' give '/a/index.html'. The comparison with the record therefore notices a moved,
    // renamed, missing or additional file as well as a changed one.
    const readSite = async () => {
        const status = (await control.act('student', 'mod_assign_get_submission_status', { assignid })) as Status;
        // Plugins without file areas count as empty, as not each kind of submission holds files.
        const areas = status.lastattempt.submission.plugins.flatMap(({ fileareas = [] }) => fileareas);

        return Object.fromEntries(
            areas.flatMap((area) => area.files.map((file) => [file.filepath + file.filename, control.readFile(file.fileurl)])),
        );
    };

    await logInAs(app, site);
    const assignment = await openActivity(app, site, name);
    const form = app.locator('page-addon-mod-assign-edit:not(.ion-page-hidden)');
    // Opens the form and types, but leaves it open, so that files can be changed before save() is
    // called.
    const edit = async (text: string) => {
        await assignment.getByRole('button', { name: 'Edit your work' }).click();
        await form.locator('[contenteditable="true"]').click();
        await app.keyboard.type(text);
    };
    // The statement set above has to be accepted at each save. Waiting until the form is gone
    // keeps the next step from meeting the old one.
    const save = async () => {
        await form.getByRole('checkbox').check();
        await form.getByRole('button', { name: 'Save', exact: true }).click();
        await dialog(app).getByRole('button', { name: 'OK', exact: true }).click();
        await expect(form).toHaveCount(0);
    };

    // Only the text.
    await edit('One. ');
    await save();
    expect(await readSite()).toEqual(files);

    // Removing a file and adding another of the same name in one edit must end with the new
    // content, and not with both or the old one.
    await edit('Two. ');
    await form.getByRole('button', { name: 'Delete: essay.txt' }).click();
    await dialog(app).getByRole('button', { name: 'Delete' }).click();
    await addText(app, 'essay.txt', 'corrected');
    await save();
    files['/essay.txt'] = 'corrected';
    expect(await readSite()).toEqual(files);

    // Once more only text, now that a file has been replaced: the corrected essay must not fall
    // back to 'first'.
    await edit('Three. ');
    await save();
    expect(await readSite()).toEqual(files);

    await goOffline(app);
    await edit('Four. ');
    await addText(app, 'map.txt', 'a map');
    await save();
    await expect(assignment.getByText('Not sent yet')).toBeVisible();
    await context.setOffline(false);
    // The site is read only once nothing is marked as unsent, or it would still show the state
    // before map.txt.
    await expect(assignment.getByText(UNSENT)).toHaveCount(0);
    files['/map.txt'] = 'a map';
    expect(await readSite()).toEqual(files);

    // The app is stopped, and what was begun is there again: a new file, and none in the place of one that was taken away.
    await edit('More. ');
    await addText(app, 'begun.txt', 'begun');
    await form.getByRole('button', { name: 'Delete: map.txt' }).click();
    await dialog(app).getByRole('button', { name: 'Delete' }).click();
    await expect(form.getByText('map.txt')).toHaveCount(0);
    await app.reload();
    await openActivity(app, site, name);
    await assignment.getByRole('button', { name: 'Edit your work' }).click();
    await expect(form.getByText('begun.txt')).toBeVisible();
    await expect(form.getByText('essay.txt')).toBeVisible();
    await expect(form.getByText('map.txt')).toHaveCount(0);
    // Saving what came back after the reload must send both changes: begun.txt is added and
    // map.txt is gone, though neither was saved before the app stopped.
    await save();
    files['/begun.txt'] = 'begun';
    delete files['/map.txt'];
    expect(await readSite()).toEqual(files);

    // The app is started in another tab, and a link in the form leads to a second one, which shows the same and is given up.
    await edit('Five. ');
    await addText(app, 'late.txt', 'late');
    const tab = await context.newPage();
    await tab.goto('/');
    await useHere(tab).click();
    await expect(screen(tab, 'mainmenu')).toBeVisible();
    await tab.close();
    // The link comes from the statement and leads to this same assignment, so a second page of it
    // lies over the form. The form counts as gone because it is hidden.
    await form.getByRole('link', { name: 'the rules' }).click();
    await expect(form).toHaveCount(0);
    await assignment.getByRole('button', { name: 'Edit your work' }).click();
    await expect(form.getByText('late.txt')).toBeVisible();
    await form.getByRole('button', { name: 'Back' }).click();
    await dialog(app).getByRole('button', { name: 'OK', exact: true }).click();
    await assignment.getByRole('button', { name: 'Back' }).click();
    // Giving up the second form must not throw away late.txt, which the first one still holds and
    // then saves.
    await expect(form.getByText('late.txt')).toBeVisible();
    await save();
    files['/late.txt'] = 'late';
    expect(await readSite()).toEqual(files);
});
