import { TestBed } from '@angular/core/testing';

import type { NavController } from '@navigation/nav-controller';
import { CoreRouter, OPEN_COURSE } from '@core/mainmenu/providers/router';
import { CoreSiteHomeProvider } from '@core/sitehome/providers/sitehome';
import { CoreSitePluginsLoading } from '@core/siteplugins/providers/loading';
import { DeviceAppWindow } from '@device/app-window';
import { CoreSite } from '@providers/site';
import { CoreSitesProvider } from '@providers/sites';
import { logIn, RunningDemoSite, startDemoSite } from '@testing/demo-site';
import { setOnline } from '@testing/network';
import { TestOverlays } from '@testing/overlays';
import { provideTesting } from '@testing/providers';
import { useTexts } from '@testing/texts';

import { CoreCourseFormatTopicsHandler } from '../formats/topics/providers/handler';
import { CoreCourseProvider } from '../providers/course';
import { CoreCourseFormatDelegate } from '../providers/format-delegate';
import { CoreCourseModuleDelegate } from '../providers/module-delegate';
import { CoreCourseNavigation } from './navigation';
import { CoreCourseHelperProvider } from '../providers/course-helper-for-scripts';

const COURSE = 2;

describe('Opening courses and modules', () => {
    let demo: RunningDemoSite;
    let helper: CoreCourseHelperProvider;
    let overlays: TestOverlays;
    let siteId: string;
    let module: number;
    let push: ReturnType<typeof vi.fn<NavController['push']>>;
    let navCtrl: NavController;
    let goTo: ReturnType<typeof vi.fn>;

    beforeAll(async () => void (demo = await startDemoSite({ port: 0, quiet: true })));
    afterAll(() => demo.close());

    beforeEach(async () => {
        TestBed.configureTestingModule({ providers: [provideTesting()] });
        for (const level of ['log', 'debug', 'info', 'warn', 'error'] as const) {
            vi.spyOn(console, level).mockReturnValue();
        }
        useTexts({
            'core.course.errorgetmodule': 'The activity could not be opened.',
            'core.courses.errorloadplugins': 'A plugin is missing.',
            'core.courses.reload': 'Reload',
            'core.courses.ignore': 'Not now',
        });
        helper = TestBed.inject(CoreCourseHelperProvider);
        overlays = TestBed.inject(TestOverlays);
        siteId = await logIn(demo.url);
        TestBed.inject(CoreSitePluginsLoading).setPluginsFetched();
        module = demo.control.findModule('Why there are tides');
        push = vi.fn(async () => true);
        navCtrl = { push, active: () => undefined } as unknown as NavController;
        goTo = vi.spyOn(TestBed.inject(CoreRouter), 'goTo').mockResolvedValue() as never;
    });

    afterEach(() => vi.restoreAllMocks());

    /** Gives what opens pages from now on. */
    async function registerPages() {
        const action = vi.fn();
        TestBed.inject(CoreCourseModuleDelegate).registerHandler({
            name: 'AddonModPage',
            modName: 'page',
            isEnabled: () => true,
            getData: ({ name }) => ({ icon: '', title: name, action }),
            getMainComponent: () => undefined,
        });
        await TestBed.inject(CoreCourseModuleDelegate).updateHandlers();

        return action;
    }

    it('opens a course with its format known, on the stack or in the main menu', async () => {
        await helper.getAndOpenCourse(navCtrl, COURSE, { sectionId: 5 });
        expect(push).toHaveBeenCalledWith(
            'CoreCourseSectionPage',
            expect.objectContaining({ sectionId: 5, course: expect.objectContaining({ id: COURSE, format: 'topics' }) }),
        );

        await helper.openCourse(undefined, { id: COURSE, format: 'topics' });
        expect(goTo).toHaveBeenCalledWith({
            page: 'CoreCourseSectionPage',
            params: { course: { id: COURSE, format: 'topics' } },
        });
    });

    it('opens a module at once where it can, and else the course, which opens it then', async () => {
        const action = await registerPages();
        await helper.navigateToModule(module, siteId, undefined, undefined, undefined, { page: 1 }, navCtrl);
        const [, nav, opened, courseId, , params] = action.mock.calls[0];
        expect([nav, opened.id, courseId, params]).toEqual([navCtrl, module, COURSE, { page: 1 }]);

        await helper.navigateToModule(module);
        expect(goTo).toHaveBeenCalledWith({
            page: 'CoreCourseSectionPage',
            params: expect.objectContaining({ module: expect.objectContaining({ id: module }), sectionId: expect.any(Number) }),
        });

        // A push for another account takes the user there.
        const teacher = await logIn(demo.url, 'teacher');
        await helper.navigateToModuleByInstance(opened.instance, 'page', siteId, undefined, undefined, false, undefined, navCtrl);
        expect(goTo).toHaveBeenLastCalledWith({
            siteId,
            page: OPEN_COURSE,
            params: expect.objectContaining({ course: expect.objectContaining({ id: COURSE }) }),
        });
        expect([teacher, action.mock.calls.length]).toEqual([TestBed.inject(CoreSitesProvider).getCurrentSiteId(), 1]);
    });

    it('opens a module without a network that another link has led to, though its course was never open', async () => {
        const action = await registerPages();
        const { cm } = (await demo.control.act('student', 'core_course_get_course_module', { cmid: module })) as {
            cm: { instance: number };
        };
        await TestBed.inject(CoreCourseNavigation).navigateToModuleByInstance(cm.instance, 'page', {
            navCtrl,
            useModNameToGetModule: true,
        });
        setOnline(false);
        await TestBed.inject(CoreCourseNavigation).navigateToModule(module, { navCtrl });
        expect(action.mock.calls.map(([, , opened, courseId]) => [opened.id, courseId])).toEqual(Array(2).fill([module, COURSE]));
    });

    it('leads whoever is not in the course of a module to where a link to the course leads', async () => {
        const action = await registerPages();
        const navigation = TestBed.inject(CoreCourseNavigation);
        const greetings = demo.control.findModule('Greetings');
        const url = `${demo.url}/mod/page/view.php?id=${greetings}`;
        let opened = navigation.navigateToModule(greetings, { courseId: 7, navCtrl, url });
        let alert = await overlays.nextAlert();
        expect(alert.textContent).toContain('core.courses.confirmselfenrol');
        await alert.press('Cancel');
        await opened;

        // The site tells nobody outside which course it is.
        const openBrowser = vi.spyOn(CoreSite.prototype, 'openInBrowserWithAutoLogin').mockResolvedValue();
        opened = navigation.navigateToModule(greetings, { navCtrl, url });
        alert = await overlays.nextAlert();
        expect(alert.textContent).toContain('open it in the browser');
        await alert.press('OK');
        await opened;
        expect(openBrowser).toHaveBeenCalledExactlyOnceWith(url);

        // Guests may come in.
        const study = demo.control.findModule('Ask yourself');
        await navigation.navigateToModule(study, { navCtrl });
        expect(action.mock.calls.map(([, , { id }]) => id)).toEqual([study]);
    });

    it('says that only the module is closed to somebody who is in its course, also as a guest', async () => {
        const navigation = TestBed.inject(CoreCourseNavigation);
        const study = demo.control.findModule('Ask yourself');
        const { cm } = (await demo.control.act('student', 'core_course_get_course_module', { cmid: study })) as {
            cm: { course: number };
        };
        const active = () => ({ name: 'CoreCourseSectionPage', params: { course: { id: cm.course } } });
        for (const [closed, courseId, nav] of [
            [module, COURSE, navCtrl],
            [study, cm.course, { push, active } as unknown as NavController],
        ] as const) {
            demo.control.changeModule(closed, { visible: false });
            const opened = navigation.navigateToModule(closed, { courseId, navCtrl: nav });
            const alert = await overlays.nextAlert();
            expect(alert.textContent).toContain('not accessible');
            await alert.press('OK');
            await opened;
            demo.control.changeModule(closed, { visible: true });
        }

        // Links do not tell the course, but the device has seen it.
        await TestBed.inject(CoreCourseProvider).getSections(COURSE, false, true);
        const url = `${demo.url}/mod/page/view.php?id=${module}`;
        const { instance } = (await TestBed.inject(CoreCourseProvider).findStoredModuleInfo(module, undefined))!;
        demo.control.changeModule(module, { visible: false });
        for (const open of [
            () => navigation.navigateToModule(module, { navCtrl, url }),
            () => navigation.navigateToModuleByInstance(instance, 'page', { navCtrl, url }),
        ]) {
            const opened = open();
            const alert = await overlays.nextAlert();
            expect(alert.textContent).toContain('not accessible');
            expect(alert.textContent).not.toContain('browser');
            await alert.press('OK');
            await opened;
        }
        expect(push).not.toHaveBeenCalled();
        demo.control.reset();
    });

    it('says that a module cannot be opened, also one of a front page that the app does not show', async () => {
        const site = await TestBed.inject(CoreSitesProvider).getSite(siteId);
        vi.spyOn(TestBed.inject(CoreSiteHomeProvider), 'isAvailable').mockResolvedValue(false);
        const home = demo.control.findModule('School news');
        for (const [id, courseId] of [
            [home, site.getSiteHomeId()],
            [999999, COURSE],
        ]) {
            await helper.navigateToModule(id, siteId, courseId, 1);
            const alert = await overlays.nextAlert();
            expect(alert.textContent).toContain('The activity could not be opened.');
            await alert.press('OK');
        }
        expect(goTo).not.toHaveBeenCalled();
    });

    it('opens a course of a format that it has itself while the site is silent about its plugins', async () => {
        const formats = TestBed.inject(CoreCourseFormatDelegate);
        formats.registerHandler(TestBed.inject(CoreCourseFormatTopicsHandler));
        await formats.updateHandlers();
        vi.spyOn(TestBed.inject(CoreSitePluginsLoading), 'waitFetchPlugins').mockReturnValue(new Promise(() => undefined));
        await helper.openCourse(navCtrl, { id: COURSE, format: 'topics' });
        expect(push).toHaveBeenCalledOnce();
    });

    it('waits for the plugin of a format, and offers to reload the app when it does not load', async () => {
        const plugins = TestBed.inject(CoreSitePluginsLoading);
        const loaded = Promise.withResolvers<void>();
        plugins.registerSitePluginPromise('format_grid', loaded.promise);
        const opened = helper.openCourse(navCtrl, { id: COURSE, format: 'grid' });
        await new Promise((resolve) => setTimeout(resolve));
        expect(push).not.toHaveBeenCalled();
        loaded.resolve();
        await opened;
        expect(push).toHaveBeenCalledOnce();

        const reload = vi.spyOn(TestBed.inject(DeviceAppWindow), 'reload').mockReturnValue();
        plugins.registerSitePluginPromise('format_grid', Promise.reject(new Error('x')));
        for (const answer of ['Not now', 'Reload']) {
            const failed = helper.openCourse(navCtrl, { id: COURSE, format: 'grid' });
            expect(reload).not.toHaveBeenCalled();
            await (await overlays.nextAlert()).press(answer);
            await failed;
        }
        expect(reload).toHaveBeenCalledOnce();
        expect(push).toHaveBeenCalledOnce();
    });
});
