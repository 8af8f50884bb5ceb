import { ChangeDetectionStrategy, Component, computed, inject, input, OnInit, signal, viewChild } from '@angular/core';
import { IonBadge } from '@ionic/angular/ion-badge';
import { IonItem } from '@ionic/angular/ion-item';
import { IonLabel } from '@ionic/angular/ion-label';
import { IonList } from '@ionic/angular/ion-list';
import { TranslatePipe } from '@ngx-translate/core';

import { CoreContentComponent } from '@components/content/content';
import { CoreEmptyBoxComponent } from '@components/empty-box/empty-box';
import { CoreHeaderComponent } from '@components/header/header';
import { openFirst } from '@components/split-view/open-first';
import { CoreSplitViewComponent } from '@components/split-view/split-view';
import { CoreUserHeadingComponent } from '@core/user/components/heading/heading';
import { CoreExternalContentDirective } from '@directives/external-content';
import { toPageState } from '@navigation/page-content';
import { CoreContentScreen, CoreReads } from '@navigation/screen';
import { CoreFormatDatePipe } from '@pipes/format-date';
import { CoreNamePipe } from '@pipes/name';
import { CoreSitesProvider } from '@providers/sites';
import { CoreTimeUtilsProvider } from '@providers/utils/time';
import { CoreUtilsProvider } from '@providers/utils/utils';

import { AddonBadgesBadge, AddonBadgesProvider } from '../../providers/badges';

/** The badges that somebody earned on the site, or in one course. */
@Component({
    selector: 'page-addon-badges-user-badges',
    templateUrl: './user-badges.html',
    styleUrl: './user-badges.scss',
    changeDetection: ChangeDetectionStrategy.OnPush,
    imports: [
        CoreContentComponent,
        CoreEmptyBoxComponent,
        CoreExternalContentDirective,
        CoreFormatDatePipe,
        CoreHeaderComponent,
        CoreNamePipe,
        CoreSplitViewComponent,
        CoreUserHeadingComponent,
        IonBadge,
        IonItem,
        IonLabel,
        IonList,
        TranslatePipe,
    ],
})
export class AddonBadgesUserBadgesPage implements OnInit {
    /** The badges of the site when absent. */
    readonly courseId = input<number>();
    /** The current user when absent. */
    readonly userId = input<number>();

    readonly badges = signal<AddonBadgesBadge[]>([]);
    readonly badgesLoaded = signal(false);
    /** When the badges were read, in seconds. */
    readonly currentTime = signal(0);
    /** Of the badge that is open. */
    readonly badgeHash = signal<string | undefined>(undefined);

    private readonly badgesProvider = inject(AddonBadgesProvider);
    protected readonly screen = new CoreContentScreen(() => this.fetchBadges());
    protected readonly content = toPageState(this.screen, this.badgesLoaded, () => this.refreshBadges());
    private readonly sites = inject(CoreSitesProvider);
    private readonly siteId = this.sites.getCurrentSiteId();
    private readonly splitView = viewChild.required(CoreSplitViewComponent);
    private readonly timeUtils = inject(CoreTimeUtilsProvider);
    private readonly utils = inject(CoreUtilsProvider);
    private readonly whose = computed(() => Number(this.userId()) || this.sites.getCurrentSiteUserId());
    private readonly where = computed(() => Number(this.courseId()) || 0);

    constructor() {
        openFirst({
            splitView: this.splitView,
            items: this.badges,
            isLoaded: this.badgesLoaded,
            shown: this.badgeHash,
            open: ({ uniquehash }) => this.loadIssuedBadge(uniquehash),
        });
    }

    async ngOnInit(): Promise<void> {
        await this.fetchBadges();
        this.badgesLoaded.set(true);
    }

    /** Never fails: what went wrong is shown. */
    @CoreReads()
    async fetchBadges(): Promise<void> {
        this.currentTime.set(this.timeUtils.timestamp());
        try {
            this.badges.set(await this.badgesProvider.getUserBadges(this.where(), this.whose(), this.siteId));
            this.screen.loadError.set('');
        } catch (error) {
            this.screen.showLoadError(error, 'addon.badges.errorloadbadges', this.badges().length > 0);
        }
    }

    async refreshBadges(): Promise<void> {
        await this.utils.ignoreErrors(this.badgesProvider.invalidateUserBadges(this.where(), this.whose(), this.siteId));
        await this.fetchBadges();
    }

    loadIssuedBadge(badgeHash: string): void {
        this.badgeHash.set(badgeHash);
        const params = { courseId: this.where(), userId: this.whose(), badgeHash };
        void this.splitView().push('AddonBadgesIssuedBadgePage', params);
    }
}
