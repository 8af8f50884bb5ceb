import { Component } from '@angular/core';
import { TestBed } from '@angular/core/testing';
import { PopoverController } from '@ionic/angular/popover-controller';

import { NavController } from '@navigation/nav-controller';
import { CoreEmptyBoxComponent } from '@components/empty-box/empty-box';
import { CoreCoursesProvider } from '@core/courses/providers/courses';
import type { CoreCoursesAnyCourse } from '@core/courses/providers/records';
import { CoreError } from '@classes/error';
import { CoreEventsProvider } from '@providers/events';
import { CoreSite } from '@providers/site';
import { CoreSitesProvider } from '@providers/sites';
import { logIn, RunningDemoSite, startDemoSite } from '@testing/demo-site';
import { TestOverlays } from '@testing/overlays';
import { provideTesting } from '@testing/providers';
import { useTexts } from '@testing/texts';

import { addToProgress, loadSectionsProgress } from '../../classes/section-view';
import { CoreCourseFormatComponent } from '../../components/format/format';
import { CourseDisplay } from '../../constants';
import { CoreCourseFormatSingleActivityHandler } from '../../formats/singleactivity/providers/handler';
import { CoreCourseProvider } from '../../providers/course';
import { CoreCourseDownloads } from '../../downloads/course-downloads';
import { CoreCourseFormatDelegate } from '../../providers/format-delegate';
import { CoreCourseModuleDelegate } from '../../providers/module-delegate';
import { CoreCourseOfflineProvider } from '../../providers/offline';
import {
    CoreCourseOptionsDelegate,
    CoreCourseOptionsHandlerData,
    CoreCourseOptionsHandlerToDisplay,
} from '../../providers/options-delegate';
import { CoreCourseModuleData } from '../../providers/records';
import { CoreCourseSyncProvider } from '../../providers/sync';
import { CoreCoursePageData } from './page-data';
import { CoreCourseSectionPage } from './section';

/** There at once: the page waits for what is on its way. */
@Component({
    selector: 'core-course-format',
    template: '<p class="core-course-empty"></p>',
    providers: [{ provide: CoreCourseFormatComponent, useExisting: DrawnFormat }],
})
class DrawnFormat {
    doRefresh = (): Promise<void> => Promise.resolve();
}

describe('CoreCourseSectionPage', () => {
    let site: RunningDemoSite;

    beforeAll(async () => {
        site = await startDemoSite({ port: 0, quiet: true });
    });
    afterAll(() => site.close());

    async function open(courseId: number, isDrawn = false) {
        TestBed.configureTestingModule({
            providers: [
                provideTesting(),
                { provide: NavController, useValue: { pages: () => [] } },
                { provide: PopoverController, useValue: {} },
            ],
        });
        if (!isDrawn) {
            TestBed.overrideComponent(CoreCourseSectionPage, {
                set: { template: '<core-course-format />', imports: [DrawnFormat] },
            });
        }
        useTexts();
        const formats = TestBed.inject(CoreCourseFormatDelegate);
        formats.registerHandler(TestBed.inject(CoreCourseFormatSingleActivityHandler));
        TestBed.inject(CoreCourseOptionsDelegate);
        const siteId = await logIn(site.url);
        const course = await TestBed.inject(CoreCoursesProvider).getUserCourse(courseId);
        const fixture = TestBed.createComponent(CoreCourseSectionPage);
        fixture.componentRef.setInput('course', course);
        fixture.detectChanges();
        const page = fixture.componentInstance;
        await vi.waitFor(() => expect(page.dataLoaded()).toBe(true));

        return { fixture, page, siteId, reload: vi.spyOn(page, 'refreshAfterCompletionChange').mockResolvedValue() };
    }

    it('loads itself anew for its own course on its own account only, and shows the first warning', async () => {
        const { page, siteId, reload } = await open(2);
        expect(page.sections()![0].id).toBe(CoreCourseProvider.ALL_SECTIONS_ID);
        const events = TestBed.inject(CoreEventsProvider);
        const synced = (courseId: number, account: string) =>
            events.trigger(
                CoreCourseSyncProvider.AUTO_SYNCED,
                { courseId, updated: true, warnings: ['First.', 'Second.'] },
                account,
            );

        synced(2, 'another account');
        synced(3, siteId);
        expect(reload).not.toHaveBeenCalled();
        synced(2, siteId);
        expect(reload).toHaveBeenCalledOnce();
        expect((await TestBed.inject(TestOverlays).nextAlert()).textContent).toContain('First.');
        events.trigger(CoreEventsProvider.COMPLETION_MODULE_VIEWED, { courseId: 2 });
        expect(reload).toHaveBeenCalledTimes(2);
    });

    it('has links lead to where a teacher corrected them to, once it was pulled', async () => {
        const { page } = await open(11);
        const courses = TestBed.inject(CoreCourseProvider);
        const id = site.control.findModule('A link');
        const getAddress = async () => {
            const module = courses.getSectionsModules(page.sections()).find((entry) => entry.id === id)!;

            return (await courses.getModuleContentsInList(module, 11))[0].fileurl;
        };
        await getAddress();
        site.control.changeModule(id, { content: 'https://example.org/corrected' });
        await page.doRefresh();
        await expect(getAddress()).resolves.toBe('https://example.org/corrected');
    });

    it.each([3, 6, 7, 12, 30])(
        'calls a course of %s activities done after the last of them, and not begun without any',
        (count) => {
            const modules = Array.from({ length: count }, () => ({ completion: 1 }) as CoreCourseModuleData);
            const tick = (progress: number, times: number, done: number) =>
                Array.from({ length: times }).reduce<number>((before) => addToProgress(before, done, modules), progress);
            // As sites send it when one of them is done: in full, or rounded.
            const share = 100 / count;
            for (const sent of [share, Number(share.toFixed(4)), Number(share.toFixed(2))]) {
                expect(tick(sent, count - 1, 1)).toBe(100);
                expect(tick(sent, 1, -1)).toBe(0);
                expect(tick(tick(100, count, -1), count, 1)).toBe(100);
            }
        },
    );

    it('counts marks in the progress that still wait to be sent', async () => {
        const { page } = await open(2);
        const course = () => (page as unknown as { fullCourse(): CoreCoursesAnyCourse }).fullCourse();
        vi.spyOn(TestBed.inject(CoreCourseSyncProvider), 'syncCourse').mockRejectedValue(new Error('no network'));
        const modules = TestBed.inject(CoreCourseProvider).getSectionsModules(page.sections());
        const module = modules.find(({ completiondata }) => completiondata?.tracking === 1 && completiondata.state === 0)!;
        const share = 100 / modules.filter(({ completion }) => completion).length;
        await page.doRefresh();
        const before = course().progress!;

        await TestBed.inject(CoreCourseOfflineProvider).markCompletedManually(module.id, 1, 2, 'Course');
        await page.doRefresh();
        expect(course().progress).toBeCloseTo(before + share);
        // Not once more with each reload.
        await page.doRefresh();
        expect(course().progress).toBeCloseTo(before + share);
    });

    it('says so when the course could not be read, and tries again', async () => {
        vi.spyOn(CoreCourseProvider.prototype, 'getSections').mockRejectedValueOnce(new CoreError());
        const { fixture, page } = await open(2, true);
        fixture.detectChanges();
        const box = (fixture.nativeElement as HTMLElement).querySelector('core-empty-box')!;
        await vi.waitFor(() => expect(box.textContent).toContain('core.course.couldnotloadsectioncontent'));

        box.querySelector('ion-button')!.click();
        await vi.waitFor(() => expect(page.sections()?.length).toBeGreaterThan(1));
    });

    it('shows what has come first while it is loaded anew, and loads once more if something is marked meanwhile', async () => {
        const loads: PromiseWithResolvers<void>[] = [];
        const { getSections } = CoreCoursePageData.prototype;
        async function readLate(this: CoreCoursePageData, ...of: Parameters<typeof getSections>) {
            loads.push(Promise.withResolvers());
            await loads.at(-1)!.promise;

            return getSections.apply(this, of);
        }
        vi.spyOn(CoreCoursePageData.prototype, 'getSections').mockImplementationOnce(readLate).mockImplementationOnce(readLate);
        const opening = open(2);
        await vi.waitFor(() => expect(loads).toHaveLength(1));
        TestBed.inject(CoreEventsProvider).trigger(CoreEventsProvider.COMPLETION_MODULE_VIEWED, { courseId: 2 });
        await vi.waitFor(() => expect(loads).toHaveLength(2));
        loads[0].resolve();
        const { page, reload } = await opening;
        expect(page.sections()?.length).toBeGreaterThan(1);

        // What is on its way may not know of it.
        await page.onCompletionChange({ cmid: 1, state: 1, tracking: 1, timecompleted: 0, valueused: false });
        expect(reload).toHaveBeenCalledOnce();
    });

    it('opens by itself what was locked until a time that has come since, or says which time that is now', async () => {
        const id = site.control.findModule('Why there are tides');
        const lock = (restriction?: string) => site.control.changeModule(id, { restriction });
        const getLock = (shown: CoreCourseSectionPage) => {
            const module = shown
                .sections()!
                .flatMap(({ modules }) => modules)
                .find((entry) => entry.id === id)!;

            return module.uservisible ? 'open' : module.availabilityinfo;
        };
        lock('Not available until 9:00');
        const { fixture, page } = await open(2);
        expect(getLock(page)).toContain('9:00');

        const db = TestBed.inject(CoreSitesProvider).getCurrentSite()!.getDb();
        for (const [restriction, shown] of [
            ['Not available until 8:00', '8:00'],
            [undefined, 'open'],
        ] as const) {
            lock(restriction);
            await db.updateRecords(CoreSite.WS_CACHE_TABLE, { expirationTime: Date.now() - 15 * 60_000 });
            const again = TestBed.createComponent(CoreCourseSectionPage);
            again.componentRef.setInput('course', fixture.componentInstance.course());
            again.detectChanges();
            await vi.waitUntil(() => again.componentInstance.dataLoaded());
            await vi.waitUntil(() => getLock(again.componentInstance)?.includes(shown));
        }
    });

    it('goes on showing how far a download is when the course is loaded anew', async () => {
        const { page } = await open(2);
        vi.spyOn(TestBed.inject(CoreCourseDownloads), 'confirmAndPrefetch').mockResolvedValue(true);
        const [, downloaded] = page.sections()!;
        await page.prefetchCourse();
        await page.doRefresh();
        Object.assign(downloaded, { count: 1, total: 2 });

        expect((page as unknown as { downloadProgress(): number | undefined }).downloadProgress()).toBeGreaterThan(0);
    });

    it('leads to the tab of a link that was tapped before the tabs had come', async () => {
        const tabs = Promise.withResolvers<CoreCourseOptionsHandlerToDisplay<CoreCourseOptionsHandlerData>[]>();
        vi.spyOn(CoreCourseOptionsDelegate.prototype, 'getHandlersToDisplay').mockReturnValueOnce(tabs.promise);
        const { fixture } = await open(2, true);
        fixture.autoDetectChanges();
        TestBed.inject(CoreCourseProvider).selectCourseTab('Late');
        tabs.resolve([{ name: 'Late', priority: 0, data: { title: 'A late tab', component: CoreEmptyBoxComponent } }]);

        const selected = () => (fixture.nativeElement as HTMLElement).querySelector('[role=tab][aria-selected=true]');
        await vi.waitFor(() => expect(selected()?.textContent).toContain('A late tab'));
    });

    it('knows how far the user is with each section where a course is shown one section at a time', async () => {
        const { page } = await open(4);
        const course = () => (page as unknown as { fullCourse(): CoreCoursesAnyCourse }).fullCourse();
        // The site sends these as a list.
        await vi.waitFor(() => expect(course().courseformatoptions).toMatchObject({ coursedisplay: CourseDisplay.multiPage }));

        const sections = page.sections()!;
        loadSectionsProgress(course(), sections);
        const progress = sections.flatMap((section) => section.progress ?? []);
        expect(Math.max(...progress)).toBeGreaterThan(0);
        expect(Math.min(...progress)).toBeLessThan(100);
    });

    it('takes in what plug-ins of the site bring after it was opened', async () => {
        const { page, siteId } = await open(2);
        const getTitle = () =>
            TestBed.inject(CoreCourseProvider)
                .getSectionsModules(page.sections())
                .find(({ modname }) => modname === 'page')!.handlerData?.title;
        TestBed.inject(CoreCourseModuleDelegate).registerHandler({
            name: 'late',
            modName: 'page',
            isEnabled: () => true,
            getData: () => ({ icon: '', title: 'From a plug-in' }),
            getMainComponent: () => undefined,
        });
        expect(getTitle()).not.toBe('From a plug-in');
        TestBed.inject(CoreEventsProvider).trigger(CoreEventsProvider.SITE_PLUGINS_LOADED, {}, siteId);
        await vi.waitFor(() => expect(getTitle()).toBe('From a plug-in'));
    });

    it('needs no reload for a mark that nothing else depends on', async () => {
        const { page, reload } = await open(2);
        const invalidate = vi.spyOn(page, 'invalidateData').mockResolvedValue();
        const mark = { cmid: 1, state: 1, tracking: 1, timecompleted: 0 };

        await page.onCompletionChange({ ...mark, valueused: false });
        expect([invalidate.mock.calls.length, reload.mock.calls.length]).toEqual([1, 0]);
        await page.onCompletionChange(mark);
        expect(reload).toHaveBeenCalledOnce();
    });

    it('shows a course of one activity without a reload when something was viewed', async () => {
        const { page, reload } = await open(5);
        expect(page.sections()![0].modules).toHaveLength(1);
        TestBed.inject(CoreEventsProvider).trigger(CoreEventsProvider.COMPLETION_MODULE_VIEWED, { courseId: 5 });
        expect(reload).not.toHaveBeenCalled();
    });
});
