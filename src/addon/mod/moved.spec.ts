import { TestBed } from '@angular/core/testing';

import type { CoreCourseModuleMainActivityComponent } from '@core/activity/classes/module-main-activity-component';
import { CoreSite } from '@providers/site';
import { CoreSitesProvider } from '@providers/sites';
import { useActivities } from '@testing/activities';
import { TestStackModule } from '@testing/stack';

import { AddonModAssignModule } from './assign/assign.module';
import { AddonModForumModule } from './forum/forum.module';
import { AddonModQuizModule } from './quiz/quiz.module';

describe('A deadline that was moved', () => {
    const tests = useActivities(AddonModAssignModule, AddonModForumModule, AddonModQuizModule, TestStackModule);

    it.each([
        ['An assignment', 'duedate', 'mod_assign_get_assignments'],
        ['A forum', 'duedate', 'mod_forum_get_forums_by_courses'],
        ['A quiz', 'timeclose', 'mod_quiz_get_quizzes_by_courses'],
    ])('is told to who opens the activity again: %s', async (name, setting, method) => {
        const { control } = tests.site;
        const open = () => tests.open<CoreCourseModuleMainActivityComponent>(name);
        const count = () => control.calls().filter((call) => call === method).length;
        const moveTo = (time: number) => control.changeModule(control.findModule(name), { settings: { [setting]: time } });
        const getShown = ({ screen }: Awaited<ReturnType<typeof open>>) => screen.activity()![setting as 'id'];

        const [noon, evening] = [12, 20].map((hours) => Math.floor(Date.now() / 1000) + hours * 3600);
        moveTo(noon);
        const first = await open();
        await first.fixture.whenStable();
        expect([getShown(first), count()]).toEqual([noon, 1]);
        first.fixture.destroy();

        moveTo(evening);
        const db = await TestBed.inject(CoreSitesProvider).getSiteDb(tests.siteId);
        await db.updateRecords(CoreSite.WS_CACHE_TABLE, { expirationTime: Date.now() - 3_600_000 });
        const again = await open();
        await vi.waitFor(() => expect(getShown(again)).toBe(evening));
        expect(count()).toBe(2);
    });
});
