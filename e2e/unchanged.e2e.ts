// Whoever corrects a typo changes a typo: what else the site has of it stays as it is, to the letter.
import type { Locator, Page } from '@playwright/test';

import { WorkshopPhase } from '../src/addon/mod/workshop/constants.ts';
import { WRITTEN_TEXT } from '../src/testing/written-text.ts';
import type { RunningDemoSite } from '../demo-site/server.ts';
import { dialog, expect, followLink, goOffline, logInAs, openActivity, openTab, screen, test } from './support.ts';

type Fields = Record<string, unknown>;
/**
 * A step in the open form, and the fields that must differ on the site afterwards with their new
 * values. An empty object says that nothing may change, and tryForm then expects no question about
 * files either.
 */
type Change = [change: (form: Locator) => Promise<unknown>, changed: Fields];

/**
 * What a case hands to tryForm. The form is opened once for each round, so open has to cope both
 * with the screen after the login and with the one that the last saving left behind.
 */
interface Form {
    /** Opens it from wherever the app is. */
    open(): Promise<Locator>;
    /**
     * The exact name of the button. tryForm also takes its appearance as the sign that the form
     * has loaded.
     */
    save: string;
    /** Who writes, if no learner. */
    user?: 'teacher';
    /** Whether it asks before it sends files. */
    asks?: boolean;
    /** What has to be there once it is saved. */
    shown?: Locator;
    /** What the site has, as it keeps it. */
    read(): Promise<Fields>;
    /** One after the other. */
    changes: Change[];
    /** The function that saves it; absent where only the site can show what was written. */
    savedBy?: string;
    /** Changes the text in place of `writeOn`, and finds it again; the form's editor by default. */
    write?: (form: Locator) => Promise<unknown>;
    find?: (form: Locator) => Locator;
    /** Where the text shows then, if the form cannot open without the site. */
    findShown?: () => Locator;
}

/**
 * The last paragraph gives every case a known spot to write at and to look for, behind all the
 * markup that has to survive.
 */
const TEXT = `${WRITTEN_TEXT}<p>The end</p>`;
/**
 * One character more than TEXT, so equality with it shows that nothing else moved. The replacement
 * hits the first match, so WRITTEN_TEXT must not contain "The end" itself.
 */
const LONGER = TEXT.replace('The end', 'The end!');

/**
 * Waits for the stored text before it types, because keys pressed in an editor that is still empty
 * would be lost or end up in the wrong place. Each call adds one mark: a second one on a saved
 * text gives "The end!!", which tryForm counts on.
 */
const writeOn = async (form: Locator) => {
    const text = form.locator('[contenteditable=true]').last();
    await expect(text).toContainText('The end');
    await text.press('Control+End');
    await text.pressSequentially('!');
};

const findEditor = (form: Locator) => form.locator('[contenteditable=true]').last();

/** Saves a form without a change, and then with one at a time. */
async function tryForm(
    { open, save, asks, shown, read, changes, savedBy, write = writeOn, find = findEditor, findShown }: Form,
    site: RunningDemoSite,
): Promise<void> {
    const submit = async (form: Locator, isChanged: boolean) => {
        await form.getByRole('button', { name: save, exact: true }).click();
        // The question about files is answered only after a change. Without one no click is made
        // here, so a form that asked all the same would stay open and fail the next check.
        if (asks && isChanged) {
            await dialog(form.page()).getByRole('button', { name: 'OK', exact: true }).click();
        }
        await expect(form).toBeHidden();
    };
    // Leaves out what may change along with other fields, so that the rest can be compared whole:
    // a field that is lost or altered in passing fails the test even if no case mentions it.
    const readMain = async () => Object.fromEntries(Object.entries(await read()).filter(([name]) => !sideEffects.includes(name)));
    let expected = await readMain();
    // The first round saves the form untouched, which must leave the data as they were. A failure
    // there points at loading and saving, and not at a change.
    const all: Change[] = [[async () => undefined, {}], ...changes];
    for (const [change, changed] of all) {
        const form = await open();
        await form.getByRole('button', { name: save, exact: true }).waitFor();
        const text = form.locator('[contenteditable=true]');
        // Counting does not wait, so the button had to be there first. A form without a rich
        // editor skips this check.
        if (await text.count()) {
            await expect(text.last()).toBeVisible();
        }
        await change(form);
        await submit(form, !!Object.keys(changed).length);
        if (shown) {
            await expect(shown).toBeVisible();
        }
        // Expectations add up over the rounds. Once the subject of the post is "Two crabs", the
        // round that changes the message expects that subject still, together with LONGER. The
        // comparison is repeated for a while, because the form may close before the site has the
        // data.
        expected = { ...expected, ...changed };
        await expect.poll(readMain, { timeout: 15_000 }).toEqual(expected);
    }
    // The last of the changes has left "The end!" on the site, and write adds one more mark, hence
    // the "The end!!" looked for at the end. A case without savedBy is done at this point.
    if (savedBy) {
        // The site takes it, and then nothing can be read any more.
        const form = await open();
        await write(form);
        // Set after the form is open, since opening it may itself need the site.
        site.control.loseAfter(savedBy);
        await submit(form, true);
        // With nothing to be read from the site, the new text has to come from what the app holds.
        // The old text would show a single mark and fail.
        await expect(findShown ? findShown() : find(await open())).toContainText('The end!!');
    }
}

/**
 * Builds a change that replaces the content of one text box. The label goes into a pattern as it
 * is, so it must not contain characters with a meaning there, and it need only be the beginning of
 * the full label.
 */
const fill = (label: string, text: string) => (form: Locator) =>
    form.getByRole('textbox', { name: new RegExp(`^${label}`) }).fill(text);

/**
 * What a case gets to prepare its content and to read it back. The type given to act and ask is a
 * mere cast: nothing compares it with what the site answers.
 */
interface Scene {
    app: Page;
    site: RunningDemoSite;
    act: <T>(username: string, name: string, params?: Fields) => Promise<T>;
    /** Asks the site for the texts as they are kept. */
    ask: <T>(username: string, name: string, params?: Fields) => Promise<T>;
}

/** What goes with the change of another field, or with any. */
const sideEffects = [
    'charcount',
    'replysubject',
    'timecreated',
    'timemodified',
    'gradeddate',
    'gradefordisplay',
    'gradeoverby',
    'gradinggradeoverby',
    'version',
    'wordcount',
];

/**
 * Some functions answer with the bare list and others wrap it in an object under the same word
 * that their name contains, so both are taken. For "data" that is
 * mod_data_get_databases_by_courses and the property "databases". An unknown name makes this
 * throw.
 */
const findInstance = async ({ ask }: Scene, type: string, wanted: string): Promise<number> => {
    const answer = await ask<Fields | Fields[]>('teacher', `mod_${type}_get_${LISTS[type]}_by_courses`);
    const list = (Array.isArray(answer) ? answer : answer[LISTS[type]]) as { id: number; name: string }[];

    return list.find(({ name }) => name === wanted)!.id;
};
/**
 * A type needs an entry here before findInstance can look for it, or "undefined" would become part
 * of the function name.
 */
const LISTS: Record<string, string> = { forum: 'forums', wiki: 'wikis', data: 'databases', workshop: 'workshops' };

const PEBBLES = 'Explain an idea with pebbles';
const CONFUSED = 'Tell me what you did not understand';
const PLANTS = 'Plants of the shore';

/** Taps a button of an activity, which may be on screen already. */
async function tapInActivity({ app, site }: Scene, activity: string, name: string): Promise<void> {
    const page = screen(app, 'course-module-index');
    // Its buttons may be on their way: opened once more, the activity would cover what they lead to.
    if (!(await page.isVisible())) {
        await openActivity(app, site, activity);
    }
    await page.getByRole('button', { name }).click();
}

/** Opens a work of a workshop as a teacher. */
async function openWork({ app, site }: Scene, workshop: string, title: string): Promise<Locator> {
    // The locator is looked up anew at each use, so after the activity has been opened the click
    // goes to the row on the new screen. Where several works contain the title, the first is
    // taken.
    const row = screen(app, 'course-module-index').locator('addon-mod-workshop-submission', { hasText: title }).first();
    // This answers at once and does not wait for the row.
    if (!(await row.isVisible())) {
        await openActivity(app, site, workshop);
    }
    await row.click();

    return screen(app, 'addon-mod-workshop-submission');
}

/**
 * Assignments come grouped by course, which findInstance cannot read, so the groups are joined
 * before the search. Of two assignments with the same name the first counts, and a missing one
 * makes this throw.
 */
async function findAssignment({ ask }: Scene, wanted: string): Promise<number> {
    const { courses } = await ask<{ courses: { assignments: { id: number; name: string }[] }[] }>(
        'teacher',
        'mod_assign_get_assignments',
    );

    return courses.flatMap(({ assignments }) => assignments).find(({ name }) => name === wanted)!.id;
}

/**
 * Hands in the work that two cases share: in one the learner edits it, in the other a teacher
 * evaluates it. The picture is added second, since its path contains the id that the site gives to
 * the work.
 */
async function handInPebbles(scene: Scene): Promise<number> {
    const workshopid = await findInstance(scene, 'workshop', PEBBLES);
    const work = { workshopid, title: 'Crabs', content: TEXT };
    const { submissionid } = await scene.act<{ submissionid: number }>('student', 'mod_workshop_add_submission', work);
    scene.site.control.addFile(PEBBLES, `mod_workshop/submission_content/${submissionid}/crab.png`);

    return submissionid;
}

/**
 * Creates the page for both wiki cases, which differ in format and content. The attachments belong
 * to the subwiki and not to the page, so the page is read once to learn the id that goes into the
 * path of the picture. The caller has to replace the empty changes.
 */
async function makePage(scene: Scene, contentformat: string, content: string): Promise<Form> {
    const { act, ask, app, site } = scene;
    const wiki = 'All about the harbour';
    const page = { wikiid: await findInstance(scene, 'wiki', wiki), title: 'Crabs', content, contentformat };
    const { pageid } = await act<{ pageid: number }>('student', 'mod_wiki_new_page', page);
    const { subwikiid } = (await ask<{ page: { subwikiid: number } }>('student', 'mod_wiki_get_page_contents', { pageid })).page;
    site.control.addFile(wiki, `mod_wiki/attachments/${subwikiid}/crab.png`);

    return {
        open: async () => {
            const form = screen(app, 'addon-mod-wiki-edit');
            await followLink(app, `${site.url}/mod/wiki/edit.php?pageid=${pageid}`, form);

            return form;
        },
        save: 'Save',
        // The link has opened nothing else.
        shown: screen(app, 'course-module-index')
            .getByText('The end')
            .or(screen(app, 'course-module-index').getByText('Old pier'))
            .last(),
        // Asks for the source of the page, which is what the changes are written against; a
        // rendered page could not be compared with it.
        read: async () =>
            (await ask<{ pagesection: Fields }>('student', 'mod_wiki_get_page_for_editing', { pageid })).pagesection,
        changes: [],
    };
}

/**
 * Each key becomes a part of a test's name, and its function puts the content on the site and
 * returns the form to try. The content goes there by calls and not through the app, so it is known
 * to the letter before any editor has touched it.
 */
const forms: Record<string, (scene: Scene) => Promise<Form>> = {
    'a post': async (scene) => {
        const { app, site, act, ask } = scene;
        const forumid = await findInstance(scene, 'forum', 'What did you find?');
        // The ampersand would come back altered if the app escaped it once too often or too
        // seldom.
        const discussion = { forumid, subject: 'Crabs & co', message: TEXT };
        const { discussionid } = await act<{ discussionid: number }>('student', 'mod_forum_add_discussion', discussion);
        // The call that adds a discussion gives its id, but the path of the picture and the later
        // reading need the id of its first post.
        const { posts } = await ask<{ posts: { id: number }[] }>('student', 'mod_forum_get_discussion_posts', { discussionid });
        const [{ id: postid }] = posts;
        site.control.addFile('What did you find?', `mod_forum/post/${postid}/crab.png`);

        return {
            open: async () => {
                const post = app.locator('page-addon-mod-forum-discussion addon-mod-forum-post').first();
                await followLink(app, `${site.url}/mod/forum/discuss.php?d=${discussionid}`, post);
                await post.getByRole('button', { name: 'Options of the post' }).click();
                await app.getByRole('menuitem', { name: 'Edit' }).click();

                return app.locator('page-addon-mod-forum-edit-post');
            },
            save: 'Save',
            savedBy: 'mod_forum_update_discussion_post',
            findShown: () => app.locator('page-addon-mod-forum-discussion addon-mod-forum-post').first(),
            read: async () => (await ask<{ post: Fields }>('student', 'mod_forum_get_discussion_post', { postid })).post,
            changes: [
                [fill('Subject', 'Two crabs'), { subject: 'Two crabs' }],
                [writeOn, { message: LONGER }],
            ],
        };
    },
    'a page of a wiki': async (scene) => ({
        ...(await makePage(scene, 'html', TEXT)),
        changes: [[writeOn, { content: LONGER }]],
        savedBy: 'mod_wiki_edit_page',
        findShown: () => screen(scene.app, 'course-module-index').locator('addon-mod-wiki-index'),
    }),
    'a page in a markup of its own': async (scene) => {
        // Angle brackets, an ampersand and a final line break are what a rich editor would
        // rewrite. The link to "Old pier" also serves the check after saving, because this text
        // has no "The end" to wait for.
        const source = '== Crabs ==\n\n* //one// & <b>\n* [[Old pier]]\n\n{{@@PLUGINFILE@@/crab.png}}\n';
        // The mark goes behind the final line break, so that break must be kept as well.
        const change = (form: Locator) => form.locator('textarea').fill(`${source}!`);

        // No savedBy is given, so tryForm ends after the rounds of changes for this case.
        return { ...(await makePage(scene, 'creole', source)), changes: [[change, { content: `${source}!` }]] };
    },
    'an event': async ({ app, site, act, ask }) => {
        // A day ahead, the event is among the upcoming ones. The time is taken to the second and
        // not rounded, so a form that works in minutes would be caught if it cut the seconds off
        // on saving.
        const timestart = Math.floor(Date.now() / 1000) + 86400 + 17;
        const values = { _qf__core_calendar_local_event_forms_create: '1', eventtype: 'user', name: 'Crabs & co' };
        // The encoding keeps the ampersands and the markup inside their fields; put together by
        // hand, "Crabs & co" would break the string in two.
        const formdata = new URLSearchParams({
            ...values,
            timestart: String(timestart),
            duration: '2',
            timedurationminutes: '95',
            location: '<b>Pier</b> & more',
            'description[text]': TEXT,
        }).toString();
        const { event } = await act<{ event: { id: number } }>('student', 'core_calendar_submit_create_update_form', {
            formdata,
        });

        return {
            open: async () => {
                // The pattern ignores case and leaves out the rest of the name, so it finds the
                // event both as "Crabs & co" and, in later rounds, as "Two crabs".
                const own = app.locator('page-addon-calendar-index').getByRole('button', { name: /crabs/i });
                await followLink(app, `${site.url}/calendar/view.php?view=upcoming`, own);
                await own.click();
                await screen(app, 'addon-calendar-event').getByRole('button', { name: 'Edit' }).click();

                return screen(app, 'addon-calendar-edit-event');
            },
            save: 'Save',
            savedBy: 'core_calendar_submit_create_update_form',
            read: async () =>
                (await ask<{ event: Fields }>('student', 'core_calendar_get_calendar_event_by_id', { eventid: event.id })).event,
            changes: [
                [fill('Name', 'Two crabs'), { name: 'Two crabs' }],
                [writeOn, { description: LONGER }],
            ],
        };
    },
    'an entry with a field of each kind': async (scene) => {
        const { app, site, act, ask } = scene;
        const databaseid = await findInstance(scene, 'data', PLANTS);
        const { fields } = await ask<{ fields: { id: number; name: string }[] }>('student', 'mod_data_get_fields', {
            databaseid,
        });
        // One draft area for each file: the picture field, the picture inside the long text, and
        // the drawing. The values below refer to them by position.
        const drafts = ['weed.png', 'crab.png', 'drawing.pdf'].map((name) =>
            site.control.fillDraft('student', { [`/${name}`]: name }),
        );
        // Keyed by the name of the field and then by the subfield. Each field of the database
        // needs an entry, or the lookup below throws. Several values are ones that a form may tidy
        // up unasked: "7.5000" and "52.50" end in zeros, the address has no protocol, and the date
        // lies before 1970 and so gives a negative timestamp.
        const values: Record<string, Fields> = {
            Name: { '': 'Crab & <b>co</b>' },
            Picture: { file: drafts[0], alttext: 'A "weed"' },
            Place: { '0': '-33.868820', '1': '7.5000' },
            Zone: { '': 'Lower shore' },
            'Seen in': { '': ['Spring', 'Winter'] },
            'Height (cm)': { '': '52.50' },
            'What it looks like': { '': TEXT, content1: 1, itemid: drafts[1] },
            'More about it': { '0': 'example.org/crab?a=1&b=2' },
            'Found on': { year: 1969, month: 7, day: 20 },
            'Common?': { '': 'Rare' },
            'Good for': { '': ['Birds', 'People'] },
            Drawing: { file: drafts[2] },
        };
        // A field gives as many items as it has subfields: the picture gives two, one for the file
        // and one for its alttext, with the same fieldid. Each value is encoded as JSON on its
        // own, so a plain text arrives in quotes.
        const data = fields.flatMap(({ id, name }) =>
            Object.entries(values[name]).map(([subfield, value]) => ({ fieldid: id, subfield, value: JSON.stringify(value) })),
        );
        const { newentryid: entryid } = await act<{ newentryid: number }>('student', 'mod_data_add_entry', { databaseid, data });

        return {
            open: async () => {
                const form = screen(app, 'addon-mod-data-edit');
                await followLink(app, `${site.url}/mod/data/edit.php?d=${databaseid}&rid=${entryid}`, form);

                return form;
            },
            save: 'Save',
            savedBy: 'mod_data_update_entry',
            read: async () => {
                const answer = await ask<{ entry: { contents: { fieldid: number; files: { filename: string }[] }[] } }>(
                    'student',
                    'mod_data_get_entry',
                    { entryid, returncontents: 1 },
                );
                // Puts the name of the field in place of its id, so that the changes can be
                // written by name, and reduces the files to their names.
                const describe = ({ fieldid, files, ...content }: (typeof answer.entry.contents)[number]) => [
                    fields.find(({ id }) => id === fieldid)!.name,
                    { ...content, files: files.map(({ filename }) => filename) },
                ];

                // The changes of this case describe a changed field in part, by its content, while
                // the untouched fields are still compared whole.
                return Object.fromEntries(answer.entry.contents.map(describe)) as Fields;
            },
            changes: [
                [fill('Name', 'Two crabs'), { Name: expect.objectContaining({ content: 'Two crabs' }) }],
                [writeOn, { 'What it looks like': expect.objectContaining({ content: LONGER, files: ['crab.png'] }) }],
            ],
        };
    },
    'a text handed in': async (scene) => {
        const { app, site, act, ask } = scene;
        const name = 'A letter to the harbour master';
        const assignmentid = await findAssignment(scene, name);
        // The picture inside the text and the letter have separate drafts, as they belong to
        // different parts of the work. A change of the text must leave the letter where it is.
        const plugindata = {
            onlinetext_editor: { text: TEXT, format: 1, itemid: site.control.fillDraft('student', { '/crab.png': 'crab' }) },
            files_filemanager: site.control.fillDraft('student', { '/letter.pdf': 'letter' }),
        };
        await act('student', 'mod_assign_save_submission', { assignmentid, plugindata });

        return {
            open: async () => {
                await tapInActivity(scene, name, 'Edit your work');

                return app.locator('page-addon-mod-assign-edit');
            },
            save: 'Save',
            savedBy: 'mod_assign_save_submission',
            asks: true,
            read: async () => {
                const { lastattempt } = await ask<{ lastattempt: { submission: { plugins: Plugin[] } } }>(
                    'student',
                    'mod_assign_get_submission_status',
                    { assignid: assignmentid },
                );

                return readPlugins(lastattempt.submission.plugins);
            },
            changes: [[writeOn, { onlinetext: [LONGER, 'crab.png'] }]],
        };
    },
    'a work of a workshop': async (scene) => {
        const { app, ask } = scene;
        const submissionid = await handInPebbles(scene);

        return {
            open: async () => {
                await tapInActivity(scene, PEBBLES, 'Change your work');

                return app.locator('page-addon-mod-workshop-edit-submission');
            },
            save: 'Save',
            savedBy: 'mod_workshop_update_submission',
            read: async () =>
                (await ask<{ submission: Fields }>('student', 'mod_workshop_get_submission', { submissionid })).submission,
            changes: [
                [fill('Title', 'Two crabs'), { title: 'Two crabs' }],
                [writeOn, { content: LONGER }],
            ],
        };
    },
    'an assessment': async (scene) => {
        const { app, ask, act } = scene;
        const workshopid = await findInstance(scene, 'workshop', CONFUSED);
        const { assessments } = await ask<{ assessments: { id: number }[] }>('student', 'mod_workshop_get_reviewer_assessments', {
            workshopid,
        });
        const [{ id: assessmentid }] = assessments;
        const readForm = () =>
            ask<{ fields: Entry[]; current: Entry[] }>('student', 'mod_workshop_get_assessment_form_definition', {
                assessmentid,
            });
        // The first comment carries markup characters and an empty line that plain text must keep.
        // The second is there to be replaced, which must not touch the first.
        const comments = ['At the <b>, & where x<y.\n\nTwice.', 'The picture'];
        // Takes over the entries of the form's own definition whose names begin with
        // "dimensionid", and adds the comments counted from zero, as peercomment__idx_0 and
        // peercomment__idx_1.
        await act('student', 'mod_workshop_update_assessment', {
            assessmentid,
            data: [
                ...(await readForm()).fields.filter(({ name }) => name.startsWith('dimensionid')),
                ...comments.map((value, index) => ({ name: `peercomment__idx_${index}`, value })),
                { name: 'nodims', value: '2' },
                { name: 'feedbackauthor', value: TEXT },
            ],
        });
        scene.site.control.addFile(CONFUSED, `mod_workshop/overallfeedback_content/${assessmentid}/crab.png`);

        return {
            open: async () => {
                // After a saving the row may be on screen already, so the activity is opened only
                // if it is not.
                const row = app.locator('addon-mod-workshop-assessment').first();
                if (!(await row.isVisible())) {
                    await openActivity(app, scene.site, CONFUSED);
                }
                await row.click();

                return app.locator('page-addon-mod-workshop-submission');
            },
            save: 'Save your assessment',
            savedBy: 'mod_workshop_update_assessment',
            read: async () => {
                const { assessment } = await ask<{ assessment: Fields }>('student', 'mod_workshop_get_assessment', {
                    assessmentid,
                });
                const { current } = await readForm();

                // The comments are taken from the current values of the form and put beside the
                // fields of the assessment, so that one comparison covers both. Their order
                // counts: the change of the second criterion expects the first comment in its old
                // place.
                return { ...assessment, comments: current.filter(({ name }) => /comment/.test(name)).map(({ value }) => value) };
            },
            changes: [
                [(form) => form.getByLabel('Comment on Criterion 2').fill('The end'), { comments: [comments[0], 'The end'] }],
                [writeOn, { feedbackauthor: LONGER }],
            ],
        };
    },
    'the evaluation of a work': async (scene) => {
        const { site, act, ask } = scene;
        const submissionid = await handInPebbles(scene);
        // What is sent as feedbacktext is read back as feedbackauthor, the name that the change
        // below uses.
        const evaluation = { submissionid, feedbacktext: TEXT, gradeover: '7.5' };
        await act('teacher', 'mod_workshop_evaluate_submission', evaluation);
        // The workshop moves on after the work is handed in and evaluated, so the app meets it in
        // the phase of evaluation.
        site.control.changeModule(site.control.findModule(PEBBLES), { settings: { phase: WorkshopPhase.evaluation } });

        return {
            user: 'teacher',
            // No change of this case touches the title, so the work can be found by it in each
            // round.
            open: () => openWork(scene, PEBBLES, 'Crabs'),
            save: 'Save your evaluation',
            savedBy: 'mod_workshop_evaluate_submission',
            read: async () =>
                (await ask<{ submission: Fields }>('teacher', 'mod_workshop_get_submission', { submissionid })).submission,
            changes: [
                [(form) => form.getByLabel('Let everybody see this work').check(), { published: true }],
                [writeOn, { feedbackauthor: LONGER }],
            ],
        };
    },
    'the evaluation of an assessment': async (scene) => {
        const { app, site, act, ask } = scene;
        const workshopid = await findInstance(scene, 'workshop', CONFUSED);
        const { submissions } = await ask<{ submissions: { id: number; title: string }[] }>(
            'teacher',
            'mod_workshop_get_submissions',
            { workshopid },
        );
        // The case uses the first work and the first assessment that the site already has, and
        // fails here if there is none. The title is needed to find the work on screen.
        const [{ id: submissionid, title }] = submissions;
        const { assessments } = await ask<{ assessments: { id: number }[] }>(
            'teacher',
            'mod_workshop_get_submission_assessments',
            {
                submissionid,
            },
        );
        const [{ id: assessmentid }] = assessments;
        // The weight of 2 and the grade with a decimal would show a form that puts its own
        // defaults in their place. Here feedbacktext is read back as feedbackreviewer.
        const evaluation = { assessmentid, feedbacktext: TEXT, weight: 2, gradinggradeover: '7.5' };
        await act('teacher', 'mod_workshop_evaluate_assessment', evaluation);
        site.control.changeModule(site.control.findModule(CONFUSED), { settings: { phase: WorkshopPhase.evaluation } });

        return {
            user: 'teacher',
            open: async () => {
                // The row lies on the screen of the work, one level below the activity, so
                // openWork has to come first unless that screen is still open.
                const row = screen(app, 'addon-mod-workshop-submission').locator('addon-mod-workshop-assessment').first();
                if (!(await row.isVisible())) {
                    await openWork(scene, CONFUSED, title);
                }
                await row.click();

                return app.locator('page-addon-mod-workshop-assessment');
            },
            save: 'Save your evaluation',
            savedBy: 'mod_workshop_evaluate_assessment',
            read: async () =>
                (await ask<{ assessment: Fields }>('teacher', 'mod_workshop_get_assessment', { assessmentid })).assessment,
            changes: [
                [(form) => form.getByLabel('Weight of this assessment').selectOption('3'), { weight: 3 }],
                [writeOn, { feedbackreviewer: LONGER }],
            ],
        };
    },
    'a grade with its comment': async (scene) => {
        const { app, site, act, ask } = scene;
        const name = 'Sketches of a stone';
        const assignmentid = await findAssignment(scene, name);
        const { assignments } = await ask<{ assignments: { submissions: { userid: number }[] }[] }>(
            'teacher',
            'mod_assign_get_submissions',
            { assignmentids: [assignmentid] },
        );
        const [{ userid }] = assignments[0].submissions;
        // The list of works is searched by the learner's name, but the submissions tell just the
        // id.
        const { fullname } = (
            await ask<{ fullname: string }[]>('teacher', 'core_user_get_users_by_field', {
                field: 'id',
                values: [String(userid)],
            })
        )[0];
        const form = new URLSearchParams({ grade: '11.25', 'assignfeedbackcomments_editor[text]': TEXT });
        // Encoded twice: the fields become a query string, and that string as a whole becomes
        // JSON.
        const grading = { assignmentid, userid, jsonformdata: JSON.stringify(form.toString()) };
        await act('teacher', 'mod_assign_submit_grading_form', grading);
        const readFeedback = async () =>
            (
                await ask<{ feedback: { grade: { id: number; grade: string }; plugins: Plugin[] } }>(
                    'teacher',
                    'mod_assign_get_submission_status',
                    { assignid: assignmentid, userid },
                )
            ).feedback;
        // The path of the picture needs the id of the grade, which is asked for after the grading
        // above.
        site.control.addFile(name, `assignfeedback_comments/feedback/${(await readFeedback()).grade.id}/crab.png`);
        // The comment is edited in a window of its own. This "Done" closes that window and hands
        // the text to the review; what sends it to the site is the "Done" of the review, which
        // submit presses.
        const comment = async (review: Locator) => {
            await review.locator('addon-mod-assign-feedback-comments').getByRole('button', { name: 'Edit' }).click();
            const modal = app.locator('page-addon-mod-assign-edit-feedback-modal');
            await writeOn(modal);
            await modal.getByRole('button', { name: 'Done', exact: true }).click();
        };

        return {
            user: 'teacher',
            open: async () => {
                const row = app.locator('page-addon-mod-assign-submission-list ion-item', { hasText: fullname });
                if (!(await row.isVisible())) {
                    const page = await openActivity(app, site, name);
                    await page.getByRole('button', { name: 'Submitted' }).click();
                }
                await row.click();
                const review = app.locator('page-addon-mod-assign-submission-review');
                await review.getByRole('tab', { name: 'Grade', exact: true }).click();
                // The tab may be chosen before its content has loaded, so the field for the grade
                // is waited for.
                await expect(review.getByLabel('Grade, from 0 to 20')).toBeVisible();

                return review;
            },
            save: 'Done',
            savedBy: 'mod_assign_submit_grading_form',
            write: comment,
            // The review shows the comment as formatted text and not in an editor, so the default
            // way to find it does not fit.
            find: (review) => review.locator('addon-mod-assign-feedback-comments core-format-text'),
            read: async () => {
                const { grade, plugins } = await readFeedback();

                // As a number the grade compares equal however many decimals the site writes:
                // "12.00" and "12" are both 12.
                return { grade: Number(grade.grade), ...readPlugins(plugins) };
            },
            changes: [
                [(review) => review.getByLabel('Grade, from 0 to 20').fill('12'), { grade: 12 }],
                [comment, { comments: [LONGER, 'crab.png'] }],
            ],
        };
    },
};

interface Entry {
    name: string;
    value: string;
}

interface Plugin {
    type: string;
    editorfields?: { text: string }[];
    fileareas?: { files: { filename: string }[] }[];
}

/**
 * Makes one list per plugin, first its texts and then the names of its files, as in onlinetext:
 * [TEXT, "crab.png"]. A plugin without texts or files adds nothing for them, so a lost picture
 * shows as a shorter list.
 */
const readPlugins = (plugins: Plugin[]): Fields =>
    Object.fromEntries(
        plugins.map(({ type, editorfields = [], fileareas = [] }) => [
            type,
            [...editorfields.map(({ text }) => text), ...fileareas.flatMap(({ files }) => files.map(({ filename }) => filename))],
        ]),
    );

for (const [name, prepare] of Object.entries(forms)) {
    test(`${name} keeps what nobody changes`, async ({ app, site }) => {
        const act = async <T>(username: string, method: string, params: Fields = {}) =>
            (await site.control.act(username, method, params)) as T;
        const ask = async <T>(username: string, method: string, params: Fields = {}) =>
            (await site.control.readStored(username, method, params)) as T;
        // The content is on the site before the login, so the app cannot have kept an older state
        // of it.
        const form = await prepare({ app, site, act, ask });
        await logInAs(app, site, form.user);
        await tryForm(form, site);
    });
}

// What the user ticks or unticks has to be applied to the places that the site has at that moment,
// and not to those that were on screen. Sending the whole list from the screen would undo what was
// booked elsewhere.
test('a choice with several answers keeps the place that was booked elsewhere meanwhile, also offline', async ({
    app,
    site,
    context,
}) => {
    const name = 'A choice';
    const module = site.control.findModule(name);
    site.control.changeModule(module, { settings: { allowupdate: true, places: 9 } });
    const all = (await site.control.act('student', 'mod_choice_get_choices_by_courses')) as {
        choices: { id: number; coursemodule: number }[];
    };
    // The site control knows the activity by its module, while the calls want the id of the choice
    // itself.
    const choiceid = all.choices.find(({ coursemodule }) => coursemodule === module)!.id;
    const readOptions = async () => {
        const answer = await site.control.readStored('student', 'mod_choice_get_choice_options', { choiceid });

        return (answer as { options: { id: number; text: string; checked: boolean }[] }).options;
    };
    // Replaces the learner's whole booking, as another device would do: an option that is not
    // named is given up.
    const bookElsewhere = async (...wanted: string[]) => {
        const responses = (await readOptions()).filter(({ text }) => wanted.includes(text)).map(({ id }) => id);
        await site.control.act('student', 'mod_choice_submit_choice_response', { choiceid, responses });
    };
    // The names come in the order in which the site lists its options, and wanted has to follow
    // that order, not the order of the clicks.
    const expectBooked = (...wanted: string[]) =>
        expect
            .poll(async () => (await readOptions()).filter(({ checked }) => checked).map(({ text }) => text), { timeout: 15_000 })
            .toEqual(wanted);

    await bookElsewhere('Boots');
    await logInAs(app, site);
    const page = await openActivity(app, site, name);
    const option = (text: string) => page.getByRole('checkbox', { name: text });
    const save = page.getByRole('button', { name: 'Save my choice' });
    await expect(option('Boots')).toBeChecked();
    await expect(save).toBeDisabled();

    // The page still knows of Boots alone. It adds Sandals while Bare feet came from elsewhere, so
    // all three must be booked in the end.
    await bookElsewhere('Boots', 'Bare feet');
    await option('Sandals').check();
    await save.click();
    await expectBooked('Boots', 'Sandals', 'Bare feet');
    await expect(option('Bare feet')).toBeChecked();

    await goOffline(app);
    await option('Boots').uncheck();
    await save.click();
    await expect(page.getByText('still on this device')).toBeVisible();
    // Offline the user has given up Boots. Elsewhere Sandals are dropped and "Nothing of this" is
    // added. Merged, Boots goes although it was booked again, and Sandals must not come back just
    // because the page still had them ticked.
    await bookElsewhere('Boots', 'Bare feet', 'Nothing of this');
    await context.setOffline(false);
    await expectBooked('Bare feet', 'Nothing of this');
});

// Both screens go through the same steps. The states tell what one switch stands for: for the
// messages it covers being logged in and logged off together, for the notifications one of the
// two.
for (const { about, method, group, way, states } of [
    {
        about: 'Notifications',
        method: 'core_message_get_user_notification_preferences',
        group: 'Subscribed forum posts',
        way: 'While logged in',
        states: ['loggedin'],
    },
    {
        about: 'Messages',
        method: 'core_message_get_user_message_preferences',
        group: 'Tell me',
        way: 'Mobile',
        states: ['loggedin', 'loggedoff'],
    },
]) {
    test(`the settings of ${about.toLowerCase()} keep what was switched elsewhere meanwhile`, async ({ app, site }) => {
        const readSettings = async () => (await site.control.readStored('student', method)) as Settings;
        await logInAs(app, site);
        await openTab(app, 'More');
        await app.getByText('Preferences', { exact: true }).click();
        const before = await readSettings();
        await screen(app, 'site-preferences').getByText(about).click();
        const page = app.locator(`page-addon-${about.toLowerCase()}-settings`);
        const choice = page.getByRole('group', { name: group }).getByRole('switch', { name: way });
        await expect(choice).toBeChecked();
        // Merely opening the settings must not write anything to the site.
        expect(await readSettings()).toEqual(before);

        // The switch on screen has to belong to the first notification of the first component,
        // since that is the one changed elsewhere and checked below.
        const [{ preferencekey }] = before.preferences.components[0].notifications;
        const preferences = ['loggedin', 'loggedoff'].map((state) => ({
            type: `${preferencekey}_${state}`,
            value: 'email,airnotifier',
        }));
        // Happens while the settings are open, so the page does not know that email is now chosen
        // as well.
        await site.control.act('student', 'core_user_update_user_preferences', { preferences });
        // Starts from what the site has after the change elsewhere and takes out airnotifier
        // alone, in the states that the switch covers. A page that sent its own older list would
        // lose email and fail the comparison.
        const expected = await readSettings();
        for (const state of states as ('loggedin' | 'loggedoff')[]) {
            const { processors } = expected.preferences.components[0].notifications[0];
            processors.find(({ name }) => name === 'airnotifier')![state].checked = false;
        }
        await choice.click();
        await expect.poll(readSettings, { timeout: 15_000 }).toEqual(expected);
    });
}

type Way = { name: string } & Record<'loggedin' | 'loggedoff', { checked: boolean }>;

/**
 * Just the part that the test reaches into. The comparisons cover the whole answer, including what
 * is not typed here.
 */
interface Settings {
    preferences: { components: { notifications: { preferencekey: string; processors: Way[] }[] }[] };
}
