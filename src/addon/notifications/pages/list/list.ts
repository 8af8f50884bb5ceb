import { ChangeDetectionStrategy, Component, ElementRef, inject, OnDestroy, OnInit, signal } from '@angular/core';
import { IonAvatar } from '@ionic/angular/ion-avatar';
import { IonButton } from '@ionic/angular/ion-button';
import { IonSpinner } from '@ionic/angular/ion-spinner';
import { TranslatePipe } from '@ngx-translate/core';

import { CoreEmptyBoxComponent } from '@components/empty-box/empty-box';
import { CoreIconComponent } from '@components/icon/icon';
import { CoreInfiniteLoadingComponent } from '@components/infinite-loading/infinite-loading';
import { CoreLongListComponent } from '@components/long-list/long-list';
import { CoreNoticesPermissionComponent } from '@components/notices-permission/notices-permission';
import { CorePageComponent } from '@components/page/page';
import { CoreUserAvatarComponent } from '@components/user-avatar/user-avatar';
import { CorePushNotificationsDelegate } from '@core/pushnotifications/providers/delegate';
import { CoreFormatTextDirective } from '@directives/format-text';
import { toPageState } from '@navigation/page-content';
import { CoreContentScreen, CoreReads } from '@navigation/screen';
import { CoreNamePipe } from '@pipes/name';
import { CoreTimeAgoPipe } from '@pipes/time-ago';
import { CoreEventsProvider } from '@providers/events';
import { CoreSitesProvider } from '@providers/sites';
import { CoreTextUtilsProvider } from '@providers/utils/text';
import { CoreUtilsProvider } from '@providers/utils/utils';

import { AddonNotificationsActionsComponent } from '../../components/actions/actions';
import { AddonNotificationsRowDirective } from '../../components/actions/row';
import { AddonNotificationsProvider } from '../../providers/notifications';
import { AddonNotificationsHelperProvider } from '../../providers/notifications-helper';
import { removeRules } from '../../providers/plain-text';
import { AddonNotificationsRecord } from '../../providers/records';

/** A notification with the HTML that the list shows. */
interface ShownNotification extends AddonNotificationsRecord {
    displayfullhtml: boolean;
}

/** What the site told the user, newest first. What is shown counts as read. */
@Component({
    selector: 'page-addon-notifications-list',
    templateUrl: './list.html',
    styleUrl: './list.scss',
    host: { '(document:visibilitychange)': 'visibilityChanged()' },
    changeDetection: ChangeDetectionStrategy.OnPush,
    imports: [
        CoreNamePipe,
        AddonNotificationsActionsComponent,
        AddonNotificationsRowDirective,
        CoreEmptyBoxComponent,
        CoreFormatTextDirective,
        CoreIconComponent,
        CoreInfiniteLoadingComponent,
        CoreLongListComponent,
        CoreNoticesPermissionComponent,
        CorePageComponent,
        CoreTimeAgoPipe,
        CoreUserAvatarComponent,
        IonAvatar,
        IonButton,
        IonSpinner,
        TranslatePipe,
    ],
})
export class AddonNotificationsListPage implements OnInit, OnDestroy {
    protected readonly notifications = signal<readonly ShownNotification[]>([]);
    protected readonly notificationsLoaded = signal(false);
    protected readonly canLoadMore = signal(false);
    protected readonly loadMoreError = signal(false);
    protected readonly canMarkAllNotificationsAsRead = signal(false);
    protected readonly loadingMarkAllNotificationsAsRead = signal(false);

    private readonly events = inject(CoreEventsProvider);
    private readonly helper = inject(AddonNotificationsHelperProvider);
    private readonly notificationsProvider = inject(AddonNotificationsProvider);
    private readonly screen = new CoreContentScreen((_tellAge, isReturn) => this.addNews(isReturn));
    protected readonly content = toPageState(this.screen, this.notificationsLoaded, () => this.refreshNotifications());
    private readonly siteId = inject(CoreSitesProvider).getCurrentSiteId();
    private readonly textUtils = inject(CoreTextUtilsProvider);
    private readonly utils = inject(CoreUtilsProvider);

    private readonly host = inject<ElementRef<HTMLElement>>(ElementRef).nativeElement;
    /** Tells when another tab or page hides this one, and when it shows again. */
    private readonly observer = new IntersectionObserver(() => this.visibilityChanged());
    private pendingRefresh = false;
    /** Changes with each new list, so that answers for the one before are dropped. */
    private listNumber = 0;
    private marking: Promise<void> = Promise.resolve();

    private readonly pushObserver = inject(CorePushNotificationsDelegate)
        .on('receive')
        .subscribe(({ notif, site }) => {
            if (this.utils.isTrueOrOne(notif) && site === this.siteId) {
                this.lookForNews();
            }
        });

    constructor() {
        // Both count the unread ones anew, and what is counted should be here.
        this.screen.on(AddonNotificationsProvider.READ_CRON_EVENT, () => this.lookForNews(), this.siteId);
        this.screen.on(AddonNotificationsProvider.READ_CHANGED_EVENT, () => this.lookForNews(), this.siteId);
    }

    ngOnInit(): void {
        void this.showFirst();
        this.observer.observe(this.host);
    }

    ngOnDestroy(): void {
        this.pushObserver.unsubscribe();
        this.observer.disconnect();
    }

    /** @param refresh Whether what comes takes the place of what is there, rather than following it. */
    @CoreReads()
    async fetchNotifications(refresh = false): Promise<void> {
        const listNumber = refresh ? ++this.listNumber : this.listNumber;
        this.loadMoreError.set(false);
        try {
            if (!refresh) {
                // Some sites keep the read ones in another list, so it must be known where each of them stands.
                await this.marking;
            }
            const known = refresh ? [] : this.notifications();
            const page = await this.helper.getNotifications(known, undefined, true, false, false, this.siteId);
            // News may stand above them by now.
            const shown = refresh ? [] : this.notifications();
            // A list that became shorter meanwhile goes on elsewhere.
            if (listNumber !== this.listNumber || known.length > shown.length) {
                return;
            }
            this.notifications.set([...shown, ...this.findNew(page.notifications, shown)]);
            this.canLoadMore.set(page.canLoadMore);
            this.screen.loadError.set('');
            this.markShown(page.notifications);
        } catch (error) {
            if (listNumber !== this.listNumber) {
                return;
            }
            this.screen.showLoadError(error, 'addon.notifications.errorgetnotifications', this.notifications().length > 0);
            this.loadMoreError.set(true);
        }
        this.notificationsLoaded.set(true);
    }

    async refreshNotifications(): Promise<void> {
        await this.utils.ignoreErrors(this.notificationsProvider.invalidateNotificationsList(this.siteId));
        await this.fetchNotifications(true);
    }

    async loadMore(complete: () => void): Promise<void> {
        await this.fetchNotifications();
        complete();
    }

    async markAllNotificationsAsRead(): Promise<void> {
        this.loadingMarkAllNotificationsAsRead.set(true);
        try {
            // When its answer gets lost, the site has marked them all the same.
            const tell = () => this.events.trigger(AddonNotificationsProvider.READ_CHANGED_EVENT, {}, this.siteId);
            await this.notificationsProvider.markAllNotificationsAsRead().finally(tell);
            this.notificationsLoaded.set(false);
            await this.refreshNotifications();
            // Until then nobody knows whether any is left to mark.
            await this.marking;
        } catch (error) {
            this.screen.showError(error, 'core.unexpectederror');
        }
        this.loadingMarkAllNotificationsAsRead.set(false);
    }

    /** Tells the site what was shown. The rows keep their marks until the next load, so that people see what was new. */
    async markNotificationsAsRead(notifications: readonly AddonNotificationsRecord[]): Promise<void> {
        const unread = notifications.filter(({ read }) => !read);
        const marked = new Set<number>();
        await Promise.allSettled(
            unread.map(async (notification) => {
                await this.notificationsProvider.markNotificationRead(notification.id, this.siteId);
                notification.isMarkedRead = true;
                marked.add(notification.id);
            }),
        );
        if (unread.length) {
            void this.announce(marked);
        }
        await this.updateMarkAll();
    }

    private async showFirst(): Promise<void> {
        await this.fetchNotifications(true);
        await this.marking;
        if (this.canMarkAllNotificationsAsRead()) {
            // The list may be a stored one, from before the last notification came.
            this.lookForNews();
        }
    }

    private markShown(notifications: readonly AddonNotificationsRecord[]): void {
        const earlier = this.marking;
        this.marking = this.markNotificationsAsRead(notifications).then(() => earlier);
    }

    private async announce(marked: ReadonlySet<number>): Promise<void> {
        await this.utils.ignoreErrors(this.notificationsProvider.storeAsRead(marked, this.siteId));
        await this.utils.ignoreErrors(this.notificationsProvider.invalidateNotificationsList(this.siteId));
        this.events.trigger(AddonNotificationsProvider.READ_CHANGED_EVENT, {}, this.siteId);
    }

    private async updateMarkAll(): Promise<void> {
        if (!this.notificationsProvider.isMarkAllNotificationsAsReadEnabled()) {
            this.canMarkAllNotificationsAsRead.set(false);

            return;
        }
        this.loadingMarkAllNotificationsAsRead.set(true);
        const unread = await this.utils.ignoreErrors(
            this.notificationsProvider.getUnreadNotificationsCount(undefined, this.siteId),
        );
        // A site that does not tell may still have some.
        if (unread !== undefined) {
            this.canMarkAllNotificationsAsRead.set(Number.parseInt(String(unread), 10) > 0);
        }
        this.loadingMarkAllNotificationsAsRead.set(false);
    }

    protected visibilityChanged(): void {
        if (this.pendingRefresh) {
            this.lookForNews();
        }
    }

    /** What is shown counts as read, so it waits until somebody can see it. */
    private lookForNews(): void {
        this.pendingRefresh = document.hidden || !this.host.checkVisibility();
        if (!this.pendingRefresh && this.notificationsLoaded()) {
            const forgotten = this.notificationsProvider.invalidateNotificationsList(this.siteId);
            void this.utils.ignoreErrors(forgotten.then(() => this.addNews()));
        }
    }

    /**
     * Puts what came since above what is shown. Somebody may be reading, so nothing else changes.
     *
     * @param isReturn Whether people were away for a while: what they read before is new no more.
     */
    @CoreReads()
    private async addNews(isReturn = false): Promise<void> {
        const { listNumber } = this;
        const { notifications, canLoadMore } = await this.helper.getNotifications([], undefined, true, false, false, this.siteId);
        if (listNumber !== this.listNumber) {
            return;
        }
        if (isReturn) {
            this.notifications().forEach((known) => (known.read ||= known.isMarkedRead));
        }
        const news = this.findNew(notifications, this.notifications());
        const shown = this.notifications().map((known) => this.withNewText(known, notifications));
        if (!news.length) {
            this.notifications.set(shown);

            return;
        }
        if (news.length === notifications.length) {
            // Between these and the old ones there may be others.
            this.listNumber++;
            this.notifications.set(news);
            this.canLoadMore.set(canLoadMore);
        } else {
            this.notifications.set([...news, ...shown].sort((one, other) => other.timecreated - one.timecreated));
        }
        this.markShown(news);
    }

    /** What a site words anew, as after its language was changed. The marks stay, so that people see what was new. */
    private withNewText(known: ShownNotification, notifications: readonly AddonNotificationsRecord[]): ShownNotification {
        const latest = notifications.find(({ key }) => key === known.key);
        const { read, isMarkedRead } = known;

        // The same record, since its mark may be on its way to the site.
        return latest ? Object.assign(known, this.formatText(latest), { read, isMarkedRead }) : known;
    }

    private findNew(
        notifications: readonly AddonNotificationsRecord[],
        shown: readonly ShownNotification[],
    ): ShownNotification[] {
        const known = new Set(shown.map(({ key }) => key));

        return notifications.filter(({ key }) => !known.has(key)).map((notification) => this.formatText(notification));
    }

    /** Forums send their posts as HTML; what others send is plain, and may be what anybody typed. */
    private formatText(notification: AddonNotificationsRecord): ShownNotification {
        const { component, fullmessagehtml, mobiletext } = notification;
        const displayfullhtml = component === 'mod_forum' && !!fullmessagehtml;
        const plain = this.textUtils.escapeHTML(removeRules(mobiletext).trim());

        return Object.assign(notification, {
            displayfullhtml,
            mobiletext: displayfullhtml ? fullmessagehtml : this.textUtils.replaceNewLines(plain, '<br>'),
        });
    }
}
