import { ChangeDetectionStrategy, Component, computed, inject, input, output } from '@angular/core';
import { IonBadge } from '@ionic/angular/ion-badge';
import { TranslatePipe, TranslateService } from '@ngx-translate/core';
import { arrowUndoOutline, ellipsisVertical } from 'ionicons/icons';

import { CoreFilesComponent } from '@components/files/files';
import { CoreIconComponent } from '@components/icon/icon';
import { CoreRowIconDirective } from '@components/icon/row-icon';
import { CoreRefusedWorkComponent } from '@components/refused-work/refused-work';
import { CoreUserAvatarComponent } from '@components/user-avatar/user-avatar';
import { CoreRatingAggregateComponent } from '@core/rating/components/aggregate/aggregate';
import { CoreRatingRateComponent } from '@core/rating/components/rate/rate';
import type { CoreRatingInfo } from '@core/rating/providers/records';
import { CoreTagListComponent } from '@core/tag/components/list/list';
import { CoreTagProvider } from '@core/tag/providers/tag';
import { CoreFormatTextDirective } from '@directives/format-text';
import { CoreNamePipe } from '@pipes/name';
import { CoreTimeAgoPipe } from '@pipes/time-ago';
import { CoreUnsentPipe } from '@pipes/unsent';

import { AddonModForumProvider } from '../../providers/forum';
import { AddonModForumData, AddonModForumPost } from '../../providers/records';

/** One post of a discussion. What its buttons do is up to the page. */
@Component({
    selector: 'addon-mod-forum-post',
    templateUrl: './post.html',
    styleUrl: './post.scss',
    changeDetection: ChangeDetectionStrategy.OnPush,
    imports: [
        CoreFilesComponent,
        CoreFormatTextDirective,
        CoreIconComponent,
        CoreNamePipe,
        CoreRatingAggregateComponent,
        CoreRatingRateComponent,
        CoreRefusedWorkComponent,
        CoreRowIconDirective,
        CoreTagListComponent,
        CoreTimeAgoPipe,
        CoreUnsentPipe,
        CoreUserAvatarComponent,
        IonBadge,
        TranslatePipe,
    ],
    host: { '[class.addon-mod-forum-first]': '!post().parentid', '[id]': "'addon-mod-forum-post-' + post().id" },
})
export class AddonModForumPostComponent {
    readonly post = input.required<AddonModForumPost>();
    readonly forum = input.required<AddonModForumData>();
    readonly courseId = input.required<number>();
    /** Of the post that this one answers. */
    readonly parentSubject = input<string>();
    readonly canReply = input(true);
    /** Who wrote what this answers. To the eye, its place says so. */
    readonly answered = input<string>();
    readonly ratingInfo = input<CoreRatingInfo>();

    readonly replyWanted = output<void>();
    readonly menuWanted = output<Event>();

    protected readonly menuIcon = ellipsisVertical;
    protected readonly replyIcon = arrowUndoOutline;
    protected readonly component = AddonModForumProvider.COMPONENT;
    protected readonly isWaiting = computed(() => this.post().id < 0);
    /** Most people may neither rate a post nor see how it is rated, and a thousand posts owe their speed to that. */
    protected readonly rating = computed(() =>
        this.forum().assessed && !this.isWaiting()
            ? this.ratingInfo()?.ratings?.find(({ itemid }) => Number(itemid) === Number(this.post().id))
            : undefined,
    );
    protected readonly groups = computed(() => (this.post().author.groups ?? []).map(({ name }) => name).join(', '));
    protected readonly author = computed(() => {
        const { id, fullname = '', urls } = this.post().author;

        return { id, fullname, profileimageurl: urls?.profileimage };
    });
    /** Most answers only repeat the subject. */
    protected readonly showSubject = computed(() => {
        const [subject, parent] = [this.post().subject, this.parentSubject()];
        const re: string = this.translate.instant('addon.mod_forum.re');

        return parent === undefined || ![parent, `Re: ${parent}`, `${re} ${parent}`].includes(subject);
    });

    private readonly translate = inject(TranslateService);
    protected readonly hasTags = inject(CoreTagProvider).areTagsAvailableInSite();
}
