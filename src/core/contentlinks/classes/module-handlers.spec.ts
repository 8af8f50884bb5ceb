import { TestBed } from '@angular/core/testing';
import { TranslateService } from '@ngx-translate/core';

import type { NavController } from '@navigation/nav-controller';
import { CoreCourseNavigation } from '@core/course/opening/navigation';
import { CoreSitesProvider } from '@providers/sites';
import { CoreDomUtilsProvider } from '@providers/utils/dom';
import { CoreUrlUtilsProvider } from '@providers/utils/url';
import { provideTesting } from '@testing/providers';

import { CoreContentLinksHelperProvider } from '../providers/contentlinks-helper';
import { CoreContentLinksHandlerBase } from './base-handler';
import { CoreContentLinksModuleGradeHandler } from './module-grade-handler';
import { CoreContentLinksModuleIndexHandler } from './module-index-handler';
import { CoreContentLinksModuleListHandler } from './module-list-handler';

const site = 'https://a.example/school';
const nav = {} as NavController;

class ReviewHandler extends CoreContentLinksModuleGradeHandler {
    override canReview = true;
    readonly reviewed = vi.fn();

    protected override async goToReview(...args: unknown[]): Promise<void> {
        this.reviewed(...args);
    }
}

describe('The links to activities', () => {
    const navigateToModule = vi.fn().mockResolvedValue(undefined);
    const navigateToModuleByInstance = vi.fn().mockResolvedValue(undefined);
    const openInBrowserWithAutoLogin = vi.fn().mockResolvedValue(undefined);
    let courseNavigation: CoreCourseNavigation;

    beforeEach(() => {
        vi.clearAllMocks();
        TestBed.configureTestingModule({ providers: [provideTesting()] });
        courseNavigation = { navigateToModule, navigateToModuleByInstance } as unknown as CoreCourseNavigation;
    });

    const run = async (handler: CoreContentLinksHandlerBase, url: string, courseId?: number) => {
        const params = TestBed.inject(CoreUrlUtilsProvider).extractUrlParams(url);
        const [action] = await handler.getActions(['s'], url, params, courseId);
        await action.action('s', nav);
    };

    it.each([
        ['/mod/forum/view.php?id=12', true],
        ['/mod/forum/view.php?f=3', true],
        ['/mod/forum/view.php?g=3', false],
        ['/mod/forum/view.php?ID=12', false],
        ['/mod/forum/viewXphp?id=12', false],
        ['/mod/forum/index.php?id=12', false],
    ])('%s is for the forum: %s', (path, expected) => {
        const handler = new CoreContentLinksModuleIndexHandler(courseNavigation, 'AddonModForum', 'forum', 'f');
        expect(handler.handles(site + path)).toBe(expected);
        expect(handler.getSiteUrl(site + path)).toBe(expected ? site : undefined);
        expect(new CoreContentLinksHandlerBase().handles(site + path)).toBe(false);
    });

    it('open the activity by either of its ids, in the course that is known best', async () => {
        const handler = new CoreContentLinksModuleIndexHandler(courseNavigation, 'AddonModForum', 'forum', 'f');
        expect(handler.featureName).toBe('CoreCourseModuleDelegate_AddonModForum');
        const url = `${site}/mod/forum/view.php?id=12&cid=4`;
        await run(handler, url);
        expect(navigateToModule).toHaveBeenLastCalledWith(12, { siteId: 's', courseId: 4, navCtrl: nav, url });
        await run(handler, `${site}/mod/forum/view.php?id=12&cid=4&courseid=5`, 6);
        expect(navigateToModule.mock.lastCall![1].courseId).toBe(6);
        await run(handler, `${site}/mod/forum/view.php?f=3&id=12`);
        expect(navigateToModuleByInstance).toHaveBeenLastCalledWith(3, 'forum', {
            siteId: 's',
            useModNameToGetModule: false,
            navCtrl: nav,
            url: `${site}/mod/forum/view.php?f=3&id=12`,
        });
    });

    it('open the list of a course', async () => {
        const goInSite = vi.fn();
        const handler = new CoreContentLinksModuleListHandler(
            { goInSite } as unknown as CoreContentLinksHelperProvider,
            TestBed.inject(TranslateService),
            'AddonModQuiz',
            'quiz',
        );
        await run(handler, `${site}/mod/quiz/index.php?id=5`);
        expect(goInSite).toHaveBeenCalledWith(
            nav,
            'CoreCourseListModTypePage',
            { courseId: 5, modName: 'quiz', title: 'addon.mod_quiz.modulenameplural' },
            's',
        );
    });

    it('open a grade where the user may see it', async () => {
        const sites = TestBed.inject(CoreSitesProvider);
        vi.spyOn(sites, 'getSite').mockResolvedValue({ getUserId: () => 7, openInBrowserWithAutoLogin } as never);
        const args = [courseNavigation, TestBed.inject(CoreDomUtilsProvider), sites, 'AddonModQuiz', 'quiz'] as const;
        const handler = new CoreContentLinksModuleGradeHandler(...args);
        const review = new ReviewHandler(...args);
        const url = `${site}/mod/quiz/grade.php?id=5`;

        await run(handler, url);
        await run(handler, `${url}&userid=7`);
        expect(navigateToModule).toHaveBeenCalledTimes(2);
        await run(handler, `${url}&userid=8`);
        expect(openInBrowserWithAutoLogin).toHaveBeenCalledWith(`${url}&userid=8`);
        await run(review, `${url}&userid=8`);
        expect(review.reviewed).toHaveBeenCalled();
        expect(navigateToModule).toHaveBeenCalledTimes(2);
    });
});
