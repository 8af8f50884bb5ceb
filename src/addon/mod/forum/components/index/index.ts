import { NgTemplateOutlet } from '@angular/common';
import { ChangeDetectionStrategy, Component, computed, inject, signal, viewChild } from '@angular/core';
import { IonAvatar } from '@ionic/angular/ion-avatar';
import { IonBadge } from '@ionic/angular/ion-badge';
import { IonButton } from '@ionic/angular/ion-button';
import { IonContent } from '@ionic/angular/ion-content';
import { IonItem } from '@ionic/angular/ion-item';
import { IonLabel } from '@ionic/angular/ion-label';
import { IonList } from '@ionic/angular/ion-list';
import { TranslatePipe } from '@ngx-translate/core';

import { type CoreListPart, CorePagedList } from '@classes/paged-list';
import { CoreChoices } from '@components/choices/choices';
import { CoreEmptyBoxComponent } from '@components/empty-box/empty-box';
import { CoreIconComponent } from '@components/icon/icon';
import { CoreInfiniteLoadingComponent } from '@components/infinite-loading/infinite-loading';
import { CoreLongListComponent } from '@components/long-list/long-list';
import { CoreRefresherComponent } from '@components/refresher/refresher';
import { CoreSplitViewComponent } from '@components/split-view/split-view';
import { CoreUserAvatarComponent } from '@components/user-avatar/user-avatar';
import { CoreCourseModuleMainActivityComponent } from '@core/activity/classes/module-main-activity-component';
import { CoreCourseActivityComponent } from '@core/activity/components/activity/activity';
import { CoreGroupsProvider } from '@core/course/providers/groups';
import { followRatings } from '@core/rating/classes/follow-ratings';
import { CoreUserProvider } from '@core/user/providers/user';
import { CoreTimeAgoPipe } from '@pipes/time-ago';
import type { CorePage, CorePageParams } from '@navigation/pages';
import { CoreNamePipe } from '@pipes/name';
import { CoreUnsentPipe } from '@pipes/unsent';
import { CoreSitesReadingStrategy } from '@providers/sites';

import { AddonModForumDiscussionMenu } from '../../providers/discussion-menu';
import { AddonModForumEvents } from '../../providers/events';
import { AddonModForumProvider } from '../../providers/forum';
import { AddonModForumHelperProvider } from '../../providers/forum-helper';
import { AddonModForumOfflineDiscussionEntry, AddonModForumOfflineProvider } from '../../providers/forum-offline';
import { AddonModForumSyncProvider } from '../../providers/forum-sync';
import {
    AddonModForumData,
    AddonModForumDiscussion,
    AddonModForumDiscussionsPage,
    AddonModForumSortOrder,
} from '../../providers/records';

const ADD_TEXTS: Record<string, string> = { news: 'addanewtopic', blog: 'addanewtopic', qanda: 'addanewquestion' };

/** A forum: its discussions, those that wait to be sent first, and the one that is read beside them. */
@Component({
    selector: 'addon-mod-forum-index',
    templateUrl: './index.html',
    styleUrl: './index.scss',
    changeDetection: ChangeDetectionStrategy.OnPush,
    imports: [
        CoreCourseActivityComponent,
        CoreEmptyBoxComponent,
        CoreIconComponent,
        CoreInfiniteLoadingComponent,
        CoreLongListComponent,
        CoreNamePipe,
        CoreRefresherComponent,
        CoreSplitViewComponent,
        CoreTimeAgoPipe,
        CoreUnsentPipe,
        CoreUserAvatarComponent,
        IonAvatar,
        IonBadge,
        IonButton,
        IonContent,
        IonItem,
        IonLabel,
        IonList,
        NgTemplateOutlet,
        TranslatePipe,
    ],
})
export class AddonModForumIndexComponent extends CoreCourseModuleMainActivityComponent<AddonModForumData> {
    /** Its page leaves the scrolling to it, so that a discussion can stand beside the list. */
    static readonly bringsContent = true;

    protected override fetchContentDefaultError = 'addon.mod_forum.errorgetforum';

    private readonly choices = inject(CoreChoices);
    private readonly forums = inject(AddonModForumProvider);
    private readonly groups = inject(CoreGroupsProvider);
    private readonly helper = inject(AddonModForumHelperProvider);
    private readonly menu = inject(AddonModForumDiscussionMenu);
    private readonly offline = inject(AddonModForumOfflineProvider);
    private readonly users = inject(CoreUserProvider);
    private readonly splitView = viewChild(CoreSplitViewComponent);

    protected readonly records = this.forums.records;
    protected readonly offlineWork = inject(AddonModForumSyncProvider);
    protected override readonly rulings = [
        'mod_forum_get_forums_by_courses',
        'mod_forum_get_forum_access_information',
        // People come because the course has told them how much is unread.
        'mod_forum_get_forum_discussions',
        'mod_forum_get_forum_discussions_paginated',
    ];
    /** In a course that is only this forum, the course scrolls and there is no room beside the list. */
    protected readonly isWholeCourse = !!this.courseSectionPage;

    protected readonly paged = new CorePagedList<AddonModForumDiscussion>(
        ({ page }) => this.readPart(page),
        ({ discussion }) => discussion,
        (error) => this.screen.showError(error, this.fetchContentDefaultError),
    );
    protected readonly discussions = this.paged.entries;
    protected readonly offlineDiscussions = signal<(AddonModForumOfflineDiscussionEntry & { groupname?: string })[]>([]);
    /** How many replies wait, by discussion. */
    protected readonly offlineReplies = signal<ReadonlyMap<number, number>>(new Map());
    protected readonly canAddDiscussion = signal(false);
    protected readonly canPin = signal(false);
    protected readonly availabilityMessage = signal('');
    protected readonly sortOrders = this.forums.getAvailableSortOrders();
    protected readonly sortOrder = signal<AddonModForumSortOrder>(this.sortOrders[0]);
    /** The open discussion: its id, or minus the time of creation of one that waits. */
    protected readonly selected = signal(0);
    protected readonly addText = computed(
        () => `addon.mod_forum.${ADD_TEXTS[this.activity()?.type ?? ''] ?? 'addanewdiscussion'}`,
    );

    /** The discussions that were opened since the newest list was asked for, which may not know that yet. */
    private opened = new Set<number>();

    constructor() {
        super();
        void this.pageRegistry.loadAhead('AddonModForumDiscussionPage');
    }

    override async ngOnInit(): Promise<void> {
        const siteId = this.sitesProvider.getCurrentSiteId();
        const isThis = ({ forumId }: { forumId: number }) => Number(forumId) === Number(this.module()?.instance);
        this.screen.on(
            AddonModForumEvents.NEW_DISCUSSION,
            (data) => isThis(data) && void this.showNewDiscussion(data.discussionIds),
            siteId,
        );
        this.screen.on(AddonModForumEvents.REPLY_DISCUSSION, (data) => isThis(data) && this.showChange(), siteId);
        this.screen.on(
            AddonModForumEvents.CHANGE_DISCUSSION,
            (data) => {
                if (isThis(data)) {
                    this.enterChange(data);
                }
            },
            siteId,
        );
        this.screen.on(
            AddonModForumEvents.VIEW_DISCUSSION,
            (data) => {
                if (isThis(data)) {
                    this.selected.set(data.discussion);
                    this.markRead(data.discussion);
                }
            },
            siteId,
        );
        followRatings(
            this.screen,
            () => ({ component: AddonModForumSyncProvider.RATED.component, instanceId: this.module()?.id }),
            () => void this.findOfflineWork(),
            siteId,
        );
        await super.ngOnInit();
    }

    /** Called too when a discussion that covered the list is gone. */
    override ionViewDidEnter(): void {
        super.ionViewDidEnter();
        if (!this.splitView()?.isOn()) {
            this.selected.set(0);
        }
    }

    protected override startOver(): void {
        this.paged.startOver();
    }

    protected override async loadActivity(forum: AddonModForumData): Promise<void> {
        const options = this.readOptions;
        const [isClosed, canPin] = await Promise.all([
            this.helper.isClosed(forum, options),
            this.forums.isSetPinStateAvailableForSite() &&
                this.forums.canAddDiscussionToAll(forum.id, options).then(
                    ({ canpindiscussions }) => canpindiscussions,
                    () => false,
                ),
            this.loadDiscussions(forum),
        ]);

        this.canPin.set(canPin);
        this.canAddDiscussion.set(!!forum.cancreatediscussions && !isClosed);
        this.availabilityMessage.set(this.helper.getAvailabilityMessage(forum));
    }

    protected override invalidateContent(): Promise<unknown> {
        return Promise.all([
            super.invalidateContent(),
            this.users.invalidateUserPreference(AddonModForumProvider.PREFERENCE_SORTORDER, this.siteId),
        ]);
    }

    protected async chooseSortOrder(event: Event): Promise<void> {
        const current = this.sortOrder();
        const order = await this.choices.choose(
            event,
            this.sortOrders.map((value) => ({
                value,
                text: this.translate.instant(value.label),
                isCurrent: value === current,
            })),
        );
        if (!order || order === current) {
            return;
        }
        this.sortOrder.set(order);
        const loading = this.domUtils.showModalLoading();
        try {
            await this.users.setUserPreference(AddonModForumProvider.PREFERENCE_SORTORDER, String(order.value), this.siteId);
        } catch (error) {
            // The list is still in the order before.
            this.sortOrder.set(current);
            this.screen.showFailedChange(error, 'core.errorchange');

            return;
        } finally {
            void loading.dismiss();
        }
        this.paged.reset();
        await this.showLoadingAndFetch();
    }

    protected openDiscussion(discussion: AddonModForumDiscussion): void {
        this.open('AddonModForumDiscussionPage', {
            courseId: this.courseId(),
            cmId: this.module()!.id,
            forumId: this.activity()!.id,
            discussionId: discussion.discussion,
            discussion,
        });
    }

    /** @param timeCreated Of the waiting discussion that is to be edited. */
    protected openNewDiscussion(timeCreated = 0): void {
        const { id: forumId, cmid: cmId } = this.activity()!;
        this.open('AddonModForumNewDiscussionPage', { courseId: this.courseId(), cmId, forumId, timeCreated });
    }

    protected async openMenu(event: Event, discussion: AddonModForumDiscussion): Promise<void> {
        const entries = this.menu.getEntries(discussion, this.activity()!.id, this.canPin(), this.siteId);
        await (
            await this.choices.choose(event, entries)
        )?.();
    }

    protected hasMenu(discussion: AddonModForumDiscussion): boolean {
        return this.menu.hasEntries(discussion, this.canPin());
    }

    /** Where nobody follows what people read, all counts as unread. */
    protected countUnread({ numunread }: AddonModForumDiscussion): number {
        return this.activity()?.istracked === false ? 0 : Number(numunread ?? 0);
    }

    protected countReplies({ discussion, numreplies }: AddonModForumDiscussion): number {
        return Number(numreplies) + (this.offlineReplies().get(Number(discussion)) ?? 0);
    }

    private open<Page extends CorePage>(page: Page, params: CorePageParams<Page>): void {
        const splitView = this.splitView();
        void (splitView ? splitView.push(page, params) : this.navCtrl?.push(page, params));
    }

    private readPage(forumId: number, cmId: number, page: number) {
        return this.forums.getDiscussions(forumId, { cmId, page, siteId: this.siteId, sortOrder: this.sortOrder().value });
    }

    private async readPart(page: number): Promise<CoreListPart<AddonModForumDiscussion>> {
        const { id: cmId, instance } = this.module()!;
        const opened = page ? this.opened : (this.opened = new Set());
        const { discussions, canLoadMore } = await (page
            ? this.readPage(Number(instance), cmId, page)
            : this.readFirstPage(Number(instance), cmId));
        const entries = (await this.nameGroups(discussions)).map((entry) =>
            opened.has(Number(entry.discussion)) ? { ...entry, numunread: 0 } : entry,
        );
        if (!page) {
            // Just before the list, or what is sent meanwhile would stand there twice.
            await this.showWaiting(Number(instance));
        }

        return { entries, canLoadMore };
    }

    private async nameGroups<T extends { groupid: number; groupname?: string }>(entries: readonly T[]): Promise<T[]> {
        const { id: cmId } = this.module()!;
        const groupMode = await this.groups.getActivityGroupMode(cmId, this.siteId).catch(() => 0);

        return groupMode ? this.forums.formatDiscussionsGroups(cmId, entries, this.siteId) : [...entries];
    }

    /** Without a connection, a list in another order is better than none. */
    private async readFirstPage(id: number, cmId: number): Promise<AddonModForumDiscussionsPage> {
        const chosen = await this.forums.getChosenSortOrder(this.siteId);
        const readingStrategy = CoreSitesReadingStrategy.OnlyCache;
        this.sortOrder.set(this.sortOrders.find(({ value }) => value === chosen.value) ?? this.sortOrders[0]);
        try {
            return await this.readPage(id, cmId, 0);
        } catch (error) {
            for (const order of this.utils.isWebServiceError(error) ? [] : this.sortOrders) {
                const options = { cmId, siteId: this.siteId, sortOrder: order.value, readingStrategy };
                const page = await this.forums.getDiscussions(id, options).catch(() => undefined);
                if (page) {
                    this.sortOrder.set(order);

                    return page;
                }
            }
            throw error;
        }
    }

    private async loadDiscussions({ id }: AddonModForumData): Promise<void> {
        const first = await this.paged.load().catch((error: unknown) => ({ error }));
        if (!first) {
            return;
        }
        await this.showWaiting(id);
        if (!this.offlineDiscussions().length) {
            throw first.error;
        }
        // Who wrote something sees it, even if nothing else can be shown.
        this.paged.canLoadMore.set(true);
        this.paged.loadMoreError.set(true);
    }

    private async showWaiting(forumId: number): Promise<void> {
        const [waiting, replies] = await Promise.all([
            this.offline.getNewDiscussions(forumId, this.siteId).then((discussions) => this.nameGroups(discussions)),
            this.offline.getForumReplies(forumId, this.siteId),
        ]);
        const counts = new Map<number, number>();
        for (const { discussionid } of replies) {
            counts.set(discussionid, (counts.get(discussionid) ?? 0) + 1);
        }
        this.offlineDiscussions.set(waiting);
        this.offlineReplies.set(counts);
    }

    private showChange(): void {
        this.courseProvider.checkModuleCompletion(this.courseId(), this.module()?.completiondata, this.siteId);
        void this.loadWhenSeen();
    }

    private async showNewDiscussion(discussionIds: number[]): Promise<void> {
        this.courseProvider.checkModuleCompletion(this.courseId(), this.module()?.completiondata, this.siteId);
        if (!this.splitView()?.isOn()) {
            return this.loadWhenSeen();
        }
        const selected = this.selected();
        await this.refreshContent(false);
        const created = this.discussions().find(({ discussion }) => discussionIds.includes(discussion));
        // The user may have gone on to read another one.
        if (created && this.selected() === selected) {
            this.openDiscussion(created);
        }
    }

    private enterChange({
        discussionId,
        isDeleted,
        ...states
    }: { discussionId: number } & Partial<Record<'locked' | 'pinned' | 'starred' | 'isDeleted', boolean>>): void {
        const isIt = ({ discussion }: AddonModForumDiscussion) => Number(discussion) === Number(discussionId);
        if (isDeleted) {
            this.paged.remove(isIt);
            if (this.selected() === Number(discussionId)) {
                this.selected.set(0);
                this.splitView()?.emptyDetails();
            }
        } else {
            const { locked, pinned, starred } = states;
            const change = Object.fromEntries(
                Object.entries({ locked, pinned, starred }).filter(([, value]) => value !== undefined),
            );
            this.discussions.update((discussions) =>
                discussions.map((discussion) => (isIt(discussion) ? { ...discussion, ...change } : discussion)),
            );
        }
        void this.loadWhenSeen();
    }

    /** The posts of an opened discussion have been seen. The list is read anew the next time. */
    private markRead(discussionId: number): void {
        this.opened.add(Number(discussionId));
        const discussion = this.discussions().find((entry) => Number(entry.discussion) === Number(discussionId));
        if (discussion && Number(discussion.numunread)) {
            this.discussions.update((discussions) =>
                discussions.map((entry) => (entry === discussion ? { ...entry, numunread: 0 } : entry)),
            );
            void this.utils.ignoreErrors(this.forums.invalidateDiscussionsList(this.activity()!.id, this.siteId));
        }
    }
}
