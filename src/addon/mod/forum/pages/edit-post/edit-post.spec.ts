import { NgModule } from '@angular/core';
import { TestBed } from '@angular/core/testing';

import { CoreModalRef } from '@navigation/modals';
import { useActivities } from '@testing/activities';
import { writeInEditor } from '@testing/killed';

import { AddonModForumModule } from '../../forum.module';
import { AddonModForumProvider } from '../../providers/forum';
import { AddonModForumEditPostPage } from './edit-post';

@NgModule({ providers: [{ provide: CoreModalRef, useValue: { entered: Promise.resolve(), dismiss: async () => true } }] })
class TestModalModule {}

describe('A post that is corrected', () => {
    const tests = useActivities(AddonModForumModule, TestModalModule);

    it('takes no more text while a slow site gets it, and is there for people who did not wait', async () => {
        const { id, course } = await tests.getModule('What did you find?');
        const forums = TestBed.inject(AddonModForumProvider);
        const forum = await forums.getForum(course!, id);
        const discussion = { forumid: forum.id, subject: 'A shell', message: '<p>Whose is it?</p>' };
        const { discussionid } = (await tests.site.control.act('student', 'mod_forum_add_discussion', discussion)) as {
            discussionid: number;
        };
        const [post] = (await forums.getDiscussionPosts(discussionid)).posts;
        const changed = vi.fn();
        const open = async () => {
            const fixture = TestBed.createComponent(AddonModForumEditPostPage);
            Object.entries({ post, forum, changed }).forEach(([name, value]) => fixture.componentRef.setInput(name, value));
            fixture.autoDetectChanges();
            const page = fixture.componentInstance;
            await vi.waitUntil(() => page['writing']());
            await page['writing']()!.allBack();

            return { fixture, page, element: fixture.nativeElement as HTMLElement };
        };
        const { fixture, page, element } = await open();
        await writeInEditor(element, 'Mine');
        const line = Promise.withResolvers<void>();
        const update = forums.updatePost.bind(forums);
        const updating = vi.spyOn(forums, 'updatePost').mockImplementation(async (...params) => {
            await line.promise;

            return update(...params);
        });
        const saving = page['save']();
        await vi.waitUntil(() => updating.mock.calls.length);
        expect(element.querySelector('form')!.hasAttribute('inert')).toBe(true);
        expect(await page['writing']()!.canLeave()).toBe(true);
        fixture.destroy();
        expect(changed).not.toHaveBeenCalled();
        line.resolve();
        await saving;
        expect(changed).toHaveBeenCalledOnce();

        const again = await open();
        expect(again.page['writing']()!.getWriting().message).toContain('Mine');
        expect(again.element.querySelector('core-editor-aside')).toBeNull();
    });
});
