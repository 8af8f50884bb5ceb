import { TestBed } from '@angular/core/testing';

import { CoreCommentsProvider } from '@core/comments/providers/comments';
import { CoreCourseModulePrefetchDelegate } from '@core/course/downloads/module-prefetch-delegate';
import type { CoreFileUploaderOfflineFiles } from '@core/fileuploader/providers/fileuploader';
import type { CorePageState } from '@navigation/page-content';
import { CoreFileProvider } from '@providers/file';
import { CoreSiteSilence } from '@providers/site/silence';
import { CoreSyncProvider } from '@providers/sync';
import { CoreWSError } from '@providers/ws';
import { useActivities } from '@testing/activities';
import { setOnline } from '@testing/network';
import { TestStackModule } from '@testing/stack';

import { createBrowser } from './classes/browse';
import { AddonModGlossarySearch } from './classes/search';
import { AddonModGlossaryIndexComponent } from './components/index/index';
import { AddonModGlossaryModule } from './glossary.module';
import { AddonModGlossaryEditPage } from './pages/edit/edit';
import { AddonModGlossaryEntryPage } from './pages/entry/entry';
import {
    AddonModGlossaryListedEntry,
    BROWSE_BY_LETTER,
    findDividers,
    getBrowseModes,
    NEWEST_FIRST,
} from './providers/browse-modes';
import { AddonModGlossaryProvider } from './providers/glossary';
import { AddonModGlossaryProviderForScripts } from './providers/glossary-for-scripts';
import { AddonModGlossaryHelperProvider } from './providers/glossary-helper';
import { AddonModGlossaryOfflineProvider, AddonModGlossaryWaitingEntry } from './providers/glossary-offline';
import { AddonModGlossaryOfflineProviderForScripts } from './providers/glossary-offline-for-scripts';
import { AddonModGlossarySyncProvider } from './providers/glossary-sync';
import { AddonModGlossaryEditLinkHandler, AddonModGlossaryEntryLinkHandler } from './providers/link-handlers';
import type { AddonModGlossaryEntries } from './providers/records';
import { AddonModGlossaryHelperProviderForScripts } from './providers/glossary-helper-for-scripts';

describe('Glossaries', () => {
    const tests = useActivities(AddonModGlossaryModule, TestStackModule);
    const open = async (name: string) => {
        const module = await tests.getModule(name);
        const glossaries = TestBed.inject(AddonModGlossaryProvider);
        const glossary = await glossaries.records.get(module.course!, module.id);
        const search = new AddonModGlossarySearch(glossaries, glossary.id, { cmId: module.id });
        const find = async (query: string) =>
            (await search.createReader(query)({ page: 0, from: 0 })).entries.map(({ concept }) => concept);

        return { module, glossary, glossaries, find, sync: TestBed.inject(AddonModGlossarySyncProvider) };
    };
    const newEntry = (glossaryid: number, concept: string): AddonModGlossaryWaitingEntry => ({
        glossaryid,
        concept,
        definition: '<p>Low water</p>',
        userid: 0,
        timecreated: 7,
        options: { aliases: '', categories: [] },
        files: { online: [], offline: 0 },
    });

    it('find words before those that only explain with them, and all of a download without a connection', async () => {
        const { module, glossary, glossaries, find } = await open('A glossary');
        expect(await find('tide')).toEqual(['Neap tide', 'Spring tide']);
        expect(await find('sea')).toEqual(['Groyne', 'Salt marsh', 'Spring tide']);
        expect(await find('salt')).toEqual(['Salt marsh']);

        const big = await open('Every word of the sea');
        await TestBed.inject(CoreCourseModulePrefetchDelegate).prefetchModule(big.module, module.course!, true);
        setOnline(false);
        for (const mode of getBrowseModes(['letter', 'cat', 'date', 'author'])) {
            const entries = await glossaries.getAllEntries(big.glossary.id, mode);
            expect([mode.key, entries.length]).toEqual([mode.key, mode.key === 'cat_all' ? 2000 : 3000]);
        }
        expect(await big.find('boat 2987')).toHaveLength(1);
        // Only what was read of this one is there.
        await expect(glossaries.getEntries(glossary.id, BROWSE_BY_LETTER, 0)).rejects.toBeDefined();
        expect(await find('tide')).toEqual([]);
    });

    it('show what a slow site finds, and ask it again where only the device has answered', async () => {
        const { element, screen, module } = await tests.open<AddonModGlossaryIndexComponent>('A glossary');
        const add = (concept: string) =>
            tests.site.control.act('teacher', 'mod_glossary_add_entry', {
                glossaryid: module.instance,
                concept,
                definition: '<p>A plant</p>',
                definitionformat: 1,
            });
        const getTitles = () => screen['rows']().map(({ title }) => title);
        await add('Kelp');
        vi.spyOn(TestBed.inject(CoreSiteSilence), 'outlasts').mockResolvedValueOnce(true);
        await screen['lookFor']('kelp');
        await vi.waitFor(() => expect(getTitles()).toEqual(['Kelp']));

        await add('Wrack');
        setOnline(false);
        await screen['lookFor']('wrack');
        await vi.waitFor(() => expect(element.textContent).toContain('in what this device has'));
        setOnline(true);
        await screen['submitSearch']('wrack');
        expect(getTitles()).toEqual(['Wrack']);
    });

    it('find on with whoever has begun: the site, or the device', async () => {
        const { glossary, glossaries, module } = await open('Every word of the sea');
        await TestBed.inject(CoreCourseModulePrefetchDelegate).prefetchModule(module, module.course!, true);
        const search = new AddonModGlossarySearch(glossaries, glossary.id, { cmId: module.id });
        const [onSite, onDevice] = [search.createReader('boat'), search.createReader('boat')];
        expect(await onSite({ page: 0, from: 0 })).toMatchObject({ canLoadMore: true, isStored: false });
        setOnline(false);
        await expect(onSite({ page: 1, from: 50 })).rejects.toBeDefined();
        const first = await onDevice({ page: 0, from: 0 });
        setOnline(true);
        tests.site.control.forgetRequests();
        const second = await onDevice({ page: 1, from: 50 });
        expect(new Set([...first.entries, ...second.entries].map(({ id }) => id)).size).toBe(100);
        expect(tests.site.control.calls()).toEqual([]);
    });

    it('take an entry once with its categories when the answer got lost, and open it without a connection', async () => {
        const { glossary, glossaries, sync } = await open('A glossary');
        const [water, land] = await glossaries.getAllCategories(glossary.id);
        const [first] = await glossaries.getAllEntries(glossary.id, BROWSE_BY_LETTER);
        const send = glossaries.addEntryOnline.bind(glossaries);
        vi.spyOn(glossaries, 'addEntryOnline').mockImplementationOnce(async (...args) => {
            await send(...args);
            throw CoreWSError.notReached('');
        });
        const entry = {
            ...newEntry(glossary.id, 'Haar'),
            userid: 2,
            options: { aliases: 'sea fog', categories: [water.id, land.id], usedynalink: true, casesensitive: false },
        };
        expect(await sync.outbox.submit(entry)).toMatchObject({ sent: false });
        await sync.syncWaiting(tests.siteId);
        expect(await TestBed.inject(AddonModGlossaryOfflineProvider).getGlossaryNewEntries(glossary.id)).toEqual([]);

        setOnline(false);
        const stored = await glossaries.getAllEntries(glossary.id, BROWSE_BY_LETTER);
        expect(stored.filter(({ concept }) => concept === 'Haar')).toHaveLength(1);
        expect((await glossaries.getEntry(first.id)).entry.definition).toBe(first.definition);
        expect(await glossaries.isConceptStored(glossary.id, 'Haar')).toBe(true);
        expect(await glossaries.isConceptStored(glossary.id, 'haar')).toBe(false);
    });

    it('take an entry that waits though one of its categories is gone, and say who may add none', async () => {
        const { module, glossary, glossaries, sync } = await open('A glossary');
        const categories = (await glossaries.getAllCategories(glossary.id)).map(({ id }) => Number(id));
        setOnline(false);
        await sync.outbox.submit({ ...newEntry(glossary.id, 'Haar'), options: { aliases: '', categories } });
        tests.site.control.changeModule(module.id, { settings: { categories: ['Water'], readonly: false } });
        setOnline(true);
        await sync.syncWaiting(tests.siteId);
        const params = { id: glossary.id, categoryid: categories[0] };
        const { entries } = (await tests.site.control.act(
            'student',
            'mod_glossary_get_entries_by_category',
            params,
        )) as AddonModGlossaryEntries;
        expect(entries.map(({ concept }) => concept)).toContain('Haar');

        tests.site.control.changeModule(module.id, { settings: { readonly: true } });
        await glossaries.records.invalidate(module.course!, tests.siteId);
        const form = TestBed.createComponent(AddonModGlossaryEditPage);
        form.componentRef.setInput('courseId', module.course);
        form.componentRef.setInput('cmId', module.id);
        form.autoDetectChanges();
        await vi.waitFor(() => expect(form.nativeElement.textContent).toContain('You may not do this: Add an entry'));
    });

    it('give back all of an entry that the site refuses', async () => {
        const { glossary, sync } = await open('A glossary');
        setOnline(false);
        await sync.outbox.submit({ ...newEntry(glossary.id, 'Groyne'), options: { aliases: 'mole, <pier>', categories: [] } });
        setOnline(true);
        await sync.syncWaiting(tests.siteId);
        const place = { activityId: glossary.id };
        expect(await TestBed.inject(CoreSyncProvider).getRefusedWork(AddonModGlossaryProvider.COMPONENT, place)).toMatchObject([
            { text: '<p>Low water</p><p>Other words for it: mole, &lt;pier&gt;</p>' },
        ]);
    });

    it('list by category also what has none, behind the others, and cut no formula in two', async () => {
        const { glossary, glossaries } = await open('A glossary');
        const read = createBrowser(getBrowseModes(['cat'])[0], (listing, page) =>
            glossaries.getEntries(glossary.id, listing, page),
        );
        const [first, second] = [await read({ page: 0, from: 0 }), await read({ page: 1, from: 9 })];
        expect([first.entries.length, first.canLoadMore]).toEqual([9, true]);
        expect([second.entries.map(({ concept }) => concept), second.canLoadMore]).toEqual([['Knot'], false]);

        const formula = String.raw`\(m = \frac{a}{b}\)`;
        const definition = `${'Long '.repeat(30)}${formula} and so on`;
        const { title, summary, hasFormulas } = glossaries.summarize({
            id: 1,
            glossaryid: 1,
            concept: '&lt;slope&gt;',
            definition,
        });
        expect(title).toBe('<slope>');
        expect([summary.includes(formula), hasFormulas, summary.length < definition.length + 1]).toEqual([true, true, true]);
    });

    it('keep an entry that waits until the site has what a script puts in its place', async () => {
        const { glossary, glossaries } = await open('A glossary');
        const { entries } = TestBed.inject(AddonModGlossaryOfflineProvider);
        const old = newEntry(glossary.id, 'Ebb');
        await entries.put(old, tests.siteId);
        const scripts = TestBed.inject(AddonModGlossaryProviderForScripts);
        const replace = () =>
            scripts.addEntry(glossary.id, 'Ebb tide', 'Low', 0, {}, 0, { discardEntry: { concept: 'Ebb', timecreated: 7 } });
        tests.site.control.fail('cut', 'mod_glossary_add_entry', 1);
        await expect(replace()).rejects.toBeDefined();
        expect(await entries.getAll({}, tests.siteId)).toHaveLength(1);
        expect(await replace()).toBeGreaterThan(0);
        expect(await entries.getAll({}, tests.siteId)).toEqual([]);
        expect(await glossaries.isConceptStored(glossary.id, 'Ebb', tests.siteId)).toBe(false);
    });

    it('send the files that a script stores with a new entry', async () => {
        const { glossary, glossaries, sync } = await open('A glossary');
        const helper = TestBed.inject(AddonModGlossaryHelperProvider);
        const chart = await TestBed.inject(CoreFileProvider).writeFile('tmp/chart.txt', 'Shoals');
        const entry = [glossary.id, 'Shoal', 7] as const;
        const attachments = await TestBed.inject(AddonModGlossaryHelperProviderForScripts).uploadOrStoreFiles(
            ...entry,
            [chart],
            true,
        );
        expect(await helper.getStoredFiles(...entry)).toMatchObject([{ name: 'chart.txt' }]);
        const offline = TestBed.inject(AddonModGlossaryOfflineProviderForScripts);
        await offline.addNewEntry(glossary.id, 'Shoal', 'Shallow', 0, {}, attachments as CoreFileUploaderOfflineFiles, 7);
        await sync.syncActivity(glossary.id);
        const { entries } = await glossaries.getEntries(glossary.id, NEWEST_FIRST, 0);
        const sent = entries.find(({ concept }) => concept === 'Shoal');
        expect(sent?.attachments).toMatchObject([{ filename: 'chart.txt' }]);
        await expect(helper.getStoredFiles(...entry)).rejects.toBeDefined();
        await helper.deleteStoredFiles(...entry);

        const text = { concept: 'Shoal', definition: '' };
        expect([
            helper.hasEntryDataChanged({ concept: '', definition: '' }, []),
            helper.hasEntryDataChanged({ concept: '', definition: '' }, [chart]),
            helper.hasEntryDataChanged(text, [chart], { ...text, files: [chart] }),
            helper.hasEntryDataChanged(text, [], { ...text, files: [chart] }),
        ]).toEqual([false, true, false, true]);
    });

    it('tell how many comments an entry has now when it is pulled down', async () => {
        const { module, glossary, glossaries } = await open('A glossary');
        const [{ id }] = (await glossaries.getEntries(glossary.id, NEWEST_FIRST, 0)).entries;
        const page = TestBed.createComponent(AddonModGlossaryEntryPage);
        page.componentRef.setInput('courseId', module.course);
        page.componentRef.setInput('entryId', id);
        const { content } = page.componentInstance as unknown as { content: CorePageState };
        await content.load();
        const count = () =>
            TestBed.inject(CoreCommentsProvider).getCommentsCount('module', module.id, 'mod_glossary', id, 'glossary_entry');
        expect(await count()).toBe('0');
        const about = { contextlevel: 'module', instanceid: module.id, component: 'mod_glossary', itemid: id };
        await tests.site.control.act('teacher', 'core_comment_add_comments', {
            comments: [{ ...about, area: 'glossary_entry', content: 'Is it?' }],
        });
        await content.refresh!();
        expect(await count()).toBe('1');
    });

    it('leave links without an entry to the whole glossary, and forms for old ones to the site', () => {
        const links = TestBed.inject(AddonModGlossaryEntryLinkHandler);
        const claims = (query: string) => links.isEnabled('', '', Object.fromEntries(new URLSearchParams(query)));
        expect(['eid=12', 'id=4&mode=entry&hook=12'].filter(claims)).toHaveLength(2);
        expect(['g=3', 'id=4&mode=cat&hook=5', 'mode=entry&hook=x'].filter(claims)).toEqual([]);
        const forms = TestBed.inject(AddonModGlossaryEditLinkHandler);
        expect(forms.isEnabled('', '', { cmid: '8' })).toBe(true);
        expect(forms.isEnabled('', '', { cmid: '8', id: '9' })).toBe(false);
    });

    it('part a list where something else begins', () => {
        const list = (...entries: object[]) =>
            entries.map((entry) => ({ title: '', entry, ...entry }) as unknown as AddonModGlossaryListedEntry);
        const words = list({ title: 'ebb' }, { title: 'Émile' }, { title: 'Eel' }, { title: '', concept: '<img>' });
        expect(findDividers(words, 'letter')).toEqual(['E', undefined, undefined, '<']);
        const people = list(
            { userid: 1, userfullname: 'Kim' },
            { userid: 1, userfullname: 'Kim' },
            { userid: 2, userfullname: 'Kim' },
        );
        expect(findDividers(people, 'author')).toEqual(['Kim', undefined, 'Kim']);
    });
});
