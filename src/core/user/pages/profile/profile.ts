import { ChangeDetectionStrategy, Component, computed, inject, input, OnInit, Signal, signal } from '@angular/core';
import { IonAvatar } from '@ionic/angular/ion-avatar';
import { IonButton } from '@ionic/angular/ion-button';
import { IonItem } from '@ionic/angular/ion-item';
import { IonLabel } from '@ionic/angular/ion-label';
import { IonList } from '@ionic/angular/ion-list';
import { IonSpinner } from '@ionic/angular/ion-spinner';
import { TranslatePipe, TranslateService } from '@ngx-translate/core';

import { CoreIconComponent } from '@components/icon/icon';
import { CorePageComponent } from '@components/page/page';
import { injectOpeningNav } from '@components/split-view/split-view-ref';
import { CoreUserAvatarComponent } from '@components/user-avatar/user-avatar';
import { CoreCoursesProvider } from '@core/courses/providers/courses';
import { CoreFileUploaderHelperProvider } from '@core/fileuploader/providers/fileuploader-helper';
import { NavController } from '@navigation/nav-controller';
import { toPageState } from '@navigation/page-content';
import { CoreContentScreen, CoreReads } from '@navigation/screen';
import { CoreEventsProvider } from '@providers/events';
import { CoreSitesProvider } from '@providers/sites';
import { CoreDomUtilsProvider } from '@providers/utils/dom';
import { CoreMimetypeUtilsProvider } from '@providers/utils/mimetype';
import { CoreUtilsProvider } from '@providers/utils/utils';
import { toId } from '@singletons/to-id';

import { CoreUserProfile } from '../../providers/records';
import { CoreUserProvider } from '../../providers/user';
import { CoreUserDelegate, CoreUserProfileHandlerData, CoreUserProfileHandlerToDisplay } from '../../providers/user-delegate';
import { CoreUserHelperProvider } from '../../providers/user-helper';

/** Who a user is, and what one can do with them. */
@Component({
    selector: 'page-core-user-profile',
    templateUrl: './profile.html',
    styleUrl: './profile.scss',
    changeDetection: ChangeDetectionStrategy.OnPush,
    imports: [
        CoreIconComponent,
        CorePageComponent,
        CoreUserAvatarComponent,
        IonAvatar,
        IonButton,
        IonItem,
        IonLabel,
        IonList,
        IonSpinner,
        TranslatePipe,
    ],
})
export class CoreUserProfilePage implements OnInit {
    /** Links hand ids on as texts. */
    readonly userId = input.required({ transform: Number });
    /** The course in whose context the user is seen. */
    readonly courseId = input(undefined, { transform: toId });

    protected readonly user = signal<CoreUserProfile | undefined>(undefined);
    protected readonly address = signal('');
    protected readonly roles = signal('');
    protected readonly userLoaded = signal(false);
    protected readonly isDeleted = signal(false);
    protected readonly isEnrolled = signal(true);
    protected readonly canChangeProfilePicture = computed(() => this.mayChangePicture());

    private readonly handlers = signal<Signal<readonly CoreUserProfileHandlerToDisplay[]>>(signal([]));
    protected readonly communicationHandlers = computed(() => this.getEntries(CoreUserDelegate.TYPE_COMMUNICATION));
    protected readonly actionHandlers = computed(() => this.getEntries(CoreUserDelegate.TYPE_ACTION));
    protected readonly newPageHandlers = computed(() => this.getEntries(CoreUserDelegate.TYPE_NEW_PAGE));
    protected readonly isLoadingHandlers = computed(() => {
        this.handlers()();

        return !this.userDelegate.areHandlersLoaded(this.userId());
    });

    private readonly courses = inject(CoreCoursesProvider);
    private readonly domUtils = inject(CoreDomUtilsProvider);
    private readonly events = inject(CoreEventsProvider);
    private readonly getNav = injectOpeningNav();
    private readonly mimetypes = inject(CoreMimetypeUtilsProvider);
    private readonly nav = inject(NavController);
    private readonly screen = new CoreContentScreen(() => this.fetchUser());
    protected readonly content = toPageState(this.screen, this.userLoaded, () => this.refreshUser());
    private readonly sites = inject(CoreSitesProvider);
    private readonly translate = inject(TranslateService);
    private readonly uploader = inject(CoreFileUploaderHelperProvider);
    private readonly userDelegate = inject(CoreUserDelegate);
    private readonly userHelper = inject(CoreUserHelperProvider);
    private readonly users = inject(CoreUserProvider);
    private readonly utils = inject(CoreUtilsProvider);
    private readonly site = this.sites.getCurrentSite()!;
    private hasCheckedPicture = false;

    async ngOnInit(): Promise<void> {
        this.screen.on(
            CoreUserProvider.PROFILE_REFRESHED,
            ({ userId, user }) => {
                if (user && Number(userId) === this.userId()) {
                    this.user.update((shown) => shown && { ...shown, email: user.email });
                    this.address.set(this.userHelper.formatAddress('', user.city, user.country));
                }
            },
            this.site.getId(),
        );

        await this.fetchUser();
        const user = this.user();
        if (user) {
            // The site says there whether the user is gone. On a bad connection that comes after the profile.
            await this.site.outlasts(this.logView(user));
        }
        this.userLoaded.set(true);
    }

    /** Elsewhere the same person may have been looked up outside of this course, where other entries show. */
    ionViewWillEnter(): void {
        const user = this.user();
        if (user) {
            this.showEntries(user);
        }
    }

    async refreshUser(): Promise<void> {
        const siteId = this.site.getId();
        await Promise.allSettled([
            this.users.invalidateUserCache(this.userId(), siteId),
            this.courses.invalidateUserNavigationOptions(siteId),
            this.courses.invalidateUserAdministrationOptions(siteId),
        ]);
        await this.fetchUser();
        this.events.trigger(
            CoreUserProvider.PROFILE_REFRESHED,
            { courseId: this.courseId(), userId: this.userId(), user: this.user() },
            siteId,
        );
    }

    async changeProfilePicture(): Promise<void> {
        try {
            const title = this.translate.instant('core.user.newpicture');
            const images = this.mimetypes.getGroupMimeInfo('image', 'mimetypes');
            const { itemid } = await this.uploader.selectAndUploadFile(-1, title, images);
            const loading = this.domUtils.showModalLoading('core.sending', true);
            try {
                const picture = await this.users.changeProfilePicture(itemid, this.userId());
                this.announcePicture(picture);
                void this.utils.ignoreErrors(this.sites.updateSiteInfo(this.site.getId()));
                void this.refreshUser();
            } finally {
                loading.dismiss();
            }
        } catch (error) {
            if (error) {
                this.screen.showFailedChange(error, 'core.fileuploader.errorwhileuploading');
            }
        }
    }

    protected openAbout(): void {
        void this.nav.push('CoreUserAboutPage', { userId: this.userId(), courseId: this.courseId() });
    }

    protected runAction(event: Event, entry: CoreUserProfileHandlerData): void {
        const user = this.user();
        if (user && !entry.spinner) {
            entry.action?.(event, this.getNav() ?? this.nav, user, this.courseId());
        }
    }

    @CoreReads()
    private async fetchUser(): Promise<void> {
        try {
            const user = await this.users.getProfile(this.userId(), this.courseId(), false, this.site.getId());
            this.user.set(user);
            this.screen.loadError.set('');
            this.address.set(this.userHelper.formatAddress('', user.city, user.country));
            this.roles.set(this.userHelper.formatRoleList(user.roles));
            this.showEntries(user);
            await this.checkPicture(user);
        } catch (error) {
            this.screen.showLoadError(error, 'core.user.errorloaduser', !!this.user());
        }
    }

    private showEntries(user: CoreUserProfile): void {
        this.handlers.set(this.userDelegate.getProfileHandlersFor(user, this.courseId()));
    }

    /** The site tells of one's own picture in two places, of which one may be behind. */
    private async checkPicture({ profileimageurl }: CoreUserProfile): Promise<void> {
        const isKnown = () => profileimageurl === this.site.getInfo()?.userpictureurl;
        if (this.userId() !== this.site.getUserId() || !profileimageurl || isKnown()) {
            return;
        }

        const isUpdated = await this.utils.promiseWorks(this.sites.updateSiteInfo(this.site.getId()));
        if (!isUpdated || isKnown()) {
            this.announcePicture(profileimageurl);
        } else if (!this.hasCheckedPicture) {
            // Once: some sites never give the same address in both places.
            this.hasCheckedPicture = true;
            void this.refreshUser();
        }
    }

    private announcePicture(picture: string): void {
        this.events.trigger(CoreUserProvider.PROFILE_PICTURE_UPDATED, { userId: this.userId(), picture }, this.site.getId());
    }

    private async logView({ fullname }: CoreUserProfile): Promise<void> {
        try {
            await this.users.logView(this.userId(), this.courseId(), fullname);
        } catch (error) {
            const { errorcode } = (error ?? {}) as { errorcode?: string };
            this.isDeleted.set(errorcode === 'userdeleted');
            this.isEnrolled.set(errorcode !== 'notenrolledprofile');
        }
    }

    private mayChangePicture(): boolean {
        const courseId = this.courseId();

        return (
            (!courseId || courseId === this.site.getSiteHomeId()) &&
            this.userId() === this.site.getUserId() &&
            this.site.canUploadFiles() &&
            this.site.wsAvailable('core_user_update_picture') &&
            !this.users.isUpdatePictureDisabledInSite(this.site)
        );
    }

    private getEntries(type: string): CoreUserProfileHandlerToDisplay[] {
        const known: string[] = [CoreUserDelegate.TYPE_COMMUNICATION, CoreUserDelegate.TYPE_ACTION];

        return this.handlers()().filter(
            (entry) =>
                !entry.data.hidden &&
                (type === CoreUserDelegate.TYPE_NEW_PAGE ? !known.includes(entry.type) : entry.type === type),
        );
    }
}
