import { TestBed } from '@angular/core/testing';

import { useActivities } from '@testing/activities';
import { setOnline } from '@testing/network';
import { TestOverlays } from '@testing/overlays';

import { CoreBlockCourseBlocksComponent } from './course-blocks';

describe('The blocks beside a course', () => {
    const tests = useActivities();

    it('are left out without a word where nothing of the site can be had, and asked for once where it refuses them', async () => {
        tests.site.control['site'].state.habits.add('old');
        const open = async () => {
            const fixture = TestBed.createComponent(CoreBlockCourseBlocksComponent);
            fixture.componentRef.setInput('courseId', 2);
            fixture.autoDetectChanges();
            await vi.waitUntil(() => fixture.componentInstance.dataLoaded());

            return fixture;
        };
        setOnline(false);
        await open();
        setOnline(true);
        tests.site.control.forgetRequests();
        await open();
        await open();
        const calls = () => tests.site.control.calls().filter((name) => name === 'core_block_get_course_blocks').length;
        expect([TestBed.inject(TestOverlays).alerts, calls()]).toEqual([[], 1]);

        // A pull asks again.
        await (await open()).componentInstance.invalidateBlocks();
        await open();
        expect(calls()).toBe(2);
    });
});
