/*
 * Keeps the forums of the demo site in memory and answers the calls that read and change them. The
 * discussions of a forum are made up on first use and then live in one array per module, which
 * later calls change in place. A call that names a discussion or post goes through findDiscussion,
 * which checks that the user may read it; those that write then check their own permission before
 * they change anything. The record functions turn the stored objects into answers, with unread
 * marks and capabilities worked out for the calling user.
 */
import { CompletionTracking } from '../../src/core/course/constants.ts';
import { GroupMode } from '../../src/core/course/providers/groups-constants.ts';
import { activityRecord, activitiesOf, completeActivity, viewActivity } from '../activities.ts';
import type { Call } from '../call.ts';
import { SiteError, notFound } from '../errors.ts';
import { bool, fn, int, list, optional, record, text } from '../functions.ts';
import type { Part } from '../parts.ts';
import { fullName } from '../people.ts';
import { ratingInfo, type RatingSettings } from '../ratings.ts';
import { context, day, hour, now, type Module, type SiteState, type User } from '../state.ts';

/**
 * The first post of a discussion stands at index 0 of its list. Titles, sort orders and records
 * rely on that place.
 */
interface Post {
    id: number;
    /**
     * The id of the post that this one answers, or 0 for the one that began the discussion. Much
     * of the code tests it simply for being truthy.
     */
    parent: number;
    user: number;
    created: number;
    subject: string;
    message: string;
    /**
     * Students see a private answer only if they wrote it or wrote the post it answers; teachers
     * see it regardless.
     */
    isPrivate: boolean;
    /**
     * The ids of users. Whoever writes a post counts as having read it.
     */
    readBy: Set<number>;
}

interface Discussion {
    /**
     * Not the id of the first post: both are drawn separately from site.newId, and
     * discussionRecord returns the two side by side.
     */
    id: number;
    /** -1 for all participants. */
    group: number;
    pinned: boolean;
    locked: boolean;
    starredBy: Set<number>;
    /** The first one began it. */
    posts: Post[];
}

interface ForumSettings extends RatingSettings {
    /**
     * Missing means general. In news only teachers write, qanda hides answers until one has
     * answered, and single takes no further discussions.
     */
    type?: string;
    duedate?: number;
    /**
     * From this time on students can neither begin discussions nor reply; 0 or missing sets no
     * limit. The due date, in contrast, is only reported.
     */
    cutoffdate?: number;
    /**
     * Missing means 9, and 0 allows none, so defaults have to be filled in with ?? and not with
     * ||.
     */
    maxattachments?: number;
    /** How many discussions it has from the start, beyond those that are written out. */
    filling?: number;
    /** Whether people have switched off that the site follows what they read. */
    untracked?: boolean;
}

const ALL_PARTICIPANTS = -1;

/**
 * Adds no defaults, so each reader of a setting has to supply its own.
 */
const settingsOf = (module: Module): ForumSettings => module.settings;

/** A post and the answers to it. Without a subject it has that of an answer. */
type Thread = [subject: string, message: string, answers?: Thread[]];

/**
 * Looked up by the exact name of the forum. A forum whose name is not a key here starts with its
 * filling alone, or empty.
 */
const threads: Record<string, Thread[]> = {
    'What did you find?': [
        [
            'A crab without a shell',
            '<p>It sat under the third stone from the steps and did not run away. Is it ill?</p>',
            [
                [
                    '',
                    '<p>No, it has just moulted. The old shell gets too small, so it climbs out and waits until the new one is hard.</p>',
                    [
                        [
                            '',
                            '<p>How long does that take?</p>',
                            [['', '<p>Two or three days. It hides meanwhile, so put the stone back.</p>']],
                        ],
                        ['', '<p>I found an empty shell last week! So that was it.</p>'],
                    ],
                ],
                ['', '<p>Please tell us where exactly, then we can look after it on Saturday.</p>'],
            ],
        ],
        [
            'Brown foam on the beach',
            '<p>After the storm there was brown foam all along the south beach. Can children play in it?</p>',
            [['', '<p>It comes from algae that the waves have beaten. It smells, but does no harm.</p>']],
        ],
        ['Who can name this snail?', '<p>Grey, pointed, as long as a thumb nail, on the posts of the pier.</p>'],
    ],
    'Ask about homework': [
        ['Exercise 4', '<p>Do we have to write down every step?</p>', [['', '<p>Yes, please. One line for each.</p>']]],
        ['Is the table on page 12 right?', '<p>The third column does not add up.</p>'],
    ],
    'Riddle of the week': [
        [
            'Who carries a house that is not his own?',
            '<p>He moves whenever he has grown. Answer first, and you see what the others think.</p>',
            [
                ['', '<p>The hermit crab!</p>'],
                ['', '<p>My uncle. He lives in a caravan.</p>'],
            ],
        ],
    ],
    'One talk about the pier': [
        ['One talk about the pier', '<p>It will be mended in spring. What should be better then?</p>', [['', '<p>A bench.</p>']]],
    ],
    'School news': [['The library opens on Saturdays', '<p>From ten to two, beginning next week.</p>']],
    Announcements: [['Welcome!', '<p>Have a look around. Questions are welcome at any time.</p>']],
};

export const part: Part = {
    school(school) {
        const course = school.course('SHORE').in('Looking after it');
        // These four differ in what they restrict. The last one was cut off an hour ago, so
        // students can no longer write in it while teachers still can.
        course
            .add('forum', 'Ten years of questions', { settings: { filling: 2000 }, completion: CompletionTracking.none })
            .add('forum', 'Riddle of the week', { settings: { type: 'qanda' }, completion: CompletionTracking.none })
            .add('forum', 'One talk about the pier', { settings: { type: 'single' }, completion: CompletionTracking.none })
            .add('forum', 'Plans for the summer', {
                settings: { duedate: now() - day, cutoffdate: now() - hour, maxattachments: 0 },
                completion: CompletionTracking.none,
            });
        // For five hundred.
        school
            .course('ESSAYS')
            .in('In between')
            .add('forum', 'What are you writing about?', { settings: { filling: 300 } });
    },
};

/**
 * Maps module ids to discussions. A forum is missing here until discussionsOf has run for it, and
 * get_forums_by_courses uses that to tell whether a large one has been made up.
 */
const forumsOf = (site: SiteState) => site.store('mod_forum', () => new Map<number, Discussion[]>());

/**
 * The given values are spread last, so a caller can override the defaults, as a private reply does
 * with isPrivate.
 */
const newPost = (site: SiteState, post: Omit<Post, 'id' | 'readBy' | 'isPrivate'> & Partial<Post>): Post => ({
    id: site.newId(),
    isPrivate: false,
    readBy: new Set([post.user]),
    ...post,
});

/** The discussions of a forum, made up when somebody first looks. */
function discussionsOf(site: SiteState, module: Module): Discussion[] {
    const forums = forumsOf(site);
    // Without this early return each call would make up new discussions with new ids, and would
    // lose what people have written.
    const known = forums.get(module.id);
    if (known) {
        return known;
    }

    const members = site.membersOf(module.course);
    const teachers = members.filter(({ role }) => role === 'teacher').map(({ user }) => user);
    // All members, teachers included, so in a general forum a teacher may begin or answer
    // discussions as well.
    const people = members.map(({ user }) => user);
    const { type = 'general' } = settingsOf(module);
    const course = site.courses.get(module.course)!;
    const discussions: Discussion[] = [];
    // The empty array is stored first and filled afterwards. It is the same array that later calls
    // push to and splice from, so it must not be replaced by a copy.
    forums.set(module.id, discussions);
    let count = 0;
    // Announcements come from the first teacher throughout; in other special types only the
    // opening post does. Everything else steps through the members by sevens: with ten of them the
    // indexes are 7, 4, 1, 8. Without members the remainder is NaN, the lookup gives undefined,
    // and user 3 steps in.
    const pick = (isFirst: boolean) =>
        type === 'news' || (isFirst && type !== 'general') ? (teachers[0] ?? 3) : (people[(7 * ++count) % people.length] ?? 3);

    const addThread = ([subject, message, answers = []]: Thread, parent: Post | undefined, posts: Post[], start: number) => {
        // An opening post needs a subject of its own, since posts is still empty then and there is
        // no first post to borrow one from.
        const title = subject || `Re: ${posts[0].subject}`;
        // Posts follow each other by an hour in the order in which they are added, so an answer is
        // later than the post it belongs to. The fourth post comes three hours after the start.
        const created = start + posts.length * hour;
        const post = newPost(site, { parent: parent?.id ?? 0, user: pick(!parent), created, subject: title, message });
        // The post is not in the list yet, so this holds for the first two of a discussion.
        // Members have read those, while later ones remain unread for everyone but their authors.
        if (posts.length < 2) {
            people.forEach((id) => post.readBy.add(id));
        }
        // Has to come before the answers are added: they take their time from the length of the
        // list and their title from its first post.
        posts.push(post);
        answers.forEach((answer) => addThread(answer, post, posts, start));
    };
    const add = (thread: Thread, start: number) => {
        const posts: Post[] = [];
        addThread(thread, undefined, posts, start);
        // Deals the discussions out to the groups in turn: with three groups the fourth discussion
        // goes to the first group again. In a course without groups the index is NaN, which leads
        // to all participants.
        const group = module.groupmode === GroupMode.none ? undefined : course.groups[discussions.length % course.groups.length];
        discussions.push({
            id: site.newId(),
            group: group?.id ?? ALL_PARTICIPANTS,
            pinned: false,
            locked: false,
            starredBy: new Set(),
            posts,
        });
    };

    // The first thread began two days ago, the next one three, and so on, so their order in the
    // table is newest first.
    (threads[module.name] ?? []).forEach((thread, index) => add(thread, now() - (index + 2) * day));
    const { filling = 0 } = settingsOf(module);
    for (let index = 0; index < filling; index++) {
        // The first question gets 999 answers, the others index % 4, thus none to three. The empty
        // list that ends each answer is needed, because the nesting below pushes into it.
        const answers = Array.from({ length: index ? index % 4 : 999 }, (_, place): Thread => [
            '',
            `<p>Answer ${place + 1}: the tide brings it, and the next one takes it away again. Look below the line of weed, where the stones stay wet.</p>`,
            [],
        ]);
        // Long talks branch: every third answer is one to the answer before.
        const nested = answers.reduce<Thread[]>((above, answer, place) => {
            // Places 0, 3, 6 and so on stay at the top, and the two after each go beneath it, so
            // 999 answers become 333 branches of three. Place 0 is at the top in any case, so
            // there is a branch to push to when place 1 comes.
            if (place % 3 && above.length) {
                above.at(-1)![2]!.push(answer);
            } else {
                above.push(answer);
            }

            return above;
        }, []);
        // Starts 50 days back to leave room for the longest talk: its last answer comes 999 hours
        // after the start, about 41 days, and so still lies in the past. Each further question is
        // a day older.
        add(
            [`Question ${index + 1}: what is this?`, `<p>I found it on day ${index + 1}.</p>`, nested],
            now() - (index + 50) * day,
        );
    }

    return discussions;
}

/**
 * Teachers get all groups of the course, others those they belong to. The order is that of the
 * course, which decides the default group of a new discussion.
 */
const groupsOf = (call: Call, module: Module): number[] => {
    const { groups } = call.site.courses.get(module.course)!;

    return groups
        .filter((group) => call.site.teaches(call.user, module.course) || group.members.has(call.user.id))
        .map(({ id }) => id);
};

/**
 * Only separate groups shut readers out. With visible groups everybody reads the discussions of
 * the others, though students still begin new ones only in their own.
 */
const canRead = (call: Call, module: Module, { group }: Discussion): boolean =>
    group === ALL_PARTICIPANTS || module.groupmode !== GroupMode.separate || groupsOf(call, module).includes(group);

function seenBy(call: Call, module: Module, { posts }: Discussion): Post[] {
    if (call.site.teaches(call.user, module.course)) {
        // This is the stored array itself, not a copy. Callers must not sort or change it in
        // place.
        return posts;
    }
    // Whoever has not answered a question yet does not see what others answered.
    const hasAnswered = settingsOf(module).type !== 'qanda' || posts.some(({ parent, user }) => parent && user === call.user.id);

    // The opening post has no parent and therefore passes, so the result is not empty and
    // discussionRecord can subtract one for the number of replies. One's own posts pass too, even
    // private ones.
    return posts.filter(
        (post) =>
            post.user === call.user.id ||
            !post.parent ||
            (hasAnswered && (!post.isPrivate || posts.find(({ id }) => id === post.parent)?.user === call.user.id)),
    );
}

const isUnread = (call: Call, post: Post): boolean => !post.readBy.has(call.user.id);
/**
 * Needs at least one post, since Math.max of nothing is -Infinity. That holds because deleting the
 * opening post removes the whole discussion.
 */
const lastTime = ({ posts }: Discussion): number => Math.max(...posts.map(({ created }) => created));

/** What teachers announce is not discussed. */
const canReply = (call: Call, module: Module, { locked }: Discussion): boolean =>
    call.site.teaches(call.user, module.course) || (!locked && settingsOf(module).type !== 'news' && !isCutOff(call, module));

/**
 * A cut-off date equal to the present moment already counts as passed. Teachers are exempt.
 */
const isCutOff = (call: Call, module: Module): boolean => {
    const { cutoffdate = 0 } = settingsOf(module);

    return cutoffdate > 0 && cutoffdate <= now() && !call.site.teaches(call.user, module.course);
};

/** Whether the user may begin a discussion in a group; without one, in some group. */
function canStart(call: Call, module: Module, group?: number): boolean {
    const { type } = settingsOf(module);
    // Stands before the check for teachers because a forum with a single discussion takes no
    // second one from them either.
    if (type === 'single') {
        return false;
    }
    if (call.site.teaches(call.user, module.course)) {
        return true;
    }
    if (type === 'news' || isCutOff(call, module)) {
        return false;
    }
    // Without groups the group argument has no meaning, so it is not looked at.
    if (module.groupmode === GroupMode.none) {
        return true;
    }

    // Passing ALL_PARTICIPANTS asks for a group of that number, not for any group, and so students
    // get no permission to write to everybody in a forum with groups.
    return group === undefined ? groupsOf(call, module).length > 0 : groupsOf(call, module).includes(group);
}

/**
 * Searches the forums that have been made up so far. That suffices, since ids of discussions and
 * posts come into being only when a forum is made up or written to.
 */
function findDiscussion(call: Call, test: (discussion: Discussion) => boolean): { module: Module; discussion: Discussion } {
    for (const [moduleId, discussions] of forumsOf(call.site)) {
        const discussion = discussions.find(test);
        if (discussion) {
            const module = call.module(moduleId);
            // Done here once, so that callers which look up a discussion or a post need not repeat
            // the check for separate groups. What they may do with it remains for them to check.
            if (!canRead(call, module, discussion)) {
                throw new SiteError(
                    'noviewdiscussionspermission',
                    'You do not have the permission to view discussions in this forum',
                );
            }

            return { module, discussion };
        }
    }
    throw notFound('forum_discussions');
}

const withPost = (call: Call, postId: number) => {
    const found = findDiscussion(call, ({ posts }) => posts.some(({ id }) => id === postId));

    // The second search cannot fail: the discussion was picked for containing this very post.
    return { ...found, post: found.discussion.posts.find(({ id }) => id === postId)! };
};

/**
 * The path has to match the one under which takeFiles stores attachments. The area is either
 * attachment or post, the latter for files within the text.
 */
const filesOf = (call: Call, module: Module, area: string, post: Post) =>
    call.site.filesIn(`${context.module(module.id)}/mod_forum/${area}/${post.id}`).map((file) => call.file(file));

/** Answers a plain list, as the oldest functions do. */
export const mod_forum_get_forums_by_courses = fn({ courseids: optional(list(int), []) }, (call, { courseids }) =>
    activitiesOf(call, 'forum', courseids).map((module) => {
        // The course module id goes out under the name cmid here, so it is taken out of the common
        // values.
        const { coursemodule, ...values } = activityRecord(call, module);
        const settings = settingsOf(module);
        // A large one is made up when it is opened.
        const isMade = !settings.filling || forumsOf(call.site).has(module.id);
        // A large forum that nobody has opened reports its filling as the number of discussions
        // and no unread posts. Once it is made up, both numbers count only what this user can
        // read.
        const discussions = isMade ? discussionsOf(call.site, module).filter((entry) => canRead(call, module, entry)) : [];

        return {
            ...values,
            cmid: coursemodule,
            type: settings.type ?? 'general',
            duedate: settings.duedate ?? 0,
            cutoffdate: settings.cutoffdate ?? 0,
            assessed: settings.assessed ?? 0,
            scale: settings.scale ?? 0,
            maxbytes: 512_000,
            maxattachments: settings.maxattachments ?? 9,
            forcesubscribe: 0,
            trackingtype: 1,
            timemodified: module.timemodified,
            numdiscussions: isMade ? discussions.length : settings.filling,
            cancreatediscussions: canStart(call, module),
            lockdiscussionafter: 0,
            istracked: !settings.untracked,
            unreadpostscount: discussions.flatMap((entry) => seenBy(call, module, entry)).filter((post) => isUnread(call, post))
                .length,
        };
    }),
);

export const mod_forum_view_forum = fn({ forumid: int }, (call, { forumid }) => viewActivity(call, 'forum', forumid));

/**
 * Asks canStart without a group, so for a student in a forum with groups the answer is whether
 * they belong to at least one.
 */
export const mod_forum_get_forum_access_information = fn({ forumid: int }, (call, { forumid }) => {
    const module = call.instance('forum', forumid);
    const teaches = call.site.teaches(call.user, module.course);

    return {
        canaddinstance: teaches,
        canviewdiscussion: true,
        canstartdiscussion: canStart(call, module),
        canreplypost: true,
        canpostprivatereply: teaches,
        candeleteanypost: teaches,
        canpindiscussions: teaches,
        cancanoverridecutoff: teaches,
        warnings: [],
    };
});

/**
 * A groupid of 0 is turned into undefined and thus means some group, just as leaving it out does.
 * For -1 in a forum with groups, only teaching counts.
 */
export const mod_forum_can_add_discussion = fn({ forumid: int, groupid: optional(int) }, (call, { forumid, groupid }) => {
    const module = call.instance('forum', forumid);
    const teaches = call.site.teaches(call.user, module.course);

    return {
        status:
            groupid === ALL_PARTICIPANTS && module.groupmode !== GroupMode.none
                ? teaches
                : canStart(call, module, groupid || undefined),
        canpindiscussions: teaches,
        cancreateattachment: (settingsOf(module).maxattachments ?? 9) > 0,
        warnings: [],
    };
});

/**
 * The keys are the numbers that callers send as sortorder. Odd ones run downwards, from the newest
 * or the longest, and the even one after each is its reverse.
 */
const orders: Record<number, (one: Discussion, other: Discussion) => number> = {
    1: (one, other) => lastTime(other) - lastTime(one),
    2: (one, other) => lastTime(one) - lastTime(other),
    3: (one, other) => other.posts[0].created - one.posts[0].created,
    4: (one, other) => one.posts[0].created - other.posts[0].created,
    5: (one, other) => other.posts.length - one.posts.length,
    6: (one, other) => one.posts.length - other.posts.length,
};

function discussionRecord(call: Call, module: Module, discussion: Discussion): Record<string, unknown> {
    // The id in the answer is that of this opening post; the id of the discussion itself goes out
    // as discussion.
    const [first] = discussion.posts;
    const seen = seenBy(call, module, discussion);
    // Looks only at posts that the user can see, so a student who has not answered a question yet
    // gets the opening post as the latest one. Of two posts with the same time the earlier in the
    // list stays.
    const last = seen.reduce((latest, post) => (post.created > latest.created ? post : latest), first);
    const teaches = call.site.teaches(call.user, module.course);
    // Authors must still be among the users of the site: the lookup has no fallback for one who is
    // missing.
    const nameOf = (id: number) => fullName(call.site.users.get(id)!);
    const pictureOf = (id: number) => call.userPicture(call.site.users.get(id)!);

    return {
        id: first.id,
        name: first.subject,
        groupid: discussion.group,
        timemodified: last.created,
        usermodified: last.user,
        timestart: 0,
        timeend: 0,
        discussion: discussion.id,
        parent: 0,
        userid: first.user,
        created: first.created,
        modified: first.created,
        mailed: 0,
        subject: first.subject,
        message: call.text(first.message, `${context.module(module.id)}/mod_forum/post/${first.id}`),
        messageformat: 1,
        messagetrust: 0,
        attachment: filesOf(call, module, 'attachment', first).length > 0,
        attachments: filesOf(call, module, 'attachment', first),
        totalscore: 0,
        mailnow: 0,
        userfullname: nameOf(first.user),
        usermodifiedfullname: nameOf(last.user),
        userpictureurl: pictureOf(first.user),
        usermodifiedpictureurl: pictureOf(last.user),
        numreplies: seen.length - 1,
        numunread: seen.filter((post) => isUnread(call, post)).length,
        pinned: discussion.pinned,
        locked: discussion.locked,
        starred: discussion.starredBy.has(call.user.id),
        canreply: canReply(call, module, discussion),
        canlock: teaches,
        canfavourite: true,
    };
}

const page = { forumid: int, page: optional(int, 0), perpage: optional(int, 0) };

function listDiscussions(call: Call, forumid: number, order: number, from: number, count: number): unknown {
    const module = call.instance('forum', forumid);
    const all = discussionsOf(call.site, module).filter((discussion) => canRead(call, module, discussion));
    // Pinned discussions come first: a pinned one against one that is not gives 1 or -1. Two of
    // the same kind give 0, and only then does the chosen order decide.
    const sorted = [...all].sort((one, other) => Number(other.pinned) - Number(one.pinned) || orders[order](one, other));
    // Pages count from 0, so page 1 with 10 on a page takes entries 10 to 19. A count of 0 returns
    // everything, and a page beyond the end is empty.
    const shown = count ? sorted.slice(from * count, (from + 1) * count) : sorted;

    return { discussions: shown.map((discussion) => discussionRecord(call, module, discussion)), warnings: [] };
}

/**
 * An unknown sortorder falls back to 1, since the sort would otherwise call a function that does
 * not exist. Negative pages become the first page.
 */
export const mod_forum_get_forum_discussions = fn(
    { ...page, sortorder: optional(int, 1), groupid: optional(int, 0) },
    (call, { forumid, sortorder, page, perpage }) =>
        listDiscussions(call, forumid, orders[sortorder] ? sortorder : 1, Math.max(page, 0), perpage),
);

/**
 * Uses order 1, the latest post first, which is also what the default values of the sort
 * parameters describe.
 */
export const mod_forum_get_forum_discussions_paginated = fn(
    { ...page, sortby: optional(text, 'timemodified'), sortdirection: optional(text, 'DESC') },
    (call, { forumid, page, perpage }) => listDiscussions(call, forumid, 1, Math.max(page, 0), perpage),
);

/**
 * Authors have half an hour from the time of writing: after 29 minutes a post can be changed,
 * after exactly 30 it cannot. Teachers have no limit.
 */
const canChange = (call: Call, module: Module, post: Post): boolean =>
    call.site.teaches(call.user, module.course) || (post.user === call.user.id && post.created > now() - hour / 2);

function postRecord(call: Call, module: Module, discussion: Discussion, post: Post): Record<string, unknown> {
    const author: User = call.site.users.get(post.user)!;
    const { groups } = call.site.courses.get(module.course)!;
    // Serves for editing and deleting alike, but deleting is offered on a further condition: the
    // post either opens the discussion or has no answers yet.
    const mayChange = canChange(call, module, post);

    // A subject that begins with Re: is not given a second one for the reply. For the word count,
    // tags become spaces, so words on either side of a paragraph break are counted separately.
    return {
        id: post.id,
        subject: post.subject,
        replysubject: post.subject.startsWith('Re: ') ? post.subject : `Re: ${post.subject}`,
        message: call.text(post.message, `${context.module(module.id)}/mod_forum/post/${post.id}`),
        messageformat: 1,
        author: {
            id: author.id,
            fullname: fullName(author),
            isdeleted: false,
            groups: groups
                .filter((group) => group.members.has(author.id))
                .map(({ id, name }) => ({ id, name, urls: { image: null } })),
            urls: { profile: `${call.url}/user/view.php?id=${author.id}`, profileimage: call.userPicture(author) },
        },
        discussionid: discussion.id,
        hasparent: post.parent > 0,
        parentid: post.parent || null,
        timecreated: post.created,
        timemodified: post.created,
        unread: isUnread(call, post),
        isdeleted: false,
        isprivatereply: post.isPrivate,
        haswordcount: true,
        wordcount: post.message
            .replace(/<[^>]+>/g, ' ')
            .split(/\s+/)
            .filter(Boolean).length,
        charcount: null,
        capabilities: {
            view: true,
            edit: mayChange,
            delete: mayChange && (post.parent === 0 || !discussion.posts.some(({ parent }) => parent === post.id)),
            split: false,
            reply: canReply(call, module, discussion) && !post.isPrivate,
            selfenrol: false,
            export: false,
            controlreadstatus: false,
            canreplyprivately: call.site.teaches(call.user, module.course),
        },
        attachments: filesOf(call, module, 'attachment', post),
        messageinlinefiles: filesOf(call, module, 'post', post),
        tags: [],
    };
}

/** How older sites describe a post. */
function oldPostRecord(call: Call, module: Module, discussion: Discussion, post: Post): Record<string, unknown> {
    const author = call.site.users.get(post.user)!;
    // Builds the newer record and keeps the six fields that both forms share, so that texts and
    // files are prepared in one place. The rest is laid out flat, with the author as separate
    // fields.
    const { id, subject, message, attachments, messageinlinefiles, tags } = postRecord(call, module, discussion, post);

    return {
        ...{ id, subject, message, attachments, messageinlinefiles, tags },
        discussion: discussion.id,
        parent: post.parent,
        userid: author.id,
        userfullname: fullName(author),
        userpictureurl: call.userPicture(author),
        created: post.created,
        modified: post.created,
        canreply: canReply(call, module, discussion),
        postread: !isUnread(call, post),
        isprivatereply: post.isPrivate,
    };
}

const postsOrder = { discussionid: int, sortby: optional(text, 'created'), sortdirection: optional(text, 'DESC') };

/** Reading the posts marks them as read from then on. */
function listPosts(call: Call, discussionid: number, describe: typeof postRecord) {
    const { module, discussion } = findDiscussion(call, ({ id }) => id === discussionid);
    // Sorts a copy, newest first. Sorting in place would reorder the stored discussion for
    // teachers, because seenBy hands them its own array, and the opening post would lose its place
    // at index 0.
    const seen = seenBy(call, module, discussion).toSorted((one, other) => other.created - one.created);
    // Has to run before the posts are marked: the records read readBy, so the other way round each
    // post would go out as read already.
    const posts = seen.map((post) => describe(call, module, discussion, post));
    // Marks only what was shown. Answers that a question forum still holds back stay unread.
    seen.forEach((post) => post.readBy.add(call.user.id));

    return { module, posts, ratinginfo: ratingInfo(call, module, 'mod_forum', 'post', seen), warnings: [] };
}

export const mod_forum_get_discussion_posts = fn(postsOrder, (call, { discussionid }) => {
    // The module is there for the wrapper alone; its ids go out in its stead.
    const { module, ...answer } = listPosts(call, discussionid, postRecord);

    return { ...answer, forumid: module.instance, courseid: module.course };
});

export const mod_forum_get_forum_discussion_posts = fn(postsOrder, (call, { discussionid }) => {
    const { posts, ratinginfo, warnings } = listPosts(call, discussionid, oldPostRecord);

    return { posts, ratinginfo, warnings };
});

/**
 * Returns one post without marking it as read, unlike the functions that list a discussion.
 */
export const mod_forum_get_discussion_post = fn({ postid: int }, (call, { postid }) => {
    const { module, discussion, post } = withPost(call, postid);

    return { post: postRecord(call, module, discussion, post), warnings: [] };
});

const options = optional(list(record({ name: text, value: text })), []);
/**
 * If a name is given twice, the later value wins.
 */
const readOptions = (given: { name: string; value: string }[]) => new Map(given.map(({ name, value }) => [name, value]));
const isSet = (value: string | undefined) => value === '1' || value === 'true';

/**
 * Moves the files of a draft to a post. The post needs its id by then, because the path contains
 * it.
 */
function takeFiles(call: Call, module: Module, post: Post, draftId: string | undefined): void {
    // No draft means that the attachments are not touched. An update that does not mention files
    // therefore leaves them as they are.
    if (draftId === undefined) {
        return;
    }
    // What is too much is left out without a word.
    call.draftFiles(Number(draftId))
        .slice(settingsOf(module).maxattachments ?? 9)
        .forEach((file) => call.site.removeFile(file));
    // Comes after the surplus is removed, so that only the permitted number is moved. With a limit
    // of 0 the slice above covers the whole draft.
    call.takeDraft(Number(draftId), `${context.module(module.id)}/mod_forum/attachment/${post.id}`);
}

function complete(call: Call, module: Module): void {
    completeActivity(call, module);
    call.noteUpdate(module, 'discussions');
}

export const mod_forum_add_discussion = fn(
    { forumid: int, subject: text, message: text, groupid: optional(int, 0), options },
    (call, { forumid, subject, message, groupid, options: given }) => {
        const module = call.instance('forum', forumid);
        const values = readOptions(given);
        // In a forum with groups the given group counts; 0 means the first one the user has, and
        // somebody without a group ends up with all participants. Without groups it is all
        // participants whatever was sent.
        const own =
            module.groupmode === GroupMode.none ? ALL_PARTICIPANTS : groupid || (groupsOf(call, module)[0] ?? ALL_PARTICIPANTS);
        const isForAll = own === ALL_PARTICIPANTS && module.groupmode !== GroupMode.none;
        // All checks stand before the first change, so a refused call leaves neither a post nor
        // moved files behind. Students without a group arrive here with -1 and are turned away if
        // the forum has groups.
        if (!canStart(call, module, isForAll ? ALL_PARTICIPANTS : own)) {
            throw new SiteError('cannotcreatediscussion', 'Could not create new discussion');
        }
        // The trimming is only for this test; the texts are stored with the spaces they came with.
        if (!subject.trim() || !message.trim()) {
            throw new SiteError('emptymessage', 'Something was wrong with your post. Perhaps you left it blank.');
        }
        const post = newPost(call.site, { parent: 0, user: call.user.id, created: now(), subject, message });
        takeFiles(call, module, post, values.get('attachmentsid'));
        const id = call.site.newId();
        // Going through discussionsOf makes up the forum first if nobody has opened it, so the new
        // discussion joins the filling instead of replacing it. A wish to pin is ignored without
        // an error unless the user teaches.
        discussionsOf(call.site, module).push({
            id,
            group: own,
            pinned: isSet(values.get('discussionpinned')) && call.site.teaches(call.user, module.course),
            locked: false,
            starredBy: new Set(),
            posts: [post],
        });
        complete(call, module);

        return { discussionid: id, warnings: [] };
    },
);

export const mod_forum_add_discussion_post = fn(
    { postid: int, subject: text, message: text, options },
    (call, { postid, subject, message, options: given }) => {
        const { module, discussion, post: parent } = withPost(call, postid);
        const values = readOptions(given);
        const teaches = call.site.teaches(call.user, module.course);
        // A locked discussion is one of several reasons for this refusal: announcements and a
        // passed cut-off date lead here too. Teachers pass in any of these cases.
        if (!canReply(call, module, discussion)) {
            throw new SiteError('discussionlocked', 'This discussion has been locked so you can no longer reply to it.');
        }
        // When somebody who does not teach asks for a private reply, it is not refused but becomes
        // an ordinary one.
        const post = newPost(call.site, {
            parent: parent.id,
            user: call.user.id,
            created: now(),
            subject,
            message,
            isPrivate: isSet(values.get('private')) && teaches,
        });
        takeFiles(call, module, post, values.get('attachmentsid'));
        // Appending keeps the opening post at index 0. In a question forum it is also what lets
        // the author see the other answers from now on.
        discussion.posts.push(post);
        complete(call, module);

        return { postid: post.id, warnings: [], post: postRecord(call, module, discussion, post), messages: [] };
    },
);

export const mod_forum_update_discussion_post = fn(
    { postid: int, subject: optional(text, ''), message: optional(text, ''), options },
    (call, { postid, subject, message, options: given }) => {
        const { module, post } = withPost(call, postid);
        if (!canChange(call, module, post)) {
            throw new SiteError('cannotupdatepost', 'You can not update this post');
        }
        takeFiles(call, module, post, readOptions(given).get('attachmentsid'));
        // Changes the stored object in place. An empty subject or message keeps the old one, and
        // the creation time stays, so an edit does not extend the half hour for changes.
        Object.assign(post, { subject: subject || post.subject, message: message || post.message });

        return { status: true, warnings: [] };
    },
);

export const mod_forum_delete_post = fn({ postid: int }, (call, { postid }) => {
    const { module, discussion, post } = withPost(call, postid);
    if (!canChange(call, module, post)) {
        throw new SiteError('cannotdeletepost', 'You can not delete this post!');
    }
    // The forum is known by now, since the post was found in it, so this is the stored array and
    // splicing it takes effect.
    const discussions = discussionsOf(call.site, module);
    if (post.parent) {
        discussion.posts.splice(discussion.posts.indexOf(post), 1);
    } else {
        // Without its opening post a discussion would have no title or author, so it goes as a
        // whole, with all its answers.
        discussions.splice(discussions.indexOf(discussion), 1);
    }

    return { status: true, warnings: [] };
});

/**
 * Guards locking and pinning. It has to be called before the change, as it stops the caller by
 * throwing.
 */
function teach(call: Call, module: Module): void {
    if (!call.site.teaches(call.user, module.course)) {
        throw new SiteError('nopermissions', 'Sorry, but you do not currently have permissions to do that.');
    }
}

/** Here 0 locks and 1 opens, the other way round from the other two. */
export const mod_forum_set_lock_state = fn(
    { forumid: int, discussionid: int, targetstate: int },
    (call, { discussionid, targetstate }) => {
        const { module, discussion } = findDiscussion(call, ({ id }) => id === discussionid);
        teach(call, module);
        discussion.locked = targetstate === 0;

        // The time of locking is not stored: it is the moment of this call, or 0 when the
        // discussion was opened.
        return { id: discussion.id, locked: discussion.locked, times: { locked: discussion.locked ? now() : 0 } };
    },
);

export const mod_forum_set_pin_state = fn({ discussionid: int, targetstate: int }, (call, { discussionid, targetstate }) => {
    const { module, discussion } = findDiscussion(call, ({ id }) => id === discussionid);
    teach(call, module);
    // Any number other than 1 unpins.
    discussion.pinned = targetstate === 1;

    return { id: discussion.id, pinned: discussion.pinned };
});

export const mod_forum_toggle_favourite_state = fn(
    { discussionid: int, targetstate: bool },
    (call, { discussionid, targetstate }) => {
        // Whoever may read a discussion may star it. The star belongs to the calling user alone,
        // and setting or removing it twice changes nothing more.
        const { discussion } = findDiscussion(call, ({ id }) => id === discussionid);
        if (targetstate) {
            discussion.starredBy.add(call.user.id);
        } else {
            discussion.starredBy.delete(call.user.id);
        }

        return { id: discussion.id, userstate: { favourited: targetstate } };
    },
);
