import { ChangeDetectionStrategy, Component, computed, inject, input, OnInit, signal } from '@angular/core';
import { IonAvatar } from '@ionic/angular/ion-avatar';
import { IonContent } from '@ionic/angular/ion-content';
import { IonItem } from '@ionic/angular/ion-item';
import { IonToggle } from '@ionic/angular/ion-toggle';
import { TranslatePipe } from '@ngx-translate/core';

import { CoreEmptyBoxComponent } from '@components/empty-box/empty-box';
import { CoreFilesComponent } from '@components/files/files';
import { CoreIconComponent } from '@components/icon/icon';
import { CoreInfiniteLoadingComponent } from '@components/infinite-loading/infinite-loading';
import { CoreLoadErrorComponent } from '@components/load-error/load-error';
import { CoreLoadingComponent } from '@components/loading/loading';
import { CoreRefresherComponent } from '@components/refresher/refresher';
import { CoreUserAvatarComponent } from '@components/user-avatar/user-avatar';
import { CoreCommentsCommentsComponent } from '@core/comments/components/comments/comments';
import { CoreCommentsProvider } from '@core/comments/providers/comments';
import { CoreTagListComponent } from '@core/tag/components/list/list';
import { CoreTagProvider } from '@core/tag/providers/tag';
import { CoreUserProfile } from '@core/user/providers/records';
import { CoreUserProvider } from '@core/user/providers/user';
import { CoreFormatTextDirective } from '@directives/format-text';
import { CoreScreen } from '@navigation/screen';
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

/** What people wrote on the site, in a course, about an activity ... */
@Component({
    selector: 'addon-blog-entries',
    templateUrl: './entries.html',
    styleUrl: './entries.scss',
    changeDetection: ChangeDetectionStrategy.OnPush,
    imports: [
        CoreCommentsCommentsComponent,
        CoreEmptyBoxComponent,
        CoreFilesComponent,
        CoreFormatDatePipe,
        CoreFormatTextDirective,
        CoreIconComponent,
        CoreInfiniteLoadingComponent,
        CoreLoadErrorComponent,
        CoreLoadingComponent,
        CoreRefresherComponent,
        CoreTagListComponent,
        CoreUserAvatarComponent,
        IonAvatar,
        IonContent,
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
    /** The general list and the user's own entries, together. */
    readonly entries = signal<AddonBlogShownEntry[]>([]);
    readonly onlyMyEntries = signal(false);
    readonly loaded = signal(false);
    readonly loadMoreError = signal(false);

    protected readonly shownEntries = computed(() => (this.onlyMyEntries() ? this.getOwnEntries() : this.entries()));
    protected readonly canLoadMore = computed(() =>
        this.onlyMyEntries() ? this.canLoadMoreUserEntries() : this.canLoadMoreEntries(),
    );
    protected readonly showMyEntriesToggle = computed(() => !Number(this.userId()));
    protected readonly tagsEnabled = inject(CoreTagProvider).areTagsAvailableInSite();

    private readonly blog = inject(AddonBlogProvider);
    private readonly comments = inject(CoreCommentsProvider);
    private readonly events = inject(CoreEventsProvider);
    protected readonly screen = new CoreScreen();
    private readonly sites = inject(CoreSitesProvider);
    private readonly siteId = this.sites.getCurrentSiteId();
    private readonly textUtils = inject(CoreTextUtilsProvider);
    private readonly users = inject(CoreUserProvider);
    private readonly utils = inject(CoreUtilsProvider);
    private readonly currentUserId = this.sites.getCurrentSiteUserId();
    private readonly canLoadMoreEntries = signal(false);
    private readonly canLoadMoreUserEntries = signal(true);
    /** Which entries the screen was opened for. */
    private filter: AddonBlogFilter = {};
    /** The next pages to ask for. */
    private pageLoaded = 0;
    private userPageLoaded = 0;
    /** Loads follow each other, since each begins where the one before ended. */
    private lastLoad = Promise.resolve();
    /** Counts the lists that were begun anew. What comes for an earlier one is dropped. */
    private listNumber = 0;

    async ngOnInit(): Promise<void> {
        this.filter = this.readFilter();
        await this.fetchEntries();
        await this.utils.ignoreErrors(this.blog.logView(this.getFilter(), this.siteId));
    }

    /** Loads the next page of the list that is shown, or the first anew. Never fails: what went wrong is shown. */
    fetchEntries(refresh = false): Promise<void> {
        // A new list does not wait for what may have been lost on the way.
        this.lastLoad = refresh ? this.loadPage(true) : this.lastLoad.then(() => this.loadPage(false));

        return this.lastLoad;
    }

    async loadMore(complete?: () => void): Promise<void> {
        await this.fetchEntries();
        complete?.();
    }

    onlyMyEntriesToggleChanged(isOn: boolean): void {
        this.onlyMyEntries.set(isOn);
        this.loadMoreError.set(false);
        if (isOn) {
            const count = this.getOwnEntries().length;
            this.userPageLoaded = Math.floor(count / AddonBlogProvider.ENTRIES_PER_PAGE);
            if (!count && this.canLoadMoreUserEntries()) {
                void this.loadMore();
            }
        }
    }

    async refresh(): Promise<void> {
        const filters = [this.getFilter(), ...(this.showMyEntriesToggle() ? [this.getFilter(true)] : [])];
        await Promise.allSettled([
            ...filters.map((filter) => this.blog.invalidateEntries(filter, this.siteId)),
            ...this.entries().map(({ id, userid }) =>
                this.comments.invalidateCommentsData('user', userid, 'blog', id, 'format_blog', this.siteId),
            ),
        ]);
        this.events.trigger(CoreCommentsProvider.REFRESH_COMMENTS_EVENT, { component: 'blog' }, this.siteId);
        await this.fetchEntries(true);
    }

    private async loadPage(refresh: boolean): Promise<void> {
        if (!refresh && this.loaded() && !this.canLoadMore()) {
            // The load before this one brought the rest.
            return;
        }
        const listNumber = refresh ? ++this.listNumber : this.listNumber;
        this.loadMoreError.set(false);
        if (refresh) {
            this.pageLoaded = 0;
            this.userPageLoaded = 0;
        }
        const isOwn = this.onlyMyEntries();
        try {
            const page = isOwn ? this.userPageLoaded : this.pageLoaded;
            const { entries, totalentries } = await this.blog.getEntries(this.getFilter(), page, this.siteId);
            const found = await Promise.all(entries.map((entry) => this.complete(entry)));
            if (listNumber !== this.listNumber) {
                return;
            }
            this.entries.set(refresh ? found : this.merge(found));
            this.screen.loadError.set('');

            const listed = isOwn ? this.getOwnEntries() : this.entries();
            // A site may count entries that it does not show.
            const hasMore = entries.length > 0 && totalentries > listed.length;
            (isOwn ? this.canLoadMoreUserEntries : this.canLoadMoreEntries).set(hasMore);
            if (refresh) {
                // Nothing is left of the other list.
                (isOwn ? this.canLoadMoreEntries : this.canLoadMoreUserEntries).set(true);
            }
            if (isOwn) {
                this.userPageLoaded++;
            } else {
                this.pageLoaded++;
            }
        } catch (error) {
            if (listNumber !== this.listNumber) {
                return;
            }
            this.screen.showLoadError(error, 'addon.blog.errorloadentries', this.entries().length > 0);
            this.loadMoreError.set(true);
        }
        this.loaded.set(true);
    }

    private merge(found: AddonBlogShownEntry[]): AddonBlogShownEntry[] {
        const listed = this.entries();
        const ids = new Set(listed.map(({ id }) => id));

        return [...listed, ...found.filter(({ id }) => !ids.has(id))].sort((a, b) => b.created - a.created);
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
            summary: this.textUtils.replacePluginfileUrls(entry.summary, entry.summaryfiles ?? []),
            user: await this.utils.ignoreErrors(this.users.getProfile(entry.userid, entry.courseid, true, this.siteId)),
        };
    }

    private getOwnEntries(): AddonBlogShownEntry[] {
        return this.entries().filter(({ userid }) => userid === this.currentUserId);
    }

    private getFilter(isOwn = this.onlyMyEntries()): AddonBlogFilter {
        return isOwn ? { ...this.filter, userid: this.currentUserId } : this.filter;
    }

    private readFilter(): AddonBlogFilter {
        const ids = {
            userid: this.userId(),
            courseid: this.courseId(),
            cmid: this.cmId(),
            entryid: this.entryId(),
            groupid: this.groupId(),
            tagid: this.tagId(),
        };

        return Object.fromEntries(Object.entries(ids).filter(([, id]) => Number(id)));
    }
}
