import { Injector, Provider, Type } from '@angular/core';
import { ComponentFixture, TestBed } from '@angular/core/testing';
import { PopoverController } from '@ionic/angular/popover-controller';

import { CoreCourseModuleScreen } from '@core/activity/classes/module-screen';
import { CoreCourseModulePrefetchDelegate } from '@core/course/downloads/module-prefetch-delegate';
import { CoreCourseProvider } from '@core/course/providers/course';
import { CoreCourseModuleDelegate } from '@core/course/providers/module-delegate';
import { CoreCourseModuleData } from '@core/course/providers/records';
import { DeviceDatabases } from '@device/databases';
import { DeviceFiles } from '@device/files';
import { CoreSitesProvider } from '@providers/sites';

import texts from '../../.cache/lang/en.json';
import { MemoryDatabases } from './databases';
import { logIn, RunningDemoSite, startDemoSite } from './demo-site';
import { provideTesting } from './providers';
import { useTexts } from './texts';

/** The main screen of an activity, open. */
export interface OpenActivity<Screen extends CoreCourseModuleScreen> {
    module: CoreCourseModuleData;
    fixture: ComponentFixture<Screen>;
    screen: Screen;
    element: HTMLElement;
}

/** What `useActivities` gives its tests. */
export interface ActivityTests {
    /** The demo site, as it is after its start. */
    readonly site: RunningDemoSite;
    /** The account of the student. */
    readonly siteId: string;
    /** Opens the activity with this name, and waits until there is something to see. */
    open<Screen extends CoreCourseModuleScreen>(name: string, inputs?: object): Promise<OpenActivity<Screen>>;
    getModule(name: string): Promise<CoreCourseModuleData>;
    /** Kills the app at once, and starts it again with what it has stored. */
    restart(): Promise<void>;
}

/** Gives each test of a `describe` the features of these modules, a fresh demo site, and a student who is logged in to it. */
export function useActivities(...modules: Type<unknown>[]): ActivityTests {
    let site: RunningDemoSite;
    let siteId: string;

    beforeAll(async () => void (site = await startDemoSite({ port: 0, quiet: true })));
    afterAll(() => site.close());

    const startApp = async (stored: Provider[], openAccount: () => Promise<unknown>): Promise<void> => {
        TestBed.configureTestingModule({
            imports: modules,
            providers: [provideTesting(), { provide: PopoverController, useValue: {} }, stored],
        });
        useTexts(texts);
        await openAccount();
        await Promise.all([
            TestBed.inject(CoreCourseModuleDelegate).handlersInitPromise,
            TestBed.inject(CoreCourseModulePrefetchDelegate).handlersInitPromise,
        ]);
    };

    beforeEach(async () => {
        site.control.reset();
        for (const level of ['log', 'debug', 'info', 'warn', 'error'] as const) {
            vi.spyOn(console, level).mockReturnValue();
        }
        await startApp([], async () => void (siteId = await logIn(site.url)));
    });

    afterEach(() => vi.restoreAllMocks());

    const getModule = async (name: string) => {
        const courses = TestBed.inject(CoreCourseProvider);
        const id = site.control.findModule(name);
        const { course } = await courses.getModuleBasicInfo(id);

        return courses.getModule(id, course);
    };

    return {
        get site() {
            return site;
        },
        get siteId() {
            return siteId;
        },
        getModule,
        async restart() {
            // Whatever the app is in the middle of ends here, and does not reach into the next one.
            await new Promise((resolve) => setTimeout(resolve));
            const stored = [
                { provide: DeviceDatabases, useValue: (TestBed.inject(DeviceDatabases) as MemoryDatabases).kill() },
                { provide: DeviceFiles, useValue: TestBed.inject(DeviceFiles) },
            ];
            TestBed.resetTestingModule();
            await startApp(stored, () => TestBed.inject(CoreSitesProvider).loadSite(siteId));
        },
        async open<Screen extends CoreCourseModuleScreen>(name: string, inputs: object = {}) {
            const module = await getModule(name);
            const component = await TestBed.inject(CoreCourseModuleDelegate).getMainComponent(
                TestBed.inject(Injector),
                { id: module.course! },
                module,
            );
            const fixture = TestBed.createComponent(component as unknown as Type<Screen>);
            for (const [input, value] of Object.entries({ module, courseId: module.course, ...inputs })) {
                fixture.componentRef.setInput(input, value);
            }
            fixture.autoDetectChanges();
            await vi.waitUntil(() => fixture.componentInstance.loaded());
            await fixture.whenStable();

            return { module, fixture, screen: fixture.componentInstance, element: fixture.nativeElement as HTMLElement };
        },
    };
}
