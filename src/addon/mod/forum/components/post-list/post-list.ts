import { ChangeDetectionStrategy, Component, computed, ElementRef, input, output } from '@angular/core';

import { CoreLongListComponent } from '@components/long-list/long-list';
import type { CoreRatingInfo } from '@core/rating/providers/records';

import type { AddonModForumReplyEditor } from '../../classes/reply-editor';
import type { AddonModForumPlacedPost } from '../../providers/post-tree';
import type { AddonModForumData, AddonModForumPost } from '../../providers/records';
import { AddonModForumPostComponent } from '../post/post';
import { AddonModForumWritingPlaceDirective } from '../writing/writing-place';

/** The menu of a post that somebody has asked for. */
export interface AddonModForumPostMenuRequest {
    event: Event;
    post: AddonModForumPost;
}

/**
 * The posts of a discussion, with a place for the reply among them. They stand apart from their page, which looks for that form: it
 * would look through all posts whenever some are added.
 */
@Component({
    selector: 'addon-mod-forum-post-list',
    templateUrl: './post-list.html',
    styleUrl: './post-list.scss',
    changeDetection: ChangeDetectionStrategy.OnPush,
    imports: [AddonModForumPostComponent, AddonModForumWritingPlaceDirective, CoreLongListComponent],
})
export class AddonModForumPostListComponent {
    readonly posts = input.required<AddonModForumPlacedPost[]>();
    /** Place of the post to begin at. */
    readonly start = input(0);
    readonly forum = input.required<AddonModForumData>();
    readonly ratingInfo = input<CoreRatingInfo>();
    /** Whether nobody may reply any more. */
    readonly isClosed = input(false);
    readonly replies = input.required<AddonModForumReplyEditor>();
    /** The form of the reply, and where it stands while it has no place here. */
    readonly writing = input<ElementRef<HTMLElement>>();
    readonly writingHome = input<ElementRef<HTMLElement>>();

    readonly menuWanted = output<AddonModForumPostMenuRequest>();

    protected readonly authors = computed(() => new Map(this.posts().map(({ post }) => [+post.id, post.author.fullname])));
    protected readonly trackPost = ({ post }: AddonModForumPlacedPost) => post.id;
}
