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
import { injectOpeningNav } from '@components/split-view/split-view-ref';
import { CoreFormatTextDirective } from '@directives/format-text';
import { CoreScreen } from '@navigation/screen';
import { CoreFormatDatePipe } from '@pipes/format-date';
import { CoreAppProvider } from '@providers/app';
import { CoreSitesProvider } from '@providers/sites';
import { CoreUtilsProvider } from '@providers/utils/utils';
import { toId } from '@singletons/to-id';

import { AddonCompetencyHeadComponent } from '../../components/head/head';
import { AddonCompetencyListComponent } from '../../components/list/list';
import { AddonCompetencyProvider } from '../../providers/competency';
import { AddonCompetencyHelperProvider, AddonCompetencyProfile } from '../../providers/competency-helper';
import { AddonCompetencyPlan, AddonCompetencyPlanPageData } from '../../providers/records';

/** A learning plan, with how far its person is. */
@Component({
    selector: 'page-addon-competency-plan',
    templateUrl: './plan.html',
    styleUrl: '../competency-texts.scss',
    changeDetection: ChangeDetectionStrategy.OnPush,
    imports: [
        AddonCompetencyHeadComponent,
        AddonCompetencyListComponent,
        CoreBackButtonComponent,
        CoreEmptyBoxComponent,
        CoreFormatDatePipe,
        CoreFormatTextDirective,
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
export class AddonCompetencyPlanPage implements OnInit {
    readonly planId = input(undefined, { transform: toId });

    protected readonly plan = signal<
        (AddonCompetencyPlanPageData & { plan: AddonCompetencyPlan & { statusname: string } }) | undefined
    >(undefined);
    /** Whose plan it is, if it is not one's own. */
    protected readonly user = signal<AddonCompetencyProfile | false | undefined>(undefined);
    protected readonly planLoaded = signal(false);

    private readonly app = inject(CoreAppProvider);
    private readonly competencies = inject(AddonCompetencyProvider);
    private readonly getNav = injectOpeningNav();
    private readonly helper = inject(AddonCompetencyHelperProvider);
    protected readonly screen = new CoreScreen();
    private readonly siteId = inject(CoreSitesProvider).getCurrentSiteId();
    private readonly utils = inject(CoreUtilsProvider);

    async ngOnInit(): Promise<void> {
        await this.fetchLearningPlan();
        this.planLoaded.set(true);
    }

    async fetchLearningPlan(): Promise<void> {
        try {
            const data = await this.competencies.getLearningPlan(this.planId()!, this.siteId);
            void this.fetchUser(data.plan.userid);
            const statusname = this.helper.getPlanStatusName(data.plan.status);
            this.plan.set({ ...data, plan: { ...data.plan, statusname } });
        } catch (error) {
            this.screen.showLoadError(error, 'addon.competency.errorlearningplan', !!this.plan());
        }
    }

    async refreshLearningPlan(): Promise<void> {
        await this.utils.ignoreErrors(this.competencies.invalidateLearningPlan(this.planId()!, this.siteId));
        await this.fetchLearningPlan();
    }

    openCompetency(competencyId: number): void {
        const page = this.app.isWide() ? 'AddonCompetencyCompetenciesPage' : 'AddonCompetencyCompetencyPage';
        void this.getNav()?.push(page, { competencyId, planId: this.planId() });
    }

    private async fetchUser(userId: number): Promise<void> {
        this.user.set(await this.utils.ignoreErrors(this.helper.getProfile(userId, this.siteId)));
    }
}
