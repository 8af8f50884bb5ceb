import { listPosts, nestPosts } from './post-tree';
import { AddonModForumPost } from './records';

const post = (id: number, parentid = 0): AddonModForumPost => ({
    id,
    parentid,
    discussionid: 1,
    author: {},
    timecreated: id,
    subject: `Subject ${id}`,
    message: '',
    capabilities: {},
});
const ids = (posts: { post: AddonModForumPost; depth: number }[]) => posts.map(({ post: { id }, depth }) => `${id}/${depth}`);

describe('The posts of a discussion', () => {
    it.each<[string, AddonModForumPost[], string[]]>([
        ['stand below what they answer', [post(1), post(2, 1), post(3, 1), post(4, 2)], ['1/0', '2/0', '4/1', '3/0']],
        ['are there if what they answer is not', [post(1), post(3, 99)], ['1/0', '3/0']],
        ['are there if the user may not see the first', [post(3, 99), post(4, 3)], ['3/0', '4/0']],
        ['are none', [], []],
    ])('%s', (_, posts, expected) => expect(ids(nestPosts(posts))).toEqual(expected));

    it('are nested however deep people answer each other, and moved in only so far', () => {
        const posts = Array.from({ length: 20_000 }, (_, index) => post(index + 1, index));
        const placed = nestPosts(posts);
        expect([placed.length, Math.max(...placed.map(({ depth }) => depth))]).toEqual([20_000, 4]);
    });

    it('keep the first at the top of a list, whatever its order', () => {
        expect(ids(listPosts([post(3, 1), post(2, 1), post(1)]))).toEqual(['1/0', '3/0', '2/0']);
    });
});
