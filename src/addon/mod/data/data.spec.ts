import { countAtOnce } from '@testing/count-at-once';
import { TestBed } from '@angular/core/testing';
import type { AbstractControl } from '@angular/forms';

import type { CorePagedList } from '@classes/paged-list';
import { CoreCommentsProvider } from '@core/comments/providers/comments';
import { GroupMode } from '@core/course/providers/groups-constants';
import { CHOICES_ID, CoreEditorOfflineProvider } from '@core/editor/providers/editor-offline';
import { CoreFileUploaderProvider } from '@core/fileuploader/providers/fileuploader';
import type { CorePageState } from '@navigation/page-content';
import { NavController } from '@navigation/nav-controller';
import { CoreFileProvider } from '@providers/file';
import type { CoreSite } from '@providers/site';
import { CoreSitesProvider } from '@providers/sites';
import { CoreSiteSilence } from '@providers/site/silence';
import { CoreSyncProvider } from '@providers/sync';
import { useActivities } from '@testing/activities';
import { logIn } from '@testing/demo-site';
import { setOnline } from '@testing/network';
import { TestOverlays } from '@testing/overlays';
import { TestStackModule } from '@testing/stack';

import { AddonModDataIndexComponent } from './components/index/index';
import { AddonModDataModule } from './data.module';
import { AddonModDataEditPage } from './pages/edit/edit';
import { AddonModDataEntryPage } from './pages/entry/entry';
import { AddonModDataProvider } from './providers/data';
import { AddonModDataPrefetchHandler } from './providers/data-download';
import { AddonModDataProviderForScripts } from './providers/data-for-scripts';
import { AddonModDataHelperProvider } from './providers/data-helper';
import { AddonModDataHelperProviderForScripts } from './providers/data-helper-for-scripts';
import { AddonModDataAction, AddonModDataOfflineProvider, writeSubfields } from './providers/data-offline';
import { AddonModDataSyncProvider } from './providers/data-sync';
import type { AddonModDataEntry, AddonModDataSiteEntry } from './providers/records';
import { AddonModDataTemplates } from './providers/templates';

const BOOKS = 'A database';
const PLANTS = 'Plants of the shore';

describe('Databases', () => {
    const tests = useActivities(AddonModDataModule, TestStackModule);

    beforeEach(() => {
        // Everything is on screen.
        class Observer {
            constructor(private readonly tell: (entries: { isIntersecting: boolean; target: Element }[]) => void) {}
            observe = (target: Element) => queueMicrotask(() => this.tell([{ isIntersecting: true, target }]));
            unobserve = () => undefined;
            disconnect = () => undefined;
        }
        vi.stubGlobal('IntersectionObserver', Observer);
    });
    afterEach(() => vi.unstubAllGlobals());

    const syncNow = () => TestBed.inject(AddonModDataSyncProvider).syncWaiting(tests.siteId);
    const getWaiting = async () =>
        (await TestBed.inject(AddonModDataOfflineProvider).actions.getAll()).map(({ action }) => action);
    const countCalls = (name: string) => tests.site.control.calls().filter((called) => called === name).length;

    /** The books on the site, by their titles. */
    const getBooks = async (user = 'teacher') => {
        const { instance } = await tests.getModule(BOOKS);
        const { entries } = (await tests.site.control.act(user, 'mod_data_get_entries', {
            databaseid: instance,
            returncontents: 1,
        })) as { entries: AddonModDataSiteEntry[] };

        return new Map(entries.map((entry) => [entry.contents![0].content, entry]));
    };

    /** What the form of an entry hands over. */
    const submit = async (action: AddonModDataAction, entryid: number, title: string) => {
        const { instance, course } = await tests.getModule(BOOKS);
        const [{ id }] = await TestBed.inject(AddonModDataProvider).getFields(Number(instance));

        return TestBed.inject(AddonModDataSyncProvider).outbox.submit({
            dataid: Number(instance),
            courseid: course!,
            groupid: 0,
            action,
            entryid,
            fields: writeSubfields(id, { '': title }),
            timemodified: Date.now(),
            shown: null,
        });
    };

    it('show what waits above what the site has, and the teacher’s design around both', async () => {
        const { element } = await tests.open<AddonModDataIndexComponent>(PLANTS);
        await vi.waitUntil(() => element.querySelector('tbody tr addon-mod-data-action'));
        // One waits for approval.
        await vi.waitFor(() => expect(element.querySelectorAll('tbody tr')).toHaveLength(5));
        await vi.waitFor(() => expect(element.textContent).toContain('54.2713°N 8.8402°E'));

        const books = await tests.open<AddonModDataIndexComponent>(BOOKS);
        setOnline(false);
        await submit('add', -5000, 'Written on a train');
        await books.screen.doRefresh();
        await vi.waitUntil(() => books.element.textContent.includes('Written on a train'));
        expect(books.element.querySelector('td')!.textContent).toBe('Written on a train');
    });

    it('lead to the site of the account that is open, and ask anew who may add once an entry is gone', async () => {
        const sites = TestBed.inject(CoreSitesProvider);
        const other = { getURL: () => 'https://other.example' } as CoreSite;
        const otherAccount = vi.spyOn(sites, 'getCurrentSite').mockReturnValue(other);
        TestBed.inject(AddonModDataTemplates);
        otherAccount.mockRestore();
        const { element } = await tests.open<AddonModDataIndexComponent>(PLANTS);
        await vi.waitUntil(() => element.querySelector(`tbody a[href^="${tests.site.url}/mod/data/view.php"]`));

        await tests.open(BOOKS);
        const { instance } = await tests.getModule(BOOKS);
        const databases = TestBed.inject(AddonModDataProvider);
        await submit('add', -5000, 'The only one');
        await databases.getDatabaseAccessInformation(Number(instance));
        tests.site.control.forgetRequests();
        await submit('delete', (await getBooks()).get('The only one')!.id, '');
        await databases.getDatabaseAccessInformation(Number(instance));
        expect(countCalls('mod_data_get_data_access_information')).toBe(1);
    });

    it('stay with the group that was chosen while the rights in the one before were read anew', async () => {
        const name = tests.site.control.findModule(BOOKS);
        tests.site.control.changeModule(name, { groupmode: GroupMode.visible });
        const { screen } = await tests.open<AddonModDataIndexComponent>(BOOKS);
        const databases = TestBed.inject(AddonModDataProvider);
        const [before, chosen] = [screen['groupId'](), screen['groupInfo']()!.groups.at(-1)!.id];
        expect(chosen).not.toBe(before);
        const late = Promise.withResolvers<void>();
        const read = vi.spyOn(databases, 'getDatabaseAccessInformation').mockImplementation(async (_id, { groupId } = {}) => {
            if (groupId === before) {
                await late.promise;
            }

            return { ...screen['access']()!, canaddentry: groupId === before };
        });
        const refreshing = screen['refreshContent']();
        await vi.waitUntil(() => read.mock.calls.length);
        await screen['setGroup'](chosen);
        late.resolve();
        await refreshing;
        expect([screen['groupId'](), screen['canAdd']()]).toEqual([chosen, false]);
    });

    it('get a new entry once, though the answer was lost, and a correction of no more than a space', async () => {
        await tests.open(BOOKS);
        tests.site.control.fail('truncated', 'mod_data_add_entry', 1);
        expect(await submit('add', -5000, 'Lost and found')).toEqual({ sent: false });
        await syncNow();
        expect(await getWaiting()).toEqual([]);
        expect(countCalls('mod_data_add_entry')).toBe(1);
        const entry = (await getBooks()).get('Lost and found')!;
        const { instance } = await tests.getModule(BOOKS);
        expect(TestBed.inject(AddonModDataSyncProvider).getNewId(Number(instance), -5000, tests.siteId)).toBe(entry.id);

        tests.site.control.fail('cut', 'mod_data_update_entry', 1);
        expect(await submit('edit', entry.id, 'Lost and fo und')).toEqual({ sent: false });
        await syncNow();
        expect((await getBooks()).get('Lost and fo und')?.id).toBe(entry.id);
    });

    const findDrawing = async () => {
        const { instance } = await tests.getModule(PLANTS);
        const fields = await TestBed.inject(AddonModDataProvider).getFields(Number(instance));

        return { fields, drawing: fields.find(({ type }) => type === 'file')! };
    };

    /** Hands in a plant with a drawing. */
    const draw = async (entryid: number, content: string) => {
        const { instance, course } = await tests.getModule(PLANTS);
        const { fields, drawing } = await findDrawing();
        const folder = TestBed.inject(AddonModDataOfflineProvider).getEntryFieldFolder(
            Number(instance),
            entryid,
            drawing.id,
            tests.siteId,
        );
        const file = await TestBed.inject(CoreFileProvider).writeFile('tmp/holly.txt', content);
        const files = await TestBed.inject(CoreFileUploaderProvider).storeFilesToUpload(folder, [file]);

        return TestBed.inject(AddonModDataSyncProvider).outbox.submit({
            dataid: Number(instance),
            courseid: course!,
            groupid: 0,
            action: 'add',
            entryid,
            fields: [...writeSubfields(fields[0].id, { '': 'Sea holly' }), ...writeSubfields(drawing.id, { file: files })],
            timemodified: Date.now(),
            shown: null,
        });
    };

    it('refuse an entry with a file that is too big by now: the site would leave it out without a word', async () => {
        await expect(draw(-5000, 'blue '.repeat(50_000))).rejects.toMatchObject({
            message: expect.stringContaining('Maximum size'),
        });
        expect(countCalls('mod_data_add_entry')).toBe(0);
    });

    it('get both of two entries that differ by no more than their files', async () => {
        const { control } = tests.site;
        const { instance } = await tests.getModule(PLANTS);
        const { drawing } = await findDrawing();
        control.fail('truncated', 'mod_data_add_entry', 1);
        await draw(-5000, 'blue');
        control.fail('cut', 'mod_data_add_entry', 1);
        await draw(-5001, 'yellow');
        await syncNow();
        const { entries } = (await control.act('student', 'mod_data_get_entries', {
            databaseid: instance,
            returncontents: 1,
        })) as { entries: AddonModDataSiteEntry[] };
        const files = entries.flatMap(({ contents }) => contents!.find(({ fieldid }) => fieldid === drawing.id)?.files ?? []);
        const texts = files.filter(({ filename }) => filename === 'holly.txt').map(({ fileurl }) => control.readFile(fileurl!));
        expect(texts.sort()).toEqual(['blue', 'yellow']);
        expect(await getWaiting()).toEqual([]);
    });

    it('forget changes of an entry that is gone, and keep them for one that is to stay after all', async () => {
        await tests.open(BOOKS);
        const helper = TestBed.inject(AddonModDataHelperProvider);
        const overlays = TestBed.inject(TestOverlays);
        const { instance } = await tests.getModule(BOOKS);
        await submit('add', -5000, 'First');
        const { id } = (await getBooks()).get('First')!;
        setOnline(false);
        await submit('edit', id, 'Second');
        const remove = async () => {
            const removing = helper.showDeleteEntryModal(Number(instance), id);
            await (await overlays.nextAlert()).press('Delete');
            await removing;
        };
        await remove();
        await helper.undoDelete(Number(instance), id, tests.siteId);
        expect(await getWaiting()).toEqual(['edit']);

        await remove();
        setOnline(true);
        await syncNow();
        expect(await getWaiting()).toEqual([]);
        expect([...(await getBooks()).keys()]).not.toContain('Second');
        expect(countCalls('mod_data_update_entry')).toBe(0);
        const place = { activityId: instance! };
        expect(await TestBed.inject(CoreSyncProvider).getRefusedWork(AddonModDataProvider.COMPONENT, place)).toEqual([]);
    });

    /** A database of several pages, of which two are open. */
    const openLongList = async () => {
        // On a busy machine the site may seem silent. What is stored then fills no gap.
        const silence = TestBed.inject(CoreSiteSilence);
        const outlasts = vi.spyOn(silence, 'outlasts').mockResolvedValue(false);
        vi.spyOn(silence, 'isSilent').mockReturnValue(false);
        const { instance } = await tests.getModule(BOOKS);
        const [{ id: field }] = await TestBed.inject(AddonModDataProvider).getFields(Number(instance));
        for (let number = 1; number <= 60; number++) {
            const data = writeSubfields(field, { '': `Book ${number}` });
            await tests.site.control.act('student', 'mod_data_add_entry', { databaseid: instance, data });
        }
        const { screen, element } = await tests.open<AddonModDataIndexComponent>(BOOKS);
        const { list } = screen as unknown as { list: CorePagedList<AddonModDataEntry> };
        const loadMore = () => new Promise<void>((resolve) => void list.loadMore(resolve));
        await loadMore();
        const remove = async (id: number) => {
            setOnline(false);
            const removing = TestBed.inject(AddonModDataHelperProvider).showDeleteEntryModal(Number(instance), id);
            await (await TestBed.inject(TestOverlays).nextAlert()).press('Delete');
            await removing;
        };
        const getIds = () => new Set(list.entries().map((entry) => entry.id));

        return { element, getIds, list, loadMore, outlasts, remove, screen };
    };

    it('pass no entry over after a deletion where a slow site lets stored pages be shown, and then answers', async () => {
        // Only this test scrolls down.
        vi.unstubAllGlobals();
        const { getIds, list, loadMore, outlasts, remove } = await openLongList();
        const all = new Set([...(await getBooks()).values()].map((entry) => entry.id));
        const { id } = list.entries()[30];
        await remove(id);
        setOnline(true);
        outlasts.mockResolvedValue(true);
        await syncNow();
        await vi.waitFor(() => expect(getIds()).not.toContain(id));
        await loadMore();
        outlasts.mockResolvedValue(false);
        while (list.canLoadMore()) {
            await loadMore();
        }
        all.delete(id);
        expect(getIds()).toEqual(all);
    });

    it('show what becomes of entries far down in the list, pass none over, and begin anew for people who want that', async () => {
        const { element, getIds, list, loadMore, remove, screen } = await openLongList();
        const all = new Set([...(await getBooks()).values()].map((entry) => entry.id));
        const { id } = list.entries()[30];
        const find = () => list.entries().find((entry) => entry.id === id);
        const getRow = () => [...element.querySelectorAll('td')].find((cell) => cell.textContent === 'Book 20');
        await vi.waitFor(() => expect(getRow()).toBeDefined());
        const row = getRow();

        await remove(id);
        await vi.waitFor(() => expect(find()?.deleted).toBe(true));
        setOnline(true);
        await syncNow();
        await vi.waitFor(() => expect(find()).toBeUndefined());
        // Whoever reads further down keeps their place.
        await vi.waitFor(() => expect(element.textContent).not.toContain('Book 30'));
        expect(getRow()).toBe(row);
        while (list.canLoadMore()) {
            await loadMore();
        }
        all.delete(id);
        expect(getIds()).toEqual(all);

        // Everything is on screen, so the next part would follow at once.
        vi.spyOn(list, 'loadMore').mockResolvedValue();
        await screen.doRefresh();
        expect(list.entries()).toHaveLength(AddonModDataProvider.PER_PAGE);
    });

    it('never hear of an entry that was deleted before it was sent, nor of an approval that was taken back', async () => {
        await tests.open(BOOKS);
        const helper = TestBed.inject(AddonModDataHelperProvider);
        const { instance } = await tests.getModule(BOOKS);
        const [{ id }] = (await getBooks()).values();
        setOnline(false);
        await submit('add', -5000, 'A draft');
        const removing = helper.showDeleteEntryModal(Number(instance), -5000);
        await (await TestBed.inject(TestOverlays).nextAlert()).press('Delete');
        await removing;
        await helper.approveOrDisapproveEntry(Number(instance), id, true);
        expect(await getWaiting()).toEqual(['approve']);
        await vi.waitFor(() =>
            expect(TestBed.inject(TestOverlays).toasts.at(-1)?.options.message).toContain('Kept on this device'),
        );
        await helper.approveOrDisapproveEntry(Number(instance), id, false);
        expect(await getWaiting()).toEqual([]);
    });

    it.each([
        { author: false, teacher: false },
        { author: true, teacher: false },
        { author: false, teacher: true },
        { author: true, teacher: true },
    ])('publish only what a teacher has read who approved it without a connection, whoever changed it: %o', async (changes) => {
        const { control, url } = tests.site;
        const siteId = await logIn(url, 'teacher');
        const { element, module, screen } = await tests.open<AddonModDataIndexComponent>(PLANTS);
        const findButton = () =>
            [...element.querySelectorAll<HTMLElement>('addon-mod-data-action button')].find(
                (button) => button.textContent.trim() === 'Approve',
            );
        await vi.waitUntil(findButton);
        const { entries } = (await control.act('teacher', 'mod_data_get_entries', { databaseid: module.instance })) as {
            entries: AddonModDataSiteEntry[];
        };
        const { id: entryid } = entries.find(({ approved }) => !approved)!;
        const [{ id: name }] = await TestBed.inject(AddonModDataProvider).getFields(Number(module.instance));
        const row = { dataid: Number(module.instance), courseid: module.course!, groupid: 0, entryid, shown: null };

        setOnline(false);
        if (changes.teacher) {
            const fields = writeSubfields(name, { '': 'Sea rocket' });
            await TestBed.inject(AddonModDataSyncProvider).outbox.submit({ ...row, action: 'edit', fields, timemodified: 1 });
            await screen.doRefresh();
        }
        findButton()!.click();
        await vi.waitUntil(async () => (await getWaiting()).includes('approve'));
        if (changes.author) {
            await control.act('teacher', 'mod_data_update_entry', { entryid, data: writeSubfields(name, { '': 'Anything' }) });
        }
        setOnline(true);
        await TestBed.inject(AddonModDataSyncProvider).syncWaiting(siteId);
        const { entry } = (await control.act('teacher', 'mod_data_get_entry', { entryid })) as { entry: AddonModDataSiteEntry };
        expect([entry.approved, await getWaiting()]).toEqual([!changes.author, []]);
    });

    it('publish what a teacher has approved while a change of their own was still on its way', async () => {
        const { control, url } = tests.site;
        const siteId = await logIn(url, 'teacher');
        const module = await tests.getModule(PLANTS);
        const dataid = Number(module.instance);
        const databases = TestBed.inject(AddonModDataProvider);
        const { entries } = await databases.getEntries(dataid);
        const { id: entryid, timemodified } = entries.find(({ approved }) => !approved)!;
        const [{ id: name }] = await databases.getFields(dataid);
        const fields = writeSubfields(name, { '': 'Sea rocket' });
        const [departure, approval] = [Promise.withResolvers<void>(), Promise.withResolvers<void>()];
        const change = databases.editEntryOnline.bind(databases);
        vi.spyOn(databases, 'editEntryOnline').mockImplementation(async (...edit) => {
            departure.resolve();
            await approval.promise;

            return change(...edit);
        });

        const row = { dataid, courseid: module.course!, groupid: 0, entryid, shown: null, action: 'edit' as const };
        const editing = TestBed.inject(AddonModDataSyncProvider).outbox.submit({ ...row, fields, timemodified: 1 });
        await departure.promise;
        const helper = TestBed.inject(AddonModDataHelperProvider);
        const approving = helper.approveEntry(dataid, entryid, true, module.course, siteId, Number(timemodified));
        await vi.waitUntil(async () => (await getWaiting()).includes('approve'));
        approval.resolve();
        expect([await editing, await approving]).toEqual([expect.objectContaining({ sent: true }), { sent: true }]);
        const { entry } = (await control.act('teacher', 'mod_data_get_entry', { entryid })) as { entry: AddonModDataSiteEntry };
        expect(entry.approved).toBe(true);
    });

    it('are downloaded with all entries, several pages at a time, but the ratings and comments only of the first ones', async () => {
        const module = await tests.getModule(PLANTS);
        const databases = TestBed.inject(AddonModDataProvider);
        const totalcount = 1020;
        const ids = Array.from({ length: totalcount }, (_, index) => index + 1);
        const answer = countAtOnce((_id: number, { page = 0 }: { page?: number } = {}) => {
            const entries = ids.slice(page * 25, (page + 1) * 25).map((id) => ({ id, contents: {} }) as AddonModDataEntry);

            return { entries, totalcount };
        });
        vi.spyOn(databases, 'getEntries').mockImplementation(answer);
        const all = await databases.fetchAllEntries(Number(module.instance));
        expect(all.map(({ id }) => id)).toEqual(ids);
        expect(answer.most).toBe(4);

        const readEntry = vi.spyOn(databases, 'getEntry').mockResolvedValue({ entry: all[0] });
        const readComments = vi
            .spyOn(TestBed.inject(CoreCommentsProvider), 'getComments')
            .mockResolvedValue({} as Awaited<ReturnType<CoreCommentsProvider['getComments']>>);
        await TestBed.inject(AddonModDataPrefetchHandler).prefetch(module, module.course!);
        expect([readEntry, readComments].map(({ mock }) => mock.calls.length)).toEqual([500, 500]);
    });

    it('tell when they open also without a connection, once their course was downloaded', async () => {
        const name = 'Boats that pass by';
        const timeavailablefrom = Math.floor(Date.now() / 1000) + 24 * 60 * 60;
        tests.site.control.changeModule(tests.site.control.findModule(name), { settings: { timeavailablefrom } });
        const module = await tests.getModule(name);
        await TestBed.inject(AddonModDataPrefetchHandler).prefetchOverview(module, module.course!, tests.siteId);
        setOnline(false);
        const { element, screen } = await tests.open<AddonModDataIndexComponent>(name);
        expect(screen.loadError()).toBe('');
        expect(element.textContent).toContain('Opens on');
    });

    it('tell how many comments an entry has when they are pulled down, or the entry', async () => {
        const { id: cmId, course } = await tests.getModule(PLANTS);
        const { screen, module } = await tests.open(PLANTS);
        const [entry] = (await TestBed.inject(AddonModDataProvider).getEntries(Number(module.instance))).entries;
        const about = {
            contextlevel: 'module',
            instanceid: cmId,
            component: 'mod_data',
            itemid: entry.id,
            area: 'database_entry',
        };
        const count = () =>
            TestBed.inject(CoreCommentsProvider).getCommentsCount('module', cmId, 'mod_data', entry.id, 'database_entry');
        const comment = () =>
            tests.site.control.act('teacher', 'core_comment_add_comments', { comments: [{ ...about, content: 'Where?' }] });
        expect(await count()).toBe('0');
        await comment();
        await screen.doRefresh();
        expect(await count()).toBe('1');

        const page = TestBed.createComponent(AddonModDataEntryPage);
        Object.entries({ cmId, courseId: course, entryId: entry.id }).forEach(([name, value]) =>
            page.componentRef.setInput(name, value),
        );
        page.autoDetectChanges();
        const { content } = page.componentInstance as unknown as { content: CorePageState };
        await vi.waitUntil(() => content.isLoaded());
        await comment();
        await content.refresh!();
        expect(await count()).toBe('2');
    });

    it('are read and written by scripts of sites in their own words', async () => {
        await tests.open(BOOKS);
        const scripts = TestBed.inject(AddonModDataProviderForScripts);
        const { id: cmId, course } = await tests.getModule(BOOKS);
        const database = await scripts.getDatabase(course!, cmId);
        const list = await TestBed.inject(AddonModDataProvider).getFields(database.id);
        const fields = Object.fromEntries(list.map((field) => [field.id, field]));
        const write = (title: string) => [{ fieldid: list[0].id, value: title && JSON.stringify(title) }];
        const add = (title: string) => scripts.addEntry(database.id, undefined, course!, write(title), 0, fields);

        const { newentryid, sent } = await add('By a script');
        expect({ newentryid, sent }).toEqual({ newentryid: (await getBooks()).get('By a script')!.id, sent: true });
        expect(await add('')).toMatchObject({ fieldnotifications: [{ fieldname: 'Title' }], sent: true });

        setOnline(false);
        expect((await add('')).fieldnotifications).toHaveLength(1);
        expect(await scripts.editEntry(database.id, newentryid!, course!, write('Changed'), fields)).toEqual({
            updated: true,
            sent: false,
        });
        const { entries, hasOfflineActions } = await TestBed.inject(AddonModDataHelperProviderForScripts).fetchEntries(
            database,
            list,
        );
        expect(hasOfflineActions).toBe(true);
        expect(entries.find(({ id }) => id === newentryid)!.contents[list[0].id].content).toBe('Changed');
        expect(await scripts.deleteEntryOfflineAction(database.id, newentryid!, 'edit')).toBe(true);
        expect(await getWaiting()).toEqual([]);
    });

    it.each(['cut', 'truncated'] as const)(
        'get a new file for an entry, also when the first sending ends %s',
        async (failure) => {
            const { control } = tests.site;
            const { instance, course } = await tests.getModule(PLANTS);
            const fields = await TestBed.inject(AddonModDataProvider).getFields(Number(instance));
            const [name, drawing] = [fields[0], fields.find(({ type }) => type === 'file')!];
            const own = writeSubfields(name.id, { '': 'Sea holly' });
            const { newentryid: entryid } = (await control.act('student', 'mod_data_add_entry', {
                databaseid: instance,
                data: own,
            })) as { newentryid: number };
            const file = await TestBed.inject(CoreFileProvider).writeFile('tmp/holly.txt', 'blue');
            const folder = TestBed.inject(AddonModDataOfflineProvider).getEntryFieldFolder(
                Number(instance),
                entryid,
                drawing.id,
                tests.siteId,
            );
            const files = await TestBed.inject(CoreFileUploaderProvider).storeFilesToUpload(folder, [file]);
            control.fail(failure, 'mod_data_update_entry', 1);
            await TestBed.inject(AddonModDataSyncProvider).outbox.submit({
                dataid: Number(instance),
                courseid: course!,
                groupid: 0,
                action: 'edit',
                entryid,
                fields: [
                    ...own.map((field) => ({ ...field, shown: field.value })),
                    ...writeSubfields(drawing.id, { file: files }).map((field) => ({ ...field, shown: '' })),
                ],
                timemodified: Date.now(),
                shown: null,
            });
            await syncNow();
            const { entry } = (await control.act('student', 'mod_data_get_entry', { entryid, returncontents: 1 })) as {
                entry: AddonModDataSiteEntry;
            };
            expect(entry.contents!.find(({ fieldid }) => fieldid === drawing.id)?.files).toMatchObject([
                { filename: 'holly.txt' },
            ]);
            expect(await getWaiting()).toEqual([]);
        },
    );

    const openForm = async (module: { id: number; course?: number }, entryId?: number, group?: number) => {
        const fixture = TestBed.createComponent(AddonModDataEditPage);
        const inputs = { cmId: module.id, courseId: module.course, entryId, group };
        Object.entries(inputs).forEach(([name, value]) => fixture.componentRef.setInput(name, value));
        fixture.autoDetectChanges();
        const page = fixture.componentInstance;
        // It is drawn by then.
        await vi.waitUntil(() => !!page['formElement']());
        await fixture.whenStable();

        return page;
    };

    it('give a refused entry back with its paragraphs, and leave its page, on which nothing more can be done', async () => {
        const { module } = await tests.open(BOOKS);
        const fields = await TestBed.inject(AddonModDataProvider).getFields(Number(module.instance));
        const { id, name } = fields.find(({ type }) => type === 'textarea')!;
        setOnline(false);
        await submit('add', -5000, 'Spam');
        const { actions } = TestBed.inject(AddonModDataOfflineProvider);
        const [row] = await actions.getAll();
        const text = writeSubfields(id, { '': '<p>One</p><p>Two</p>', content1: 1 });
        await actions.put({ ...row, fields: [...row.fields, ...text] });

        const fixture = TestBed.createComponent(AddonModDataEntryPage);
        const inputs = { cmId: module.id, courseId: module.course, entryId: -5000 };
        Object.entries(inputs).forEach(([input, value]) => fixture.componentRef.setInput(input, value));
        fixture.autoDetectChanges();
        const element: HTMLElement = fixture.nativeElement;
        await vi.waitUntil(() => element.querySelector('.addon-mod-data-waiting'));
        const leave = vi.spyOn(TestBed.inject(NavController), 'leave');
        setOnline(true);
        await syncNow();
        expect(leave).toHaveBeenCalled();
        const place = { activityId: module.instance! };
        const [refused] = await TestBed.inject(CoreSyncProvider).getRefusedWork(AddonModDataProvider.COMPONENT, place);
        expect(refused.text).toContain(`<strong>${name}</strong><br><p>One</p><p>Two</p>`);
    });

    it('keep what was entered in the fields of an entry when the app is stopped', async () => {
        const find = async () => {
            const module = await tests.getModule(BOOKS);
            const [{ id }] = await TestBed.inject(AddonModDataProvider).getFields(Number(module.instance));

            return { module, name: `f_${id}` };
        };
        const { module, name } = await find();
        const page = await openForm(module);
        await page['work'].allBack();
        const field = document.querySelector<HTMLInputElement>('input[type=text]')!;
        field.value = 'The tide table';
        field.dispatchEvent(new Event('input', { bubbles: true }));
        const store = () => TestBed.inject(CoreEditorOfflineProvider);
        const read = () =>
            store()
                .getDraft('module', module.id, name, { entry: 0 })
                .catch(() => undefined);
        await vi.waitUntil(async () => (await read())?.drafttext.includes('tide'));
        await tests.restart();

        const again = await openForm((await find()).module);
        await again['work'].allBack();
        expect(again['form'].get(name)?.value).toBe('The tide table');
        expect(again['form'].dirty).toBe(true);
    });

    it.each(['text', 'file', 'nothing'])('come back for the group for which they were begun: %s', async (begun) => {
        const { control } = tests.site;
        const cmid = control.findModule(BOOKS);
        control.changeModule(cmid, { groupmode: GroupMode.separate });
        const { groups } = (await control.act('teacher', 'core_group_get_activity_allowed_groups', { cmid })) as {
            groups: { id: number }[];
        };
        const [other, meant] = groups.map(({ id }) => id);
        control.limitToGroups('student', [other, meant]);
        const open = async (group: number) => {
            const page = await openForm(await tests.getModule(BOOKS), undefined, group);
            await page['work'].allBack();

            return page;
        };
        const page = await open(meant);
        const field = document.querySelector<HTMLInputElement>('input[type=text]')!;
        if (begun === 'text') {
            field.value = 'The tide table';
            field.dispatchEvent(new Event('input', { bubbles: true }));
            const store = TestBed.inject(CoreEditorOfflineProvider);
            const name = `f_${page['fields'][0].id}`;
            await vi.waitUntil(async () => (await store.getDraft('module', cmid, name, { entry: 0 })).drafttext);
        } else if (begun === 'file') {
            page['files'].set(1, [{ fileurl: 'https://a.example/tides.pdf', filename: 'tides.pdf' }]);
            field.dispatchEvent(new Event('core-attachments-change', { bubbles: true }));
        }
        await page['draft'].choices.settled();
        await tests.restart();

        if (begun === 'text') {
            // The group may be found last, when nothing else is to be drawn.
            const store = TestBed.inject(CoreEditorOfflineProvider);
            const resume = store.resumeDraft.bind(store);
            vi.spyOn(store, 'resumeDraft').mockImplementation(async (...args) => {
                await vi.waitUntil(
                    () => args[2] !== CHOICES_ID || document.querySelector<HTMLInputElement>('input[type=text]')!.value,
                );

                return resume(...args);
            });
        }
        const expected = begun === 'nothing' ? other : meant;
        expect((await open(other))['form'].value.group).toBe(expected);
        await vi.waitUntil(
            () => document.querySelector<HTMLSelectElement>('core-group-choice select')!.value === String(expected),
        );
    });

    it('show the ticks that come back to a form, so that the next tap means what people see', async () => {
        const openPlants = async () => {
            const page = await openForm(await tests.getModule(PLANTS));
            await page['work'].allBack();
            const find = (name: string) => {
                const label = [...document.querySelectorAll('form label')].find(({ textContent }) => textContent.trim() === name);

                return label?.querySelector('input') as HTMLInputElement;
            };
            await vi.waitUntil(() => find('Autumn'));

            return find;
        };
        (await openPlants())('Autumn').click();
        const { id } = await tests.getModule(PLANTS);
        const read = () => TestBed.inject(CoreEditorOfflineProvider).getDraft('module', id, CHOICES_ID, { entry: 0 });
        await vi.waitUntil(async () => (await read().catch(() => undefined))?.drafttext.includes('Autumn'));
        await tests.restart();

        const find = await openPlants();
        await vi.waitUntil(() => find('Autumn').checked);
        expect(find('Winter').checked).toBe(false);
    });

    it('offer what was begun in fields that the site has changed since, and tell whoever deletes the account', async () => {
        const { control } = tests.site;
        const module = await tests.getModule(BOOKS);
        const fields = await TestBed.inject(AddonModDataProvider).getFields(Number(module.instance));
        const [title, kind] = [fields[0], fields.find(({ type }) => type === 'menu')!];
        const data = (name: string, value: string) => [
            ...writeSubfields(title.id, { '': name }),
            ...writeSubfields(kind.id, { '': value }),
        ];
        const { newentryid: entryid } = (await control.act('student', 'mod_data_add_entry', {
            databaseid: module.instance,
            data: data('Crabs', 'Novel'),
        })) as { newentryid: number };
        const enter = (selector: string, value: string, event: string) => {
            const field = document.querySelector<HTMLInputElement | HTMLSelectElement>(`form ${selector}`)!;
            field.value = value;
            field.dispatchEvent(new Event(event, { bubbles: true }));
        };
        const page = await openForm(module, entryid);
        await page['work'].allBack();
        await vi.waitUntil(() => document.querySelector('form input[type=text]') && document.querySelector('form select'));
        const drafts = () => TestBed.inject(CoreEditorOfflineProvider);
        expect(await drafts().hasAny(tests.siteId)).toBe(false);
        enter('input[type=text]', 'Crabs and me', 'input');
        enter('select', 'Poem', 'change');
        await vi.waitUntil(() => drafts().hasAny(tests.siteId));
        await tests.restart();
        await control.act('teacher', 'mod_data_update_entry', { entryid, data: data('Two crabs', 'Story') });

        const again = await openForm(module, entryid);
        await again['work'].allBack();
        const values = () => [title, kind].map(({ id }) => (again['form'].get(`f_${id}`) as AbstractControl<unknown>).value);
        const offers = () => [...document.querySelectorAll<HTMLElement>('core-editor-aside ion-button:nth-of-type(1)')];
        await vi.waitUntil(() => offers().length === 2);
        expect(values()).toEqual(['Two crabs', 'Story']);
        offers().forEach((button) => button.click());
        expect(values()).toEqual(['Crabs and me', 'Poem']);
    });

    it('change of an entry what was changed, in the format that it has, and take nothing back that others corrected', async () => {
        const { control } = tests.site;
        const module = await tests.getModule(BOOKS);
        const databases = TestBed.inject(AddonModDataProvider);
        const fields = await databases.getFields(Number(module.instance));
        const [title, text] = [fields[0], fields.find(({ type }) => type === 'textarea')!];
        const book = (values: Record<number, Record<string, unknown>>) =>
            Object.entries(values).flatMap(([id, subfields]) => writeSubfields(Number(id), subfields));
        const source = '# A *crab*\n\n<b> is no tag';
        const { newentryid: entryid } = (await control.act('student', 'mod_data_add_entry', {
            databaseid: module.instance,
            data: book({
                [title.id]: { '': 'Crabs' },
                [text.id]: { '': source, content1: 4 },
            }),
        })) as { newentryid: number };
        const read = async () => {
            const answer = await control.readStored('student', 'mod_data_get_entry', { entryid, returncontents: 1 });
            const { contents = [] } = (answer as { entry: AddonModDataSiteEntry }).entry;

            return [title, text].map(({ id }) => contents.find(({ fieldid }) => fieldid === id)!);
        };
        // The app knows it, and then somebody corrects the title.
        await databases.getEntry(Number(module.instance), entryid);
        const correct = (value: string) =>
            control.act('teacher', 'mod_data_update_entry', { entryid, data: book({ [title.id]: { '': value } }) });
        await correct('Two crabs');

        const page = await openForm(module, entryid);
        const fieldOf = (id: number) => page['form'].get(`f_${id}`) as AbstractControl<unknown>;
        expect([fieldOf(title.id).value, fieldOf(text.id).value]).toEqual(['Two crabs', source]);
        await correct('Three crabs');
        fieldOf(text.id).setValue(`${source}!`);
        page['form'].markAsDirty();
        await page['save']();
        expect(await read()).toMatchObject([{ content: 'Three crabs' }, { content: `${source}!`, content1: '4' }]);
    });

    it('let people empty a field of an entry that has others', async () => {
        const module = await tests.getModule('Every shell we found');
        const databases = TestBed.inject(AddonModDataProvider);
        const [number, shell] = await databases.getFields(Number(module.instance));
        const { newentryid: entryid } = (await tests.site.control.act('student', 'mod_data_add_entry', {
            databaseid: module.instance,
            data: [...writeSubfields(number.id, { '': '7' }), ...writeSubfields(shell.id, { '': 'Whelk' })],
        })) as { newentryid: number };

        const page = await openForm(module, entryid);
        (page['form'].get(`f_${shell.id}`) as AbstractControl<unknown>).setValue('');
        page['form'].markAsDirty();
        await page['save']();

        const { entry } = await databases.getEntry(Number(module.instance), entryid);
        expect([number, shell].map(({ id }) => entry.contents[id]?.content)).toEqual(['7', '']);
        expect(tests.site.control.calls()).toContain('mod_data_update_entry');
    });
});
