import type { CoreTagItem } from '@core/tag/providers/tag';

import { AddonModForumOldPost, AddonModForumPost, AddonModForumPostTag } from './records';

/** Gives a post of an older site the form of today's. Those that the app entered into its answers have that already. */
export function convertOldPost(post: AddonModForumOldPost | AddonModForumPost): AddonModForumPost {
    if ('author' in post) {
        return post;
    }

    return {
        id: post.id,
        discussionid: post.discussion,
        parentid: post.parent,
        hasparent: !!post.parent,
        author: {
            id: post.userid,
            fullname: post.userfullname,
            urls: { profileimage: post.userpictureurl },
            ...(post.groupname ? { groups: [{ name: post.groupname }] } : {}),
        },
        timecreated: post.created,
        subject: post.subject,
        message: post.message,
        attachments: post.attachments,
        tags: post.tags,
        capabilities: { reply: !!post.canreply },
        unread: !post.postread,
        isprivatereply: !!post.isprivatereply,
    };
}

/** Gives the tags of a post the form of all other tags. Where they belong to stands only in their address. */
export function convertTags(tags: AddonModForumPostTag[] = []): CoreTagItem[] {
    return tags.map((tag) => {
        const params = new URLSearchParams(tag.urls?.view?.split('?')[1]);
        const read = (name: string) => parseInt(params.get(name) ?? '', 10) || undefined;

        return {
            id: tag.tagid,
            taginstanceid: tag.id,
            flag: tag.flag ? 1 : 0,
            isstandard: !!tag.isstandard,
            rawname: tag.displayname,
            name: tag.displayname,
            tagcollid: read('tc'),
            taginstancecontextid: read('from'),
        } as CoreTagItem;
    });
}
