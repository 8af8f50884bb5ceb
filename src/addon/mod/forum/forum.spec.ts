import { TestBed } from '@angular/core/testing';

import { CoreCourseModuleHandlerData } from '@core/course/providers/module-handler';
import { CoreRatingProvider } from '@core/rating/providers/rating';
import { CoreRatingSyncProvider } from '@core/rating/providers/rating-sync';
import { CoreFileProvider } from '@providers/file';
import { CoreSitesProvider, CoreSitesReadingStrategy } from '@providers/sites';
import { CoreEditorOfflineProvider } from '@core/editor/providers/editor-offline';
import { CoreSyncProvider } from '@providers/sync';
import { CoreWSError } from '@providers/ws';
import { useActivities } from '@testing/activities';
import { logIn } from '@testing/demo-site';
import { setOnline } from '@testing/network';
import { WRITTEN_TEXT } from '@testing/written-text';

import { AddonModForumModule } from './forum.module';
import { AddonModForumProvider } from './providers/forum';
import { AddonModForumHelperProvider, AddonModForumNewDiscussion, AddonModForumOriginal } from './providers/forum-helper';
import { AddonModForumOfflineProvider } from './providers/forum-offline';
import { AddonModForumSyncProvider } from './providers/forum-sync';
import { AddonModForumUnreadBadge } from './providers/unread-badge';
import { AddonModForumData, AddonModForumDiscussion, AddonModForumPost } from './providers/records';

const FRESH = { readingStrategy: CoreSitesReadingStrategy.OnlyNetwork };

describe('Forums', () => {
    const tests = useActivities(AddonModForumModule);
    const syncNow = () => TestBed.inject(AddonModForumSyncProvider).syncWaiting(tests.siteId);
    const getForum = async (name = 'What did you find?') => {
        const { id, course } = await tests.getModule(name);

        return TestBed.inject(AddonModForumProvider).getForum(course!, id);
    };
    const writing = { subject: 'A shell', message: '<p>Whose is it?</p>', files: [] };
    const add = (forum: AddonModForumData, values: Partial<AddonModForumNewDiscussion> = {}) =>
        TestBed.inject(AddonModForumHelperProvider).addNewDiscussion(
            forum,
            { ...writing, groupIds: [0], isSubscribed: true, isPinned: false, ...values },
            tests.siteId,
        );
    const getDiscussions = async ({ id }: AddonModForumData, user: 'student' | 'teacher' = 'student') => {
        const answer = await tests.site.control.act(user, 'mod_forum_get_forum_discussions_paginated', { forumid: id });

        return (answer as { discussions: AddonModForumDiscussion[] }).discussions;
    };
    const countWrites = () => tests.site.control.calls().filter((name) => name.startsWith('mod_forum_add')).length;

    it('count nothing as unread for people who do not have it followed what they read', async () => {
        const module = await tests.getModule('What did you find?');
        const getBadge = async () => {
            await TestBed.inject(AddonModForumProvider).records.invalidate(module.course!);
            const row = { title: '', extraBadge: 'unknown' } as CoreCourseModuleHandlerData;
            TestBed.inject(AddonModForumUnreadBadge).fill(row, { ...module, afterlink: undefined }, module.course!);
            await vi.waitUntil(() => row.extraBadge !== 'unknown');

            return row.extraBadge;
        };
        expect(await getBadge()).toContain('unread');
        tests.site.control.changeModule(module.id, { settings: { untracked: true } });
        expect(await getBadge()).toBe('');
    });

    it('give files back that a forum does not take any more, instead of losing them on the way', async () => {
        const forum = await getForum();
        const files = TestBed.inject(CoreFileProvider);
        const attached = [await files.writeFile('tmp/one.txt', '1'), await files.writeFile('tmp/two.txt', '2')];
        setOnline(false);
        await add(forum, { files: attached });
        tests.site.control.changeModule(forum.cmid, { settings: { maxattachments: 1 } });
        setOnline(true);
        await syncNow();
        expect(countWrites()).toBe(0);
        const sync = TestBed.inject(CoreSyncProvider);
        const [refused] = await sync.getRefusedWork(AddonModForumProvider.COMPONENT, { activityId: forum.id }, tests.siteId);
        expect(refused.warning).toContain('maximum number of files: 1');
        expect((await sync.getRefusedFiles(refused, tests.siteId)).map(({ name }) => name)).toEqual(['one.txt', 'two.txt']);
    });

    it('get a corrected file of the same name and length, also when its sending breaks off', async () => {
        const { control } = tests.site;
        const forum = await getForum();
        const hand = async (content: string) => {
            // The site leaves a sign out of its name.
            const file = await TestBed.inject(CoreFileProvider).writeFile("tmp/Anna's shell.txt", content);

            return TestBed.inject(AddonModForumHelperProvider).addNewDiscussion(
                forum,
                { ...writing, files: [file], groupIds: [0], isSubscribed: true, isPinned: false },
                tests.siteId,
                7,
            );
        };
        control.fail('truncated', 'mod_forum_add_discussion', 1);
        await hand('their');
        control.fail('cut', 'mod_forum_update_discussion_post', 1);
        await hand('there');
        await syncNow();
        const taken = (await getDiscussions(forum)).filter(({ subject }) => subject === writing.subject);
        expect(taken).toHaveLength(1);
        const { posts } = await TestBed.inject(AddonModForumProvider).getDiscussionPosts(taken[0].discussion);
        expect(posts[0].attachments!.map((file) => 'fileurl' in file && control.readFile(file.fileurl!))).toEqual(['there']);
    });

    it('stand once, and are corrected, in the group that the site has chosen', async () => {
        const { control } = tests.site;
        const forum = await getForum('Ask about homework');
        const hand = (message: string) =>
            TestBed.inject(AddonModForumHelperProvider).addNewDiscussion(
                forum,
                { ...writing, message, groupIds: [0], isSubscribed: true, isPinned: false },
                tests.siteId,
                7,
            );
        control.fail('truncated', 'mod_forum_add_discussion', 1);
        await hand('<p>Mine</p>');
        await hand('<p>Hers</p>');
        const taken = (await getDiscussions(forum)).filter(({ subject }) => subject === writing.subject);
        expect(taken.map(({ message, groupid }) => [message, groupid > 0])).toEqual([['<p>Hers</p>', true]]);
        expect(countWrites()).toBe(1);
    });

    it('keep their draft until they wait for the last of several groups', async () => {
        const forum = await getForum();
        const drafts = TestBed.inject(CoreEditorOfflineProvider);
        const key = ['module', forum.cmid, 'id_message', { newdiscussion: 0 }] as const;
        await drafts.saveDraft(...key, 'app_1', writing.message);
        const hasDraft = () =>
            drafts.getDraft(...key).then(
                () => true,
                () => false,
            );
        const wasKept: boolean[] = [];
        vi.spyOn(TestBed.inject(AddonModForumProvider), 'addNewDiscussionOnline').mockImplementation(async () => {
            wasKept.push(await hasDraft());

            return wasKept.length;
        });
        const draft = { removal: [drafts.getRemoval(...key)], restore: async () => undefined };
        await add(forum, { groupIds: [1, 2], draft });
        expect([...wasKept, await hasDraft()]).toEqual([true, false, false]);
    });

    it('let only one person read what was made private before it was known to have arrived', async () => {
        const { control, url } = tests.site;
        const siteId = await logIn(url, 'teacher');
        const userid = (await TestBed.inject(CoreSitesProvider).getSite(siteId)).getUserId();
        const forum = await getForum();
        const forums = TestBed.inject(AddonModForumProvider);
        const { discussions } = await forums.getDiscussions(forum.id);
        const all = await Promise.all(discussions.map(({ discussion }) => forums.getDiscussionPosts(Number(discussion))));
        const { id: postid, discussionid } = all
            .flatMap(({ posts }) => posts)
            .find(({ capabilities }) => capabilities.canreplyprivately)!;
        const place = { forumid: forum.id, courseid: forum.course, discussionid, postid, userid, timecreated: 7 };
        const reply = (message: string, isPrivate: boolean) =>
            TestBed.inject(AddonModForumSyncProvider).replies.submit(
                { ...place, name: '', subject: 'Only here', message, options: { private: isPrivate } },
                siteId,
            );

        control.fail('truncated', 'mod_forum_add_discussion_post', 1);
        expect(await reply('<p>To all</p>', false)).toEqual({ sent: false });
        setOnline(false);
        await reply('<p>To you</p>', true);
        setOnline(true);
        await TestBed.inject(AddonModForumSyncProvider).syncWaiting(siteId);
        const { posts } = (await control.act('teacher', 'mod_forum_get_discussion_posts', { discussionid })) as {
            posts: AddonModForumPost[];
        };
        const found = posts.filter(({ subject }) => subject === 'Only here');
        expect(found.map(({ message, isprivatereply }) => [message, isprivatereply])).toEqual([['<p>To you</p>', true]]);
    });

    it.each([
        ['today', []],
        ['on older sites', ['mod_forum_get_discussion_posts', 'mod_forum_get_forum_discussions']],
    ])(
        'get what was written offline once, oldest first, and show it without a network after that: %s',
        async (_when, missing) => {
            missing.forEach((name) => tests.site.control.allow(name, false));
            await TestBed.inject(CoreSitesProvider).updateSiteInfo(tests.siteId);
            const forum = await getForum();
            const forums = TestBed.inject(AddonModForumProvider);
            const { discussions } = await forums.getDiscussions(forum.id);
            const { discussion, numreplies } = discussions[0];
            const first = (await forums.getDiscussionPosts(discussion)).posts.find(({ parentid }) => !parentid)!;
            setOnline(false);
            await add(forum, { subject: 'One' });
            await add(forum, { subject: 'Two' });
            const reply = (message: string) =>
                TestBed.inject(AddonModForumHelperProvider).reply(
                    forum,
                    first,
                    { ...writing, message, isPrivate: false },
                    tests.siteId,
                );
            // The second answer to a post does not take the place of the first.
            expect([await reply('<p>Yes</p>'), await reply('<p>No</p>')]).toEqual([false, false]);

            setOnline(true);
            const send = forums.addNewDiscussionOnline.bind(forums);
            vi.spyOn(forums, 'addNewDiscussionOnline').mockImplementationOnce(async (...args) => {
                // As if it had files.
                await new Promise((resolve) => setTimeout(resolve, 100));

                return send(...args);
            });
            await syncNow();
            expect(countWrites()).toBe(4);
            const taken = (await getDiscussions(forum)).filter(({ subject }) => /^(One|Two)$/.test(subject));
            expect(taken.sort((a, b) => a.discussion - b.discussion).map(({ subject }) => subject)).toEqual(['One', 'Two']);

            setOnline(false);
            const stored = (await forums.getDiscussions(forum.id)).discussions;
            expect(stored.map(({ subject }) => subject)).toEqual(expect.arrayContaining(['One', 'Two']));
            expect(Number(stored.find((entry) => entry.discussion === discussion)!.numreplies)).toBe(Number(numreplies) + 2);
            const posts = (await forums.getDiscussionPosts(discussion)).posts.map(({ message }: AddonModForumPost) => message);
            expect(posts).toEqual(expect.arrayContaining(['<p>Yes</p>', '<p>No</p>']));
        },
    );

    it('show what somebody had begun to change of a post when the app was stopped, and it went without that', async () => {
        const forum = await getForum();
        setOnline(false);
        await add(forum, { subject: 'Changed and stopped' });
        await add(forum, { subject: 'Changed and deleted' });
        const rows = await TestBed.inject(AddonModForumOfflineProvider).getNewDiscussions(forum.id);
        const save = (timecreated: number, id: string, text: string, original: string) =>
            TestBed.inject(CoreEditorOfflineProvider).saveDraft(
                'module',
                forum.cmid,
                id,
                { newdiscussion: timecreated },
                'app_1',
                text,
                original,
            );
        for (const { timecreated, subject, message } of rows) {
            await save(timecreated, 'id_subject', subject, subject);
            await save(timecreated, 'id_message', '<p>Half an hour of work</p>', message);
        }
        await tests.restart();

        const deleted = rows.find(({ subject }) => subject === 'Changed and deleted')!;
        await TestBed.inject(AddonModForumSyncProvider).discussions.discard(deleted, tests.siteId);
        setOnline(true);
        await syncNow();
        const refused = await TestBed.inject(CoreSyncProvider).getRefusedWork(AddonModForumProvider.COMPONENT, {
            activityId: forum.id,
        });
        expect(refused.map(({ text }) => text)).toEqual(['<p>Half an hour of work</p>']);
        expect((await getDiscussions(forum)).filter(({ subject }) => subject.startsWith('Changed and'))).toHaveLength(1);
    });

    it('do not get a discussion twice when the answer to it was lost', async () => {
        const forum = await getForum();
        const forums = TestBed.inject(AddonModForumProvider);
        const send = forums.addNewDiscussionOnline.bind(forums);
        vi.spyOn(forums, 'addNewDiscussionOnline').mockImplementationOnce(async (...args) => {
            await send(...args);
            throw CoreWSError.notReached('');
        });
        expect(await add(forum)).toEqual({ discussionIds: [], refused: 0 });
        await syncNow();
        expect(countWrites()).toBe(1);
        expect((await getDiscussions(forum)).filter(({ subject }) => subject === writing.subject)).toHaveLength(1);
        expect(await TestBed.inject(AddonModForumOfflineProvider).getNewDiscussions(forum.id)).toEqual([]);
    });

    it('are read once for all ratings that wait of a discussion', async () => {
        // Otherwise equal calls that are made close together go as one.
        tests.site.control.allow('tool_mobile_call_external_functions', false);
        const siteId = await logIn(tests.site.url, 'teacher');
        const forum = await getForum();
        const forums = TestBed.inject(AddonModForumProvider);
        const answers = await Promise.all(
            (await getDiscussions(forum, 'teacher')).map(({ discussion }) => forums.getDiscussionPosts(Number(discussion))),
        );
        const getRated = ({ ratinginfo }: (typeof answers)[number]) =>
            ratinginfo?.ratings?.filter(({ canrate }) => canrate) ?? [];
        const answer = answers.toSorted((a, b) => getRated(b).length - getRated(a).length)[0];
        const rated = getRated(answer);
        expect(rated.length).toBeGreaterThan(2);
        setOnline(false);
        for (const { itemid, rating } of rated) {
            const post = answer.posts.find(({ id }) => Number(id) === Number(itemid))!;
            await TestBed.inject(CoreRatingProvider).addRating({
                ...{ component: 'mod_forum', ratingarea: 'post', contextlevel: 'module', instanceid: forum.cmid, itemid },
                ...{ itemsetid: post.discussionid, courseid: forum.course, scaleid: 5, rating: 3, aggregation: 1 },
                rateduserid: Number(post.author.id),
                shown: rating ?? CoreRatingProvider.UNSET_RATING,
            });
        }
        setOnline(true);
        tests.site.control.forgetRequests();
        await TestBed.inject(CoreRatingSyncProvider).syncWaiting(siteId);
        const countCalls = (name: string) => tests.site.control.calls().filter((other) => other === name).length;
        expect([countCalls('core_rating_add_rating'), countCalls('mod_forum_get_discussion_posts')]).toEqual([rated.length, 1]);
    });

    it('take a discussion in the groups that allow it, and say how many do not', async () => {
        const forum = await getForum('Ask about homework');
        const { groups } = (await tests.site.control.act('teacher', 'core_group_get_activity_allowed_groups', {
            cmid: forum.cmid,
        })) as { groups: { id: number }[] };
        const result = await add(forum, { groupIds: groups.map(({ id }) => id) });
        expect([result.discussionIds.length, result.refused]).toEqual([1, groups.length - 1]);
        await expect(add(await getForum('Plans for the summer'))).rejects.toMatchObject({ errorcode: 'cannotcreatediscussion' });
    });

    it('show changed and deleted posts as they are when the connection goes right after', async () => {
        const forum = await getForum();
        const { control } = tests.site;
        const forums = TestBed.inject(AddonModForumProvider);
        const helper = TestBed.inject(AddonModForumHelperProvider);
        const add = (name: string, params: object) =>
            control.act('student', name, { subject: 'Old', message: 'Old', ...params }) as Promise<Record<string, number>>;
        const { discussionid } = await add('mod_forum_add_discussion', { forumid: forum.id });
        const [first] = (await forums.getDiscussionPosts(discussionid)).posts;
        const { postid } = await add('mod_forum_add_discussion_post', { postid: first.id });
        await add('mod_forum_add_discussion_post', { postid });
        const { posts } = await forums.getDiscussionPosts(discussionid, FRESH);
        const look = async () => {
            setOnline(false);
            const shown = [await forums.getDiscussionPosts(discussionid), await forums.getDiscussions(forum.id)] as const;
            setOnline(true);

            return [
                // Their order goes by the second in which each was written.
                shown[0].posts.toSorted((a, b) => a.id - b.id).map(({ subject }) => subject),
                shown[1].discussions.filter(({ discussion }) => discussion === discussionid).map(({ subject }) => subject),
            ];
        };
        await forums.getDiscussions(forum.id, FRESH);

        const original = await helper.getOriginal(first, forum.cmid, tests.siteId);
        const never = () => Promise.reject(new Error());
        await helper.updatePost(first, original, { ...original, subject: 'New' }, forum, tests.siteId, never);
        expect(await look()).toEqual([['New', 'Old', 'Old'], ['New']]);
        await helper.deletePost(
            posts.find(({ id }) => id === postid)!,
            forum.id,
            tests.siteId,
        );
        expect(await look()).toEqual([['New'], ['New']]);
        await helper.deletePost(first, forum.id, tests.siteId);
        expect(await look()).toEqual([[], []]);
    });

    it('change of a post what was changed, and nothing that somebody else wrote', async () => {
        const forum = await getForum();
        const { control } = tests.site;
        const params = { forumid: forum.id, subject: 'A crab', message: WRITTEN_TEXT };
        const { discussionid } = (await control.act('student', 'mod_forum_add_discussion', params)) as { discussionid: number };
        const helper = TestBed.inject(AddonModForumHelperProvider);
        const [{ id }] = (await TestBed.inject(AddonModForumProvider).getDiscussionPosts(discussionid)).posts;
        control.addFile(forum.name, `mod_forum/post/${id}/crab.png`);
        const [post] = (await TestBed.inject(AddonModForumProvider).getDiscussionPosts(discussionid, FRESH)).posts;
        const readSite = async () => {
            const answer = await control.readStored('student', 'mod_forum_get_discussion_post', { postid: id });

            return (answer as { post: AddonModForumPost }).post;
        };
        const before = await readSite();
        const mayReplace = vi.fn().mockResolvedValue(undefined);
        const open = () => helper.getOriginal(post, forum.cmid, tests.siteId);
        const save = async (shown: AddonModForumOriginal, changes: Partial<AddonModForumOriginal>) =>
            helper.updatePost(post, shown, { ...shown, ...changes }, forum, tests.siteId, mayReplace);

        const shown = await open();
        expect(shown.message).toMatch(/src="http[^"]+\/webservice\/pluginfile.php\/[^"]+\/crab.png"/);
        await save(shown, {});
        expect(await readSite()).toEqual(before);
        await save(shown, { message: shown.message.replace('A crab', 'Two crabs') });
        expect((await readSite()).message).toBe(WRITTEN_TEXT.replace('A crab', 'Two crabs'));
        await save(shown, { subject: 'Crabs' });
        expect(await readSite()).toMatchObject({ subject: 'Crabs', message: WRITTEN_TEXT.replace('A crab', 'Two crabs') });
        expect(mayReplace).not.toHaveBeenCalled();

        mayReplace.mockRejectedValueOnce(new Error('No'));
        await expect(save(shown, { message: '<p>Mine</p>' })).rejects.toThrow('No');
        expect((await readSite()).message).toContain('Two crabs');
    });
});
