// What a pupil hands in may be a page with a program. On the site, that would do whatever its reader may do there.
import type { Locator, Page } from '@playwright/test';

import type { RunningDemoSite } from '../demo-site/server.ts';
import { expect, fillDevice, logInAs, openActivity, packagesPlay, screen, test } from './support.ts';

test.use(packagesPlay);

const page = '<!doctype html><title>A sketch</title><p>A sketch</p>';

/** Has a pupil hand in a page, and gives its address. */
async function handIn({ control }: RunningDemoSite, content = page): Promise<string> {
    const cmid = control.findModule('A letter to the harbour master');
    // The limit of 20,000,000 bytes leaves room for the largest page handed in here, which is
    // padded with 15,000,000 spaces.
    control.changeModule(cmid, { settings: { drafts: false, maxbytes: 20_000_000 } });
    const { courses } = (await control.act('student', 'mod_assign_get_assignments')) as {
        courses: { assignments: { id: number; cmid: number }[] }[];
    };
    // An assignment goes by two numbers: the cmid of its module in the course, which is known
    // here, and its own id, which the calls below ask for.
    const assignid = courses.flatMap(({ assignments }) => assignments).find((assignment) => assignment.cmid === cmid)!.id;
    // The file goes into a draft area of the student first, and what fillDraft returns is handed
    // over as the files of the submission.
    await control.act('student', 'mod_assign_save_submission', {
        assignmentid: assignid,
        plugindata: { files_filemanager: control.fillDraft('student', { '/sketch.html': content }) },
    });
    // The address of the file is set by the site, so it is asked for after the work has been
    // saved.
    const status = (await control.act('student', 'mod_assign_get_submission_status', { assignid })) as {
        lastattempt: { submission: { plugins: { fileareas?: { files: { fileurl: string }[] }[] }[] } };
    };
    // A plugin without file areas, such as one for text, counts as an empty list and adds nothing.
    const files = status.lastattempt.submission.plugins.flatMap(({ fileareas = [] }) => fileareas.flatMap((area) => area.files));

    // Turns the address meant for web services into the one that a link on the site has:
    // '/webservice/pluginfile.php/7/a.html' becomes '/pluginfile.php/7/a.html'.
    return files[0].fileurl.replace('/webservice/', '/');
}

/** Has the pupil answer in a discussion, and opens it. */
async function openPost(app: Page, site: RunningDemoSite, message: string) {
    const { control } = site;
    const forums = (await control.act('student', 'mod_forum_get_forums_by_courses')) as { id: number; name: string }[];
    const forumid = forums.find(({ name }) => name === 'What did you find?')!.id;
    const { discussions } = (await control.act('student', 'mod_forum_get_forum_discussions', { forumid })) as {
        discussions: { discussion: number; name: string }[];
    };
    const discussionid = discussions.find(({ name }) => name === 'A crab without a shell')!.discussion;
    const { posts } = (await control.act('student', 'mod_forum_get_discussion_posts', { discussionid })) as {
        posts: { id: number }[];
    };
    // The answer hangs below the first post listed. It is sent before the app opens the forum, so
    // it is there when the discussion is loaded.
    await control.act('student', 'mod_forum_add_discussion_post', { postid: posts[0].id, subject: 'Mine', message });

    const forum = await openActivity(app, site, 'What did you find?');
    await forum.locator('addon-mod-forum-index ion-item', { hasText: 'A crab without a shell' }).click();

    // The post is found by these words, so each message passed in has to contain them.
    return app.locator('page-addon-mod-forum-discussion addon-mod-forum-post', { hasText: 'My sketch' });
}

test('a page that a pupil handed in is shown in the app, whatever a link to it says', async ({ app, site, context }) => {
    const address = await handIn(site);
    const { userprivateaccesskey: key } = (await site.control.act('student', 'core_webservice_get_site_info')) as {
        userprivateaccesskey: string;
    };
    // With the pupil's key in its path the address brings its own access, whoever follows it.
    const keyed = address.replace('/pluginfile.php', `/tokenpluginfile.php/${key}`);
    // Five ways to write the address of one file. In Escaped, %70 stands for the letter p, so a
    // search for '/pluginfile' in the text finds nothing; the last two add a query that looks like
    // another page of the site.
    const links = {
        Plain: address,
        Keyed: keyed,
        Escaped: address.replace('/pluginfile', '/%70luginfile'),
        Wiki: `${address}?/mod/wiki/create.php&swid=999999`,
        Grade: `${address}?/mod/quiz/grade.php&id=1&userid=1`,
    };
    await logInAs(app, site, 'teacher');
    const list = Object.entries(links).map(([name, url]) => `<p><a href="${url}">${name}</a></p>`);
    const post = await openPost(app, site, `<p>My sketch</p>${list.join('')}<iframe src="${keyed}"></iframe>`);
    const viewer = screen(app, 'viewer-iframe');
    // The message has no link called sketch.html, only a frame with that file. The app is expected
    // to offer a link in its place.
    for (const name of [...Object.keys(links), 'sketch.html']) {
        await post.getByRole('link', { name }).click();
        await expect(viewer.locator('iframe')).toBeVisible();
        await viewer.getByRole('button', { name: 'Back' }).click();
        // The next turn must not find the viewer of the link before it.
        await expect(viewer).toHaveCount(0);
    }
    // None of the links may have opened a window or tab of its own.
    expect(context.pages()).toEqual([app]);
});

test(
    'where the device has no room for such a page, the browser saves it',
    { tag: '@chromium' },
    async ({ app, site, context }) => {
        // The spaces change nothing that is shown, but make the page about 15 MB large.
        const address = await handIn(site, page + ' '.repeat(15_000_000));
        await logInAs(app, site, 'teacher');
        const post = await openPost(app, site, `<p>My sketch: <a href="${address}">here</a></p>`);
        // Filled only when the post is already open, so that the lack of room meets the page and
        // not the login.
        await fillDevice(app);
        // The wait is set up before the tap, as the event could otherwise pass unnoticed.
        const saved = context.waitForEvent('download');
        await post.getByRole('link', { name: 'here' }).click();
        expect((await saved).suggestedFilename()).toBe('sketch.html');
    },
);

test('a document of another site of this kind is shown at its address', async ({ app, site, context }) => {
    // The path has the same form as that of the school's own files; only the host tells them
    // apart.
    const address = 'https://ministry.example/pluginfile.php/5/mod_resource/content/0/plan.txt';
    // Set on the context and not on the app's page, because the document opens in a new page,
    // which must get this answer too.
    await context.route(address, (route) => route.fulfill({ body: 'The plan' }));
    await logInAs(app, site, 'teacher');
    const post = await openPost(app, site, `<p>My sketch, and <a href="${address}">the plan</a></p>`);
    const opening = context.waitForEvent('page');
    await post.getByRole('link', { name: 'the plan' }).click();
    await expect((await opening).getByText('The plan')).toBeVisible();
});

test('a page that a pupil handed in does not fill the screen, where it could look like the app', async ({ app, site }) => {
    // Asks two frames down, in the document itself. The right to fill the screen has to be passed
    // on by each frame above it, so the answer there covers the whole chain.
    const mayFillScreen = (shown: Locator) =>
        shown
            .locator('core-iframe iframe')
            .contentFrame()
            .locator('iframe')
            .contentFrame()
            .locator('body')
            .evaluate(() => document.fullscreenEnabled);
    const address = await handIn(site);
    await logInAs(app, site, 'teacher');
    // The contrast that gives the check below its meaning: the browser does grant the full screen
    // to an activity, so a refusal comes from how the handed-in page is framed.
    expect(await mayFillScreen(await openActivity(app, site, 'A little website'))).toBe(true);

    const post = await openPost(app, site, `<p>My sketch: <a href="${address}">here</a></p>`);
    await post.getByRole('link', { name: 'here' }).click();
    expect(await mayFillScreen(screen(app, 'viewer-iframe'))).toBe(false);
});
