import { TestBed } from '@angular/core/testing';

import { useActivities } from '@testing/activities';
import { TestOverlays } from '@testing/overlays';
import { killInEachStep, writeInEditor } from '@testing/killed';

import { AddonModForumModule } from '../../forum.module';
import { AddonModForumProvider } from '../../providers/forum';
import { AddonModForumHelperProvider } from '../../providers/forum-helper';
import { AddonModForumSyncProvider } from '../../providers/forum-sync';
import type { AddonModForumDiscussion } from '../../providers/records';
import { AddonModForumWritingComponent } from './writing';

const DRAFT = { newdiscussion: 0 };

describe('What is written in a forum', () => {
    const tests = useActivities(AddonModForumModule);

    it.each([
        ['What did you find?', 'is either a draft or sent'],
        ['Plans for the summer', 'is not lost when the site refuses it'],
    ])('to "%s" %s, in whatever step the app is killed', { timeout: 60_000 }, async (name) => {
        const findForum = async () => {
            const { id, course } = await tests.getModule(name);

            return TestBed.inject(AddonModForumProvider).getForum(course!, id);
        };
        const { id, cmid } = await findForum();
        const places = await killInEachStep(tests, {
            draft: { contextLevel: 'module', contextInstanceId: cmid, elementId: 'id_message', extraParams: DRAFT },
            tables: 'addon_mod_forum',
            component: AddonModForumProvider.COMPONENT,
            activityId: id,
            async write(text) {
                const forum = await findForum();
                const fixture = TestBed.createComponent(AddonModForumWritingComponent);
                fixture.componentRef.setInput('forum', forum);
                fixture.componentRef.setInput('start', { subject: text, message: '', files: [] });
                fixture.componentRef.setInput('draft', DRAFT);
                fixture.autoDetectChanges();
                await writeInEditor(fixture.nativeElement, text);
                const form = fixture.componentInstance;
                const discussion = { groupIds: [0], isSubscribed: true, isPinned: false };
                const helper = TestBed.inject(AddonModForumHelperProvider);

                return () =>
                    form.send({
                        send: async (draft) => {
                            const written = { ...form.getWriting(), ...discussion, draft };
                            const { discussionIds } = await helper.addNewDiscussion(forum, written, tests.siteId);

                            return discussionIds.length > 0;
                        },
                        errorMessage: 'core.error',
                    });
            },
            synchronise: () => TestBed.inject(AddonModForumSyncProvider).syncWaiting(tests.siteId),
            async readSite() {
                const answer = await tests.site.control.act('teacher', 'mod_forum_get_forum_discussions', { forumid: id });

                return (answer as { discussions: AddonModForumDiscussion[] }).discussions.map(({ message }) => message);
            },
        });
        expect(places.length).toBeGreaterThan(1);
        // Of what is refused, the draft may be there beside the notice.
        expect(name === 'Plans for the summer' ? places.map((count) => Math.min(count, 1)) : places).toEqual(places.map(() => 1));
    });

    it('comes back with its subject and for whom it is, until it is given up', async () => {
        const { id, course } = await tests.getModule('What did you find?');
        const forum = await TestBed.inject(AddonModForumProvider).getForum(course!, id);
        const open = async () => {
            const fixture = TestBed.createComponent(AddonModForumWritingComponent);
            const choices = {
                isPrivate: false,
                start: { isPrivate: false },
                read: () => ({ isPrivate: choices.isPrivate }),
                show: (chosen: { isPrivate: boolean }) => (choices.isPrivate = chosen.isPrivate),
            };
            fixture.componentRef.setInput('choices', choices);
            fixture.componentRef.setInput('forum', forum);
            fixture.componentRef.setInput('start', { subject: '', message: '', files: [] });
            fixture.componentRef.setInput('draft', DRAFT);
            fixture.autoDetectChanges();
            await vi.waitUntil(() => fixture.nativeElement.querySelector('[role=textbox][contenteditable=true]'));

            await fixture.componentInstance.allBack();

            return { fixture, choices, field: fixture.nativeElement.querySelector('input') as HTMLInputElement };
        };
        const first = await open();
        first.choices.isPrivate = true;
        first.field.value = 'Exam tomorrow';
        first.field.dispatchEvent(new Event('input', { bubbles: true }));
        first.fixture.destroy();

        const second = await open();
        expect(second.choices.isPrivate).toBe(true);
        await vi.waitUntil(() => second.field.value === 'Exam tomorrow');
        const leaving = second.fixture.componentInstance.canLeave();
        await (await TestBed.inject(TestOverlays).nextAlert()).press('OK');
        expect(await leaving).toBe(true);
        second.fixture.destroy();

        const third = await open();
        expect([third.field.value, third.choices.isPrivate]).toEqual(['', false]);
    });
});
