import { ChangeDetectionStrategy, Component, computed, inject, input, OnInit, signal } from '@angular/core';
import { IonBadge } from '@ionic/angular/ion-badge';
import { TranslatePipe } from '@ngx-translate/core';

import { CoreEmptyBoxComponent } from '@components/empty-box/empty-box';
import { CorePageComponent } from '@components/page/page';
import { CoreCoursesProvider } from '@core/courses/providers/courses';
import type { CoreCoursesUserCourse } from '@core/courses/providers/records';
import { CoreUserProfile } from '@core/user/providers/records';
import { CoreUserProvider } from '@core/user/providers/user';
import { CoreExternalContentDirective } from '@directives/external-content';
import { CoreFormatTextDirective } from '@directives/format-text';
import { CoreLinkDirective } from '@directives/link';
import { CorePageContent } from '@navigation/page-content';
import { CoreFormatDatePipe } from '@pipes/format-date';
import { CoreNamePipe } from '@pipes/name';
import { CorePassingTime } from '@providers/passing-time';
import { CoreSitesProvider } from '@providers/sites';
import { CoreSitesReadingStrategy } from '@providers/sites/records';
import { CoreUtilsProvider } from '@providers/utils/utils';

import { AddonBadgesBadge, AddonBadgesProvider } from '../../providers/badges';

/** A badge that somebody earned. */
@Component({
    selector: 'page-addon-badges-issued-badge',
    templateUrl: './issued-badge.html',
    styleUrl: './issued-badge.scss',
    changeDetection: ChangeDetectionStrategy.OnPush,
    imports: [
        CoreNamePipe,
        CoreEmptyBoxComponent,
        CoreExternalContentDirective,
        CoreFormatDatePipe,
        CoreFormatTextDirective,
        CoreLinkDirective,
        CorePageComponent,
        IonBadge,
        TranslatePipe,
    ],
})
export class AddonBadgesIssuedBadgePage implements OnInit {
    /** The badges of the site are searched when absent. */
    readonly courseId = input<number>();
    /** The current user when absent. */
    readonly userId = input<number>();
    readonly badgeHash = input.required<string>();

    /** Null if the badges were read, but this one is not among them. */
    protected readonly content = new CorePageContent<AddonBadgesBadge | null>(
        () => this.read(),
        'addon.badges.errorloadbadge',
        () => this.badgesProvider.invalidateUserBadges(this.where(), this.whose(), this.siteId),
    );
    protected readonly badge = this.content.value;
    readonly user = signal<Partial<CoreUserProfile>>({});
    readonly course = signal<CoreCoursesUserCourse | undefined>(undefined);

    protected readonly isOwn = computed(() => this.whose() === this.sites.getCurrentSiteUserId());

    private readonly badgesProvider = inject(AddonBadgesProvider);
    private readonly courses = inject(CoreCoursesProvider);
    private readonly sites = inject(CoreSitesProvider);
    private readonly siteId = this.sites.getCurrentSiteId();
    protected readonly time = inject(CorePassingTime);
    private readonly users = inject(CoreUserProvider);
    private readonly utils = inject(CoreUtilsProvider);
    private readonly whose = computed(() => Number(this.userId()) || this.sites.getCurrentSiteUserId());
    private readonly where = computed(() => Number(this.courseId()) || 0);

    async ngOnInit(): Promise<void> {
        await this.content.load();
    }

    private async read(): Promise<AddonBadgesBadge | null> {
        const [badge] = await Promise.all([this.findBadge(), this.fetchUser()]);
        if (badge?.courseid) {
            this.course.set(await this.utils.ignoreErrors(this.courses.getUserCourse(badge.courseid, true, this.siteId)));
        }

        return badge ?? null;
    }

    private async findBadge(): Promise<AddonBadgesBadge | undefined> {
        const search = async (readingStrategy?: CoreSitesReadingStrategy) => {
            const badges = await this.badgesProvider.getUserBadges(this.where(), this.whose(), this.siteId, readingStrategy);

            return badges.find(({ uniquehash }) => uniquehash === this.badgeHash());
        };

        // What is stored may be older than the badge.
        return (await search()) ?? search(CoreSitesReadingStrategy.OnlyNetwork);
    }

    /** A badge is worth seeing also without its owner's name. */
    private async fetchUser(): Promise<void> {
        const reading = this.users.getProfile(this.whose(), this.where(), true, this.siteId);
        this.user.set(await this.utils.ignoreErrors(reading, {}));
    }
}
