import {
    ChangeDetectionStrategy,
    Component,
    computed,
    ElementRef,
    inject,
    input,
    OnInit,
    signal,
    viewChild,
} from '@angular/core';
import { IonButton } from '@ionic/angular/ion-button';
import { TranslatePipe, TranslateService } from '@ngx-translate/core';

import { CoreLoads } from '@classes/loads';
import { CoreChoice, CoreChoices } from '@components/choices/choices';
import { CoreIconComponent } from '@components/icon/icon';
import { CorePageComponent } from '@components/page/page';
import { CoreRefusedWorkComponent } from '@components/refused-work/refused-work';
import { CoreCourseProvider } from '@core/course/providers/course';
import { followRatings } from '@core/rating/classes/follow-ratings';
import { CoreRatingOfflineProvider } from '@core/rating/providers/rating-offline';
import { CoreRatingSyncProvider } from '@core/rating/providers/rating-sync';
import type { CoreRatingInfo } from '@core/rating/providers/records';
import { CoreUserProvider } from '@core/user/providers/user';
import { CoreModals } from '@navigation/modals';
import { toPageState } from '@navigation/page-content';
import { CoreContentScreen, CoreReads } from '@navigation/screen';
import { CoreUnsentPipe } from '@pipes/unsent';
import { CoreAppProvider } from '@providers/app';
import { CoreEventsProvider } from '@providers/events';
import { CoreSitesProvider, CoreSitesReadingStrategy } from '@providers/sites';
import { CoreDomUtilsProvider } from '@providers/utils/dom';
import { CoreTextUtilsProvider } from '@providers/utils/text';
import { CoreUtilsProvider } from '@providers/utils/utils';

import { AddonModForumReplyEditor } from '../../classes/reply-editor';
import { injectWayToList } from '../../classes/way-to-list';
import { AddonModForumPostListComponent, AddonModForumPostMenuRequest } from '../../components/post-list/post-list';
import { AddonModForumWritingComponent } from '../../components/writing/writing';
import { AddonModForumDiscussionMenu } from '../../providers/discussion-menu';
import { AddonModForumEvents } from '../../providers/events';
import { AddonModForumProvider } from '../../providers/forum';
import { AddonModForumHelperProvider } from '../../providers/forum-helper';
import { AddonModForumOfflineProvider } from '../../providers/forum-offline';
import { AddonModForumSyncProvider } from '../../providers/forum-sync';
import { AddonModForumPlacedPost, listPosts, nestPosts } from '../../providers/post-tree';
import {
    AddonModForumAccessInformation,
    AddonModForumData,
    AddonModForumDiscussion,
    AddonModForumPost,
    AddonModForumPosts,
} from '../../providers/records';

type Mode = 'nested' | 'flat-oldest' | 'flat-newest';

const MODES: Record<Mode, string> = {
    nested: 'addon.mod_forum.modenested',
    'flat-oldest': 'addon.mod_forum.modeflatoldestfirst',
    'flat-newest': 'addon.mod_forum.modeflatnewestfirst',
};

/** Name of the setting of this device. */
const MODE_SETTING = 'AddonModForumDiscussionSort';
/** The same as the site keeps it. */
const SITE_MODES: Record<string, Mode> = { '1': 'flat-oldest', '-1': 'flat-newest', '3': 'nested' };

/** A discussion: its posts, and the reply that the user writes below one of them. */
@Component({
    selector: 'page-addon-mod-forum-discussion',
    templateUrl: './discussion.html',
    styleUrl: './discussion.scss',
    changeDetection: ChangeDetectionStrategy.OnPush,
    imports: [
        AddonModForumPostListComponent,
        AddonModForumWritingComponent,
        CoreIconComponent,
        CorePageComponent,
        CoreRefusedWorkComponent,
        CoreUnsentPipe,
        IonButton,
        TranslatePipe,
    ],
})
export class AddonModForumDiscussionPage implements OnInit {
    readonly discussionId = input.required({ transform: Number });
    readonly courseId = input<number>();
    /** Id of the course module. */
    readonly cmId = input<number>();
    readonly forumId = input<number>();
    /** As the list of the forum shows it. */
    readonly discussion = input<AddonModForumDiscussion>();
    /** The post to begin at. */
    readonly postId = input<number>();
    /** The same, in the midst of its answers. */
    readonly parent = input<number>();

    protected readonly component = AddonModForumProvider.COMPONENT;
    protected readonly siteId = inject(CoreSitesProvider).getCurrentSiteId();
    protected readonly forum = signal<AddonModForumData | undefined>(undefined);
    protected readonly posts = signal<AddonModForumPost[]>([]);
    protected readonly ratingInfo = signal<CoreRatingInfo | undefined>(undefined);
    /** Whether ratings of its posts wait to be sent. */
    protected readonly hasOfflineRatings = signal(false);
    /** Whether it is too late to reply. Without a connection the posts do not tell. */
    protected readonly isClosed = signal(false);
    protected readonly isLoaded = signal(false);
    protected readonly mode = signal<Mode>('nested');
    protected readonly canReplyPrivately = computed(
        () => !!this.access().canpostprivatereply || !!this.replies.reply()?.to.capabilities.canreplyprivately,
    );
    protected readonly record = signal<AddonModForumDiscussion | undefined>(undefined);

    protected readonly subject = computed(
        () => this.posts().find(({ parentid }) => !Number(parentid))?.subject ?? this.record()?.subject,
    );
    protected readonly placed = computed<AddonModForumPlacedPost[]>(() => {
        const posts = [...this.posts()];
        this.forums.sortDiscussionPosts(posts, this.mode() === 'flat-newest' ? 'DESC' : 'ASC');

        return this.mode() === 'nested' ? nestPosts(posts) : listPosts(posts);
    });
    protected readonly start = computed(() => {
        const id = Number(this.postId() ?? this.parent());

        return id
            ? Math.max(
                  0,
                  this.placed().findIndex(({ post }) => Number(post.id) === id),
              )
            : 0;
    });
    protected readonly syncId = computed(() => this.sync.getDiscussionSyncId(this.discussionId()));
    protected readonly ratingComponent = CoreRatingSyncProvider.COMPONENT;
    protected readonly ratingSyncId = computed(() => this.ratingSync.getItemSetSyncId(this.getRatedPosts()));

    private readonly access = signal<AddonModForumAccessInformation>({});
    private readonly canPin = signal(false);
    private readonly writing = viewChild(AddonModForumWritingComponent);
    protected readonly writingElement = viewChild(AddonModForumWritingComponent, { read: ElementRef });
    protected readonly writingHome = viewChild<ElementRef<HTMLElement>>('writingHome');
    protected readonly replies = new AddonModForumReplyEditor({
        discussionId: this.discussionId,
        forum: this.forum,
        posts: this.posts,
        writing: this.writing,
        load: () => this.load(),
        refresh: () => this.refresh(),
        announce: () => this.tellReply(),
    });

    private readonly app = inject(CoreAppProvider);
    private readonly choices = inject(CoreChoices);
    private readonly courses = inject(CoreCourseProvider);
    private readonly domUtils = inject(CoreDomUtilsProvider);
    private readonly events = inject(CoreEventsProvider);
    private readonly forums = inject(AddonModForumProvider);
    private readonly goToList = injectWayToList();
    private readonly helper = inject(AddonModForumHelperProvider);
    private readonly loads = new CoreLoads();
    private readonly menu = inject(AddonModForumDiscussionMenu);
    private readonly modals = inject(CoreModals);
    private readonly offline = inject(AddonModForumOfflineProvider);
    private readonly offlineRatings = inject(CoreRatingOfflineProvider);
    private readonly ratingSync = inject(CoreRatingSyncProvider);
    private readonly screen = new CoreContentScreen(
        (_tellAge, isReturn) => Promise.all([this.load(), isReturn && this.loadState(true)]),
        ({ cacheKey }) => this.forums.getPostsKeys(this.discussionId()).includes(cacheKey ?? ''),
    );
    protected readonly content = toPageState(this.screen, this.isLoaded, () => this.doRefresh());
    private readonly sites = inject(CoreSitesProvider);
    private readonly sync = inject(AddonModForumSyncProvider);
    private readonly textUtils = inject(CoreTextUtilsProvider);
    private readonly translate = inject(TranslateService);
    private readonly users = inject(CoreUserProvider);
    private readonly utils = inject(CoreUtilsProvider);

    async ngOnInit(): Promise<void> {
        this.record.set(this.discussion());
        this.screen.on(
            AddonModForumSyncProvider.AUTO_SYNCED,
            ({ activityId }) => Number(activityId) === this.forum()?.id && void this.refresh(),
            this.siteId,
        );
        this.screen.on(
            AddonModForumEvents.CHANGE_DISCUSSION,
            ({ discussionId, locked, pinned, starred, isDeleted }) => {
                if (Number(discussionId) !== this.discussionId() || isDeleted) {
                    return;
                }
                const change = Object.entries({ locked, pinned, starred }).filter(([, value]) => value !== undefined);
                this.record.update((record) => record && { ...record, ...Object.fromEntries(change) });
                if (locked !== undefined) {
                    void this.refresh();
                }
            },
            this.siteId,
        );
        followRatings(
            this.screen,
            () => ({ component: this.getRatedPosts().component, itemSetId: this.discussionId() }),
            () => void this.findOfflineRatings(),
            this.siteId,
        );
        await this.load();
        if (!this.discussion()) {
            // People come past the list, which would have told of new posts.
            void this.screen.renewOld(['mod_forum_get_discussion_posts', 'mod_forum_get_forum_discussion_posts']);
        }
        await this.findOfflineRatings();
        if (this.app.isOnline()) {
            await this.sendWaiting();
        }
    }

    ionViewDidEnter(): void {
        this.tellView();
    }

    protected async doRefresh(): Promise<void> {
        await this.sendWaiting(true);
        const { id = 0, course = 0 } = this.forum() ?? {};
        await Promise.allSettled([
            this.forums.invalidateForumData(course, this.siteId),
            this.forums.invalidateAccessInformation(id, this.siteId),
            this.forums.invalidateCanAddDiscussion(id, this.siteId),
            this.forums.invalidateDiscussionsList(id, this.siteId),
        ]);
        await Promise.all([this.refresh(), this.loadState(true)]);
    }

    /** Reads all posts anew. What the user writes stays. */
    protected async refresh(): Promise<void> {
        await this.utils.ignoreErrors(this.forums.invalidateDiscussionPosts(this.discussionId(), this.siteId));
        await this.load();
    }

    protected async openMenu(event: Event): Promise<void> {
        const record = this.record() ?? (await this.findRecord());
        const states = record ? this.menu.getEntries(record, this.forum()!.id, this.canPin(), this.siteId) : [];
        const modes = (Object.keys(MODES) as Mode[]).map((mode): CoreChoice<() => Promise<void>> => ({
            text: this.translate.instant(MODES[mode]),
            isCurrent: mode === this.mode(),
            value: async () => {
                if (mode === this.mode()) {
                    return;
                }
                this.mode.set(mode);
                this.replies.reveal();
                await this.sites.getCurrentSite()?.setLocalSiteConfig(MODE_SETTING, mode);
            },
        }));
        await (
            await this.choices.choose(event, [...states, ...modes])
        )?.();
    }

    protected async openPostMenu({ event, post }: AddonModForumPostMenuRequest): Promise<void> {
        const entries: CoreChoice<() => unknown>[] = [];
        const add = (text: string, icon: string, value: () => unknown) =>
            entries.push({ text: this.translate.instant(text), icon, value });
        let title = '';
        if (post.id < 0) {
            add('addon.mod_forum.edit', 'create-outline', () => this.replies.editWaiting(post));
            add('addon.mod_forum.delete', 'trash-outline', () => this.replies.discardWaiting(post));
        } else {
            const { capabilities, haswordcount, wordcount } = await this.readRights(post);
            if (this.app.isOnline() && capabilities.edit && this.forums.isUpdatePostAvailable()) {
                add('addon.mod_forum.edit', 'create-outline', () => this.editPost(post));
            }
            if (this.app.isOnline() && capabilities.delete && this.forums.isDeletePostAvailable()) {
                add('addon.mod_forum.delete', 'trash-outline', () => this.deletePost(post));
            }
            add('core.openinbrowser', 'open-outline', () =>
                this.domUtils.openInBrowser(
                    this.sites
                        .getCurrentSite()!
                        .createSiteUrl('/mod/forum/discuss.php', { d: this.discussionId() }, `p${post.id}`),
                ),
            );
            title = haswordcount && wordcount ? this.translate.instant('core.numwords', { $a: wordcount }) : '';
        }
        await (
            await this.choices.choose(event, entries, title)
        )?.();
    }

    @CoreReads()
    private async load(): Promise<void> {
        const load = this.loads.begin();
        try {
            const reading = this.readPosts();
            const [answer, rows, forum, mode] = await Promise.all([
                reading,
                this.offline.getDiscussionReplies(this.discussionId(), this.siteId),
                this.forum() ?? this.findForum(reading),
                this.forum() ? undefined : this.readMode(),
            ]);
            const waiting = await Promise.all(rows.map((row) => this.helper.convertOfflineReplyToOnline(row, this.siteId)));
            if (!this.loads.show(load)) {
                return;
            }
            const isFirst = !this.forum();
            if (isFirst && mode) {
                this.mode.set(mode);
            }
            this.forum.set(forum);
            this.ratingInfo.set(answer.ratinginfo);
            if (forum.istracked === false) {
                // Then the site takes none for read.
                answer.posts.forEach((post) => (post.unread = false));
            }
            this.posts.set([...answer.posts, ...waiting]);
            if (isFirst) {
                this.tellView();
                void this.loadState();
            }
            this.screen.loadError.set('');
            if (answer.posts.some(({ unread }) => unread)) {
                void this.utils.ignoreErrors(this.markRead());
            }
            this.isLoaded.set(true);
        } catch (error) {
            if (!this.loads.isOutdated(load)) {
                this.screen.showLoadError(error, 'addon.mod_forum.errorgetdiscussion', this.posts().length > 0);
                this.isLoaded.set(true);
            }
        }
    }

    private async readPosts(): Promise<AddonModForumPosts> {
        const read = (readingStrategy?: CoreSitesReadingStrategy) =>
            this.forums.getDiscussionPosts(this.discussionId(), { cmId: this.cmId(), siteId: this.siteId, readingStrategy });
        const answer = await read();
        const wanted = Number(this.postId() ?? this.parent());
        const isThere = !wanted || answer.posts.some(({ id }) => Number(id) === wanted);

        // What is stored may be older than the post that a link leads to.
        return isThere || this.forum() ? answer : read(CoreSitesReadingStrategy.PreferNetwork).catch(() => answer);
    }

    private async findForum(posts: Promise<Record<string, unknown>>): Promise<AddonModForumData> {
        const cmId = this.cmId();
        const options = { siteId: this.siteId };
        // Where it is known, nobody waits for the posts to say so.
        const { courseid, forumid } = this.courseId() && cmId ? {} : await posts;
        const courseId = Number(this.courseId() ?? courseid ?? 0);
        const forumId = Number(this.forumId() ?? forumid ?? 0);
        if (courseId && cmId) {
            return this.forums.getForum(courseId, cmId, options);
        }

        // Older sites do not say where a discussion belongs that a link leads to. It can be read and answered without that.
        return courseId && forumId
            ? this.forums.getForumById(courseId, forumId, options)
            : { id: forumId, cmid: cmId ?? 0, coursemodule: cmId ?? 0, course: courseId, type: '', name: '' };
    }

    /**
     * Learns what the user may do with the discussion, which can be read before that.
     *
     * @param isAnew Whether the site is asked too how it stands: locked, pinned, starred.
     */
    @CoreReads()
    private async loadState(isAnew = false): Promise<void> {
        const forum = this.forum();
        if (!forum?.id) {
            return;
        }
        const options = { cmId: forum.cmid, siteId: this.siteId };
        // People may have been given more time since the forum was read.
        const reading = this.helper.isCutoffDateReached(forum)
            ? this.forums.getForum(forum.course, forum.cmid, {
                  ...options,
                  readingStrategy: CoreSitesReadingStrategy.PreferNetwork,
              })
            : Promise.resolve(forum);
        const finding =
            (!isAnew && this.record()) ||
            this.helper
                // In a large forum it takes many requests to find an old one, so it is looked for where the news are.
                .findDiscussion(forum.id, forum.cmid, this.discussionId(), this.siteId, this.record() ? 5 : 1)
                .catch(() => undefined);
        const [access, canAdd, isClosed] = await Promise.all([
            this.forums.getAccessInformation(forum.id, options).catch(() => ({})),
            this.forums.canAddDiscussionToAll(forum.id, options).catch(() => undefined),
            reading.catch(() => forum).then((latest) => this.helper.isClosed(latest, options)),
        ]);
        this.access.set(access);
        this.isClosed.set(isClosed);
        this.canPin.set(this.forums.isSetPinStateAvailableForSite() && !!canAdd?.canpindiscussions);
        const record = await finding;
        this.record.update((known) => record ?? known);
        // The list may know of posts that came after those that are stored.
        const times = this.posts().map(({ timecreated }) => Number(timecreated));
        if (record && this.posts().length && Number(record.timemodified) > Math.max(...times)) {
            await this.refresh();
        }
    }

    /** Learns how a discussion stands that nobody has found among the news: what can be changed of it depends on that. */
    private async findRecord(): Promise<AddonModForumDiscussion | undefined> {
        const { id, cmid } = this.forum()!;
        if (!id) {
            return undefined;
        }
        const loading = this.domUtils.showModalLoading();
        try {
            this.record.set(await loading.orCancel(this.helper.findDiscussion(id, cmid, this.discussionId(), this.siteId)));
        } catch {
            // The order of the posts can be chosen without.
        } finally {
            await loading.dismiss();
        }

        return this.record();
    }

    private async readMode(): Promise<Mode> {
        if (this.parent()) {
            return 'nested';
        }
        try {
            const stored = await this.sites.getCurrentSite()!.getLocalSiteConfig<string>(MODE_SETTING);

            return stored in MODES ? (stored as Mode) : 'nested';
        } catch {
            const value = await this.users.getUserPreference('forum_displaymode', this.siteId).catch(() => null);

            // Who never chose sees what the site shows then.
            return value ? (SITE_MODES[value] ?? 'flat-oldest') : 'nested';
        }
    }

    /** Those of which ratings wait together. */
    private getRatedPosts() {
        return {
            ...AddonModForumSyncProvider.RATED,
            instanceId: Number(this.forum()?.cmid ?? this.cmId()),
            itemSetId: this.discussionId(),
        };
    }

    private async findOfflineRatings(): Promise<void> {
        this.hasOfflineRatings.set(await this.offlineRatings.hasRatings(this.getRatedPosts(), this.siteId));
    }

    private async sendWaiting(showErrors = false): Promise<void> {
        if (this.hasOfflineRatings()) {
            await this.utils.ignoreErrors(this.ratingSync.syncRatings(this.getRatedPosts(), this.siteId));
        }
        if (!this.posts().some(({ id }) => id < 0)) {
            return;
        }
        try {
            const { updated } = await this.sync.replies.sync(this.syncId(), this.siteId);
            if (updated) {
                await this.refresh();
                this.tellReply();
            }
        } catch (error) {
            if (showErrors) {
                this.screen.showError(error, 'core.errorsync');
            }
        }
    }

    /** The site takes posts as read once it has given them out. */
    private async markRead(): Promise<void> {
        const forum = this.forum()!;
        const site = await this.sites.getSite(this.siteId);
        for (const key of this.forums.getPostsKeys(this.discussionId())) {
            await site.changeStored<{ posts: object[] }>(key, ({ posts }) =>
                posts.forEach((post) => Object.assign(post, { unread: false, postread: true })),
            );
        }
        // The row of the forum tells how many are left, in what is stored of the course.
        await Promise.all([
            this.forums.invalidateForumData(forum.course, this.siteId),
            site.invalidateWsCacheForKey(this.courses.getSectionsCacheKey(forum.course)),
        ]);
        this.events.trigger(AddonModForumEvents.MARK_READ, { courseId: forum.course, moduleId: forum.cmid }, this.siteId);
    }

    private tellView(): void {
        const forumId = this.forum()?.id ?? this.forumId();
        if (forumId) {
            this.events.trigger(AddonModForumEvents.VIEW_DISCUSSION, { forumId, discussion: this.discussionId() }, this.siteId);
        }
    }

    private tellReply(): void {
        const forumId = this.forum()!.id;
        void this.forums
            .invalidateDiscussionsList(forumId, this.siteId)
            .finally(() =>
                this.events.trigger(
                    AddonModForumEvents.REPLY_DISCUSSION,
                    { forumId, discussionId: this.discussionId() },
                    this.siteId,
                ),
            );
    }

    /** Older sites tell only of a single post what may be done with it, and none has told it yet of one that was just sent. */
    private async readRights(post: AddonModForumPost): Promise<AddonModForumPost> {
        if (post.capabilities.delete !== undefined || !this.app.isOnline()) {
            return post;
        }

        const loading = this.domUtils.showModalLoading();
        const options = { cmId: this.forum()!.cmid, siteId: this.siteId };
        try {
            return await loading.orCancel(this.forums.getDiscussionPost(this.discussionId(), post.id, options));
        } catch {
            // The rest of the menu works without.
            return post;
        } finally {
            await loading.dismiss();
        }
    }

    private async editPost(post: AddonModForumPost): Promise<void> {
        const changed = async () => {
            await this.refresh();
            this.tellReply();
        };
        await this.modals.open('AddonModForumEditPostPage', { post, forum: this.forum()!, changed });
    }

    private async deletePost(post: AddonModForumPost): Promise<void> {
        let loading: { dismiss(): unknown } | undefined;
        try {
            await this.confirmDeletion(post);
            loading = this.domUtils.showModalLoading('core.deleting', true);
            await this.helper.deletePost(post, this.forum()!.id, this.siteId);
            this.domUtils.showToast('addon.mod_forum.deletedpost', true);
            if (post.parentid) {
                await this.refresh();
                this.tellReply();
            } else {
                await this.leaveDeleted();
            }
        } catch (error) {
            this.screen.showFailedChange(error, 'addon.mod_forum.errordeletepost');
        } finally {
            loading?.dismiss();
        }
    }

    /** The site deletes all answers along with a post. */
    private confirmDeletion(post: AddonModForumPost): Promise<unknown> {
        const question: string = post.parentid
            ? this.translate.instant('addon.mod_forum.deletesure')
            : this.translate.instant('addon.mod_forum.deletediscussionsure', { $a: this.textUtils.readName(post.subject) });
        const count = this.countAnswers(post.id);
        const answers: string = count ? this.translate.instant('addon.mod_forum.numreplies', { $a: count }) : '';

        return this.domUtils.showConfirm(
            [question, answers]
                .filter(Boolean)
                .map((text) => `<p>${this.textUtils.escapeHTML(text)}</p>`)
                .join(''),
            undefined,
            this.translate.instant('core.delete'),
        );
    }

    private countAnswers(id: number): number {
        const answers = this.posts().filter((post) => post.id > 0 && Number(post.parentid) === Number(id));

        return answers.reduce((count, answer) => count + 1 + this.countAnswers(answer.id), 0);
    }

    private async leaveDeleted(): Promise<void> {
        const forumId = this.forum()!.id;
        await this.utils.ignoreErrors(this.forums.invalidateDiscussionsList(forumId, this.siteId));
        const change = { forumId, discussionId: this.discussionId(), isDeleted: true };
        if (!this.screen.isGone) {
            await this.goToList(this.forum()!);
        }
        this.events.trigger(AddonModForumEvents.CHANGE_DISCUSSION, change, this.siteId);
    }
}
