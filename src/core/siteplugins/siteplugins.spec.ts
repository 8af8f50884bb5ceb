import { TestBed } from '@angular/core/testing';

import { CoreCourseFormatDelegate } from '@core/course/providers/format-delegate';
import { CoreCoursesProvider } from '@core/courses/providers/courses';
import type { CoreCoursesAnyCourse } from '@core/courses/providers/records';
import { CoreMainMenuDelegate } from '@core/mainmenu/providers/delegate';
import { CoreQuestionDelegate } from '@core/question/providers/question-delegate';
import type { CoreQuestionRecord } from '@core/question/providers/records';
import { DeviceAppWindow } from '@device/app-window';
import { CoreAppProvider } from '@providers/app';
import { CoreEventsProvider } from '@providers/events';
import { CoreSiteReader } from '@providers/site/reader';
import { CoreSitesProvider } from '@providers/sites';
import { logIn, RunningDemoSite, startDemoSite } from '@testing/demo-site';
import { setOnline } from '@testing/network';
import { provideTesting } from '@testing/providers';

import { CoreSitePluginsPluginContentComponent } from './components/plugin-content/plugin-content';
import { CoreSitePluginsLoading } from './providers/loading';
import type { CoreSitePluginsContent } from './providers/records';
import { CoreSitePluginsProvider } from './providers/siteplugins';
import { CoreSitePluginsModule } from './siteplugins.module';

describe('the plug-ins of a site', () => {
    let demo: RunningDemoSite;
    let reload: ReturnType<typeof vi.spyOn>;

    beforeAll(async () => void (demo = await startDemoSite({ port: 0, quiet: true })));
    afterAll(() => demo.close());

    beforeEach(() => {
        demo.control.reset();
        for (const level of ['log', 'debug', 'info', 'warn', 'error'] as const) {
            vi.spyOn(console, level).mockReturnValue();
        }
        TestBed.configureTestingModule({ imports: [CoreSitePluginsModule], providers: provideTesting() });
        TestBed.inject(CoreSitePluginsModule);
        TestBed.inject(CoreMainMenuDelegate);
        reload = vi.spyOn(TestBed.inject(DeviceAppWindow), 'reload').mockReturnValue();
    });

    afterEach(() => {
        vi.restoreAllMocks();
        document.head.querySelectorAll('style').forEach((element) => element.remove());
    });

    /** Logs in, and waits until all is there that the site adds. */
    const load = async () => {
        const loaded = new Promise((resolve) =>
            TestBed.inject(CoreEventsProvider).on(CoreEventsProvider.SITE_PLUGINS_LOADED, resolve),
        );
        await logIn(demo.url);
        await loaded;
    };
    const menuTitles = () =>
        TestBed.inject(CoreMainMenuDelegate)
            .getHandlers()
            .map(({ title }) => title);

    it('are there after the login, and gone with the account', async () => {
        demo.control.installPlugins();
        await load();
        await vi.waitUntil(() => menuTitles().includes('plugin.local_tides.tides'));
        const styles = document.querySelector('[id^="siteplugin-"]')!.textContent;
        expect(styles).toContain(`${demo.url}/pix/shore.svg`);

        expect(reload).not.toHaveBeenCalled();
        const siteId = await logIn(demo.url, 'teacher');
        expect(reload).toHaveBeenCalledOnce();
        expect(TestBed.inject(CoreAppProvider).getRedirect()).toMatchObject({ siteId, page: '' });
        await TestBed.inject(CoreSitesProvider).logout();
        expect(reload).toHaveBeenCalledTimes(2);
    });

    it('take part as soon as they are there, whatever the others do', async () => {
        demo.control.installPlugins(['local_tides', 'format_voyage', 'qtype_signal']);
        const events = TestBed.inject(CoreEventsProvider);
        let areAllThere = false;
        events.on(CoreEventsProvider.SITE_PLUGINS_LOADED, () => (areAllThere = true));
        const stuck = Promise.withResolvers<CoreSitePluginsContent>();
        const sitePlugins = TestBed.inject(CoreSitePluginsProvider);
        const { getContent } = sitePlugins;
        vi.spyOn(sitePlugins, 'getContent').mockImplementation((component, ...params) =>
            component === 'qtype_signal' ? stuck.promise : getContent.call(sitePlugins, component, ...params),
        );
        const oneIsThere = new Promise((resolve) => events.on(CoreEventsProvider.SITE_PLUGIN_LOADED, resolve));
        await logIn(demo.url);
        await oneIsThere;
        await vi.waitUntil(() => menuTitles().includes('plugin.local_tides.tides'));
        expect(TestBed.inject(CoreCourseFormatDelegate).hasHandler('voyage', true)).toBe(true);
        expect(areAllThere).toBe(false);

        stuck.resolve({ templates: [], otherdata: {} });
        await vi.waitUntil(() => areAllThere);
    });

    it('show a downloaded course in their format without a network', async () => {
        demo.control.installPlugins(['format_voyage']);
        await load();
        const formats = TestBed.inject(CoreCourseFormatDelegate);
        await vi.waitUntil(() => formats.hasHandler('voyage', true));
        const siteId = TestBed.inject(CoreSitesProvider).getCurrentSiteId();
        await formats.prefetch({ id: 2, fullname: 'Life', format: 'voyage' } as CoreCoursesAnyCourse, siteId);
        setOnline(false);
        const sitePlugins = TestBed.inject(CoreSitePluginsProvider);
        const { plugin, handlerSchema } = sitePlugins.getSitePluginHandler(formats.getHandlerName('voyage'))!;
        const args = { courseid: 2, downloadenabled: false };
        const { templates } = await sitePlugins.getContent(plugin.component, handlerSchema.method!, args);
        expect(templates).not.toEqual([]);
    });

    it('come although the line drops when their methods are asked', async () => {
        demo.control.installPlugins(['qtype_signal']);
        demo.control.fail('cut', 'tool_mobile_get_content', 1);
        await logIn(demo.url);
        await vi.waitUntil(() => TestBed.inject(CoreQuestionDelegate).isQuestionSupported('signal'));
    });

    it('come once the site can be reached, however long that takes', async () => {
        demo.control.installPlugins(['qtype_signal']);
        demo.control.fail('cut', 'tool_mobile_get_plugins_supporting_mobile');
        // The pause before its next try never ends.
        const wait = setTimeout;
        vi.spyOn(globalThis, 'setTimeout').mockImplementation((run, time) => (time === 500 ? 0 : wait(run, time)) as never);
        await logIn(demo.url);
        await TestBed.inject(CoreSitePluginsLoading).waitFetchPlugins();
        demo.control.behave();
        window.dispatchEvent(new Event('online'));
        await vi.waitUntil(() => TestBed.inject(CoreQuestionDelegate).isQuestionSupported('signal'));
    });

    it('judge answers by their scripts, and ask anew where they take part when courses are joined', async () => {
        demo.control.installPlugins(['qtype_signal', 'local_tides']);
        const questions = TestBed.inject(CoreQuestionDelegate);
        await load();
        await vi.waitUntil(() => questions.isQuestionSupported('signal'));
        const question = { type: 'signal' } as CoreQuestionRecord;
        const owner = { component: 'quiz', componentId: 1 };
        expect(questions.isGradableResponse(question, { answer: 'Alpha' }, owner)).toBe(1);
        expect(questions.isGradableResponse(question, {}, owner)).toBe(0);
        // The script stumbles, and the app's own judgement serves.
        expect(questions.isGradableResponse(question, undefined as never, owner)).toBe(-1);

        const events = TestBed.inject(CoreEventsProvider);
        const updated = new Promise((resolve) => events.on(CoreEventsProvider.SITE_PLUGINS_COURSE_RESTRICT_UPDATED, resolve));
        const countInits = () => JSON.stringify(demo.control.requests()).split('mobile_course_init').length - 1;
        const count = countInits();
        const siteId = TestBed.inject(CoreSitesProvider).getCurrentSiteId();
        events.trigger(CoreCoursesProvider.EVENT_MY_COURSES_CHANGED, { added: [2], removed: [] }, siteId);
        await updated;
        expect(countInits()).toBeGreaterThan(count);
    });

    it('may be what work waits for when the site could not say which it has', async () => {
        const loading = TestBed.inject(CoreSitePluginsLoading);
        const mayHave = async () => {
            await loading.waitFetchPlugins();

            return loading.mayHave('qtype_signal', TestBed.inject(CoreSitesProvider).getCurrentSiteId());
        };
        demo.control.fail('cut', 'tool_mobile_get_plugins_supporting_mobile');
        await logIn(demo.url);
        expect(await mayHave()).toBe(true);
        await TestBed.inject(CoreSitesProvider).logout();
        demo.control.behave();
        await logIn(demo.url);
        expect(await mayHave()).toBe(false);
    });

    it('cost a site nothing that has none, or has switched them off', async () => {
        const loading = TestBed.inject(CoreSitePluginsLoading);
        await logIn(demo.url);
        await loading.waitFetchPlugins();
        await TestBed.inject(CoreSitesProvider).logout();

        demo.control.installPlugins(['local_tides']);
        demo.control.setConfig('tool_mobile_disabledfeatures', 'sitePlugin_local_tides_local_tides');
        await logIn(demo.url);
        await loading.waitFetchPlugins();
        expect(loading.sitePluginPromiseExists('local_tides')).toBe(false);
        await TestBed.inject(CoreSitesProvider).logout();
        expect(reload).not.toHaveBeenCalled();
    });

    it('do their work once, also when the site says late what stood there before', async () => {
        demo.control.installPlugins(['local_canteen']);
        await load();
        const note = vi.spyOn(CoreSiteReader.prototype, 'note');
        const getContent = vi.spyOn(TestBed.inject(CoreSitePluginsProvider), 'getContent');
        const fixture = TestBed.createComponent(CoreSitePluginsPluginContentComponent);
        Object.entries({ component: 'local_canteen', method: 'mobile_dish_view', args: { dish: 1 } }).forEach(([name, value]) =>
            fixture.componentRef.setInput(name, value),
        );
        const { componentInstance: content } = fixture;
        await content.fetchContent();
        const [[cacheId]] = note.mock.calls;
        const preSets = { getFromCache: false, saveToCache: false };
        await content.updateContent({ number: 1 }, undefined, 'mobile_thanks_view', undefined, preSets);
        const getCalls = () => demo.control.calls().filter((name) => name === 'tool_mobile_get_content').length;
        const before = getCalls();

        getContent.mockClear();
        const siteId = TestBed.inject(CoreSitesProvider).getCurrentSiteId();
        TestBed.inject(CoreEventsProvider).trigger(CoreEventsProvider.LATE_ANSWER, { cacheId }, siteId);
        expect(getContent).toHaveBeenCalledOnce();
        await Promise.allSettled([getContent.mock.results[0].value]);
        expect(getCalls()).toBe(before);
        expect(content.otherData()).toEqual({ number: '1' });
    });

    it('of a site that was left say nothing of the next one', async () => {
        const loading = TestBed.inject(CoreSitePluginsLoading);
        demo.control.slow(300, 'tool_mobile_get_plugins_supporting_mobile');
        await logIn(demo.url);
        await TestBed.inject(CoreSitesProvider).logout();

        let isKnown = false;
        void loading.waitFetchPlugins().then(() => (isKnown = true));
        await new Promise((resolve) => setTimeout(resolve, 600));
        expect(isKnown).toBe(false);
    });
});
