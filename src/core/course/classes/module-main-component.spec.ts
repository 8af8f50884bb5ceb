import { ChangeDetectionStrategy, Component, signal } from '@angular/core';
import { ComponentFixture, TestBed } from '@angular/core/testing';
import { PopoverController } from '@ionic/angular/popover-controller';

import { CoreConstants } from '@singletons/constants';
import { CoreCourseActivityComponent } from '@core/course/components/activity/activity';
import { CoreEventName, CoreEventsProvider } from '@providers/events';
import { CoreFilepoolProvider } from '@providers/filepool';
import { CoreSitesProvider } from '@providers/sites';
import { CoreSyncProvider } from '@providers/sync';
import { REFUSED_WORK_TABLE } from '@providers/sync/tables';
import { logIn, RunningDemoSite, startDemoSite } from '@testing/demo-site';
import { TestOverlays } from '@testing/overlays';
import { provideTesting } from '@testing/providers';
import { useTexts } from '@testing/texts';

import { CoreCourseProvider } from '../providers/course';
import { CoreCourseModuleDelegate } from '../providers/module-delegate';
import { CoreCourseModulePrefetchDelegate } from '../downloads/module-prefetch-delegate';
import { CORE_COURSE_PAGE } from './course-page';
import { CoreCourseModuleMainActivityComponent } from './module-main-activity-component';

const { DOWNLOADED, NOT_DOWNLOADED, OUTDATED } = CoreConstants;
const COURSE = 2;
const SYNCED = 'test_synced';

@Component({
    selector: 'core-test-choice',
    template: '<core-course-activity [screen]="this"><b>{{ answer() }}</b></core-course-activity>',
    changeDetection: ChangeDetectionStrategy.OnPush,
    imports: [CoreCourseActivityComponent],
})
class ChoiceComponent extends CoreCourseModuleMainActivityComponent<{ warnings?: string[] }> {
    readonly component = 'test-choice';
    override readonly moduleName = signal('choice');
    protected override readonly syncEventName = SYNCED;
    readonly answer = signal('');

    readonly load = vi.fn<(refresh?: boolean) => Promise<string>>();
    readonly send = vi.fn<() => Promise<{ warnings?: string[] }>>().mockResolvedValue({});
    readonly invalidate = vi.fn();
    readonly statuses = vi.fn();

    start(): Promise<void> {
        return this.loadContent(false, true);
    }

    downloadIfNeeded(refresh?: boolean) {
        return this.downloadResourceIfNeeded(refresh);
    }

    follow(): Promise<void> {
        return this.setStatusListener();
    }

    sendNow(showErrors: boolean): Promise<boolean> {
        return this.syncActivity(showErrors);
    }

    protected override async invalidateContent(): Promise<void> {
        this.invalidate();
    }

    protected override async fetchContent(refresh?: boolean, sync?: boolean, showErrors?: boolean): Promise<void> {
        if (sync) {
            await this.syncActivity(showErrors);
        }
        this.answer.set(await this.load(refresh));
    }

    protected override isRefreshSyncNeeded(data: unknown): boolean {
        return (data as { choiceId: number }).choiceId === 7;
    }

    protected override sync(): Promise<{ warnings?: string[] }> {
        return this.send();
    }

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
        const module = sections.flatMap(({ modules }) => modules).find(({ name }) => name === 'Why there are tides')!;

        fixture = TestBed.createComponent(ChoiceComponent);
        screen = fixture.componentInstance;
        fixture.componentRef.setInput('module', module);
        fixture.componentRef.setInput('courseId', COURSE);
        fixture.autoDetectChanges();
        screen.load.mockResolvedValue('Beach');
    });

    afterEach(() => {
        vi.restoreAllMocks();
        coursePage.doRefresh.mockClear();
    });

    it('shows what it loads, after it sent what waits', async () => {
        const done = vi.fn();
        await screen.doRefresh(undefined, done);
        expect(done).not.toHaveBeenCalled();
        expect([screen.loaded(), screen.refreshIcon(), screen.syncIcon()]).toEqual([false, 'spinner', 'spinner']);

        await screen.start();
        await fixture.whenStable();
        expect(screen.send).toHaveBeenCalledBefore(screen.load);
        expect([screen.loaded(), screen.refreshIcon(), screen.syncIcon()]).toEqual([true, 'refresh', 'sync']);
        expect(fixture.nativeElement.querySelector('b')?.textContent).toBe('Beach');

        const refresher = { complete: vi.fn() };
        await screen.doRefresh(refresher, done);
        expect(screen.invalidate).toHaveBeenCalledOnce();
        expect(screen.load).toHaveBeenLastCalledWith(true);
        expect([refresher.complete, done].map((mock) => mock.mock.calls.length)).toEqual([1, 1]);
        expect(coursePage.doRefresh).not.toHaveBeenCalled();

        // An activity that brings its own refresher refreshes the course that it is.
        vi.spyOn(TestBed.inject(CoreCourseModuleDelegate), 'displayRefresherInSingleActivity').mockReturnValue(false);
        await screen.doRefresh();
        expect(coursePage.doRefresh).toHaveBeenCalledOnce();
    });

    it('tries twice before it says that nothing can be shown, and lets the user try again', async () => {
        screen.load.mockRejectedValueOnce(new Error('Old')).mockResolvedValueOnce('Beach');
        await screen.start();
        expect(overlays.alerts).toEqual([]);
        expect(screen.loadError()).toBe('');

        screen.load.mockRejectedValue(new Error('Gone'));
        await screen.doRefresh();
        await overlays.nextAlert();
        expect(texts()).toEqual(['Gone']);
        // What was there stays.
        expect(screen.loadError()).toBe('');
    });

    it('says in its place why there is nothing, until there is', async () => {
        screen.load.mockRejectedValue(undefined);
        await screen.start();
        await overlays.nextAlert();
        await fixture.whenStable();
        expect(texts()).toEqual(['It could not be opened.']);
        const box = fixture.nativeElement.querySelector('core-empty-box') as HTMLElement;
        await vi.waitUntil(() => box.textContent.includes('It could not be opened.'));

        screen.load.mockResolvedValue('Beach');
        box.querySelector<HTMLElement>('ion-button')!.click();
        await vi.waitUntil(() => fixture.nativeElement.querySelector('b')?.textContent === 'Beach');
        expect(fixture.nativeElement.querySelector('core-empty-box')).toBeNull();
    });

    it('keeps before the eyes of the user what the site refused, and what still waits', async () => {
        const { instance } = screen.module()!;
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
        await screen.start();
        screen.hasOffline.set(true);
        const element: HTMLElement = fixture.nativeElement;
        await vi.waitUntil(() => element.textContent.includes('My answer'));
        expect(element.textContent).toContain('Some of your work in this activity is still on this device.');
    });

    it.each([
        [{ warnings: ['One', 'Two'] }, false, true, ['One']],
        [{}, true, true, []],
        [new Error('No way'), false, false, []],
        [new Error('No way'), true, false, ['No way']],
        [new Error(), true, false, ['Your changes could not be sent. They stay on this device and are sent later.']],
    ])('tells what came of sending: %o, asked to show errors: %s', async (result, showErrors, hasChanged, shown) => {
        if (result instanceof Error) {
            screen.send.mockRejectedValue(result);
        } else {
            screen.send.mockResolvedValue(result);
        }
        expect(await screen.sendNow(showErrors)).toBe(hasChanged);
        await vi.waitUntil(() => overlays.alerts.length === shown.length);
        expect(texts()).toEqual(shown);
    });

    it('loads anew when its own work was sent in the background, as long as it is there', async () => {
        await screen.start();
        trigger(SYNCED, { choiceId: 8 });
        trigger(SYNCED, { choiceId: 7 }, 'other');
        expect(screen.loaded()).toBe(true);
        trigger(SYNCED, { choiceId: 7 });
        expect(screen.loaded()).toBe(false);
        await vi.waitUntil(() => screen.loaded());
        expect(screen.load.mock.calls).toEqual([[false], [true]]);
        expect(screen.send).toHaveBeenCalledOnce();

        fixture.destroy();
        trigger(SYNCED, { choiceId: 7 });
        expect(screen.load).toHaveBeenCalledTimes(2);
    });

    it('follows how far it is downloaded, and downloads what it needs', async () => {
        const delegate = TestBed.inject(CoreCourseModulePrefetchDelegate);
        const getStatus = vi.spyOn(delegate, 'getModuleStatus').mockResolvedValue(NOT_DOWNLOADED);
        const download = vi.spyOn(delegate, 'downloadModule').mockRejectedValueOnce(new Error('Full'));
        const readContents = vi.spyOn(TestBed.inject(CoreCourseProvider), 'loadModuleContents');
        expect(await screen.downloadIfNeeded()).toMatchObject({ failed: true, error: { message: 'Full' } });
        await screen.follow();
        expect(getStatus).toHaveBeenCalledOnce();

        const pool = TestBed.inject(CoreFilepoolProvider);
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
});
