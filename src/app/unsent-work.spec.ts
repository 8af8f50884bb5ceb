import { TestBed } from '@angular/core/testing';
import type { AlertButton } from '@ionic/angular';

import { AddonModAssignModule } from '@addon/mod/assign/assign.module';
import { AddonModAssignGradeDrafts } from '@addon/mod/assign/providers/grade-drafts';
import { AddonModForumModule } from '@addon/mod/forum/forum.module';
import { AddonModForumProvider } from '@addon/mod/forum/providers/forum';
import { AddonModForumHelperProvider } from '@addon/mod/forum/providers/forum-helper';
import { AddonModScormOfflineProvider } from '@addon/mod/scorm/providers/scorm-offline';
import { AddonModScormModule } from '@addon/mod/scorm/scorm.module';
import { CoreEditorModule } from '@core/editor/editor.module';
import { CoreEditorOfflineProvider } from '@core/editor/providers/editor-offline';
import { CoreLoginUnsentWork } from '@core/login/providers/unsent-work';
import { CoreSyncProvider } from '@providers/sync';
import { CoreWaitingWork } from '@providers/sync/waiting-work';
import { useActivities } from '@testing/activities';
import { setOnline } from '@testing/network';
import { TestOverlays } from '@testing/overlays';

describe('Whoever leaves or deletes an account', () => {
    const tests = useActivities(CoreEditorModule, AddonModAssignModule, AddonModForumModule, AddonModScormModule);
    const play = async (siteId: string, refusal: string) => {
        const offline = TestBed.inject(AddonModScormOfflineProvider);
        await offline.createNewAttempt({ id: 1, course: 1 }, 1, {}, siteId);
        await offline.saveTracks({ id: 1 }, 1, [{ scoid: 1, element: 'cmi.score.raw', value: '9' }], siteId, 1);
        await offline.updateAttempt({ scormid: 1, attempt: 1 }, { refusal }, siteId);
    };
    const begin = (siteId: string) =>
        TestBed.inject(CoreEditorOfflineProvider).saveDraft('module', 1, 'id_a', {}, 'app_1', 'New', 'Old', siteId);
    /** Waits for the question. Gives what it says is waiting, and the answers after "Cancel". */
    const readQuestion = async () => {
        const { options, textContent } = await TestBed.inject(TestOverlays).nextAlert();

        return [textContent!.split(': ')[1], ...options.buttons!.slice(1).map((button) => (button as AlertButton).text)];
    };

    it.each<[string, string, boolean, (siteId: string) => Promise<unknown>]>([
        ['scores of a package', 'Learning package', true, (siteId) => play(siteId, '')],
        ['scores that the site refused', 'Learning package', false, (siteId) => play(siteId, 'No')],
        [
            'a text that the site refused',
            'Forum',
            false,
            (siteId) =>
                TestBed.inject(CoreSyncProvider).addNotice(
                    { component: AddonModForumProvider.COMPONENT, itemId: 1, activityId: 1, warning: 'No', text: 'A post' },
                    siteId,
                ),
        ],
        ['a draft', 'Drafts', false, begin],
        [
            'a grade that was begun',
            'Assignment',
            false,
            (siteId) => TestBed.inject(AddonModAssignGradeDrafts).put({ assignid: 1, userid: 2, part: 'grade' }, {}, siteId),
        ],
    ])('is told of %s that only this device has, and may send it only if it can go', async (_kind, name, canSend, keep) => {
        const { siteId } = tests;
        expect(await TestBed.inject(CoreWaitingWork).find(siteId)).toEqual([]);
        await keep(siteId);
        void TestBed.inject(CoreLoginUnsentWork).confirm(siteId, 'delete');
        expect(await readQuestion()).toEqual([name, 'Delete all the same', ...(canSend ? ['Send it first'] : [])]);
    });

    it('sends what can go, and is asked once more about the rest', async () => {
        const { siteId } = tests;
        const module = await tests.getModule('What did you find?');
        const forum = await TestBed.inject(AddonModForumProvider).getForum(module.course!, module.id);
        const post = { subject: 'A shell', message: 'Here', files: [], groupIds: [0], isSubscribed: true, isPinned: false };
        setOnline(false);
        await TestBed.inject(AddonModForumHelperProvider).addNewDiscussion(forum, post, siteId);
        setOnline(true);
        await begin(siteId);

        const leaving = TestBed.inject(CoreLoginUnsentWork).confirm(siteId, 'logOut');
        expect(await readQuestion()).toEqual(['Drafts, Forum', 'Log out all the same', 'Send it first']);
        const overlays = TestBed.inject(TestOverlays);
        await (await overlays.nextAlert()).press('Send it first');
        expect(await readQuestion()).toEqual(['Drafts', 'Log out all the same']);
        expect(tests.site.control.calls()).toContain('mod_forum_add_discussion');
        await (await overlays.nextAlert()).press('Log out all the same');
        await expect(leaving).resolves.toBe(true);
    });

    it('hears why nothing can be sent without a connection, in place of the same question', async () => {
        await play(tests.siteId, '');
        setOnline(false);
        const leaving = TestBed.inject(CoreLoginUnsentWork).confirm(tests.siteId, 'logOut');
        await (await TestBed.inject(TestOverlays).nextAlert()).press('Send it first');
        await expect(leaving).rejects.toThrow('Check your connection');
    });
});
