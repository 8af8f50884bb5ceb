import { ChangeDetectionStrategy, Component, computed, inject, input, OnInit, signal } from '@angular/core';
import { IonBadge } from '@ionic/angular/ion-badge';
import { IonButtons } from '@ionic/angular/ion-buttons';
import { IonContent } from '@ionic/angular/ion-content';
import { IonHeader } from '@ionic/angular/ion-header';
import { IonTitle } from '@ionic/angular/ion-title';
import { IonToolbar } from '@ionic/angular/ion-toolbar';
import { TranslatePipe } from '@ngx-translate/core';

import { CoreBackButtonComponent } from '@components/back-button/back-button';
import { CoreEmptyBoxComponent } from '@components/empty-box/empty-box';
import { CoreLoadErrorComponent } from '@components/load-error/load-error';
import { CoreLoadingComponent } from '@components/loading/loading';
import { CoreRefresherComponent } from '@components/refresher/refresher';
import { CoreCoursesProvider } from '@core/courses/providers/courses';
import type { CoreCoursesUserCourse } from '@core/courses/providers/records';
import { CoreUserProfile } from '@core/user/providers/records';
import { CoreUserProvider } from '@core/user/providers/user';
import { CoreExternalContentDirective } from '@directives/external-content';
import { CoreFormatTextDirective } from '@directives/format-text';
import { CoreLinkDirective } from '@directives/link';
import { CoreScreen } from '@navigation/screen';
import { CoreFormatDatePipe } from '@pipes/format-date';
import { CoreSitesProvider } from '@providers/sites';
import { CoreTimeUtilsProvider } from '@providers/utils/time';
import { CoreUtilsProvider } from '@providers/utils/utils';

import { AddonBadgesBadge, AddonBadgesProvider } from '../../providers/badges';

/** A badge that somebody earned. */
@Component({
    selector: 'page-addon-badges-issued-badge',
    templateUrl: './issued-badge.html',
    styleUrl: './issued-badge.scss',
    changeDetection: ChangeDetectionStrategy.OnPush,
    imports: [
        CoreBackButtonComponent,
        CoreEmptyBoxComponent,
        CoreExternalContentDirective,
        CoreFormatDatePipe,
        CoreFormatTextDirective,
        CoreLinkDirective,
        CoreLoadErrorComponent,
        CoreLoadingComponent,
        CoreRefresherComponent,
        IonBadge,
        IonButtons,
        IonContent,
        IonHeader,
        IonTitle,
        IonToolbar,
        TranslatePipe,
    ],
})
export class AddonBadgesIssuedBadgePage implements OnInit {
    /** The badges of the site are searched when absent. */
    readonly courseId = input<number>();
    /** The current user when absent. */
    readonly userId = input<number>();
    readonly badgeHash = input.required<string>();

    readonly badge = signal<AddonBadgesBadge | undefined>(undefined);
    readonly user = signal<Partial<CoreUserProfile>>({});
    readonly course = signal<CoreCoursesUserCourse | undefined>(undefined);
    readonly badgeLoaded = signal(false);
    /** When the badge was read, in seconds. */
    readonly currentTime = signal(0);

    /** Whether the badges were read, but this one is not among them. */
    protected readonly isMissing = signal(false);
    protected readonly isOwn = computed(() => this.whose() === this.sites.getCurrentSiteUserId());

    private readonly badgesProvider = inject(AddonBadgesProvider);
    private readonly courses = inject(CoreCoursesProvider);
    protected readonly screen = new CoreScreen();
    private readonly sites = inject(CoreSitesProvider);
    private readonly siteId = this.sites.getCurrentSiteId();
    private readonly timeUtils = inject(CoreTimeUtilsProvider);
    private readonly users = inject(CoreUserProvider);
    private readonly utils = inject(CoreUtilsProvider);
    private readonly whose = computed(() => Number(this.userId()) || this.sites.getCurrentSiteUserId());
    private readonly where = computed(() => Number(this.courseId()) || 0);

    async ngOnInit(): Promise<void> {
        await this.fetchIssuedBadge();
        this.badgeLoaded.set(true);
    }

    /** Never fails: what went wrong is shown. */
    async fetchIssuedBadge(): Promise<void> {
        this.currentTime.set(this.timeUtils.timestamp());
        await Promise.all([this.fetchUser(), this.fetchBadge()]);
    }

    async refreshBadge(): Promise<void> {
        await this.utils.ignoreErrors(this.badgesProvider.invalidateUserBadges(this.where(), this.whose(), this.siteId));
        await this.fetchIssuedBadge();
    }

    /** A badge is worth seeing also without its owner's name. */
    private async fetchUser(): Promise<void> {
        const reading = this.users.getProfile(this.whose(), this.where(), true, this.siteId);
        this.user.set(await this.utils.ignoreErrors(reading, {}));
    }

    private async fetchBadge(): Promise<void> {
        try {
            const badges = await this.badgesProvider.getUserBadges(this.where(), this.whose(), this.siteId);
            const badge = badges.find(({ uniquehash }) => uniquehash === this.badgeHash());
            this.isMissing.set(!badge);
            if (badge?.courseid) {
                this.course.set(await this.utils.ignoreErrors(this.courses.getUserCourse(badge.courseid, true, this.siteId)));
            }
            this.badge.set(badge);
        } catch (error) {
            this.screen.showLoadError(error, 'addon.badges.errorloadbadge', !!this.badge());
        }
    }
}
