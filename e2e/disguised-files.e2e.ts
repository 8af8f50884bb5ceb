// Files of a fellow pupil, who can write a post and hand something in, behind addresses that look like those of others.
import type { Page } from '@playwright/test';

import { buildPackage, choice } from '../demo-site/h5p/packages.ts';
import type { RunningDemoSite } from '../demo-site/server.ts';
import { offerServices } from './services.ts';
import { expect, followLink, logInAs, openActivity, packagesPlay, test, type DemoAccount, useWifi } from './support.ts';

interface Filepool {
    getFileStateByUrl(file: { siteId: string; url: string }): Promise<string>;
}

test.use(packagesPlay);

/** Reads a post with this text. */
async function read(app: Page, site: RunningDemoSite, html: string, reader: DemoAccount): Promise<void> {
    // The message carries the marker that is registered here with the HTML. "Nice?" stands outside
    // the marker, so followLink has a text to wait for whatever becomes of the HTML.
    site.control.leaveUncleaned('DISGUISED', html);
    const [{ id: forumid }] = (await site.control.act('teacher', 'mod_forum_get_forums_by_courses')) as { id: number }[];
    const post = { forumid, subject: 'Look', message: 'DISGUISED Nice?' };
    const { discussionid } = (await site.control.act('teacher', 'mod_forum_add_discussion', post)) as { discussionid: number };
    await offerServices(app);
    await app.reload();
    await logInAs(app, site, reader);
    await followLink(app, `${site.url}/mod/forum/discuss.php?d=${discussionid}`, app.getByText('Nice?'));
}

/** What can be read in the page and all its frames. */
const readFrames = async (app: Page) =>
    (
        await Promise.all(
            app.frames().map((frame) =>
                frame
                    .locator('body')
                    .innerText()
                    .catch(() => ''),
            ),
        )
    ).join(' ');

test('a package in a post brings no programs into those of the site', async ({ app, site }) => {
    // The package brings its own kit.js, which writes "Forged" into whichever page loads it. That
    // word is how the test recognises the script later on.
    const more = { 'Demo.Kit-1.0/kit.js': 'addEventListener("load", () => document.body.append("Forged"));' };
    const forged = buildPackage('Forged', ['Demo.Choice'], choice('?', { Yes: true }), { kitPatch: 99, more });
    const own = site.control.addFile('A forum', 'mod_forum/post/7/quiz.h5p', forged);
    const picture = site.control.addFile('A forum', 'mod_forum/post/7/last.png');
    // The first address names the other place in its query alone. In the second, $& puts the
    // matched part back: 57/mod_forum becomes 1/core_h5p/export/../../../57/mod_forum, which
    // resolves to the same file. The picture has to stay last, because its arrival tells that the
    // two before it have had their turn.
    const sources = [
        `${own}?x=/pluginfile.php/1/core_h5p/export/quiz.h5p`,
        own.replace(/\d+\/mod_forum/, '1/core_h5p/export/../../../$&'),
        picture,
    ];
    await useWifi(app.context());
    await read(app, site, sources.map((source) => `<img src="${source}" alt="">`).join(''), 'student');
    // They are fetched one after the other.
    await expect
        .poll(
            () =>
                app.evaluate((url) => {
                    const siteId = getSiteId();

                    return findService<Filepool>('getFileStateByUrl').getFileStateByUrl({ siteId, url });
                }, picture),
            { intervals: [1000] },
        )
        .toBe('downloaded');

    // This exercise belongs to the site, so a kit.js kept from the forged package would show
    // itself here.
    await openActivity(app, site, 'What pulls the water?');
    // Waiting for either text ends the poll in the bad case too, and the next line then tells the
    // two apart. Frames that cannot be read count as empty text.
    await expect.poll(() => readFrames(app)).toMatch(/Forged|The moon/);
    expect(await readFrames(app)).not.toContain('Forged');
});

test('a handed-in page reads no work of others', async ({ app, site }) => {
    const assignment = 'A letter to the harbour master';
    // Both files lie in the same area, the essay under 72 and the page under 71, so the relative
    // paths in the script differ in how far up they climb.
    const area = 'assignsubmission_file/submission_files';
    site.control.addFile(assignment, `${area}/72/essay.txt`, 'Secret');
    // The script needs type="module" for its top-level await. Refused and failed requests both
    // become empty text, so "Read: " is written in either case, once the four answers are in.
    const page = site.control.addFile(
        assignment,
        `${area}/71/sketch.html`,
        `<!doctype html><p>A sketch.</p><script type="module">
            const found = await Promise.all(['../72/essay.txt', '../../72/essay.txt', '/72/essay.txt', '72/essay.txt'].map((url) =>
                fetch(url).then((answer) => (answer.ok ? answer.text() : ''), () => '')));
            document.body.append('Read: ' + found.filter((text) => text.startsWith('Secret')).join() + '.');
        </script>`,
    );
    // The detour turns /71/sketch.html into /x/../71/sketch.html, which resolves to the same file
    // although the text of the address differs.
    await read(app, site, `<a href="${page.replace('/71/', '/x/../71/')}">Sketch</a>`, 'teacher');
    await app.getByRole('link', { name: 'Sketch' }).click();
    // Waiting for the prefix makes sure that the script has finished. A full stop right after it
    // then means that no address gave the essay.
    await expect.poll(() => readFrames(app)).toContain('Read: ');
    expect(await readFrames(app)).toContain('Read: .');
});
