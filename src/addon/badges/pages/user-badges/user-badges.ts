import { ChangeDetectionStrategy, Component, computed, inject, input, OnInit, signal, viewChild } from '@angular/core';
import { IonBadge } from '@ionic/angular/ion-badge';
import { IonItem } from '@ionic/angular/ion-item';
import { IonLabel } from '@ionic/angular/ion-label';
import { IonList } from '@ionic/angular/ion-list';
import { TranslatePipe } from '@ngx-translate/core';

import { CoreContentComponent } from '@components/content/content';
import { CoreEmptyBoxComponent } from '@components/empty-box/empty-box';
import { CoreHeaderComponent } from '@components/header/header';
import { CoreSplitViewComponent } from '@components/split-view/split-view';
import { CoreUserHeadingComponent } from '@core/user/components/heading/heading';
import { CoreExternalContentDirective } from '@directives/external-content';
import { CorePageContent } from '@navigation/page-content';
import { CoreFormatDatePipe } from '@pipes/format-date';
import { CoreNamePipe } from '@pipes/name';
import { CorePassingTime } from '@providers/passing-time';
import { CoreSitesProvider } from '@providers/sites';

import { AddonBadgesProvider } from '../../providers/badges';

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

    protected readonly content = new CorePageContent(
        () => this.badgesProvider.getUserBadges(this.where(), this.whose(), this.siteId),
        'addon.badges.errorloadbadges',
        () => this.badgesProvider.invalidateUserBadges(this.where(), this.whose(), this.siteId),
    );
    protected readonly badges = computed(() => this.content.value() ?? []);
    /** Of the badge that is open. */
    protected readonly badgeHash = signal<string | undefined>(undefined);

    private readonly badgesProvider = inject(AddonBadgesProvider);
    private readonly sites = inject(CoreSitesProvider);
    private readonly siteId = this.sites.getCurrentSiteId();
    private readonly splitView = viewChild.required(CoreSplitViewComponent);
    protected readonly time = inject(CorePassingTime);
    private readonly whose = computed(() => Number(this.userId()) || this.sites.getCurrentSiteUserId());
    private readonly where = computed(() => Number(this.courseId()) || 0);

    async ngOnInit(): Promise<void> {
        await this.content.load();
        // People come because they have heard of a new one.
        await this.content.renewOld(['core_badges_get_user_badges']);
    }

    protected loadIssuedBadge(badgeHash: string): void {
        this.badgeHash.set(badgeHash);
        const params = { courseId: this.where(), userId: this.whose(), badgeHash };
        void this.splitView().push('AddonBadgesIssuedBadgePage', params);
    }
}
