import { Component, inject } from '@angular/core';
import { TestBed } from '@angular/core/testing';
import { Platform } from '@ionic/angular/platform';

import { CoreSite } from '@providers/site';
import { CoreSitesProvider } from '@providers/sites';
import { logIn, RunningDemoSite, startDemoSite } from '@testing/demo-site';
import { setOnline } from '@testing/network';
import { provideTesting } from '@testing/providers';

import { CoreContentScreen, CoreReads } from './screen';

const CONTENTS = 'core_course_get_contents';
const MINUTE = 60_000;

@Component({ selector: 'core-test-course', template: '' })
class CourseComponent {
    readonly screen = new CoreContentScreen(() => this.load());
    private readonly site = inject(CoreSitesProvider).getCurrentSite()!;
    text = '';

    @CoreReads()
    async load(): Promise<void> {
        const preSets = { updateFrequency: CoreSite.FREQUENCY_RARELY };
        this.text = JSON.stringify(await this.site.read(CONTENTS, { courseid: 2 }, preSets));
    }
}

describe('A screen that people come back to', () => {
    let site: RunningDemoSite;

    beforeAll(async () => void (site = await startDemoSite({ port: 0, quiet: true })));
    afterAll(() => site.close());
    afterEach(() => {
        vi.useRealTimers();
        vi.restoreAllMocks();
    });

    it('reads anew what has grown old, once, and only when it is seen and the site can be asked', async () => {
        TestBed.configureTestingModule({ providers: [provideTesting()] });
        await logIn(site.url);
        const page = document.createElement('div');
        page.className = 'ion-page';
        const fixture = TestBed.createComponent(CourseComponent);
        page.append(fixture.nativeElement);
        const { componentInstance: screen } = fixture;
        await screen.load();
        const load = vi.spyOn(screen, 'load');
        const [{ name }] = site.control.findActivities(2);
        site.control.changeModule(site.control.findModule(name), { name: 'What came since' });

        vi.useFakeTimers({ toFake: ['Date'] });
        const comeBack = (minutes: number) => {
            vi.setSystemTime(Date.now() + minutes * MINUTE);
            TestBed.inject(Platform).resume.next();
        };
        comeBack(2);
        page.checkVisibility = () => false;
        comeBack(60);
        page.checkVisibility = () => true;
        setOnline(false);
        comeBack(60);
        await new Promise((resolve) => setTimeout(resolve, 20));
        expect(load).not.toHaveBeenCalled();

        setOnline(true);
        // The window was in sight all the time, and somebody moves the mouse.
        document.dispatchEvent(new Event('pointermove'));
        await vi.waitUntil(() => screen.text.includes('What came since'));
        site.control.forgetRequests();
        comeBack(2);
        await new Promise((resolve) => setTimeout(resolve, 20));
        expect([load.mock.calls.length, site.control.calls()]).toEqual([1, []]);

        // Somebody opens it on a train.
        vi.setSystemTime(Date.now() + 60 * MINUTE);
        site.control.changeModule(site.control.findModule('What came since'), { name: 'What came in a tunnel' });
        setOnline(false);
        const { componentInstance: opened } = TestBed.createComponent(CourseComponent);
        await opened.load();
        expect(opened.text).toContain('What came since');
        setOnline(true);
        TestBed.inject(Platform).resume.next();
        await vi.waitUntil(() => opened.text.includes('What came in a tunnel'));
    });
});
