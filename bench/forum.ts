// A discussion with 1,000 posts.
import { compareLists } from './lists.ts';
import type { Benchmark } from './measure.ts';
import { postText } from './post-text.ts';

const FORUM = 'What did you find?';
const SUBJECT = 'Everything under the stones';

export const benchForum: Benchmark = async (context) => {
    const { opening, scrolling } = await compareLists(context, {
        account: 'student',
        plain: 'posts',
        list: {
            opener: `addon-mod-forum-index ion-item:has-text("${SUBJECT}")`,
            rows: 'page-addon-mod-forum-discussion addon-mod-forum-post',
        },
        // Runs once, before the login, so all rounds open the same discussion. The first post
        // comes with the discussion and the loop adds 999, which makes the 1,000 that
        // `compareLists` waits for by default.
        async prepare({ control }) {
            const forums = (await control.act('student', 'mod_forum_get_forums_by_courses')) as { id: number; name: string }[];
            const { discussionid } = (await control.act('student', 'mod_forum_add_discussion', {
                forumid: forums.find(({ name }) => name === FORUM)!.id,
                subject: SUBJECT,
                message: postText(0),
            })) as { discussionid: number };
            const { posts } = (await control.act('student', 'mod_forum_get_discussion_posts', { discussionid })) as {
                posts: { id: number }[];
            };
            let postid = posts[0].id;
            // Each answer needs the id of an earlier post, so they are added one by one. Posts 1
            // to 6 each answer the one before, beginning at the first post. At 6 the remainder is
            // 0, so post 7 answers the first post again.
            for (let index = 1; index < 1000; index++) {
                const answer = { postid, subject: `Re: ${SUBJECT}`, message: postText(index) };
                const added = (await control.act('student', 'mod_forum_add_discussion_post', answer)) as { postid: number };
                // Threads of six.
                postid = index % 6 ? added.postid : posts[0].id;
            }
        },
        // Runs in each round of the app, after the page was loaded anew. The link is handed over
        // once a course is shown, and leads to the forum whose page holds the opener.
        async approach(page, { control }) {
            await page.locator('.core-course-open').first().waitFor();
            await page.evaluate((address) => window.handleOpenURL!(`quenlarkapp://link=${address}`), control.findAddress(FORUM));
        },
    });
    const baseline = 'a plain list of the same texts';

    return [
        { name: 'Discussion with 1,000 posts, from the tap until it scrolls', baseline, limit: 2, samples: opening },
        { name: 'Scrolling through 20,000 pixels of it in 200 frames', baseline, limit: 2, samples: scrolling },
    ];
};
