import { TestBed } from '@angular/core/testing';

import type { NavController } from '@navigation/nav-controller';
import { CoreSite } from '@providers/site';
import { CoreCourseProvider } from '@core/course/providers/course';
import { CoreCourseOpening } from '@core/course/opening/opening';
import { CoreRouter } from '@core/mainmenu/providers/router';
import { CoreSitesProvider } from '@providers/sites';
import { CoreDomUtilsProvider } from '@providers/utils/dom';
import { CoreUrlUtilsProvider } from '@providers/utils/url';
import { logIn, RunningDemoSite, startDemoSite } from '@testing/demo-site';
import { TestOverlays } from '@testing/overlays';
import { provideTesting } from '@testing/providers';
import { useTexts } from '@testing/texts';

import texts from '../lang/en.json';
import { CoreCoursesCourseLinkHandler } from './course-link-handler';
import { CoreCoursesProvider } from './courses';

describe('CoreCoursesCourseLinkHandler', () => {
    let demo: RunningDemoSite;
    let handler: CoreCoursesCourseLinkHandler;
    let overlays: TestOverlays;
    let openCourse: ReturnType<typeof vi.spyOn>;
    const nav = {} as NavController;

    beforeAll(async () => void (demo = await startDemoSite({ port: 0, quiet: true })));
    afterAll(() => demo.close());

    beforeEach(async () => {
        demo.control.reset();
        TestBed.configureTestingModule({ providers: [provideTesting()] });
        useTexts(Object.fromEntries(Object.entries(texts).map(([key, text]) => [`core.courses.${key}`, text])));
        handler = TestBed.inject(CoreCoursesCourseLinkHandler);
        overlays = TestBed.inject(TestOverlays);
        const helper = TestBed.inject(CoreCourseOpening);
        openCourse = vi.spyOn(helper, 'openCourse').mockResolvedValue(undefined);
        vi.spyOn(TestBed.inject(CoreCourseProvider), 'currentViewIsCourse').mockReturnValue(false);
        await logIn(demo.url);
    });

    afterEach(() => vi.restoreAllMocks());

    const findCourse = async (name: string) => (await TestBed.inject(CoreCoursesProvider).search(name)).courses[0].id;
    const open = async (path: string, siteId?: string) => {
        const url = demo.url + path;
        const params = TestBed.inject(CoreUrlUtilsProvider).extractUrlParams(url);
        await handler.getActions([], url, params)[0].action(siteId, nav);
    };

    it.each([
        ['/course/view.php?id=5', { sectionId: null }],
        ['/course/view.php?id=5&section=0', { sectionId: null, sectionNumber: 0 }],
        ['/course/view.php?id=5&section=0#section-3', { sectionId: null, sectionNumber: 3 }],
        ['/course/view.php?id=5#section-3', { sectionId: null, sectionNumber: 3 }],
        ['/course/view.php?id=5&sectionid=12#section-3', { sectionId: 12 }],
    ])('knows which part of a course %s leads to', async (path, expected) => {
        const enrol = vi.spyOn(handler, 'actionEnrol').mockResolvedValue();
        expect(handler.handles(demo.url + path)).toBe(true);
        await open(path);
        expect(enrol).toHaveBeenCalledWith(5, demo.url + path, expected, nav);
    });

    it('leaves the site home and links without a course to others', async () => {
        const siteId = TestBed.inject(CoreSitesProvider).getCurrentSiteId();
        expect(handler.handles(`${demo.url}/course/view.php?id=x`)).toBe(false);
        for (const [id, enabled] of [
            ['1', false],
            ['0', false],
            ['2', true],
        ] as const) {
            await expect(handler.isEnabled(siteId, '', { id })).resolves.toBe(enabled);
        }
    });

    it('opens a course of the user at once, and one of another account there', async () => {
        await open('/course/view.php?id=2');
        expect(openCourse).toHaveBeenCalledWith(nav, expect.objectContaining({ id: 2 }), { sectionId: null });
        expect(overlays.alerts).toEqual([]);

        const elsewhere = vi.spyOn(TestBed.inject(CoreRouter), 'goTo').mockResolvedValue();
        await open('/course/view.php?id=2', 'other');
        expect(elsewhere).toHaveBeenCalledWith({ siteId: 'other', url: `${demo.url}/course/view.php?id=2` });
    });

    it('asks for the key until it is right', async () => {
        const id = await findCourse('German');
        const opened = open(`/course/view.php?id=${id}`);
        await (await overlays.nextAlert()).press('OK');
        const press = async (key: string) => {
            await vi.waitUntil(() => overlays.alerts.some((alert) => alert.isOpen && alert.options.inputs?.length));
            await overlays.alerts
                .find((alert) => alert.isOpen && alert.options.inputs?.length)!
                .press('OK', { promptinput: key });
        };
        await press('hello');
        // What was wrong is read before the next question.
        await vi.waitUntil(() => overlays.alerts.some((alert) => alert.isOpen && /incorrect/i.test(alert.textContent)));
        expect(overlays.alerts.filter((alert) => alert.isOpen)).toHaveLength(1);
        await overlays.alerts.at(-1)!.press('OK');
        await press('moin');
        await opened;
        expect(openCourse).toHaveBeenCalledWith(nav, expect.objectContaining({ id }), { sectionId: null });
        // The first attempt, without a key, is no mistake of the user.
        expect(overlays.alerts.filter((alert) => /incorrect/i.test(alert.textContent))).toHaveLength(1);
    });

    it('asks before it enrols, but not on a link to the enrolment', async () => {
        const id = await findCourse('One pot');
        const opened = open(`/course/view.php?id=${id}`);
        await (await overlays.nextAlert()).press('Cancel');
        await opened;
        expect(openCourse).not.toHaveBeenCalled();

        await open(`/enrol/index.php?id=${id}`);
        expect(openCourse).toHaveBeenCalledOnce();
        expect(overlays.alerts).toHaveLength(1);
    });

    it('opens no course for people who have gone on to another page before the site has enrolled them', async () => {
        const id = await findCourse('One pot');
        const dom = TestBed.inject(CoreDomUtilsProvider);
        const showLoading = dom.showModalLoading.bind(dom);
        vi.spyOn(dom, 'showModalLoading').mockImplementation((...params) => ({ ...showLoading(...params), isLeft: true }));
        demo.control.forgetRequests();
        await open(`/enrol/index.php?id=${id}`);
        expect(demo.control.calls()).toContain('enrol_self_enrol_user');
        expect(openCourse).not.toHaveBeenCalled();
        expect(overlays.alerts).toEqual([]);
    });

    it('enrols nobody else when another account was opened before the site has answered', async () => {
        const id = await findCourse('One pot');
        const courses = TestBed.inject(CoreCoursesProvider);
        const methods = await courses.getCourseEnrolmentMethods(id);
        vi.spyOn(courses, 'getCourseEnrolmentMethods').mockImplementationOnce(async () => {
            await logIn(demo.url, 'teacher');

            return methods;
        });
        demo.control.forgetRequests();
        await open(`/enrol/index.php?id=${id}`);
        expect(demo.control.calls()).not.toContain('enrol_self_enrol_user');
        expect(openCourse).not.toHaveBeenCalled();
    });

    it('offers the browser for a course that stays closed', async () => {
        const courses = TestBed.inject(CoreCoursesProvider);
        vi.spyOn(courses, 'getCourseEnrolmentMethods').mockResolvedValue([
            { id: 1, type: 'self', status: true },
            { id: 2, type: 'self', status: true },
        ]);
        vi.spyOn(TestBed.inject(CoreCourseProvider), 'getSections').mockRejectedValue(new Error());
        const openBrowser = vi.spyOn(CoreSite.prototype, 'openInBrowserWithAutoLogin').mockResolvedValue();
        const opened = open('/course/view.php?id=99');
        const alert = await overlays.nextAlert();
        expect(alert.textContent).toContain('You are not enrolled in this course.');
        await alert.press('OK');
        await opened;
        expect(openBrowser).toHaveBeenCalledWith(`${demo.url}/course/view.php?id=99`);
        expect(openCourse).not.toHaveBeenCalled();
    });
});
