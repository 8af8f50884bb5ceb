import { TestBed } from '@angular/core/testing';

import { AddonModAssignModule } from '@addon/mod/assign/assign.module';
import { AddonModAssignGradeDrafts } from '@addon/mod/assign/providers/grade-drafts';
import { AddonModForumModule } from '@addon/mod/forum/forum.module';
import { AddonModForumProvider } from '@addon/mod/forum/providers/forum';
import { AddonModScormOfflineProvider } from '@addon/mod/scorm/providers/scorm-offline';
import { AddonModScormModule } from '@addon/mod/scorm/scorm.module';
import { CoreEditorModule } from '@core/editor/editor.module';
import { CoreEditorOfflineProvider } from '@core/editor/providers/editor-offline';
import { CoreSyncProvider } from '@providers/sync';
import { CoreWaitingWork } from '@providers/sync/waiting-work';
import { useActivities } from '@testing/activities';

describe('Whoever deletes an account', () => {
    const tests = useActivities(CoreEditorModule, AddonModAssignModule, AddonModForumModule, AddonModScormModule);

    it.each<[string, string, (siteId: string) => Promise<unknown>]>([
        [
            'scores of a package',
            'Learning package',
            async (siteId) => {
                const offline = TestBed.inject(AddonModScormOfflineProvider);
                await offline.createNewAttempt({ id: 1, course: 1 }, 1, {}, siteId);
                await offline.saveTracks({ id: 1 }, 1, [{ scoid: 1, element: 'cmi.score.raw', value: '9' }], siteId, 1);
            },
        ],
        [
            'a text that the site refused',
            'Forum',
            (siteId) =>
                TestBed.inject(CoreSyncProvider).addNotice(
                    { component: AddonModForumProvider.COMPONENT, itemId: 1, activityId: 1, warning: 'No', text: 'A post' },
                    siteId,
                ),
        ],
        [
            'a draft',
            'Drafts',
            (siteId) =>
                TestBed.inject(CoreEditorOfflineProvider).saveDraft('module', 1, 'id_a', {}, 'app_1', 'New', 'Old', siteId),
        ],
        [
            'a grade that was begun',
            'Assignment',
            (siteId) => TestBed.inject(AddonModAssignGradeDrafts).put({ assignid: 1, userid: 2, part: 'grade' }, {}, siteId),
        ],
    ])('is told of %s that only this device has', async (_kind, name, keep) => {
        const work = TestBed.inject(CoreWaitingWork);
        expect(await work.find(tests.siteId)).toEqual([]);
        await keep(tests.siteId);
        expect(await work.find(tests.siteId)).toEqual([name]);
    });
});
