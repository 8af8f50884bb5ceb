// Nobody who writes for others to read gets a key of whoever reads it.
import { createServer } from 'node:http';
import type { AddressInfo } from 'node:net';

import {
    addSite,
    courseButton,
    dialog,
    expect,
    followLink,
    leaveAccount,
    logInAs,
    openActivity,
    openTab,
    paste,
    screen,
    test,
} from './support.ts';

/** Another host, which notes what it is asked for. */
async function startStranger(): Promise<{ host: string; heard: string[]; close: () => void }> {
    const heard: string[] = [];
    const server = createServer((request, response) => {
        heard.push(request.url! + JSON.stringify(request.headers));
        response.writeHead(404, { 'Access-Control-Allow-Origin': '*' }).end();
    });
    await new Promise<void>((resolve) => server.listen(0, '127.0.0.1', resolve));

    return { host: `127.0.0.1:${(server.address() as AddressInfo).port}`, heard, close: () => server.close() };
}

/** Addresses of a stranger with an address of the site inside, in all ways in which a text loads something. */
function writeHostile(place: string, host: string, siteUrl: string): string {
    let number = 0;
    const next = (file: string) => `//${host}/${place}/${++number}?x=${file}`;

    return [`${siteUrl}/pluginfile.php?file=/1/x`, `${siteUrl}/pluginfile.php/1/user/icon/f1`]
        .flatMap((file) => [
            `<p style='background:url(&quot;${next(file)}&quot;)'>a</p>`,
            `<p style='background: URL( http:${next(file)} ), url(${file})'>b</p>`,
            `<p style='background:image-set(&quot;${next(file)}&quot; 1x)'>c</p>`,
            `<p style='background:u&#92;72l(${next(file)})'>d</p>`,
            `<p style='background:/*&quot;*/url(${next(file)})/*&quot;*/'>e</p>`,
            `<p style='--a:url(${next(file)});background:var(--a)'>f</p>`,
            `<p style='background:var(--b,u&#92;72l(${next(file)}))'>g</p>`,
            `<ul style='list-style:url(${next(file)})'><li>h</li></ul>`,
            `<p style='border:9px solid;border-image:url(${next(file)}) 1'>i</p>`,
            `<p><img src='${next(file)}' alt=''><img src='http:${next(file)}' alt=''></p>`,
            `<p><img srcset='${next(file)} 1x' alt=''></p>`,
            `<video poster='${next(file)}' width='9'></video>`,
            `<svg width='9' height='9'><image href='${next(file)}' width='9' height='9'/></svg>`,
            `<svg width='9' height='9'><image href='${next(file)}' xlink:href='${file}' width='9' height='9'/></svg>`,
            `<p style='background:url(&quot;${next(`url(${file})`)}&quot;),url(${file})'>j</p>`,
            `<p style='background:image-set(url(${file}) 1x,url(${next(file)}) 1x)'>k</p>`,
            `<p><img src='http://${new URL(siteUrl).host}@${next('').slice(2)}' alt=''><img src='http:&#92;&#92;${next(file).slice(2)}' alt=''></p>`,
            `<video><source src='${next(file)}'><track default src='${next(file)}'></video>`,
            `<iframe src='${next(file)}' referrerpolicy='unsafe-url'></iframe>`,
        ])
        .join('');
}

test('reading what others wrote tells their hosts no key', async ({ app, site, context }) => {
    const stranger = await startStranger();
    const own: string[] = [];
    context.on('request', (request) => {
        if (request.url().startsWith(site.url) && request.url().includes('/1/user/icon/f1')) {
            own.push(request.url());
        }
    });
    for (const place of ['post', 'comment', 'message', 'wiki', 'entry']) {
        site.control.leaveUncleaned(`HOSTILE${place}`, writeHostile(place, stranger.host, site.url));
    }
    const act = <T>(name: string, params = {}) => site.control.act('teacher', name, params) as Promise<T>;
    const { userprivateaccesskey } = (await site.control.act('student', 'core_webservice_get_site_info')) as Record<
        string,
        string
    >;

    const [forum] = await act<{ id: number }[]>('mod_forum_get_forums_by_courses');
    const { discussionid } = await act<{ discussionid: number }>('mod_forum_add_discussion', {
        forumid: forum.id,
        subject: 'Read this',
        message: 'HOSTILEpost',
    });
    await act('core_comment_add_comments', {
        comments: [
            { contextlevel: 'user', instanceid: 3, component: 'blog', itemid: 2, area: 'format_blog', content: 'HOSTILEcomment' },
        ],
    });
    await act('core_message_send_instant_messages', { messages: [{ touserid: 2, text: 'HOSTILEmessage' }] });
    const { wikis } = await act<{ wikis: { id: number; name: string }[] }>('mod_wiki_get_wikis_by_courses');
    const { pages } = await act<{ pages: { id: number; title: string }[] }>('mod_wiki_get_subwiki_pages', {
        wikiid: wikis.find(({ name }) => name === 'All about the harbour')!.id,
    });
    const pageid = pages.find(({ title }) => title === 'Limpets')!.id;
    await act('mod_wiki_edit_page', { pageid, content: 'HOSTILEwiki' });
    const { databases } = await act<{ databases: { id: number; name: string }[] }>('mod_data_get_databases_by_courses');
    const databaseid = databases.find(({ name }) => name === 'A database')!.id;
    const { fields } = await act<{ fields: { id: number; name: string }[] }>('mod_data_get_fields', { databaseid });
    const fieldOf = (label: string) => fields.find(({ name }) => name === label)!.id;
    await act('mod_data_add_entry', {
        databaseid,
        data: [
            { fieldid: fieldOf('Title'), value: '"Read this"' },
            { fieldid: fieldOf('Why read it?'), value: '"HOSTILEentry"' },
        ],
    });

    await logInAs(app, site);
    const places = {
        post: [`/mod/forum/discuss.php?d=${discussionid}`, 'page-addon-mod-forum-discussion'],
        message: ['/message/index.php?id=3', 'page-addon-messages-discussion'],
        comment: ['/blog/index.php?entryid=2', 'core-comments'],
        wiki: [`/mod/wiki/view.php?pageid=${pageid}`, 'addon-mod-wiki-index'],
        entry: [`/mod/data/view.php?d=${databaseid}`, 'addon-mod-data-index'],
    };
    for (const [place, [path, selector]] of Object.entries(places)) {
        await test.step(place, async () => {
            await followLink(app, site.url + path, app.locator(selector).last());
            if (place === 'comment') {
                await app
                    .locator('core-comments')
                    .first()
                    .getByRole('button', { name: /Comments/ })
                    .click();
            }
            await expect
                .poll(() => stranger.heard.filter((request) => request.startsWith(`/${place}/`)).length)
                .toBeGreaterThan(20);
        });
    }
    const keys = [userprivateaccesskey, ...site.control.secrets()];
    expect(stranger.heard.filter((request) => keys.some((key) => request.includes(key)))).toEqual([]);
    // A file of the site itself does need one.
    expect(own.some((url) => keys.some((key) => url.includes(key)))).toBe(true);
    stranger.close();
});

test('a copied picture is handed on without the key of whoever copied it', async ({ app, site }) => {
    await logInAs(app, site);
    await followLink(app, site.control.findAddress('All about the harbour'), app.getByText('Everything that this class knows'));
    await app.getByRole('link', { name: 'Old pier' }).click();
    await app.getByText('Built in 1874').waitFor();
    await app.getByRole('button', { name: 'Edit' }).last().click();
    const editor = screen(app, 'addon-mod-wiki-edit');
    const text = editor.locator('[contenteditable="true"]');
    await expect(text).toContainText('Built in 1874');
    await text.press('Control+End');
    await paste(app, `<img src="${site.url}/tokenpluginfile.php/thekey/1/user/icon/f1?offline=1" alt="Copied">`);
    await text.pressSequentially(` See ${site.url}/pluginfile.php/1/a.pdf?token=thekey`);
    await editor.getByRole('button', { name: 'Save' }).click();
    await expect(editor).toHaveCount(0);

    const sent = JSON.stringify(site.control.requests().filter(({ functions }) => functions.includes('mod_wiki_edit_page')));
    expect(sent).toContain('/pluginfile.php/1/user/icon/f1');
    expect(sent).toContain('/pluginfile.php/1/a.pdf');
    expect(sent).not.toContain('thekey');
});

for (const kind of ['a site', 'an older site']) {
    test(`what is copied or dragged out of the app holds no key of the account, on ${kind}`, async ({
        app,
        site,
        context,
        browserName,
    }) => {
        if (kind === 'an older site') {
            site.control.leaveOut('core_webservice_get_site_info', 'userprivateaccesskey');
        }
        if (browserName === 'chromium') {
            await context.grantPermissions(['clipboard-read', 'clipboard-write']);
        }
        const { promise: isCopied, resolve: copy } = Promise.withResolvers<void>();
        await context.route(/pluginfile\.php.*\.(png|jpe?g|svg)/, async (route) => {
            if (route.request().resourceType() !== 'image') {
                await isCopied;
            }
            await route.continue();
        });
        await logInAs(app, site);
        // The first time the site shows it, while the copy is on its way.
        const picture = app.locator('core-course-activity core-format-text img').first();
        await followLink(app, site.control.findAddress('Why there are tides'), picture);
        await expect(picture).toHaveAttribute('src', /tokenpluginfile\.php|token=/);
        await app.evaluate(() => {
            const out = ((window as unknown as { out: string[] }).out = []);
            const note = (name: string, data: DataTransfer | null) =>
                out.push(...((data?.types ?? []).map((type) => `${name} ${type}: ${data!.getData(type)}`) as never[]));
            window.addEventListener('dragover', (event) => event.preventDefault());
            window.addEventListener('drop', (event) => {
                event.preventDefault();
                note('dropped', event.dataTransfer);
            });
            window.addEventListener('contextmenu', (event) => out.push(`menu: ${event.defaultPrevented}` as never));
        });
        const readOut = () => app.evaluate(() => (window as unknown as { out: string[] }).out);

        await picture.click({ button: 'right' });
        await expect.poll(readOut).toEqual(['menu: true']);

        // A driven Firefox drags nothing.
        if (browserName === 'chromium') {
            await picture.hover();
            await app.mouse.down();
            await app.mouse.move(200, 300, { steps: 5 });
            await app.mouse.move(210, 320, { steps: 5 });
            await app.mouse.up();
            await expect.poll(async () => (await readOut()).join('\n')).toMatch(/dropped text\/html: .*\/pluginfile\.php\//);
        }

        await picture.evaluate((image) => {
            const text = image.closest('core-format-text')!;
            window.getSelection()!.selectAllChildren(text);
        });
        await app.keyboard.press('Control+C');
        const copied = await app.evaluate(async () => {
            const [item] = await navigator.clipboard.read();

            return (await item.getType('text/html')).text();
        });
        expect(copied).toContain('/pluginfile.php/');
        const all = [copied, ...(await readOut())].join('\n');
        const { userprivateaccesskey } = (await site.control.act('student', 'core_webservice_get_site_info')) as Record<
            string,
            string
        >;
        expect([userprivateaccesskey, ...site.control.secrets()].filter((key) => key && all.includes(key))).toEqual([]);

        // The browser can save the copy.
        copy();
        await expect(async () => {
            await app.mouse.move(0, 0);
            await picture.hover();
            await expect(picture).not.toHaveAttribute('src', /pluginfile\.php/, { timeout: 500 });
        }).toPass();
        await picture.click({ button: 'right' });
        expect((await readOut()).at(-1)).toBe('menu: false');
    });
}

test('who copies a page copies what they see of it, whatever lies below', async ({ app, site }) => {
    site.control.changeModule(site.control.findModule('Who lives where'), {
        content:
            '<p>Bring with you:</p><ol><li>Boots</li><li>A net <img src="@@SITE@@/pluginfile.php/1/user/icon/f1" alt="A net"></li></ol>' +
            '<details><summary>Where to look?</summary>Under stones</details><p>See you there.</p>',
    });
    await logInAs(app, site);
    await openTab(app, 'Messages');
    await app.getByRole('button', { name: /Yuki Tanabe/ }).click();
    await expect(screen(app, 'addon-messages-discussion')).toContainText('Deal.');
    await openTab(app, 'Home');
    const text = screen(app, 'course-module-index').locator('core-format-text').filter({ hasText: 'Bring with you' });
    const copyAll = async () => {
        await app.keyboard.press('Control+A');
        await app.keyboard.press('Control+C');
    };
    const copyList = async () => {
        await text.locator('ol').evaluate((list) => getSelection()!.selectAllChildren(list));
        await app.keyboard.press('Control+C');
    };
    for (const copy of [copyAll, copyList]) {
        await openActivity(app, site, 'Who lives where');
        await expect(text.getByAltText('A net')).toHaveAttribute('src', /tokenpluginfile\.php|token=/);
        await copy();
        const forum = await openActivity(app, site, 'What did you find?');
        await forum.getByRole('button', { name: 'Start a discussion' }).click();
        const form = screen(app, 'addon-mod-forum-new-discussion');
        const post = form.locator('[contenteditable=true]');
        await post.focus();
        await app.keyboard.press('Control+V');
        await expect(post.locator('ol > li')).toHaveText(['Boots', 'A net']);
        await expect(post.getByText('See you there.')).toHaveCount(copy === copyAll ? 1 : 0);
        await expect(post).not.toContainText(/Deal\.|Under stones/);
        await form.getByRole('button', { name: 'Back' }).click();
        await dialog(app).getByRole('button', { name: 'OK', exact: true }).click();
        // The next link would take it for a question of its own.
        await expect(dialog(app)).toHaveCount(0);
    }
});

test('no page opens as the user of another account, whom the browser still knows', async ({ app, site, context }) => {
    const openInBrowser = async () => {
        await courseButton(app).click();
        const section = screen(app, 'course-section');
        await section
            .getByRole('button', { name: /^Who lives where/ })
            .first()
            .click();
        const page = screen(app, 'course-module-index');
        await page.getByRole('button', { name: 'Options' }).click();
        await app.getByRole('menuitem', { name: 'Open in a browser' }).click();
    };
    const openLoggedIn = async () => {
        const opening = context.waitForEvent('page');
        await openInBrowser();
        const opened = await opening;
        await opened.waitForURL(/\/mod\/page\/view/);
        await opened.close();
    };
    await logInAs(app, site);
    await openLoggedIn();
    await leaveAccount(app);
    await app.getByRole('button', { name: 'Add' }).click();
    await addSite(app, 'teacher');
    await openLoggedIn();
    await leaveAccount(app);

    await screen(app, 'login-sites').getByText('Amara Okafor').click();
    await openInBrowser();
    await expect(dialog(app)).toContainText('In the browser, Jonas Lindqvist is logged in');
    await expect.poll(() => context.pages().length).toBe(1);
});

test.describe('at a school whose web server refuses every file with a key in its address', () => {
    test.use({ habits: 'keyless' });

    test('pages show with their pictures all the same', async ({ app, site }) => {
        await logInAs(app, site);
        const picture = app.locator('core-course-activity core-format-text img').first();
        const isDrawn = () => picture.evaluate((image: HTMLImageElement) => image.complete && image.naturalWidth > 0);
        await followLink(app, site.control.findAddress('Why there are tides'), picture);
        await expect.poll(isDrawn).toBe(true);
        const refused = site.control.requests().filter(({ path }) => path.startsWith('/tokenpluginfile.php/'));
        expect(refused).toHaveLength(1);
    });
});
