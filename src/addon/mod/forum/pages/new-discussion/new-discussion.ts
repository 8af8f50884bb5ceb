import { ChangeDetectionStrategy, Component, computed, inject, input, OnInit, signal, viewChild } from '@angular/core';
import { IonButton } from '@ionic/angular/ion-button';
import { TranslatePipe, TranslateService } from '@ngx-translate/core';

import { CoreIconComponent } from '@components/icon/icon';
import { CorePageComponent } from '@components/page/page';
import { CoreCourseShownWork } from '@core/activity/classes/shown-work';
import { CoreGroup, CoreGroupsProvider } from '@core/course/providers/groups';
import { NavController } from '@navigation/nav-controller';
import { CorePageContent } from '@navigation/page-content';
import { CoreScreen } from '@navigation/screen';
import { CoreEventsProvider } from '@providers/events';
import { CoreSitesProvider } from '@providers/sites';
import { CoreDomUtilsProvider } from '@providers/utils/dom';
import { CoreUtilsProvider } from '@providers/utils/utils';

import { injectWayToList } from '../../classes/way-to-list';
import { AddonModForumWritingComponent } from '../../components/writing/writing';
import { AddonModForumEvents } from '../../providers/events';
import { AddonModForumProvider } from '../../providers/forum';
import { AddonModForumHelperProvider, AddonModForumWriting } from '../../providers/forum-helper';
import { AddonModForumOfflineDiscussionEntry, AddonModForumOfflineProvider } from '../../providers/forum-offline';
import { AddonModForumSyncProvider } from '../../providers/forum-sync';
import { AddonModForumData } from '../../providers/records';

const { ALL_PARTICIPANTS } = AddonModForumProvider;

/** Stands for each group of the user in the choice of groups. */
const EACH_GROUP = -2;

const EMPTY: AddonModForumWriting = { subject: '', message: '', files: [] };

/** The form that starts a discussion, or changes one that waits to be sent. */
@Component({
    selector: 'page-addon-mod-forum-new-discussion',
    templateUrl: './new-discussion.html',
    changeDetection: ChangeDetectionStrategy.OnPush,
    imports: [AddonModForumWritingComponent, CoreIconComponent, CorePageComponent, IonButton, TranslatePipe],
})
export class AddonModForumNewDiscussionPage implements OnInit {
    readonly courseId = input.required<number>();
    readonly cmId = input.required<number>();
    readonly forumId = input.required<number>();
    /** Of the waiting discussion that is changed; 0 for a new one. */
    readonly timeCreated = input(0);

    protected readonly content = new CorePageContent(
        () => this.load(),
        'addon.mod_forum.errorgetforum',
        () =>
            Promise.all([
                this.groupsProvider.invalidateActivityGroupInfo(this.cmId(), undefined, this.siteId),
                this.forums.invalidateCanAddDiscussion(this.forumId(), this.siteId),
            ]),
    );
    protected readonly forum = this.content.value;
    protected readonly start = signal<AddonModForumWriting>(EMPTY);
    protected readonly groups = signal<CoreGroup[]>([]);
    protected readonly groupId = signal(0);
    protected readonly groupFieldId = `addon-mod-forum-group-${inject(CoreUtilsProvider).getUniqueId('AddonModForumNewDiscussionPage')}`;
    /** Whether there is no group any more such as was chosen. No other one takes its place unasked. */
    protected readonly isGroupGone = computed(
        () => this.groups().length > 0 && !this.groups().some(({ id }) => id === this.groupId()),
    );
    /** Why the site would not take a discussion. The form is there all the same, with what was begun in it. */
    protected readonly notice = signal('');
    protected readonly canPin = signal(false);
    protected readonly canAttach = signal(true);
    protected readonly isPinned = signal(false);
    protected readonly isSubscribed = signal(true);
    /** Kept together with what was written. */
    protected readonly choices = {
        start: {},
        read: () => ({ groupId: this.groupId(), isPinned: this.isPinned(), isSubscribed: this.isSubscribed() }),
        show: (choices: { groupId?: number; isPinned?: boolean; isSubscribed?: boolean }) => {
            // Without groups there is nobody to choose between.
            this.groupId.update((id) => (this.groups().length ? (choices.groupId ?? id) : id));
            this.isPinned.update((isPinned) => choices.isPinned ?? isPinned);
            this.isSubscribed.update((isSubscribed) => choices.isSubscribed ?? isSubscribed);
        },
    };
    protected readonly waiting = signal<AddonModForumOfflineDiscussionEntry | undefined>(undefined);
    protected readonly draft = computed(() => ({ newdiscussion: this.waiting()?.timecreated ?? 0 }));

    private readonly domUtils = inject(CoreDomUtilsProvider);
    private readonly events = inject(CoreEventsProvider);
    private readonly forums = inject(AddonModForumProvider);
    private readonly goToList = injectWayToList();
    private readonly groupsProvider = inject(CoreGroupsProvider);
    private readonly helper = inject(AddonModForumHelperProvider);
    private readonly nav = inject(NavController);
    private readonly offline = inject(AddonModForumOfflineProvider);
    private readonly screen = new CoreScreen();
    private readonly siteId = inject(CoreSitesProvider).getCurrentSiteId();
    private readonly sync = inject(AddonModForumSyncProvider);
    private readonly translate = inject(TranslateService);
    private readonly work = new CoreCourseShownWork(this.sync.discussions, () => this.content.load());
    private readonly writing = viewChild(AddonModForumWritingComponent);

    async ngOnInit(): Promise<void> {
        await this.content.load();
    }

    ionViewDidEnter(): void {
        const [forumId, discussion] = [Number(this.forumId()), -this.timeCreated()];
        this.events.trigger(AddonModForumEvents.VIEW_DISCUSSION, { forumId, discussion }, this.siteId);
    }

    protected async send(): Promise<void> {
        const [form, forum] = [this.writing(), this.forum()];
        const writing = await form?.getComplete();
        if (!form || !forum || !writing || (this.waiting() && !(await this.work.keepBack()))) {
            return;
        }
        if (this.isGroupGone()) {
            void this.domUtils.showErrorModal('core.selectagroup', true);

            return;
        }
        const groupIds =
            this.groupId() === EACH_GROUP
                ? this.groups()
                      .map(({ id }) => id)
                      .filter((id) => id > 0)
                : [this.groupId()];
        const choices = { groupIds, isPinned: this.isPinned(), isSubscribed: this.isSubscribed() };
        let discussionIds: number[] = [];
        await form.send({
            send: async (draft) => {
                const discussion = { ...writing, ...choices, draft };
                const timeCreated = this.timeCreated() || undefined;
                const result = await this.helper.addNewDiscussion(forum, discussion, this.siteId, timeCreated);
                ({ discussionIds } = result);
                if (result.refused) {
                    void this.domUtils.showErrorModal('addon.mod_forum.errorposttoallgroups', true);
                }

                return discussionIds.length > 0;
            },
            showResult: () => this.leave(forum, discussionIds),
            errorMessage: 'addon.mod_forum.cannotcreatediscussion',
        });
    }

    protected async discard(): Promise<void> {
        try {
            await this.domUtils.showDeleteConfirm('addon.mod_forum.deletesure');
            await this.work.keepBack();
            const waiting = this.waiting();
            const isGone = !!waiting && (await this.sync.discussions.withdraw(waiting, this.siteId));
            this.writing()?.cancelled();
            await this.leave(this.forum()!, []);
            if (!isGone) {
                // Others may read it there, so nobody must take it for deleted.
                void this.domUtils.showErrorModal('core.alreadysent', true);
            }
        } catch (error) {
            this.screen.showError(error, 'core.unexpectederror');
        }
    }

    private async load(): Promise<AddonModForumData | undefined> {
        const waiting = this.timeCreated() ? await this.loadWaiting() : undefined;
        const forum = await this.forums.getForum(this.courseId(), this.cmId(), { siteId: this.siteId });
        if (this.timeCreated() && !waiting) {
            // It was sent while this page opened, or while people looked at it.
            this.writing()?.overtaken();
            await this.leave(forum, []);

            return undefined;
        }
        const [isClosed] = await Promise.all([
            this.helper.isClosed(forum, { cmId: forum.cmid, siteId: this.siteId }),
            this.loadGroups(forum),
        ]);
        this.notice.set(isClosed ? 'addon.mod_forum.cutoffdatereached' : forum.cancreatediscussions ? '' : 'core.nopermissions');
        // What was chosen and written since stays.
        if (waiting && !this.forum()) {
            const files = await this.offline.files.read(waiting, this.siteId);
            this.start.set({ subject: waiting.subject, message: waiting.message, files });
            this.groupId.set(waiting.groupid);
            this.isSubscribed.set(waiting.options.discussionsubscribe);
            this.isPinned.set(!!waiting.options.discussionpinned);
        }

        return forum;
    }

    private async loadWaiting(): Promise<AddonModForumOfflineDiscussionEntry | undefined> {
        const [forumId, timeCreated] = [Number(this.forumId()), this.timeCreated()];
        const found = await this.offline.getNewDiscussion(forumId, timeCreated, this.siteId).catch(() => undefined);
        const waiting = found && (await this.work.open(found));
        this.waiting.set(waiting);

        return waiting;
    }

    /** Finds out in which groups the user may write. What cannot be asked now, the site decides when it gets the discussion. */
    private async loadGroups({ id, cmid }: AddonModForumData): Promise<void> {
        const options = { cmId: cmid, siteId: this.siteId };
        const forAll = await this.forums
            .canAddDiscussionToAll(id, options)
            .catch(() => ({ status: false, canpindiscussions: false, cancreateattachment: true }));
        this.canPin.set(forAll.canpindiscussions);
        this.canAttach.set(forAll.cancreateattachment);

        const { groups } = await this.groupsProvider.getActivityAllowedGroupsIfEnabled(cmid, undefined, this.siteId);
        const allowed = await Promise.all(
            groups.map(
                (group) =>
                    forAll.status ||
                    this.forums.canAddDiscussion(id, group.id, options).then(
                        ({ status }) => status,
                        () => true,
                    ),
            ),
        );
        const own = groups.filter((_, index) => allowed[index]);
        const forEverybody = { id: ALL_PARTICIPANTS, name: this.translate.instant('core.allparticipants') };
        const forEach = { id: EACH_GROUP, name: this.translate.instant('addon.mod_forum.allmygroups') };
        // A discussion that waits belongs to one group already.
        const hasEach = own.length > 1 && !this.timeCreated();
        this.groups.set([
            ...(forAll.status && groups.length && this.forums.isAllParticipantsFixed() ? [forEverybody] : []),
            ...own,
            ...(hasEach ? [forEach] : []),
        ] as CoreGroup[]);
        this.groupId.update((chosen) => (this.groups().length ? chosen || this.groups()[0].id : 0));
    }

    protected async leave(forum: AddonModForumData, discussionIds: number[]): Promise<void> {
        this.work.end();
        const forumId = Number(this.forumId());
        if (!this.screen.isGone && !(await this.goToList(forum))) {
            // An empty form takes its place.
            await this.nav.setRoot('AddonModForumNewDiscussionPage', {
                courseId: this.courseId(),
                cmId: this.cmId(),
                forumId: this.forumId(),
                timeCreated: 0,
            });
        }
        this.events.trigger(AddonModForumEvents.NEW_DISCUSSION, { forumId, discussionIds }, this.siteId);
    }
}
