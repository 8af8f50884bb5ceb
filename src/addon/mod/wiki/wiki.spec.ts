import { TestBed } from '@angular/core/testing';

import { CoreContentLinksHelperProvider } from '@core/contentlinks/providers/contentlinks-helper';
import { CoreCourseModulePrefetchDelegate } from '@core/course/downloads/module-prefetch-delegate';
import type { CoreCourseModuleData } from '@core/course/providers/records';
import { NAV_PAGE } from '@navigation/nav-controller';
import { CoreSitesProvider } from '@providers/sites';
import { useActivities } from '@testing/activities';
import { setOnline } from '@testing/network';
import { TestOverlays } from '@testing/overlays';
import { TestStack, TestStackModule } from '@testing/stack';

import { AddonModWikiIndexComponent } from './components/index/index';
import { AddonModWikiEditPage } from './pages/edit/edit';
import { groupByLetter } from './pages/map/letters';
import { AddonModWikiCreateLinkHandler, AddonModWikiEditLinkHandler } from './providers/link-handlers';
import { completeLinks, readPlainPage } from './providers/page-text';
import type { AddonModWikiSubwiki } from './providers/records';
import { type AddonModWikiSubwikiWanted, chooseSubwiki, groupSubwikis } from './providers/subwikis';
import { AddonModWikiProvider } from './providers/wiki';
import { AddonModWikiNewPage, AddonModWikiOfflineProvider } from './providers/wiki-offline';
import { AddonModWikiSyncProvider } from './providers/wiki-sync';
import { AddonModWikiModule } from './wiki.module';

describe('Wikis', () => {
    const tests = useActivities(AddonModWikiModule, TestStackModule);
    const getRequests = (name: string) => tests.site.control.calls().filter((entry) => entry === name).length;

    /** Writes a new page into everybody's wiki. */
    const write = async ({ instance }: CoreCourseModuleData, title: string, cachedcontent = '<p>Text</p>') => {
        const page: AddonModWikiNewPage = {
            wikiid: Number(instance),
            userid: 0,
            groupid: 0,
            subwikiid: 0,
            title,
            cachedcontent,
            timecreated: Date.now(),
        };
        const { sent } = await TestBed.inject(AddonModWikiSyncProvider).outbox.submit(page, tests.siteId);

        return { page, sent };
    };
    const syncNow = () => TestBed.inject(AddonModWikiSyncProvider).syncWaiting(tests.siteId);
    const openForm = async (inputs: Record<string, unknown>) => {
        const fixture = TestBed.createComponent(AddonModWikiEditPage);
        Object.entries(inputs).forEach(([name, value]) => fixture.componentRef.setInput(name, value));
        fixture.autoDetectChanges();
        const form = fixture.componentInstance;
        await vi.waitUntil(() => form['work'].isReady());

        return { fixture, form };
    };
    const getWaiting = () => TestBed.inject(AddonModWikiOfflineProvider).pages.getAll({}, tests.siteId);

    it('are begun without a network, and a page whose answer got lost is there once', async () => {
        const module = await tests.getModule('A wiki that nobody has begun');
        await tests.open('A wiki that nobody has begun');
        setOnline(false);
        const { page } = await write(module, 'Recipes', '<h1>Soup</h1><p>See [[Bread]].</p>');
        await write(module, 'Bread');
        const { element } = await tests.open<AddonModWikiIndexComponent>('A wiki that nobody has begun');
        await vi.waitFor(() => expect(element.textContent).toContain('Soup'));

        setOnline(true);
        tests.site.control.fail('truncated', 'mod_wiki_new_page', 1);
        await syncNow().catch(() => undefined);
        await syncNow();
        // Nor was any refused because the site has it.
        expect(await TestBed.inject(AddonModWikiSyncProvider).outbox.findWaiting(tests.siteId)).toBeUndefined();
        const pages = await TestBed.inject(AddonModWikiProvider).getSubwikiPages(page);
        expect(pages.map(({ title }) => title)).toEqual(['Bread', 'Recipes']);
        await vi.waitUntil(() => element.querySelector('.wiki-toc'));
        expect(element.textContent).not.toContain('Not sent yet');
    });

    it('count as sent once the site has them, though it does not say soon how they look there', async () => {
        const { module } = await tests.open('All about the harbour');
        tests.site.control.fail('silence', 'mod_wiki_get_page_contents');
        expect(await write(module, 'Buoys')).toMatchObject({ sent: true });
    });

    it('keep what somebody else was quicker to write about, and the text that the site refused', async () => {
        const module = await tests.getModule('All about the harbour');
        setOnline(false);
        await write(module, 'Limpets', '<p>Mine</p>');
        setOnline(true);
        await syncNow();
        const { element } = await tests.open<AddonModWikiIndexComponent>('All about the harbour');
        await vi.waitUntil(() => element.querySelector('core-refused-work')?.textContent.includes('Limpets'));
        expect(await getWaiting()).toEqual([]);
    });

    it.each([
        ['html', '<h2>Pier</h2><p><b>One</b> pier</p>', '</p>', '!</p>'],
        ['creole', '== Pier ==\n**One** pier & <b>\n', '\n', '!\n'],
    ])('stay in %s, and whole, when something is changed', async (contentformat, content, from, to) => {
        const module = await tests.getModule('A wiki that nobody has begun');
        const page = { title: 'Pier', content, contentformat, wikiid: module.instance };
        const { pageid } = (await tests.site.control.act('student', 'mod_wiki_new_page', page)) as { pageid: number };
        const edit = async (change: (text: string) => string) => {
            const { fixture, form } = await openForm({ module, courseId: module.course, pageId: pageid });
            form['form'].controls.text.setValue(change(form['form'].controls.text.value!));
            await form['save']();
            fixture.destroy();
            const answer = await tests.site.control.act('student', 'mod_wiki_get_page_for_editing', { pageid });

            return (answer as { pagesection: { content: string } }).pagesection.content;
        };
        expect(await edit((text) => text)).toBe(content);
        const changed = content.slice(0, content.lastIndexOf(from)) + to;
        expect(await edit(() => changed)).toBe(changed);
    });

    it('do not open once they are saved over what people have gone on to', async () => {
        const module = await tests.getModule('A wiki that nobody has begun');
        const page = { title: 'Pier', content: 'Pier', wikiid: module.instance };
        const { pageid } = (await tests.site.control.act('student', 'mod_wiki_new_page', page)) as { pageid: number };
        const { fixture, form } = await openForm({ module, courseId: module.course, pageId: pageid });
        const answer = Promise.withResolvers<number>();
        const edit = vi.spyOn(TestBed.inject(AddonModWikiProvider), 'editPage').mockReturnValue(answer.promise);
        const open = vi.spyOn(TestBed.inject(CoreContentLinksHelperProvider), 'goInSite');
        const saving = form['save']();
        await vi.waitUntil(() => edit.mock.calls.length);
        fixture.destroy();
        answer.resolve(pageid);
        await saving;
        expect(open).not.toHaveBeenCalled();
    });

    it('find another title when the site refuses the one that they waited under', async () => {
        const module = await tests.getModule('All about the harbour');
        await tests.open('All about the harbour');
        setOnline(false);
        await write(module, 'Ropes');
        TestBed.inject(TestStack).controller.setShown([{ name: 'Below', params: {} }, TestBed.inject(NAV_PAGE)]);
        const { form } = await openForm({ module, courseId: module.course, wikiId: module.instance, pageTitle: 'Ropes' });
        setOnline(true);
        await tests.site.control.act('teacher', 'mod_wiki_new_page', {
            wikiid: module.instance,
            title: 'Ropes',
            content: 'Quicker',
        });
        await form['save']();
        expect(form['hasTitleField']()).toBe(true);

        form['form'].controls.title.setValue('Knots');
        await form['save']();
        const pages = await tests.site.control.act('teacher', 'mod_wiki_get_subwiki_pages', { wikiid: module.instance });
        expect((pages as { pages: { title: string }[] }).pages.map(({ title }) => title)).toContain('Knots');
    });

    it('are not begun by people who may only change those that are there', async () => {
        tests.site.control.changeModule((await tests.getModule('All about the harbour')).id, { settings: { editOnly: true } });
        const { module, screen } = await tests.open<AddonModWikiIndexComponent>('All about the harbour');
        expect([screen['canEdit'](), screen['canCreate']()]).toEqual([true, false]);
        const goInSite = vi.spyOn(TestBed.inject(CoreContentLinksHelperProvider), 'goInSite').mockResolvedValue();
        const [{ id }] = await TestBed.inject(AddonModWikiProvider).getSubwikis(Number(module.instance));
        const follow = (title: string) =>
            TestBed.inject(AddonModWikiCreateLinkHandler)
                .getActions([], `${tests.site.url}/mod/wiki/create.php?swid=${id}&title=${title}`, { swid: String(id) })[0]
                .action(tests.siteId);
        await follow('Seals');
        expect((await TestBed.inject(TestOverlays).nextAlert()).textContent).toContain("can't edit");
        expect(goInSite).not.toHaveBeenCalled();
        await follow('Limpets');
        expect(goInSite.mock.lastCall?.[1]).toBe('AddonModWikiIndexPage');
    });

    it('do not wait for ever for a site that makes no page of them', async () => {
        const module = await tests.getModule('A wiki that nobody has begun');
        const site = await TestBed.inject(CoreSitesProvider).getSite(tests.siteId);
        vi.spyOn(site, 'write').mockResolvedValue({});
        await expect(write(module, 'Recipes')).rejects.toBeDefined();
        expect(await getWaiting()).toEqual([]);
    });

    it('are whole on the device after a download, and the next one reads only what has changed', async () => {
        const module = await tests.getModule('All about the harbour');
        const delegate = TestBed.inject(CoreCourseModulePrefetchDelegate);
        const download = () => delegate.getPrefetchHandlerFor(module)!.prefetch(module, module.course);
        await download();
        const wikis = TestBed.inject(AddonModWikiProvider);
        const pages = await wikis.getSubwikiPages({ wikiid: Number(module.instance), groupid: 0, userid: 0 });
        expect(getRequests('mod_wiki_get_page_contents')).toBe(pages.length);

        const pageid = pages.find(({ title }) => title === 'Mussels')!.id;
        await tests.site.control.act('teacher', 'mod_wiki_edit_page', { pageid, content: '<p>Blue</p>' });
        await download();
        expect(getRequests('mod_wiki_get_page_contents')).toBe(pages.length + 1);
        setOnline(false);
        const contents = await Promise.all(pages.map(({ id }) => wikis.getPageContents(id)));
        expect(contents.find(({ id }) => id === pageid)!.cachedcontent).toContain('Blue');
    });

    it('a download without a list of pages fails', async () => {
        const module = await tests.getModule('All about the harbour');
        tests.site.control.fail('error500', 'mod_wiki_get_subwiki_pages', 20);
        const handler = TestBed.inject(CoreCourseModulePrefetchDelegate).getPrefetchHandlerFor(module)!;
        await expect(handler.prefetch(module, module.course)).rejects.toBeDefined();
    });

    it('find a page by what people call it, also where the site names it in HTML', async () => {
        const module = await tests.getModule('All about the harbour');
        const place = { wikiid: Number(module.instance), groupid: 0, userid: 0 };
        await tests.site.control.act('teacher', 'mod_wiki_new_page', {
            ...place,
            title: 'Fish &amp; chips',
            content: 'Best hot',
        });
        const wikis = TestBed.inject(AddonModWikiProvider);
        expect(await wikis.isTitleUsed(place, 'Fish & chips', {})).toBe(true);
        expect(await wikis.isTitleUsed(place, 'fish & chips', {})).toBe(false);

        await tests.open('All about the harbour');
        setOnline(false);
        await write(module, '<b>Tom</b> & me');
        const { element, screen } = await tests.open<AddonModWikiIndexComponent>('All about the harbour');
        await vi.waitFor(() => expect(element.textContent).toContain('Everything'));
        expect(screen['pages']().map(({ title }) => title)).toContain('<b>Tom</b> & me');
    });

    it('are compared in no time, whatever somebody wrote', () => {
        const start = performance.now();
        expect(readPlainPage(`See [[Old pier]]. ${'[['.repeat(200_000)}`)).toContain('See Old pier.');
        // It took a minute when each pair looked for its end through all the rest.
        expect(performance.now() - start).toBeLessThan(20_000);
    });

    it('links in pages lead to the site, and a plus in a name stays one', async () => {
        const [edit] = /edit\.php[^"]*/.exec(
            completeLinks('<a href="edit.php?pageid=3&section=C%2B%2B+and+me">', 'https://a.b/'),
        )!;
        expect(completeLinks(`<a href='${edit}'>`, 'https://a.b/')).toBe(`<a href='https://a.b/mod/wiki/${edit}'>`);
        const goInSite = vi.spyOn(TestBed.inject(CoreContentLinksHelperProvider), 'goInSite').mockResolvedValue();
        await TestBed.inject(AddonModWikiEditLinkHandler)
            .getActions([], `https://a.b/mod/wiki/${edit}`, { pageid: '3' })[0]
            .action('1');
        expect(goInSite.mock.calls[0][2]).toEqual({ pageId: 3, section: 'C++ and me' });
    });
});

describe('Pages and subwikis of a wiki', () => {
    const [ME, OTHER] = [5, 6];
    const subwiki = (id: number, groupid: number, userid: number, canedit?: boolean): AddonModWikiSubwiki => ({
        id,
        wikiid: 1,
        groupid,
        userid,
        canedit,
    });

    it.each([
        ['nothing has been begun', [subwiki(0, 0, 0, true)], 0],
        ['their own comes before that of others', [subwiki(7, 0, OTHER, true), subwiki(0, 0, ME, true)], 1],
        ['that of their group', [subwiki(7, 0, 0, false), subwiki(8, 2, 0, false), subwiki(0, 3, 0, true)], 2],
        ['one that exists', [subwiki(0, 2, 0, true), subwiki(9, 3, 0, true)], 1],
        ['there is only something to read', [subwiki(9, 3, 0, false), subwiki(8, 2, 0, false)], 1],
        [
            'that of everybody, which nobody has begun, if they want it',
            [subwiki(9, 3, 0, true), subwiki(0, 0, 0, true)],
            1,
            { subwikiId: 0, userId: 0, groupId: 0 },
        ],
    ])('lead people to the subwiki that concerns them: %s', (_case, subwikis, expected, wanted?: AddonModWikiSubwikiWanted) => {
        expect(chooseSubwiki(subwikis, wanted ?? {}, ME)).toBe(subwikis[expected]);
    });

    it('are offered by group', () => {
        const names = {
            groups: new Map([
                [2, 'Two'],
                [3, 'Three'],
            ]),
            users: new Map([
                [ME, 'Me'],
                [OTHER, 'Other'],
            ]),
            all: 'All',
            noGroup: 'None',
            myGroups: 'Mine',
            otherGroups: 'Others',
        };
        const list = (...subwikis: AddonModWikiSubwiki[]) =>
            groupSubwikis(subwikis, names).map(({ label, entries }) => [label, ...entries.map(({ name }) => name)]);
        expect(list(subwiki(0, 0, 0, false), subwiki(0, 2, 0, true), subwiki(0, 3, 0, false))).toEqual([
            ['Mine', 'Two'],
            ['Others', 'All', 'Three'],
        ]);
        expect(list(subwiki(0, 3, OTHER), subwiki(0, 0, ME), subwiki(0, 2, ME), subwiki(0, 2, OTHER))).toEqual([
            ['None', 'Me'],
            ['Two', 'Me', 'Other'],
            ['Three', 'Other'],
        ]);
        expect(list(subwiki(0, 0, OTHER), subwiki(0, 0, ME))).toEqual([['', 'Me', 'Other']]);
    });

    it('are found by letter, whatever its case and accents', () => {
        const pages = ['beta', ' Alpha', 'élan', 'emu', 'apple', 'eagle', '2nd', '&Eacute;tude'].map((title) => ({ title }));
        expect(
            groupByLetter(pages, 'en').map(({ label, pages: own }) => `${label}: ${own.map(({ title }) => title).join()}`),
        ).toEqual(['2: 2nd', 'A:  Alpha,apple', 'B: beta', 'E: eagle,élan,emu,&Eacute;tude']);
    });
});
