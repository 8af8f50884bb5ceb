import { ChangeDetectionStrategy, Component, inject, input, OnInit, signal } from '@angular/core';
import { IonButtons } from '@ionic/angular/ion-buttons';
import { IonCard } from '@ionic/angular/ion-card';
import { IonCardContent } from '@ionic/angular/ion-card-content';
import { IonContent } from '@ionic/angular/ion-content';
import { IonHeader } from '@ionic/angular/ion-header';
import { IonTitle } from '@ionic/angular/ion-title';
import { IonToolbar } from '@ionic/angular/ion-toolbar';
import { TranslatePipe } from '@ngx-translate/core';

import { CoreBackButtonComponent } from '@components/back-button/back-button';
import { CoreLoadErrorComponent } from '@components/load-error/load-error';
import { CoreLoadingComponent } from '@components/loading/loading';
import { CoreRefresherComponent } from '@components/refresher/refresher';
import { injectOpeningNav } from '@components/split-view/split-view-ref';
import { CoreFormatTextDirective } from '@directives/format-text';
import { CoreScreen } from '@navigation/screen';
import { CoreSitesProvider } from '@providers/sites';
import { CoreUtilsProvider } from '@providers/utils/utils';
import { toId } from '@singletons/to-id';

import { AddonCompetencyProvider } from '../../providers/competency';
import { AddonCompetencySummary } from '../../providers/records';

/** What a competency is, and where it belongs. */
@Component({
    selector: 'page-addon-competency-competencysummary',
    templateUrl: './competencysummary.html',
    styleUrl: './competencysummary.scss',
    changeDetection: ChangeDetectionStrategy.OnPush,
    imports: [
        CoreBackButtonComponent,
        CoreFormatTextDirective,
        CoreLoadErrorComponent,
        CoreLoadingComponent,
        CoreRefresherComponent,
        IonButtons,
        IonCard,
        IonCardContent,
        IonContent,
        IonHeader,
        IonTitle,
        IonToolbar,
        TranslatePipe,
    ],
})
export class AddonCompetencyCompetencySummaryPage implements OnInit {
    readonly competencyId = input(undefined, { transform: toId });
    /** The context of the texts; the person's own without one. */
    readonly contextLevel = input<string>();
    readonly contextInstanceId = input(undefined, { transform: toId });

    protected readonly competency = signal<AddonCompetencySummary | undefined>(undefined);
    protected readonly competencyLoaded = signal(false);
    protected readonly shownContext = signal<{ level: string; instanceId: number } | undefined>(undefined);

    private readonly competencies = inject(AddonCompetencyProvider);
    private readonly getNav = injectOpeningNav();
    protected readonly screen = new CoreScreen();
    private readonly sites = inject(CoreSitesProvider);
    private readonly utils = inject(CoreUtilsProvider);
    private readonly siteId = this.sites.getCurrentSiteId();

    async ngOnInit(): Promise<void> {
        await this.fetchCompetency();
        this.competencyLoaded.set(true);
        const name = this.competency()?.competency.shortname;
        if (name !== undefined) {
            void this.utils.ignoreErrors(this.competencies.logCompetencyView(this.competencyId()!, name, this.siteId));
        }
    }

    async fetchCompetency(): Promise<void> {
        try {
            const { competency, usercompetency } = await this.competencies.getCompetencySummary(
                this.competencyId()!,
                undefined,
                this.siteId,
            );
            const [level, instanceId] = [this.contextLevel(), this.contextInstanceId()];
            this.shownContext.set(
                level && instanceId
                    ? { level, instanceId }
                    : { level: 'user', instanceId: usercompetency?.userid ?? this.sites.getCurrentSiteUserId() },
            );
            this.competency.set(competency);
        } catch (error) {
            this.screen.showLoadError(error, 'addon.competency.errorcompetencysummary', !!this.competency());
        }
    }

    async refreshCompetency(): Promise<void> {
        await this.utils.ignoreErrors(
            this.competencies.invalidateCompetencySummary(this.competencyId()!, undefined, this.siteId),
        );
        await this.fetchCompetency();
    }

    openCompetencySummary(competencyId: number): void {
        const { level, instanceId } = this.shownContext() ?? {};
        void this.getNav()?.push('AddonCompetencyCompetencySummaryPage', {
            competencyId,
            contextLevel: level,
            contextInstanceId: instanceId,
        });
    }
}
