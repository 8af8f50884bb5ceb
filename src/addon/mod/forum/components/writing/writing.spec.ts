import { ComponentFixture, TestBed } from '@angular/core/testing';

import { CoreEditorOfflineProvider } from '@core/editor/providers/editor-offline';
import { DeviceDatabases } from '@device/databases';
import { CoreSyncProvider } from '@providers/sync';
import { useActivities } from '@testing/activities';

import { AddonModForumModule } from '../../forum.module';
import { AddonModForumProvider } from '../../providers/forum';
import { AddonModForumHelperProvider } from '../../providers/forum-helper';
import { AddonModForumSyncProvider } from '../../providers/forum-sync';
import type { AddonModForumData, AddonModForumDiscussion } from '../../providers/records';
import { AddonModForumWritingComponent } from './writing';

const DRAFT = { newdiscussion: 0 };

describe('What is written in a forum', () => {
    const tests = useActivities(AddonModForumModule);

    /** Writes a message, of which a draft is stored. */
    async function write(forum: AddonModForumData, text: string): Promise<ComponentFixture<AddonModForumWritingComponent>> {
        document.execCommand = () => true;
        const fixture = TestBed.createComponent(AddonModForumWritingComponent);
        fixture.componentRef.setInput('forum', forum);
        fixture.componentRef.setInput('start', { subject: text, message: '', files: [] });
        fixture.componentRef.setInput('draft', DRAFT);
        fixture.autoDetectChanges();
        const area = fixture.nativeElement.querySelector('[role=textbox]') as HTMLElement;
        await vi.waitUntil(() => area.getAttribute('contenteditable') === 'true');
        area.innerHTML = `<p>${text}</p>`;
        area.dispatchEvent(new Event('input'));
        document.dispatchEvent(new Event('visibilitychange'));
        await vi.waitUntil(async () => (await readDraft(forum)).includes(text));

        return fixture;
    }

    const send = (form: AddonModForumWritingComponent, forum: AddonModForumData) =>
        form.send((draft) =>
            TestBed.inject(AddonModForumHelperProvider).addNewDiscussion(
                forum,
                { ...form.getWriting(), draft, groupIds: [0], isSubscribed: true, isPinned: false },
                tests.siteId,
            ),
        );

    const readDraft = ({ cmid }: AddonModForumData) =>
        TestBed.inject(CoreEditorOfflineProvider)
            .getDraft('module', cmid, 'id_message', DRAFT, tests.siteId)
            .then(
                ({ drafttext }) => drafttext,
                () => '',
            );

    /** Has the app die before it stores anything for the nth time from now on. Gives how often it did store something. */
    function dieBefore(step: number): { count: number; death: Promise<void> } {
        const databases = TestBed.inject(DeviceDatabases);
        const run = databases.run.bind(databases);
        const { promise: death, resolve: die } = Promise.withResolvers<void>();
        const steps = { count: 0, death };
        databases.run = async (name, statements) => {
            if (!statements.some(([sql]) => /^(?!SELECT).*(editor_draft|addon_mod_forum|outbox)/is.test(sql))) {
                return run(name, statements);
            }
            if (++steps.count >= step) {
                die();

                return new Promise(() => undefined);
            }

            return run(name, statements);
        };

        return steps;
    }

    it.each([
        ['What did you find?', 'is either a draft or sent'],
        ['Plans for the summer', 'is not lost when the site refuses it'],
    ])('to "%s" %s, in whatever step the app is killed', { timeout: 60_000 }, async (name) => {
        const findForum = async () => {
            const { id, course } = await tests.getModule(name);

            return TestBed.inject(AddonModForumProvider).getForum(course!, id);
        };
        const isRefused = name === 'Plans for the summer';
        for (let [step, isDone] = [1, false]; !isDone; step++) {
            const forum = await findForum();
            const text = `Killed before step ${step}.`;
            const form = await write(forum, text);
            const steps = dieBefore(step);
            const sending = send(form.componentInstance, forum).then(
                () => true,
                () => true,
            );
            isDone = await Promise.race([sending, steps.death.then(() => false)]);
            await tests.restart();
            const draftBefore = await readDraft(forum);
            await TestBed.inject(AddonModForumSyncProvider).syncWaiting(tests.siteId);

            const answer = await tests.site.control.act('teacher', 'mod_forum_get_forum_discussions', { forumid: forum.id });
            const { discussions } = answer as { discussions: AddonModForumDiscussion[] };
            const found = [
                draftBefore,
                ...discussions.map(({ message }) => message!),
                ...(
                    await TestBed.inject(CoreSyncProvider).getRefusedWork(
                        AddonModForumProvider.COMPONENT,
                        { activityId: forum.id },
                        tests.siteId,
                    )
                ).map((work) => work.text),
            ].filter((place) => place.includes(text));
            expect([text, isRefused ? found.length > 0 : found.length]).toEqual([text, isRefused || 1]);
        }
    });
});
