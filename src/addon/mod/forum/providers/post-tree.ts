import { AddonModForumPost } from './records';

/** A post in its place in a discussion. */
export interface AddonModForumPlacedPost {
    post: AddonModForumPost;
    /** How far it is moved in: 0 for the first post and those that answer it. */
    depth: number;
    parentSubject?: string;
}

/** Answers below answers are not moved in any further: on a phone there would be no room for their words. */
const DEEPEST = 4;

/** Puts each post below the one that it answers, in the order given. What answers a post that is missing stands below the first. */
export function nestPosts(posts: readonly AddonModForumPost[]): AddonModForumPlacedPost[] {
    const byId = new Map(posts.map((post) => [Number(post.id), post]));
    const first = posts.find(({ parentid }) => !parentid) ?? posts[0];
    const answers = new Map<AddonModForumPost, AddonModForumPost[]>();
    for (const post of posts) {
        if (post !== first) {
            const parent = byId.get(Number(post.parentid)) ?? first;
            const siblings = answers.get(parent);
            if (siblings) {
                siblings.push(post);
            } else {
                answers.set(parent, [post]);
            }
        }
    }

    const placed: AddonModForumPlacedPost[] = [];
    // Without recursion: nobody knows how deep people answer each other.
    const open = first ? [{ post: first, depth: 0, parentSubject: undefined as string | undefined }] : [];
    const seen = new Set<AddonModForumPost>();
    for (let next = open.pop(); next; next = open.pop()) {
        const { post, depth } = next;
        if (seen.has(post)) {
            continue;
        }
        seen.add(post);
        placed.push(next);
        const answerDepth = post === first ? 0 : Math.min(depth + 1, DEEPEST);
        open.push(
            ...(answers.get(post) ?? []).reverse().map((answer) => ({
                post: answer,
                depth: answerDepth,
                parentSubject: post.subject,
            })),
        );
    }

    return placed;
}

/** One after another, the first post at the top. */
export function listPosts(posts: readonly AddonModForumPost[]): AddonModForumPlacedPost[] {
    const subjects = new Map(posts.map(({ id, subject }) => [Number(id), subject]));
    const first = posts.filter(({ parentid }) => !parentid);

    return [...first, ...posts.filter(({ parentid }) => parentid)].map((post) => ({
        post,
        depth: 0,
        parentSubject: post.parentid ? (subjects.get(Number(post.parentid)) ?? '') : undefined,
    }));
}
