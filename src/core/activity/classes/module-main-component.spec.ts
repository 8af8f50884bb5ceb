import { ChangeDetectionStrategy, Component, signal } from '@angular/core';
import { ComponentFixture, TestBed } from '@angular/core/testing';
import { PopoverController } from '@ionic/angular/popover-controller';

import { CoreCanceledError } from '@classes/canceled-error';
import { CoreConstants } from '@singletons/constants';
import { CoreCourseActivityComponent } from '../components/activity/activity';
import { CoreEventName, CoreEventsProvider } from '@providers/events';
import { CoreFilepoolPackages } from '@providers/filepool/packages';
import { CoreSitesProvider } from '@providers/sites';
import { CoreSyncProvider } from '@providers/sync';
import { CoreSyncResult } from '@providers/sync/base-sync';
import { REFUSED_WORK_TABLE } from '@providers/sync/tables';
import { logIn, RunningDemoSite, startDemoSite } from '@testing/demo-site';
import { TestOverlays } from '@testing/overlays';
import { provideTesting } from '@testing/providers';
import { useTexts } from '@testing/texts';

import { CoreCourseActivityWork } from '../providers/activity-sender';
import { CoreCourseProvider } from '@core/course/providers/course';
import { CoreCourseModuleDelegate } from '@core/course/providers/module-delegate';
import { CoreCourseModulePrefetchDelegate } from '@core/course/downloads/module-prefetch-delegate';
import { CoreCourseModuleData } from '@core/course/providers/records';
import { CoreCourseActivityRecord, CoreCourseActivityRecords } from './activity-records';
import { CoreCourseActivitySyncBaseProvider } from './activity-sync-base';
import { CORE_COURSE_PAGE } from '@core/course/classes/course-page';
import { CoreCourseModuleMainActivityComponent } from './module-main-activity-component';
import { CoreCourseModuleMainResourceComponent } from './module-main-resource-component';

const { DOWNLOADED, NOT_DOWNLOADED, OUTDATED } = CoreConstants;
const COURSE = 2;
const SYNCED = 'test_synced';

const load = vi.fn<(refresh?: boolean) => Promise<string>>();
const send = vi.fn<() => Promise<CoreSyncResult>>();
const invalidate = vi.fn();

@Component({
    selector: 'core-test-choice',
    template: '<core-course-activity [screen]="this"><b>{{ answer() }}</b></core-course-activity>',
    changeDetection: ChangeDetectionStrategy.OnPush,
    imports: [CoreCourseActivityComponent],
})
class ChoiceComponent extends CoreCourseModuleMainActivityComponent {
    protected readonly records = {
        type: 'choice',
        component: 'test-choice',
        get: async () => ({ id: 7, coursemodule: 1 }),
        invalidateContent: invalidate,
    } as unknown as CoreCourseActivityRecords<CoreCourseActivityRecord>;
    protected readonly offlineWork = {
        event: SYNCED,
        hasOfflineWork: async () => false,
        syncActivity: send,
    } as unknown as CoreCourseActivitySyncBaseProvider;

    readonly answer = signal('');

    sendNow(showErrors: boolean): Promise<boolean> {
        return this.syncActivity(showErrors);
    }

    act(work: CoreCourseActivityWork): Promise<boolean> {
        return this.submit(work);
    }

    protected override async loadActivity(_activity: CoreCourseActivityRecord, refresh?: boolean): Promise<void> {
        this.answer.set(await load(refresh));
    }

    protected override async logActivityView(): Promise<void> {}
}

@Component({ selector: 'core-test-page', template: '', changeDetection: ChangeDetectionStrategy.OnPush })
class PageComponent extends CoreCourseModuleMainResourceComponent {
    readonly component = 'test-choice';
    readonly statuses = vi.fn();

    downloadIfNeeded(refresh?: boolean) {
        return this.downloadResourceIfNeeded(refresh);
    }

    follow(): Promise<void> {
        return this.setStatusListener();
    }

    protected override async logActivityView(): Promise<void> {}

    protected override showStatus(...args: unknown[]): void {
        this.statuses(...args);
    }
}

describe('The main screen of an activity', () => {
    const coursePage = { doRefresh: vi.fn().mockResolvedValue(undefined) };
    let demo: RunningDemoSite;
    let siteId: string;
    let fixture: ComponentFixture<ChoiceComponent>;
    let screen: ChoiceComponent;
    let module: CoreCourseModuleData;
    let overlays: TestOverlays;

    const trigger = (name: CoreEventName, data: object, account = siteId) =>
        TestBed.inject(CoreEventsProvider).trigger(name, data as never, account);
    const texts = () => overlays.alerts.map(({ options }) => options.message);

    beforeAll(async () => void (demo = await startDemoSite({ port: 0, quiet: true })));
    afterAll(() => demo.close());

    beforeEach(async () => {
        demo.control.reset();
        for (const level of ['log', 'debug', 'info', 'warn', 'error'] as const) {
            vi.spyOn(console, level).mockReturnValue();
        }
        TestBed.configureTestingModule({
            providers: [
                provideTesting(),
                { provide: CORE_COURSE_PAGE, useValue: coursePage },
                { provide: PopoverController, useValue: {} },
            ],
        });
        useTexts({ 'core.course.errorgetmodule': 'It could not be opened.' });
        overlays = TestBed.inject(TestOverlays);
        siteId = await logIn(demo.url);
        const sections = await TestBed.inject(CoreCourseProvider).getSections(COURSE);
        module = sections.flatMap(({ modules }) => modules).find(({ name }) => name === 'Why there are tides')!;

        load.mockReset().mockResolvedValue('Beach');
        send.mockReset().mockResolvedValue({ warnings: [], updated: false });
        invalidate.mockReset();
    });

    /** Opens the screen, and waits for its first load. */
    const start = async () => {
        fixture = TestBed.createComponent(ChoiceComponent);
        screen = fixture.componentInstance;
        fixture.componentRef.setInput('module', module);
        fixture.componentRef.setInput('courseId', COURSE);
        fixture.autoDetectChanges();
        await vi.waitUntil(() => screen.loaded());
    };

    afterEach(() => {
        vi.restoreAllMocks();
        coursePage.doRefresh.mockClear();
    });

    it('shows what it loads, after it sent what waits', async () => {
        const done = vi.fn();
        await start();
        await fixture.whenStable();
        expect(send).toHaveBeenCalledBefore(load);
        expect([screen.loaded(), screen.refreshIcon(), screen.syncIcon()]).toEqual([true, 'refresh', 'sync']);
        expect(fixture.nativeElement.querySelector('b')?.textContent).toBe('Beach');

        const refresher = { complete: vi.fn() };
        await screen.doRefresh(refresher, done);
        expect(invalidate).toHaveBeenCalledOnce();
        expect(load).toHaveBeenLastCalledWith(true);
        expect([refresher.complete, done].map((mock) => mock.mock.calls.length)).toEqual([1, 1]);
        expect(coursePage.doRefresh).not.toHaveBeenCalled();

        // An activity that brings its own refresher refreshes the course that it is.
        vi.spyOn(TestBed.inject(CoreCourseModuleDelegate), 'displayRefresherInSingleActivity').mockReturnValue(false);
        await screen.doRefresh();
        expect(coursePage.doRefresh).toHaveBeenCalledOnce();
    });

    it('tries twice before it says that nothing can be shown, and lets the user try again', async () => {
        load.mockRejectedValueOnce(new Error('Old')).mockResolvedValueOnce('Beach');
        await start();
        expect(overlays.alerts).toEqual([]);
        expect(screen.loadError()).toBe('');

        load.mockRejectedValue(new Error('Gone'));
        await screen.doRefresh();
        await overlays.nextAlert();
        expect(texts()).toEqual(['Gone']);
        // What was there stays.
        expect(screen.loadError()).toBe('');
    });

    it('says in its place why there is nothing, until there is', async () => {
        load.mockRejectedValue(undefined);
        await start();
        await vi.waitUntil(() => fixture.nativeElement.querySelector('core-empty-box'));
        // Once is enough.
        expect(overlays.alerts).toEqual([]);
        const box = fixture.nativeElement.querySelector('core-empty-box') as HTMLElement;
        await vi.waitUntil(() => box.textContent.includes('It could not be opened.'));

        load.mockResolvedValue('Beach');
        box.querySelector<HTMLElement>('ion-button')!.click();
        await vi.waitUntil(() => fixture.nativeElement.querySelector('b')?.textContent === 'Beach');
        expect(fixture.nativeElement.querySelector('core-empty-box')).toBeNull();
    });

    it('keeps before the eyes of the user what the site refused, and what still waits', async () => {
        await start();
        const { instance } = module;
        await (
            await TestBed.inject(CoreSitesProvider).getSiteDb(siteId)
        ).insertRecord(REFUSED_WORK_TABLE, {
            component: 'test-choice',
            itemid: String(instance),
            activityid: String(instance),
            warning: 'Too late',
            text: 'My answer',
            time: 1,
        });
        trigger(CoreSyncProvider.REFUSED_WORK, { component: 'test-choice' });
        screen.hasOffline.set(true);
        const element: HTMLElement = fixture.nativeElement;
        await vi.waitUntil(() => element.textContent.includes('My answer'));
        expect(element.textContent).toContain('Some of your work in this activity is still on this device.');
    });

    it.each([
        // What was refused stands on the screen already.
        [{ warnings: ['One', 'Two'], updated: true }, false, true, []],
        [{ warnings: [], updated: false }, true, false, []],
        [new Error('No way'), false, false, []],
        [new Error('No way'), true, false, ['No way']],
        [new Error(), true, false, ['Your changes could not be sent. They stay on this device and are sent later.']],
    ])('tells what came of sending: %o, asked to show errors: %s', async (result, showErrors, hasChanged, shown) => {
        await start();
        if (result instanceof Error) {
            send.mockRejectedValue(result);
        } else {
            send.mockResolvedValue(result);
        }
        expect(await screen.sendNow(showErrors)).toBe(hasChanged);
        await vi.waitUntil(() => overlays.alerts.length === shown.length);
        expect(texts()).toEqual(shown);
    });

    it('loads anew when its own work was sent in the background, as long as it is there', async () => {
        await start();
        const activityId = String(module.instance);
        trigger(SYNCED, { activityId: `${activityId}0` });
        trigger(SYNCED, { activityId }, 'other');
        expect(screen.refreshIcon()).toBe('refresh');
        trigger(SYNCED, { activityId });
        // Nothing that the user is looking at goes away meanwhile.
        expect([screen.refreshIcon(), screen.loaded()]).toEqual(['spinner', true]);
        await vi.waitUntil(() => screen.refreshIcon() === 'refresh');
        expect(load.mock.calls).toEqual([[false], [true]]);
        expect(send).toHaveBeenCalledOnce();

        // Nobody asked for it, so nobody is told that it failed.
        load.mockRejectedValue(new Error('Gone'));
        trigger(SYNCED, { activityId });
        await vi.waitUntil(() => screen.refreshIcon() === 'refresh');
        await fixture.whenStable();
        expect([overlays.alerts, screen.loadError()]).toEqual([[], '']);

        fixture.destroy();
        trigger(SYNCED, { activityId });
        expect(load).toHaveBeenCalledTimes(3);
    });

    it('loads once when people come back to it, however much was done meanwhile', async () => {
        await start();
        // A list on a phone lies below its own item, on the same page.
        const host = fixture.nativeElement as HTMLElement;
        const page = host.parentElement!;
        page.classList.add('ion-page');
        host.setAttribute('inert', '');
        const activityId = String(module.instance);
        for (let count = 0; count < 3; count++) {
            trigger(SYNCED, { activityId });
        }
        await vi.waitUntil(() => invalidate.mock.calls.length === 3);
        await fixture.whenStable();
        expect(load).toHaveBeenCalledOnce();

        host.removeAttribute('inert');
        page.dispatchEvent(new Event('ionViewDidEnter'));
        await vi.waitUntil(() => screen.refreshIcon() === 'refresh');
        expect(load).toHaveBeenCalledTimes(2);

        // A form rests while its answers are on their way, and covers nothing.
        host.firstElementChild!.setAttribute('inert', '');
        trigger(SYNCED, { activityId });
        await vi.waitUntil(() => load.mock.calls.length === 3);
        page.classList.remove('ion-page');
    });

    it('asks the site again after a change also where nothing may be stored', async () => {
        const site = await TestBed.inject(CoreSitesProvider).getSite(siteId);
        vi.spyOn(site, 'isOfflineDisabled').mockReturnValue(true);
        const count = () => demo.control.calls().filter((name) => name === 'core_course_get_contents').length;
        load.mockImplementation(async () => {
            await site.read('core_course_get_contents', { courseid: COURSE });

            return 'Beach';
        });
        await start();
        const before = count();
        trigger(SYNCED, { activityId: String(module.instance) });
        await vi.waitUntil(() => screen.refreshIcon() === 'refresh');
        expect(count()).toBe(before + 1);
    });

    it('sends what the user does once, and shows how things stand then', async () => {
        await start();
        const told = vi.fn();
        TestBed.inject(CoreEventsProvider).on(CoreEventsProvider.ACTIVITY_DATA_SENT, told);
        const confirm = vi.fn().mockResolvedValue(undefined);
        const work = { confirm, send: vi.fn().mockResolvedValue(true), errorMessage: 'core.error' };
        expect(await Promise.all([screen.act(work), screen.act(work)])).toEqual([true, false]);
        expect([work.send, invalidate, told].map((mock) => mock.mock.calls.length)).toEqual([1, 1, 1]);
        expect(load).toHaveBeenLastCalledWith(true);

        // Kept for later, it is done too, but the site does not know.
        work.send.mockResolvedValue(false);
        expect(await screen.act(work)).toBe(true);
        expect(told).toHaveBeenCalledOnce();

        confirm.mockRejectedValueOnce(new CoreCanceledError());
        expect(await screen.act(work)).toBe(false);
        expect(overlays.alerts).toEqual([]);
        work.send.mockRejectedValue(new Error('Too late'));
        expect(await screen.act(work)).toBe(false);
        await overlays.nextAlert();
        expect(texts()).toEqual(['Too late']);
        expect(load).toHaveBeenCalledTimes(3);
    });

    async function openPage(): Promise<PageComponent> {
        const page = TestBed.createComponent(PageComponent);
        page.componentRef.setInput('module', module);
        page.componentRef.setInput('courseId', COURSE);
        page.detectChanges();
        await vi.waitUntil(() => page.componentInstance.loaded());

        return page.componentInstance;
    }

    it('follows how far it is downloaded, and downloads what it needs', async () => {
        const screen = await openPage();
        const delegate = TestBed.inject(CoreCourseModulePrefetchDelegate);
        const getStatus = vi.spyOn(delegate, 'getModuleStatus').mockResolvedValue(NOT_DOWNLOADED);
        const download = vi.spyOn(delegate, 'downloadModule').mockRejectedValueOnce(new Error('Full'));
        const readContents = vi.spyOn(TestBed.inject(CoreCourseProvider), 'loadModuleContents');
        expect(await screen.downloadIfNeeded()).toMatchObject({ failed: true, error: { message: 'Full' } });
        await screen.follow();
        expect(getStatus).toHaveBeenCalledOnce();

        const pool = TestBed.inject(CoreFilepoolPackages);
        const { id } = screen.module()!;
        pool.triggerPackageStatusChanged(siteId, OUTDATED, 'test-choice', id + 1);
        pool.triggerPackageStatusChanged('other', OUTDATED, 'test-choice', id);
        pool.triggerPackageStatusChanged(siteId, OUTDATED, 'other', id);
        pool.triggerPackageStatusChanged(siteId, DOWNLOADED, 'test-choice', id);
        expect(screen.statuses.mock.calls).toEqual([[NOT_DOWNLOADED], [DOWNLOADED, NOT_DOWNLOADED]]);

        download.mockClear();
        readContents.mockClear();
        expect(await screen.downloadIfNeeded()).toEqual({ failed: false });
        expect([download, readContents].map((mock) => mock.mock.calls.length)).toEqual([0, 0]);
        await screen.downloadIfNeeded(true);
        expect(readContents).toHaveBeenCalledOnce();
    });

    it('downloads what has changed once behind the old copy, also if a film is still missing then', async () => {
        const screen = await openPage();
        const delegate = TestBed.inject(CoreCourseModulePrefetchDelegate);
        vi.spyOn(delegate, 'getModuleStatus').mockResolvedValue(OUTDATED);
        vi.spyOn(await TestBed.inject(CoreSitesProvider).getSite(siteId), 'outlasts').mockResolvedValue(true);
        const download = vi.spyOn(delegate, 'downloadModule').mockResolvedValue(undefined);
        const announced = vi.fn();
        TestBed.inject(CoreEventsProvider).on(CoreEventsProvider.LATE_ANSWER, announced, siteId);
        await screen.downloadIfNeeded();
        await vi.waitUntil(() => announced.mock.calls.length);
        await screen.downloadIfNeeded();
        expect(download).toHaveBeenCalledOnce();
        await screen.downloadIfNeeded();
        expect(download).toHaveBeenCalledTimes(2);
    });
});
