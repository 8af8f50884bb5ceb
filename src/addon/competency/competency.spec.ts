import { ComponentFixtureAutoDetect, TestBed } from '@angular/core/testing';

import { CoreContentLinksHelperProvider } from '@core/contentlinks/providers/contentlinks-helper';
import { CoreContentLinksDelegate } from '@core/contentlinks/providers/delegate';
import { CoreRouter } from '@core/mainmenu/providers/router';
import { CorePushNotificationsDelegate } from '@core/pushnotifications/providers/delegate';
import { CoreUserProfile } from '@core/user/providers/records';
import { NavController } from '@navigation/nav-controller';
import { CoreAppProvider } from '@providers/app';
import { CoreSitesProvider } from '@providers/sites';
import { logIn, RunningDemoSite, startDemoSite } from '@testing/demo-site';
import { provideTesting } from '@testing/providers';
import { TestStack } from '@testing/stack';

import { AddonCompetencyModule } from './competency.module';
import { AddonCompetencyCompetencyPage } from './pages/competency/competency';
import { AddonCompetencyPlanPage } from './pages/plan/plan';
import { AddonCompetencyProvider } from './providers/competency';
import { AddonCompetencyUserHandler } from './providers/user-handler';
import { AddonCompetencyProviderForScripts } from './providers/competency-for-scripts';

describe('Competencies', () => {
    const [studentId, shore, tides] = [2, 2, 2];
    let demo: RunningDemoSite;
    let provider: AddonCompetencyProvider;
    let siteId: string;

    beforeAll(async () => void (demo = await startDemoSite({ port: 0, quiet: true })));
    afterAll(() => demo.close());

    beforeEach(async () => {
        demo.control.behave();
        TestBed.configureTestingModule({
            providers: [
                provideTesting(),
                { provide: ComponentFixtureAutoDetect, useValue: false },
                { provide: NavController, useFactory: () => new TestStack().controller },
            ],
            imports: [AddonCompetencyModule],
        });
        provider = TestBed.inject(AddonCompetencyProvider);
        siteId = await logIn(demo.url, 'teacher');
        demo.control.forgetRequests();
    });

    const asked = () => demo.control.calls();

    it("puts another person's ratings into a course's list, and reads one's own with the list alone", async () => {
        const names = async (userId?: number) =>
            (await provider.getCourseCompetencies(shore, userId)).competencies.map(
                ({ usercompetencycourse }) => usercompetencycourse?.gradename,
            );
        await expect(names(studentId)).resolves.toEqual(['Can do it', 'On the way', '-']);
        demo.control.forgetRequests();
        await expect(names()).resolves.toEqual(['-', '-', '-']);
        await expect(names('3' as unknown as number)).resolves.toEqual(['-', '-', '-']);
        expect(asked()).toEqual([]);

        // A refresh also asks anew for what is another person's.
        await provider.invalidateCourseCompetencies(shore, studentId);
        await names(studentId);
        expect(asked().filter((name) => name.endsWith('summary_in_course'))).toHaveLength(3);
    });

    it('shows the ratings of a plan that is completed', async () => {
        const fixture = TestBed.createComponent(AddonCompetencyPlanPage);
        fixture.componentRef.setInput('planId', 2);
        fixture.autoDetectChanges();
        const getRatings = () => [...(fixture.nativeElement as HTMLElement).querySelectorAll('addon-competency-list ion-badge')];
        await vi.waitFor(() => expect(getRatings().map(({ textContent }) => textContent.trim())).toEqual(['Can do it']));
    });

    it('asks the site again whether somebody has competencies, when it could not be reached before', async () => {
        const handler = TestBed.inject(AddonCompetencyUserHandler);
        const student = { id: studentId } as CoreUserProfile;
        const ask = () => Promise.allSettled([handler.isEnabledForUser(student, shore), handler.isEnabledForUser(student)]);
        demo.control.fail('cut');
        expect((await ask()).map(({ status }) => status)).toEqual(['rejected', 'rejected']);
        await expect(
            TestBed.inject(AddonCompetencyProviderForScripts).canViewUserCompetenciesInCourse(shore, studentId),
        ).resolves.toBe(false);

        demo.control.behave();
        const yes = { status: 'fulfilled', value: true };
        expect(await ask()).toEqual([yes, yes]);
        demo.control.forgetRequests();
        expect(await ask()).toEqual([yes, yes]);
        expect(asked()).toEqual([]);

        // A refusal is an answer.
        await expect(handler.isEnabledForUser(student, 8)).resolves.toBe(false);
    });

    it('logs a view for the person whose competency it is, and only if there was something to see', async () => {
        const log = vi.spyOn(provider, 'logCompetencyInPlanView');
        const open = async (planId: number) => {
            const fixture = TestBed.createComponent(AddonCompetencyCompetencyPage);
            fixture.componentRef.setInput('planId', String(planId));
            fixture.componentRef.setInput('competencyId', '5');
            await fixture.componentInstance.ngOnInit();
        };
        await open(99);
        expect(log).not.toHaveBeenCalled();
        await open(2);
        expect(log).toHaveBeenCalledExactlyOnceWith(2, 5, 2, 'Works safely with fire and glass', studentId, siteId);
        await expect(log.mock.results[0].value).resolves.toBeUndefined();
        expect(asked()).toContain('core_competency_user_competency_plan_viewed');

        await provider.logCompetencyInPlanView(1, tides, 1, '', studentId);
        expect(asked()).toContain('core_competency_user_competency_viewed_in_plan');
        demo.control.forgetRequests();
        await expect(provider.logCompetencyView(0)).rejects.toThrow();
        expect(asked()).toEqual([]);
    });

    it('opens the links of the site, unless it switches off all ways to competencies', async () => {
        const go = vi.spyOn(TestBed.inject(CoreContentLinksHelperProvider), 'goInSite').mockResolvedValue();
        const follow = async (path: string, courseId?: number) => {
            go.mockClear();
            const actions = await TestBed.inject(CoreContentLinksDelegate).getActionsFor(
                `${demo.url}/admin/tool/lp/${path}`,
                courseId,
            );
            await actions?.[0]?.action(siteId);

            return go.mock.lastCall && [go.mock.lastCall[1], go.mock.lastCall[2], go.mock.lastCall[4] ?? false];
        };
        const competency = { planId: undefined, competencyId: '2', courseId: '2', userId: undefined };
        for (const [path, expected] of [
            ['plans.php', ['AddonCompetencyPlanListPage', { userId: undefined }, true]],
            ['plans.php?userid=2', ['AddonCompetencyPlanListPage', { userId: '2' }, false]],
            ['plan.php?userid=3&id=5', ['AddonCompetencyPlanPage', { planId: '5' }, false]],
            ['plan.php?planid=5', undefined],
            ['user_competency.php?id=4', ['AddonCompetencyCompetencySummaryPage', { competencyId: '4' }, false]],
            ['user_competency_in_course.php?cid=2&competencyid=2', ['AddonCompetencyCompetencyPage', competency, false]],
        ] as const) {
            expect(await follow(path), path).toEqual(expected);
        }
        expect((await follow('user_competency_in_course.php?courseid=2&competencyid=2', 9))?.[1]).toEqual({
            ...competency,
            courseId: 9,
        });

        const site = await TestBed.inject(CoreSitesProvider).getSite(siteId);
        const ways = ['CoreMainMenuDelegate', 'CoreCourseOptionsDelegate', 'CoreUserDelegate'].map(
            (name) => `${name}_AddonCompetency`,
        );
        site.setConfig({ tool_mobile_disabledfeatures: ways.slice(1).join(',') });
        expect(await follow('plans.php')).toBeDefined();
        site.setConfig({ tool_mobile_disabledfeatures: ways.join(',') });
        expect(await follow('plans.php')).toBeUndefined();
    });

    it('opens what a notification is about', async () => {
        const goTo = vi.spyOn(TestBed.inject(CoreRouter), 'goTo').mockResolvedValue();
        const click = async (name: string, path: string, more = {}) => {
            goTo.mockClear();
            const contexturl = path && `${demo.url}/admin/tool/lp/${path}`;
            const notification = { notif: 1, brelvocomponent: 'brelvo', name, site: siteId, contexturl, ...more };
            await TestBed.inject(CorePushNotificationsDelegate).clicked(notification);
            await vi.waitFor(() => expect(goTo).toHaveBeenCalled());

            return goTo.mock.lastCall?.[0];
        };
        expect(await click('competencyplancomment', 'plan.php?id=4')).toEqual({
            siteId,
            page: 'AddonCompetencyPlanPage',
            params: { planId: 4 },
        });
        expect(
            await click('competencyusercompcomment', 'user_competency_in_plan.php?userid=2&planid=1&competencyid=3', {
                course: '2',
            }),
        ).toEqual({
            siteId,
            page: 'AddonCompetencyCompetencyPage',
            params: { planId: 1, competencyId: 3, courseId: 2, userId: 2 },
        });
        expect(await click('competencyusercompcomment', '')).toEqual({
            siteId,
            page: 'AddonCompetencyPlanListPage',
            params: { userId: undefined },
        });
    });

    it('does not take what was stored for new in a download', async () => {
        await provider.getCompetencyInCourse(shore, tides);
        TestBed.inject(CoreAppProvider).forceOffline = true;
        await expect(provider.getCompetencyInCourse(shore, tides)).resolves.toBeDefined();
        await expect(provider.getCompetencyInCourse(shore, tides, undefined, undefined, true)).rejects.toBeDefined();
    });
});
