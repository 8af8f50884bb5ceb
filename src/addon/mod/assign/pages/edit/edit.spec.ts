import { TestBed } from '@angular/core/testing';

import { CoreSitesProvider } from '@providers/sites';
import { useActivities } from '@testing/activities';
import { killInEachStep, writeInEditor } from '@testing/killed';
import { TestStackModule } from '@testing/stack';

import { AddonModAssignModule } from '../../assign.module';
import { AddonModAssignProvider } from '../../providers/assign';
import { AddonModAssignSyncProvider } from '../../providers/assign-sync';
import type { AddonModAssignSubmissionStatus } from '../../providers/records';
import { AddonModAssignSubmissionModule } from '../../submission/submission.module';
import { AddonModAssignEditPage } from './edit';

describe('The text of a submission', () => {
    const tests = useActivities(AddonModAssignModule, AddonModAssignSubmissionModule, TestStackModule);

    it('is either a draft or sent, in whatever step the app is killed', async () => {
        const { id: moduleId, course: courseId } = await tests.getModule('A letter to the harbour master');
        const assignments = TestBed.inject(AddonModAssignProvider);
        const { id } = await assignments.getAssignment(courseId!, moduleId);
        const userid = TestBed.inject(CoreSitesProvider).getCurrentSiteUserId();
        const places = await killInEachStep(tests, {
            draft: {
                contextLevel: 'module',
                contextInstanceId: moduleId,
                elementId: 'id_onlinetext_editor',
                extraParams: { userid, action: 'editsubmission' },
            },
            tables: 'addon_mod_assign',
            component: AddonModAssignProvider.COMPONENT,
            activityId: id,
            async write(text) {
                const fixture = TestBed.createComponent(AddonModAssignEditPage);
                fixture.componentRef.setInput('moduleId', moduleId);
                fixture.componentRef.setInput('courseId', courseId);
                fixture.autoDetectChanges();
                await writeInEditor(fixture.nativeElement, text);

                return () => fixture.componentInstance['save']();
            },
            synchronise: () => TestBed.inject(AddonModAssignSyncProvider).syncWaiting(tests.siteId),
            async readSite() {
                const answer = await tests.site.control.act('student', 'mod_assign_get_submission_status', { assignid: id });
                const { plugins = [] } = (answer as AddonModAssignSubmissionStatus).lastattempt!.submission!;

                return plugins.flatMap(({ editorfields = [] }) => editorfields.map(({ text }) => text));
            },
        });
        expect(places.length).toBeGreaterThan(1);
        expect(places).toEqual(places.map(() => 1));
    });
});
