import { ChangeDetectionStrategy, Component, computed, inject, input, OnInit, signal } from '@angular/core';
import { IonAvatar } from '@ionic/angular/ion-avatar';
import { IonItem } from '@ionic/angular/ion-item';
import { IonToggle } from '@ionic/angular/ion-toggle';
import { TranslatePipe } from '@ngx-translate/core';

import { type CoreListPart, type CoreListPlace, CorePagedList } from '@classes/paged-list';
import { CoreContentComponent } from '@components/content/content';
import { CoreEmptyBoxComponent } from '@components/empty-box/empty-box';
import { CoreFilesComponent } from '@components/files/files';
import { CoreIconComponent } from '@components/icon/icon';
import { CoreInfiniteLoadingComponent } from '@components/infinite-loading/infinite-loading';
import { CoreUserAvatarComponent } from '@components/user-avatar/user-avatar';
import { CoreCommentsCommentsComponent } from '@core/comments/components/comments/comments';
import { CoreCommentsProvider } from '@core/comments/providers/comments';
import { CoreTagListComponent } from '@core/tag/components/list/list';
import { CoreTagProvider } from '@core/tag/providers/tag';
import { CoreUserProfile } from '@core/user/providers/records';
import { CoreUserProvider } from '@core/user/providers/user';
import { CoreFormatTextDirective } from '@directives/format-text';
import { CoreListContent } from '@navigation/list-content';
import { CoreContentScreen } from '@navigation/screen';
import { CoreFormatDatePipe } from '@pipes/format-date';
import { CoreEventsProvider } from '@providers/events';
import { CoreSitesProvider } from '@providers/sites';
import { CoreTextUtilsProvider } from '@providers/utils/text';
import { CoreUtilsProvider } from '@providers/utils/utils';

import { AddonBlogEntry, AddonBlogFilter, AddonBlogProvider } from '../../providers/blog';

/** An entry with what the app adds to it. */
export interface AddonBlogShownEntry extends AddonBlogEntry {
    /** Name of the text that says who may read it. */
    publishTranslated: string;
    contextLevel: string;
    contextInstanceId: number;
    /** Who wrote it, if that could be found out. */
    user?: CoreUserProfile;
}

const AUDIENCES: Record<string, string> = {
    draft: 'publishtonoone',
    site: 'publishtosite',
    public: 'publishtoworld',
};

const ERROR = 'addon.blog.errorloadentries';

const getId = ({ id }: AddonBlogEntry): number => id;

/** What people wrote on the site, in a course, about an activity ... */
@Component({
    selector: 'addon-blog-entries',
    templateUrl: './entries.html',
    styleUrl: './entries.scss',
    changeDetection: ChangeDetectionStrategy.OnPush,
    imports: [
        CoreCommentsCommentsComponent,
        CoreContentComponent,
        CoreEmptyBoxComponent,
        CoreFilesComponent,
        CoreFormatDatePipe,
        CoreFormatTextDirective,
        CoreIconComponent,
        CoreInfiniteLoadingComponent,
        CoreTagListComponent,
        CoreUserAvatarComponent,
        IonAvatar,
        IonItem,
        IonToggle,
        TranslatePipe,
    ],
})
export class AddonBlogEntriesComponent implements OnInit {
    readonly userId = input<number>();
    readonly courseId = input<number>();
    readonly cmId = input<number>();
    readonly entryId = input<number>();
    readonly groupId = input<number>();
    readonly tagId = input<number>();

    readonly component = AddonBlogProvider.COMPONENT;
    protected readonly content = new CoreListContent<AddonBlogShownEntry>(
        (place) => this.readPart(this.filter(), place),
        getId,
        ERROR,
        () => this.invalidate(),
    );
    /** What the user wrote, which may stand far down in the list of all. */
    private readonly own: CorePagedList<AddonBlogShownEntry> = new CorePagedList<AddonBlogShownEntry>(
        (place) => this.screen.reader.read(() => this.readPart(this.ownFilter(), place)),
        getId,
        (error) => this.screen.showLoadError(error, ERROR, true),
    );
    protected readonly onlyMyEntries = signal(false);
    protected readonly list = computed(() => (this.onlyMyEntries() ? this.own : this.content.list));
    protected readonly shownEntries = computed(() => {
        const all = this.content.list.entries();
        if (!this.onlyMyEntries()) {
            return all;
        }
        const own = [...this.own.entries(), ...all.filter(({ userid }) => userid === this.currentUserId)];

        return [...new Map(own.map((entry) => [entry.id, entry])).values()].sort((a, b) => b.created - a.created);
    });
    protected readonly showMyEntriesToggle = computed(() => !Number(this.userId()));
    protected readonly tagsEnabled = inject(CoreTagProvider).areTagsAvailableInSite();

    private readonly blog = inject(AddonBlogProvider);
    private readonly comments = inject(CoreCommentsProvider);
    private readonly events = inject(CoreEventsProvider);
    private readonly screen = new CoreContentScreen(() => this.onlyMyEntries() && this.own.load());
    private readonly sites = inject(CoreSitesProvider);
    private readonly siteId = this.sites.getCurrentSiteId();
    private readonly textUtils = inject(CoreTextUtilsProvider);
    private readonly users = inject(CoreUserProvider);
    private readonly utils = inject(CoreUtilsProvider);
    private readonly currentUserId = this.sites.getCurrentSiteUserId();
    /** Which entries the screen was opened for. */
    private readonly filter = computed((): AddonBlogFilter => {
        const ids = {
            userid: this.userId(),
            courseid: this.courseId(),
            cmid: this.cmId(),
            entryid: this.entryId(),
            groupid: this.groupId(),
            tagid: this.tagId(),
        };

        return Object.fromEntries(Object.entries(ids).filter(([, id]) => Number(id)));
    });
    private readonly ownFilter = computed((): AddonBlogFilter => ({ ...this.filter(), userid: this.currentUserId }));

    async ngOnInit(): Promise<void> {
        // They are asked for when somebody wants to see them.
        this.own.canLoadMore.set(true);
        await this.content.load();
        await this.utils.ignoreErrors(this.blog.logView(this.filter(), this.siteId));
    }

    private async readPart(filter: AddonBlogFilter, { page, from }: CoreListPlace): Promise<CoreListPart<AddonBlogShownEntry>> {
        const { entries, totalentries } = await this.blog.getEntries(filter, page, this.siteId);

        return {
            entries: await Promise.all(entries.map((entry) => this.complete(entry))),
            canLoadMore: from + entries.length < totalentries,
        };
    }

    private async invalidate(): Promise<void> {
        const filters = [this.filter(), ...(this.showMyEntriesToggle() ? [this.ownFilter()] : [])];
        await Promise.allSettled([
            ...filters.map((filter) => this.blog.invalidateEntries(filter, this.siteId)),
            ...this.shownEntries().map(({ id, userid }) =>
                this.comments.invalidateCommentsData('user', userid, 'blog', id, 'format_blog', this.siteId),
            ),
        ]);
        this.events.trigger(CoreCommentsProvider.REFRESH_COMMENTS_EVENT, { component: 'blog' }, this.siteId);
        if (this.onlyMyEntries()) {
            this.own.startOver();
            await this.utils.ignoreErrors(this.own.load());
        } else {
            this.own.reset();
            this.own.canLoadMore.set(true);
        }
    }

    private async complete(entry: AddonBlogEntry): Promise<AddonBlogShownEntry> {
        const moduleId = entry.moduleid || entry.coursemoduleid;
        const [contextLevel, contextInstanceId] = moduleId
            ? (['module', moduleId] as const)
            : entry.courseid
              ? (['course', entry.courseid] as const)
              : (['user', entry.userid] as const);

        return {
            ...entry,
            publishTranslated: AUDIENCES[entry.publishstate ?? ''] ?? 'unknownaudience',
            contextLevel,
            contextInstanceId,
            summary: this.textUtils.replacePluginfileUrls(entry.summary ?? '', entry.summaryfiles ?? []),
            user: await this.utils.ignoreErrors(this.users.getProfile(entry.userid, entry.courseid, true, this.siteId)),
        };
    }
}
