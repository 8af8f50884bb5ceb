import { TestBed } from '@angular/core/testing';

import { CoreEditorOfflineProvider } from '@core/editor/providers/editor-offline';
import { CoreRatingOfflineProvider } from '@core/rating/providers/rating-offline';
import { NavController } from '@navigation/nav-controller';
import { useActivities } from '@testing/activities';
import { writeInEditor } from '@testing/killed';
import { setOnline } from '@testing/network';
import { TestOverlays } from '@testing/overlays';
import { TestStackModule } from '@testing/stack';

import { AddonModForumModule } from '../../forum.module';
import { AddonModForumProvider } from '../../providers/forum';
import { AddonModForumHelperProvider } from '../../providers/forum-helper';
import { AddonModForumSyncProvider } from '../../providers/forum-sync';
import { AddonModForumNewDiscussionPage } from '../new-discussion/new-discussion';
import { AddonModForumDiscussionPage } from './discussion';

describe('What is written in a forum', () => {
    const tests = useActivities(AddonModForumModule, TestStackModule);
    const getForum = async () => {
        const { id, course } = await tests.getModule('What did you find?');

        return TestBed.inject(AddonModForumProvider).getForum(course!, id);
    };
    const writing = { subject: 'A shell', message: '<p>Whose is it?</p>', files: [] };

    it('stays on screen when the posts that were asked for before it come late', async () => {
        const forums = TestBed.inject(AddonModForumProvider);
        const forum = await getForum();
        const [{ discussion }] = (await forums.getDiscussions(forum.id)).discussions;
        const fixture = TestBed.createComponent(AddonModForumDiscussionPage);
        const page = fixture.componentInstance;
        const inputs = { discussionId: discussion, forumId: forum.id, cmId: forum.cmid, courseId: forum.course };
        Object.entries(inputs).forEach(([name, value]) => fixture.componentRef.setInput(name, value));
        fixture.autoDetectChanges();
        await vi.waitUntil(() => page['posts']().length);
        await fixture.whenStable();

        const answer = Promise.withResolvers<void>();
        const getPosts = forums.getDiscussionPosts.bind(forums);
        const read = vi.spyOn(forums, 'getDiscussionPosts').mockImplementationOnce(async (...params) => {
            const posts = await getPosts(...params);
            await answer.promise;

            return posts;
        });
        const refreshing = page['refresh']();
        await vi.waitUntil(() => read.mock.calls.length);
        setOnline(false);
        const [first] = page['posts']();
        await TestBed.inject(AddonModForumHelperProvider).reply(forum, first, { ...writing, isPrivate: false }, tests.siteId);
        await page['load']();
        answer.resolve();
        await refreshing;

        expect(page['posts']().map(({ message }) => message)).toContain(writing.message);
    });

    it.each([true, false])(
        'is there for whoever follows a link to it, in an older discussion (names the post: %s)',
        async (isNamed) => {
            const forums = TestBed.inject(AddonModForumProvider);
            const [{ discussion }] = (await forums.getDiscussions((await getForum()).id)).discussions;
            const [{ id }] = (await forums.getDiscussionPosts(discussion)).posts;
            const reply = { postid: id, subject: 'Re', message: 'It is mine.' };
            const { postid } = (await tests.site.control.act('teacher', 'mod_forum_add_discussion_post', reply)) as {
                postid: number;
            };
            const fixture = TestBed.createComponent(AddonModForumDiscussionPage);
            fixture.componentRef.setInput('discussionId', discussion);
            fixture.componentRef.setInput('postId', isNamed ? postid : undefined);
            fixture.autoDetectChanges();
            const page = fixture.componentInstance;
            const isThere = () => page['posts']().some((post) => post.id === postid);
            await vi.waitUntil(() => page['posts']().length);
            // People begin at the post that a link names, so the page waits for it.
            expect(isThere()).toBe(isNamed);
            await vi.waitUntil(isThere);
        },
    );

    it('can be read and answered where the site does not say whose discussion a link leads to', async () => {
        tests.site.control.leaveOut('mod_forum_get_discussion_posts', 'forumid', 'courseid');
        const forum = await getForum();
        const [{ discussion }] = (await TestBed.inject(AddonModForumProvider).getDiscussions(forum.id)).discussions;
        const fixture = TestBed.createComponent(AddonModForumDiscussionPage);
        fixture.componentRef.setInput('discussionId', discussion);
        fixture.autoDetectChanges();
        const element = fixture.nativeElement as HTMLElement;
        await vi.waitUntil(() => element.querySelector('addon-mod-forum-post'), { timeout: 5000 });
        expect(element.querySelector('core-load-error')).toBeNull();
    });

    it('moves from post to post with the reply that somebody writes, also when the app was stopped', async () => {
        const forum = await getForum();
        const [{ discussion }] = (await TestBed.inject(AddonModForumProvider).getDiscussions(forum.id)).discussions;
        const open = async () => {
            const fixture = TestBed.createComponent(AddonModForumDiscussionPage);
            const inputs = { discussionId: discussion, forumId: forum.id, cmId: forum.cmid, courseId: forum.course };
            Object.entries(inputs).forEach(([name, value]) => fixture.componentRef.setInput(name, value));
            fixture.autoDetectChanges();
            const page = fixture.componentInstance;
            await vi.waitUntil(() => page['posts']().length > 1);
            const read = () => page['writing']()?.getWriting();

            return {
                element: fixture.nativeElement as HTMLElement,
                answer: async (post: number) => {
                    await page['replies'].start({ ...page['posts']()[post], replysubject: `Re: &lt;${post}&gt;` });
                    await vi.waitUntil(() => read()?.subject === `Re: <${post}>`);
                },
                read: () => read()?.message,
                isPrivate: page['replies'].isPrivate,
            };
        };
        const first = await open();
        await first.answer(0);
        await writeInEditor(first.element, 'Hers');
        await first.answer(1);
        expect(first.read()).toBe('<p>Hers</p>');
        first.isPrivate.set(true);
        first.element.querySelector('form')!.dispatchEvent(new Event('change'));
        await writeInEditor(first.element, 'His');

        const isStored = async () => {
            const params = {
                reply: Math.min(
                    ...(await TestBed.inject(AddonModForumProvider).getDiscussionPosts(discussion)).posts.map(({ id }) => id),
                ),
            };
            const draft = await TestBed.inject(CoreEditorOfflineProvider).getDraft('module', forum.cmid, 'id_message', params);

            return draft.drafttext.includes('His');
        };
        await vi.waitUntil(isStored);
        for (const post of [0, 1]) {
            await tests.restart();
            const again = await open();
            await again.answer(post);
            await vi.waitUntil(() => again.read() && again.isPrivate());
            expect(again.read()).toBe('<p>His</p>');
        }
    });

    it('is for a group by its name, and is not begun once the time for posting is over', async () => {
        const forum = await getForum();
        const [{ discussion }] = (await TestBed.inject(AddonModForumProvider).getDiscussions(forum.id)).discussions;
        const place = { forumId: forum.id, cmId: forum.cmid, courseId: forum.course };
        const fixture = TestBed.createComponent(AddonModForumDiscussionPage);
        Object.entries({ ...place, discussionId: discussion }).forEach(([name, value]) =>
            fixture.componentRef.setInput(name, value),
        );
        fixture.autoDetectChanges();
        const element = fixture.nativeElement as HTMLElement;
        await vi.waitUntil(() => element.querySelector('.addon-mod-forum-reply'));
        fixture.componentInstance['posts'].update((posts) =>
            posts.map((post) => ({ ...post, author: { ...post.author, groups: [{ name: '7a &amp; 7b' }] } })),
        );
        await vi.waitFor(() => expect(element.textContent).toContain('7a & 7b'));

        // The posts that are stored still invite to it.
        vi.spyOn(TestBed.inject(AddonModForumHelperProvider), 'isCutoffDateReached').mockReturnValue(true);
        await fixture.componentInstance['loadState']();
        const notice = 'The time for posting in this forum is over.';
        await vi.waitFor(() => expect(element.textContent).toContain(notice));
        expect(element.querySelector('.addon-mod-forum-reply')).toBeNull();

        const form = TestBed.createComponent(AddonModForumNewDiscussionPage);
        Object.entries(place).forEach(([name, value]) => form.componentRef.setInput(name, value));
        form.autoDetectChanges();
        await vi.waitFor(() => expect(form.nativeElement.textContent).toContain(notice));
    });

    it('is rated on the site when the discussion opens, if that was done offline', async () => {
        const forum = await getForum();
        const { discussions } = await TestBed.inject(AddonModForumProvider).getDiscussions(forum.id);
        const [{ discussion, id, userid }] = discussions;
        await TestBed.inject(CoreRatingOfflineProvider).addRating({
            ...{ component: 'mod_forum', ratingarea: 'post', contextlevel: 'module', instanceid: forum.cmid },
            ...{ itemid: id, itemsetid: discussion, courseid: forum.course, scaleid: 5, rating: 3 },
            ...{ rateduserid: userid, aggregation: 1 },
        });
        const fixture = TestBed.createComponent(AddonModForumDiscussionPage);
        const inputs = { discussionId: discussion, forumId: forum.id, cmId: forum.cmid, courseId: forum.course };
        Object.entries(inputs).forEach(([name, value]) => fixture.componentRef.setInput(name, value));
        fixture.autoDetectChanges();
        await vi.waitUntil(() => tests.site.control.calls().includes('core_rating_add_rating'), { timeout: 3000 });
    });

    it('leads nobody away who has left the discussion before it was deleted', async () => {
        const forum = await getForum();
        const [{ discussion }] = (await TestBed.inject(AddonModForumProvider).getDiscussions(forum.id)).discussions;
        const stack = TestBed.inject(NavController);
        await stack.setRoot('TestHome' as never);
        const fixture = TestBed.createComponent(AddonModForumDiscussionPage);
        const inputs = { discussionId: discussion, forumId: forum.id, cmId: forum.cmid, courseId: forum.course };
        Object.entries(inputs).forEach(([name, value]) => fixture.componentRef.setInput(name, value));
        fixture.autoDetectChanges();
        const page = fixture.componentInstance;
        await vi.waitUntil(() => page['posts']().length);
        const deletion = Promise.withResolvers<void>();
        vi.spyOn(TestBed.inject(AddonModForumHelperProvider), 'deletePost').mockReturnValue(deletion.promise);
        const deleting = page['deletePost'](page['posts']().find(({ parentid }) => !parentid)!);
        await (await TestBed.inject(TestOverlays).nextAlert()).press('Delete');
        fixture.destroy();
        deletion.resolve();
        await deleting;
        expect(stack.pages()).toMatchObject([{ name: 'TestHome' }]);
    });

    it('leads back to the list when it was sent while its form opened', async () => {
        const forum = await getForum();
        setOnline(false);
        const discussion = { ...writing, groupIds: [0], isSubscribed: true, isPinned: false };
        await TestBed.inject(AddonModForumHelperProvider).addNewDiscussion(forum, discussion, tests.siteId, 5);
        setOnline(true);
        tests.site.control.slow(200, 'mod_forum_add_discussion');
        const send = vi.spyOn(TestBed.inject(AddonModForumProvider), 'addNewDiscussionOnline');
        const sending = TestBed.inject(AddonModForumSyncProvider).syncWaiting(tests.siteId);
        await vi.waitUntil(() => send.mock.calls.length);
        const fixture = TestBed.createComponent(AddonModForumNewDiscussionPage);
        const inputs = { forumId: forum.id, cmId: forum.cmid, courseId: forum.course, timeCreated: 5 };
        Object.entries(inputs).forEach(([name, value]) => fixture.componentRef.setInput(name, value));
        fixture.autoDetectChanges();
        await sending;

        const stack = TestBed.inject(NavController);
        await vi.waitUntil(() => stack.active()?.name === 'AddonModForumIndexPage');
    });
});
