import { ChangeDetectionStrategy, Component, inject, input, OnInit, signal } from '@angular/core';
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
import { CoreUserProfile } from '@core/user/providers/records';
import { CoreUserProvider } from '@core/user/providers/user';
import { NavController } from '@navigation/nav-controller';
import { CoreScreen } from '@navigation/screen';
import { CoreSitesProvider } from '@providers/sites';

import { AddonModH5PActivityAttemptsComponent } from '../../components/attempts/attempts';
import { AddonModH5PActivityProvider, AddonModH5PActivityUserAttempts } from '../../providers/h5pactivity';

/** The attempts that somebody has made in interactive content. */
@Component({
    selector: 'page-addon-mod-h5pactivity-user-attempts',
    templateUrl: './user-attempts.html',
    changeDetection: ChangeDetectionStrategy.OnPush,
    imports: [
        AddonModH5PActivityAttemptsComponent,
        CoreBackButtonComponent,
        CoreEmptyBoxComponent,
        CoreLoadErrorComponent,
        CoreLoadingComponent,
        CoreRefresherComponent,
        IonButtons,
        IonContent,
        IonHeader,
        IonTitle,
        IonToolbar,
        TranslatePipe,
    ],
})
export class AddonModH5PActivityUserAttemptsPage implements OnInit {
    readonly courseId = input.required({ transform: Number });
    readonly h5pActivityId = input.required({ transform: Number });
    /** The account's own user if absent. */
    readonly userId = input<number>();

    protected readonly attemptsData = signal<AddonModH5PActivityUserAttempts | undefined>(undefined);
    protected readonly user = signal<CoreUserProfile | undefined>(undefined);
    protected readonly loaded = signal(false);
    protected readonly screen = new CoreScreen();

    private readonly activities = inject(AddonModH5PActivityProvider);
    private readonly users = inject(CoreUserProvider);
    private readonly nav = inject(NavController);
    private readonly site = inject(CoreSitesProvider).getCurrentSite()!;

    ngOnInit(): void {
        void this.load();
    }

    protected async refresh(): Promise<void> {
        const siteId = this.site.getId();
        await Promise.allSettled([
            this.activities.records.invalidate(this.courseId(), siteId),
            this.activities.records.invalidateAnswers(this.h5pActivityId(), siteId),
        ]);
        await this.load();
    }

    protected openAttempt(attemptId: number): void {
        const [courseId, h5pActivityId] = [this.courseId(), this.h5pActivityId()];
        void this.nav.push('AddonModH5PActivityAttemptResultsPage', { courseId, h5pActivityId, attemptId });
    }

    private async load(): Promise<void> {
        const siteId = this.site.getId();
        const userId = Number(this.userId()) || this.site.getUserId();
        if (userId !== this.site.getUserId()) {
            // The attempts can be read without knowing whose they are.
            this.users.getProfile(userId, this.courseId(), true, siteId).then(
                (user) => this.user.set(user),
                () => undefined,
            );
        }
        try {
            const { coursemodule } = await this.activities.getH5PActivityById(this.courseId(), this.h5pActivityId(), { siteId });
            const options = { cmId: coursemodule, userId, siteId };
            this.attemptsData.set(await this.activities.getUserAttempts(this.h5pActivityId(), options));
            this.screen.loadError.set('');
        } catch (error) {
            this.screen.showLoadError(error, 'addon.mod_h5pactivity.errorgetattempts', !!this.attemptsData());
        } finally {
            this.loaded.set(true);
        }
    }
}
