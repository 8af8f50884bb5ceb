import { ChangeDetectionStrategy, Component, inject, input, OnInit, signal } from '@angular/core';
import { TranslatePipe } from '@ngx-translate/core';

import { CoreEmptyBoxComponent } from '@components/empty-box/empty-box';
import { CorePageComponent } from '@components/page/page';
import { CoreUserProfile } from '@core/user/providers/records';
import { CoreUserProvider } from '@core/user/providers/user';
import { NavController } from '@navigation/nav-controller';
import { CorePageContent } from '@navigation/page-content';
import { CoreSitesProvider } from '@providers/sites';

import { AddonModH5PActivityAttemptsComponent } from '../../components/attempts/attempts';
import { AddonModH5PActivityProvider, AddonModH5PActivityUserAttempts } from '../../providers/h5pactivity';

/** The attempts that somebody has made in interactive content. */
@Component({
    selector: 'page-addon-mod-h5pactivity-user-attempts',
    templateUrl: './user-attempts.html',
    changeDetection: ChangeDetectionStrategy.OnPush,
    imports: [AddonModH5PActivityAttemptsComponent, CoreEmptyBoxComponent, CorePageComponent, TranslatePipe],
})
export class AddonModH5PActivityUserAttemptsPage implements OnInit {
    readonly courseId = input.required({ transform: Number });
    readonly h5pActivityId = input.required({ transform: Number });
    /** The account's own user if absent. */
    readonly userId = input<number>();

    protected readonly content = new CorePageContent(
        () => this.read(),
        'addon.mod_h5pactivity.errorgetattempts',
        () => this.invalidate(),
    );
    protected readonly user = signal<CoreUserProfile | undefined>(undefined);

    private readonly activities = inject(AddonModH5PActivityProvider);
    private readonly users = inject(CoreUserProvider);
    private readonly nav = inject(NavController);
    private readonly site = inject(CoreSitesProvider).getCurrentSite()!;

    async ngOnInit(): Promise<void> {
        await this.content.load();
        await this.content.renewOld(['mod_h5pactivity_get_attempts']);
    }

    protected openAttempt(attemptId: number): void {
        const [courseId, h5pActivityId] = [this.courseId(), this.h5pActivityId()];
        void this.nav.push('AddonModH5PActivityAttemptResultsPage', { courseId, h5pActivityId, attemptId });
    }

    private async read(): Promise<AddonModH5PActivityUserAttempts> {
        const siteId = this.site.getId();
        const userId = Number(this.userId()) || this.site.getUserId();
        if (userId !== this.site.getUserId()) {
            // The attempts can be read without knowing whose they are.
            this.users.getProfile(userId, this.courseId(), true, siteId).then(
                (user) => this.user.set(user),
                () => undefined,
            );
        }
        const { coursemodule } = await this.activities.getH5PActivityById(this.courseId(), this.h5pActivityId(), { siteId });

        return this.activities.getUserAttempts(this.h5pActivityId(), { cmId: coursemodule, userId, siteId });
    }

    private invalidate(): Promise<unknown> {
        const siteId = this.site.getId();

        return Promise.allSettled([
            this.activities.records.invalidate(this.courseId(), siteId),
            this.activities.records.invalidateAnswers(this.h5pActivityId(), siteId),
        ]);
    }
}
