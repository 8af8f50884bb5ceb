import { ChangeDetectionStrategy, Component, computed, inject, input, OnInit, signal } from '@angular/core';
import { IonButton } from '@ionic/angular/ion-button';
import { IonContent } from '@ionic/angular/ion-content';
import { IonFab } from '@ionic/angular/ion-fab';
import { IonFabButton } from '@ionic/angular/ion-fab-button';
import { TranslatePipe, TranslateService } from '@ngx-translate/core';

import { type CoreListPart, type CoreListPlace, CorePagedList } from '@classes/paged-list';
import { CoreContextMenuComponent } from '@components/context-menu/context-menu';
import { CoreContextMenuItemComponent } from '@components/context-menu/context-menu-item';
import { CoreEmptyBoxComponent } from '@components/empty-box/empty-box';
import { CoreHeaderComponent } from '@components/header/header';
import { CoreIconComponent } from '@components/icon/icon';
import { CoreInfiniteLoadingComponent } from '@components/infinite-loading/infinite-loading';
import { CoreLoadErrorComponent } from '@components/load-error/load-error';
import { CoreLoadingComponent } from '@components/loading/loading';
import { CoreRefresherComponent } from '@components/refresher/refresher';
import { CoreRefusedWorkComponent } from '@components/refused-work/refused-work';
import { CoreRemarkComponent } from '@components/remark/remark';
import type { CoreUserAvatarUser } from '@components/user-avatar/user-avatar';
import { CoreUserProvider } from '@core/user/providers/user';
import { CoreFabDirective } from '@directives/fab';
import { CoreFormatTextDirective } from '@directives/format-text';
import { CoreModals } from '@navigation/modals';
import { CoreContentScreen, CoreReads } from '@navigation/screen';
import { CoreEventsProvider } from '@providers/events';
import { CoreSitesProvider } from '@providers/sites';
import { CoreWorkUnderWay } from '@providers/sync/under-way';
import { CoreDomUtilsProvider } from '@providers/utils/dom';
import { CoreTextUtilsProvider } from '@providers/utils/text';
import { CoreTimeUtilsProvider } from '@providers/utils/time';
import { CoreUtilsProvider } from '@providers/utils/utils';

import { CoreCommentsProvider } from '../../providers/comments';
import { CoreCommentsOfflineComment, CoreCommentsOfflineProvider } from '../../providers/offline';
import { CoreCommentsComment, CoreCommentsItem } from '../../providers/records';
import { CoreCommentsSyncProvider } from '../../providers/sync';

interface CoreShownComment extends CoreCommentsComment {
    author: CoreUserAvatarUser;
}

/** What people say about something, newest first, with what the user has written or deleted and the site does not know yet. */
@Component({
    selector: 'page-core-comments-viewer',
    templateUrl: './viewer.html',
    styles: '.core-comments-typed { white-space: pre-line; }',
    changeDetection: ChangeDetectionStrategy.OnPush,
    imports: [
        CoreContextMenuComponent,
        CoreContextMenuItemComponent,
        CoreEmptyBoxComponent,
        CoreFabDirective,
        CoreFormatTextDirective,
        CoreHeaderComponent,
        CoreIconComponent,
        CoreInfiniteLoadingComponent,
        CoreLoadErrorComponent,
        CoreLoadingComponent,
        CoreRefresherComponent,
        CoreRefusedWorkComponent,
        CoreRemarkComponent,
        IonButton,
        IonContent,
        IonFab,
        IonFabButton,
        TranslatePipe,
    ],
})
export class CoreCommentsViewerPage implements OnInit {
    readonly contextLevel = input.required<string>();
    readonly instanceId = input.required<number>();
    readonly componentName = input.required<string>();
    readonly itemId = input.required<number>();
    readonly area = input('');
    readonly title = input<string>();
    readonly courseId = input<number>();

    protected readonly list = new CorePagedList<CoreShownComment>(
        (place) => this.readPart(place),
        ({ id }) => id,
        (error) => this.showFailure(error),
    );
    readonly comments = this.list.entries;
    readonly offlineComment = signal<CoreCommentsOfflineComment | undefined>(undefined);
    /** Ids of comments that the user has deleted, which the site does not know yet. */
    protected readonly deleted = signal<number[]>([]);
    readonly hasOffline = computed(() => !!this.offlineComment() || this.deleted().length > 0);
    readonly commentsLoaded = signal(false);
    protected readonly isBusy = signal(true);
    protected readonly refreshIcon = computed(() => (this.isBusy() ? 'spinner' : 'refresh'));
    protected readonly syncIcon = computed(() => (this.isBusy() ? 'spinner' : 'sync'));
    /** Whether comments can be written and deleted on this site at all. */
    private readonly addDeleteCommentsAvailable = signal(false);
    private readonly canPost = signal(false);
    readonly canAddComments = computed(() => this.addDeleteCommentsAvailable() && this.canPost());
    protected readonly canDeleteComments = computed(
        () => this.addDeleteCommentsAvailable() && (this.hasOffline() || this.comments().some((comment) => comment.delete)),
    );
    protected readonly showDelete = signal(false);

    private readonly commentsProvider = inject(CoreCommentsProvider);
    private readonly underWay = inject(CoreWorkUnderWay);
    private readonly domUtils = inject(CoreDomUtilsProvider);
    private readonly events = inject(CoreEventsProvider);
    private readonly modals = inject(CoreModals);
    private readonly offline = inject(CoreCommentsOfflineProvider);
    protected readonly screen = new CoreContentScreen(() => this.list.load());
    private readonly sites = inject(CoreSitesProvider);
    private readonly text = inject(CoreTextUtilsProvider);
    private readonly sync = inject(CoreCommentsSyncProvider);
    private readonly timeUtils = inject(CoreTimeUtilsProvider);
    private readonly translate = inject(TranslateService);
    private readonly users = inject(CoreUserProvider);
    private readonly utils = inject(CoreUtilsProvider);

    protected readonly siteId = this.sites.getCurrentSiteId();
    protected readonly user = {
        id: this.sites.getCurrentSiteUserId(),
        fullname: this.sites.getCurrentSite()?.getInfo()?.fullname,
        profileimageurl: this.sites.getCurrentSite()?.getInfo()?.userpictureurl,
    };

    protected readonly item = computed((): CoreCommentsItem => ({
        contextlevel: this.contextLevel(),
        instanceid: Number(this.instanceId()),
        component: this.componentName(),
        itemid: Number(this.itemId()),
        area: this.area() ?? '',
    }));
    protected readonly syncId = computed(() => this.sync.getSyncId(...this.getAddress()));

    async ngOnInit(): Promise<void> {
        this.screen.on(
            CoreCommentsSyncProvider.AUTO_SYNCED,
            ({ activityId }) => activityId === this.syncId() && void this.startOver(false),
            this.siteId,
        );
        // Known before the first read, or the button to write would come late.
        this.addDeleteCommentsAvailable.set(await this.commentsProvider.isAddCommentsAvailable(this.siteId).catch(() => false));
        await this.startOver(true);
    }

    /** Reads the list anew, after it has sent what waits. */
    async refreshComments(showErrors: boolean): Promise<void> {
        this.isBusy.set(true);
        await this.utils.ignoreErrors(this.invalidateComments());
        await this.startOver(true, showErrors);
    }

    protected async addComment(event: Event): Promise<void> {
        event.preventDefault();
        event.stopPropagation();
        const waiting = this.offlineComment();
        const editing = waiting && this.sync.comments.edit(waiting, this.siteId);
        let result: Awaited<ReturnType<typeof this.openForm>> | undefined;
        try {
            const row = editing && (await this.screen.ask(() => this.waitFor(editing.row)));
            result = await this.openForm(row?.content ?? '');
        } catch (error) {
            this.screen.showError(error, 'core.errorloadingcontent');
        } finally {
            editing?.end();
        }
        if (!result || this.screen.isGone) {
            return;
        }
        if (result.comments && !result.comments.length) {
            // It arrived earlier than its answer did, so only the site knows what became of it.
            await this.refreshComments(false);

            return;
        }
        const added = await this.addAuthors(result.comments || []);
        const showWaiting = await this.readWaiting();
        if (added.length) {
            this.comments.update((comments) => [
                ...added,
                ...comments.filter(({ id }) => !added.some((comment) => Number(comment.id) === Number(id))),
            ]);
            this.announceChange(added.length);
        }
        showWaiting();
    }

    /** Whoever waits for a silent site sees that something goes on, and may leave it. */
    private async waitFor<T>(work: Promise<T>): Promise<T> {
        const loading = this.domUtils.showModalLoading();
        try {
            return await loading.orCancel(work);
        } finally {
            void loading.dismiss();
        }
    }

    private openForm(content: string) {
        const { contextlevel, instanceid, component, itemid, area } = this.item();

        return this.modals.open('CoreCommentsAddPage', {
            contextLevel: contextlevel,
            instanceId: instanceid,
            componentName: component,
            itemId: itemid,
            area,
            content,
        });
    }

    /** @param comment That of the user which waits to be sent, if absent. */
    protected async deleteComment(event: Event, comment?: CoreCommentsComment): Promise<void> {
        event.preventDefault();
        event.stopPropagation();
        const waiting = this.offlineComment();
        const time = this.timeUtils.userDate(
            (comment?.timecreated ?? waiting?.lastmodified ?? 0) * 1000,
            'core.strftimerecentfull',
        );
        const user = (comment ? comment.fullname : this.user.fullname) ?? '';
        try {
            await this.domUtils.showDeleteConfirm('core.comments.deletecommentbyon', { $a: { user, time } });
            const isDone = await this.commentsProvider.deleteComment({ ...this.item(), id: comment?.id }, this.siteId);
            this.showDelete.set(false);
            if (isDone && comment) {
                this.list.remove(({ id }) => id === comment.id);
                this.announceChange(-1);
            }
            (await this.readWaiting())();
            const isKept = !!comment && !isDone;
            const kept = this.underWay.tell('core.datastoredoffline', CoreCommentsSyncProvider.COMPONENT);
            this.domUtils.showToast(isKept ? kept : 'core.comments.eventcommentdeleted', true, 3000);
        } catch (error) {
            this.screen.showError(error, 'core.comments.deletefailed');
        }
    }

    private async startOver(sync: boolean, showErrors = false): Promise<void> {
        this.isBusy.set(true);
        if (sync) {
            try {
                await this.sync.syncComments(...this.getAddress(), this.siteId);
            } catch (error) {
                if (showErrors) {
                    this.screen.showError(error, 'core.errorsync');
                }
            }
        }
        this.list.startOver();
        try {
            await this.list.load();
            this.screen.loadError.set('');
        } catch (error) {
            this.showFailure(error);
        }
        this.commentsLoaded.set(true);
        this.isBusy.set(false);
    }

    @CoreReads()
    private async readPart({ page, from }: CoreListPlace): Promise<CoreListPart<CoreShownComment>> {
        try {
            const answer = await this.commentsProvider.getComments(...this.getAddress(), page, this.siteId);
            const entries = await this.addAuthors(answer.comments.toSorted((a, b) => b.timecreated - a.timecreated));
            this.canPost.set(!!answer.canpost);
            // After a deletion a page comes again, whose comments are shown already.
            const ids = new Set(entries.map(({ id }) => id));
            const others = from ? this.comments().filter(({ id }) => !ids.has(id)).length : 0;

            return {
                entries,
                canLoadMore:
                    answer.count === undefined
                        ? entries.length >= CoreCommentsProvider.pageSize
                        : others + entries.length < answer.count,
            };
        } finally {
            (await this.readWaiting())();
        }
    }

    private showFailure(error: unknown): void {
        const hasComments = this.comments().length > 0;
        // What the site says of these tells a student nothing.
        const isOfSubmission = this.componentName() === 'assignsubmission_comments';
        if (isOfSubmission && hasComments) {
            void this.domUtils.showAlertTranslated('core.notice', 'core.comments.commentsnotworking');
        } else {
            this.screen.showLoadError(isOfSubmission ? undefined : error, 'core.comments.commentsnotworking', hasComments);
        }
    }

    /** Gives the operation that shows it: at once with what has arrived, or people would see a comment twice. */
    private async readWaiting(): Promise<() => void> {
        const address = this.getAddress();
        const [comment, deletions] = await Promise.all([
            this.offline.getComment(...address, this.siteId),
            this.offline.getDeletedComments(...address, this.siteId),
        ]);

        return () => {
            this.offlineComment.set(comment);
            this.deleted.set(deletions.map(({ commentid }) => commentid));
        };
    }

    private addAuthors(comments: CoreCommentsComment[]): Promise<CoreShownComment[]> {
        return Promise.all(
            comments.map(async (comment) => {
                const { userid, fullname } = comment;
                const user = await this.users.getProfile(userid, undefined, true, this.siteId).catch(() => undefined);
                const isHidden = fullname && this.text.readName(fullname) !== this.text.readName(user?.fullname);

                // Where the site gives somebody another name ("Participant 12"), neither the picture nor the profile may tell who it is.
                return isHidden
                    ? { ...comment, author: { fullname } }
                    : {
                          ...comment,
                          fullname: user?.fullname,
                          author: { userid, fullname: user?.fullname, profileimageurl: user?.profileimageurl },
                      };
            }),
        );
    }

    private invalidateComments(): Promise<void> {
        return this.commentsProvider.invalidateCommentsData(...this.getAddress(), this.siteId);
    }

    /** Tells the counters, and makes the stored answers old. */
    private announceChange(countChange: number): void {
        void this.utils.ignoreErrors(this.invalidateComments());
        const [contextLevel, instanceId, component, itemId, area] = this.getAddress();
        const data = { contextLevel, instanceId, component, itemId, area, countChange };
        this.events.trigger(CoreCommentsProvider.COMMENTS_COUNT_CHANGED_EVENT, data, this.siteId);
    }

    private getAddress(): [string, number, string, number, string] {
        const { contextlevel, instanceid, component, itemid, area } = this.item();

        return [contextlevel, instanceid, component, itemid, area];
    }
}
