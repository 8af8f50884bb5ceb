import { TestBed } from '@angular/core/testing';

import { CoreConfigConstants } from '@configconstants';
import { CoreCoursesProvider } from '@core/courses/providers/courses';
import type { CoreSite } from '@providers/site';
import { CoreSitesProvider } from '@providers/sites';
import { logIn, RunningDemoSite, startDemoSite } from '@testing/demo-site';
import { provideTesting } from '@testing/providers';

import { CoreSitePluginsProvider } from './siteplugins';

describe('CoreSitePluginsProvider', () => {
    let demo: RunningDemoSite;
    let plugins: CoreSitePluginsProvider;
    let site: CoreSite;

    beforeAll(async () => void (demo = await startDemoSite({ port: 0, quiet: true })));
    afterAll(() => demo.close());

    beforeEach(async () => {
        demo.control.reset();
        demo.control.installPlugins();
        for (const level of ['log', 'debug', 'info', 'warn', 'error'] as const) {
            vi.spyOn(console, level).mockReturnValue();
        }
        TestBed.configureTestingModule({ providers: provideTesting() });
        plugins = TestBed.inject(CoreSitePluginsProvider);
        site = await TestBed.inject(CoreSitesProvider).getSite(await logIn(demo.url));
    });

    afterEach(() => vi.restoreAllMocks());

    it('tells methods where they are asked from, and reads their other data', async () => {
        const read = vi.spyOn(site, 'read').mockResolvedValue({
            otherdata: [
                { name: 'list', value: '[1,2]' },
                { name: 'number', value: '12' },
                { name: 'text', value: '{not data' },
            ],
        });
        const args = { courseid: 5, appid: 'another', userid: 0, nested: { deep: 1 }, missing: undefined };
        const { otherdata } = await plugins.getContent('local_tides', 'view', args);

        expect(otherdata).toEqual({ list: [1, 2], number: '12', text: '{not data' });
        const sent = (read.mock.calls[0][1] as { args: { name: string; value: unknown }[] }).args;
        expect(Object.fromEntries(sent.map(({ name, value }) => [name, value]))).toMatchObject({
            courseid: 5,
            appid: CoreConfigConstants.app_id,
            userid: site.getUserId(),
            'nested[deep]': 1,
            appplatform: 'browser',
        });
        expect(sent.map(({ name }) => name)).toEqual(sent.map(({ name }) => name).toSorted());
        expect(args.appid).toBe('another');
    });

    it('shows offline what was seen in a window of another width', async () => {
        const view = () => plugins.getContent('local_tides', 'mobile_tides_view');
        const { otherdata } = await view();
        // As downloads ask for it.
        await plugins.getContent('local_tides', 'mobile_course_view', { courseid: 2, userid: site.getUserId() });
        vi.spyOn(window, 'matchMedia').mockReturnValue({ matches: !window.matchMedia('(min-width: 768px)')?.matches } as never);
        demo.control.fail('cut');
        expect((await view()).otherdata).toEqual(otherdata);
        await expect(plugins.getContent('local_tides', 'mobile_course_view', { courseid: 2 })).resolves.toBeDefined();
    });

    it.each([
        [undefined, { a: 1 }],
        [[], { a: 1 }],
        [['b', 'c'], { a: 1, b: '{"x":1}', c: undefined }],
        ['', { a: 'other', b: '{"x":1}' }],
        [false, { a: 'other', b: '{"x":1}' }],
    ])('adds other data for %j', (useOtherData, expected) => {
        expect(plugins.loadOtherDataInArgs({ a: 1 }, { a: 'other', b: { x: 1 } }, useOtherData)).toEqual(expected);
    });

    it('knows in which courses and for whom a handler takes part', async () => {
        const getUserCourse = vi.spyOn(TestBed.inject(CoreCoursesProvider), 'getUserCourse').mockRejectedValue(new Error());
        expect(await plugins.isHandlerEnabledForCourse(3, false, { courses: [1, 2] })).toBe(false);
        expect(await plugins.isHandlerEnabledForCourse(3, false, { courses: [] })).toBe(false);
        expect(await plugins.isHandlerEnabledForCourse(3, false)).toBe(true);
        expect(getUserCourse).not.toHaveBeenCalled();
        expect(await plugins.isHandlerEnabledForCourse(3)).toBe(false);

        const own = site.getUserId();
        expect(plugins.isHandlerEnabledForUser(own, true)).toBe(true);
        expect(plugins.isHandlerEnabledForUser(own + 1, true)).toBe(false);
        expect(plugins.isHandlerEnabledForUser(own, false, { users: [] })).toBe(false);
    });

    it('downloads what the site says now, with the arguments that each function takes', async () => {
        const cmid = demo.control.findModule('Log of the Petrel');
        const download = () =>
            plugins.prefetchFunctions({
                component: 'mod_logbook',
                args: { courseid: 1, cmid, userid: site.getUserId() },
                handlerSchema: { offlinefunctions: { mobile_course_view: [], mod_logbook_get_entries: ['logbookid'] } },
                courseId: 1,
                module: { id: cmid, name: '', modname: 'logbook', instance: logbookid },
            });
        const getEntries = () => plugins.callWS<{ entries: { entry: string }[] }>('mod_logbook_get_entries', { logbookid });
        const { cm } = await site.read<{ cm: { instance: number } }>('core_course_get_course_module', { cmid });
        const logbookid = cm.instance;
        await download();
        const { entries } = await getEntries();

        await demo.control.act('student', 'mod_logbook_add_entry', { logbookid, entry: 'Fog.' });
        await download();
        demo.control.fail('cut');
        expect((await getEntries()).entries).toEqual([...entries, { entry: 'Fog.' }]);
        await expect(download()).rejects.toBeDefined();
    });
});
