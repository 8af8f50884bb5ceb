import { TestBed } from '@angular/core/testing';

import { CoreAppProvider } from '@providers/app';
import { CoreFileProvider } from '@providers/file';
import { CoreSitesProvider } from '@providers/sites';
import { logIn, RunningDemoSite, startDemoSite } from '@testing/demo-site';
import { provideTesting } from '@testing/providers';

import { CoreCompileProvider } from './compile';

describe('CoreCompileProvider', () => {
    let compile: CoreCompileProvider;
    let demo: RunningDemoSite;

    beforeAll(async () => void (demo = await startDemoSite({ port: 0, quiet: true })));
    afterAll(() => demo.close());

    beforeEach(() => {
        for (const level of ['log', 'debug', 'info', 'warn', 'error'] as const) {
            vi.spyOn(console, level).mockReturnValue();
        }
        TestBed.configureTestingModule({ providers: provideTesting() });
        compile = TestBed.inject(CoreCompileProvider);
    });

    afterEach(() => vi.restoreAllMocks());

    it('runs scripts with their own variables and a common "this"', () => {
        const scope = { HANDLER_DISABLED: 'off' };
        expect(
            compile.executeJavascript(scope, 'var secret = 1; this.count = secret; ({ get: () => this.count })'),
        ).toMatchObject({
            get: expect.any(Function),
        });
        expect(compile.executeJavascript(scope, 'typeof secret + this.count + this.HANDLER_DISABLED')).toBe('undefined1off');
        expect(compile.executeJavascript(scope, 'this.count = 2; this.missing.call()')).toBeUndefined();
        expect(scope).toMatchObject({ count: 2 });
    });

    it('keeps the operations that scripts know, whatever the app has made of them', async () => {
        await logIn(demo.url, 'student');
        await compile.load();
        const scope: Record<string, unknown> = {};
        compile.injectLibraries(scope, []);
        const run = (script: string) => (async () => compile.executeJavascript(scope, script))();
        const isOnline = vi.spyOn(TestBed.inject(CoreAppProvider), 'isOnline').mockReturnValue(false);

        const event = `{ name: 'Boats', timestart: 1893491000, eventtype: 'user', description: '', location: '', duration: 0 }`;
        expect(await run(`this.AddonCalendarProvider.submitEvent(undefined, ${event})`)).toMatchObject({
            sent: false,
            event: { name: 'Boats' },
        });
        expect(await run(`this.AddonCalendarProvider.formatEventTime(${event}, '%H:%M', true, undefined, true)`)).toMatch(
            /^\d\d:\d\d$/,
        );
        expect(await run(`this.AddonModForumProvider.replyPost(1, 2, 3, 'News', 4, 'Re', 'Yes')`)).toBe(false);
        expect(await run(`this.CoreRatingProvider.addRating('mod_forum', 'post', 'module', 1, 2, 3, 4, 5, 6, 7, 1)`)).toBeNull();
        // Services themselves go on with the app's form of what they call: here, scripts get 'getItems' in another one.
        const id = demo.control.findModule('A feedback form');
        isOnline.mockRestore();
        const read = `this.AddonModFeedbackProvider.getFeedback(11, ${id}).then((feedback) =>
            this.AddonModFeedbackProvider.getPageItemsWithValues(feedback.id, 0, { readingStrategy: 1 }))`;
        expect(await run(read)).toMatchObject({ items: expect.any(Array) });
        // What scripts ask for again and again is not made anew.
        const submit = 'this.AddonCalendarProvider.submitEvent';
        expect(await run(`${submit} === ${submit}`)).toBe(true);
        expect(await run('this.CoreRatingProvider.isRatingDisabledInSite()')).toBe(false);
        // They have no classes, whose constants these are.
        expect(await run('this.CoreEventsProvider.LOGIN + this.CoreSitesProvider.getCurrentSite().FREQUENCY_RARELY')).toBe(
            'login3',
        );
    });

    it('gives scripts the account that is logged in, and no other', async () => {
        const other = await logIn(demo.url, 'teacher');
        const own = await logIn(demo.url, 'student');
        for (const id of [own, other]) {
            await TestBed.inject(CoreFileProvider).writeFile(`sites/${id}/notes.txt`, id);
        }
        await compile.load();
        const readEscaped = (id: string) => `this.CoreFileProvider.getBasePath().then((path) =>
            this.CoreFileProvider.readFile(path + 'sites/%${id.charCodeAt(0).toString(16)}${id.slice(1)}/notes.txt'))`;
        const scope: Record<string, unknown> = { own, other };
        compile.injectLibraries(scope, [CoreSitesProvider]);
        const run = (script: string) => (async () => compile.executeJavascript(scope, script))();

        expect(await run('this.CoreSitesProvider.getSite().then((site) => site.getId())')).toBe(own);
        expect(await run('this.CoreSitesProvider.getSitesIds()')).toEqual([own]);
        expect(await run('this.CoreSitesProvider.getSites().then((sites) => sites.map(({ id }) => id))')).toEqual([own]);
        expect(await run('this.CoreSitesProvider.getCurrentSite().getDb().name')).toContain(own);

        expect(await run(readEscaped(own))).toBe(own);
        expect(
            await run('this.CoreFileProvider.getDirectoryContents("sites").then((folders) => folders.map(({ name }) => name))'),
        ).toEqual([own]);

        for (const script of [
            'this.CoreSitesProvider.getSite(this.other)',
            'this.CoreNotesProvider.sites.getSite(this.other)',
            'this.AddonNotesProvider.getNotes(1, false, false, this.other)',
            'this.CoreFileProvider.readFile("sites/" + this.other + "/notes.txt")',
            'this.CoreFileProvider.getDir("sites").then((folder) => folder.readEntries()).then((all) => all.find(({ name }) => name === this.other))',
            readEscaped(other),
            'this.CoreSitesProvider.getCurrentSite().app.getDB()',
            'this.CoreSitesProvider.getCurrentSite().getDb().db',
            'this.CoreAppProvider.getDB()',
            'this.CoreAppProvider.db',
            'this.CoreWSProvider.credentials',
            'this.CoreSitesProvider.registry',
            'this.CoreCompileProvider.otherSiteIds',
        ]) {
            expect(await run(script).catch(() => undefined), script).toBeUndefined();
        }
    });
});
