import {
    AfterViewInit,
    ChangeDetectionStrategy,
    Component,
    inject,
    input,
    linkedSignal,
    OnInit,
    signal,
    viewChild,
} from '@angular/core';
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
import { toPageState } from '@navigation/page-content';
import { CoreContentScreen, CoreReads } from '@navigation/screen';
import { CoreFormatDatePipe } from '@pipes/format-date';
import { CoreNamePipe } from '@pipes/name';
import { CoreSitesProvider } from '@providers/sites';
import { CoreUtilsProvider } from '@providers/utils/utils';
import { toId } from '@singletons/to-id';

import { AddonCompetencyProvider } from '../../providers/competency';
import { AddonCompetencyHelperProvider } from '../../providers/competency-helper';
import { AddonCompetencyPlan } from '../../providers/records';

type ShownPlan = AddonCompetencyPlan & { statusname: string; statuscolor: string };

const STATUS_COLORS: Record<number, string> = {
    [AddonCompetencyProvider.STATUS_ACTIVE]: 'success',
    [AddonCompetencyProvider.STATUS_COMPLETE]: 'danger',
};

/** The learning plans of a person. */
@Component({
    selector: 'page-addon-competency-planlist',
    templateUrl: './planlist.html',
    changeDetection: ChangeDetectionStrategy.OnPush,
    imports: [
        CoreContentComponent,
        CoreEmptyBoxComponent,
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
export class AddonCompetencyPlanListPage implements OnInit, AfterViewInit {
    /** The current user without one. */
    readonly userId = input(undefined, { transform: toId });
    /** A plan to open at once. */
    readonly planId = input(undefined, { transform: toId });

    protected readonly plans = signal<ShownPlan[]>([]);
    protected readonly plansLoaded = signal(false);
    protected readonly shownPlanId = linkedSignal(() => this.planId());

    private readonly competencies = inject(AddonCompetencyProvider);
    private readonly helper = inject(AddonCompetencyHelperProvider);
    protected readonly screen = new CoreContentScreen(() => this.fetchLearningPlans());
    protected readonly content = toPageState(this.screen, this.plansLoaded, () => this.refreshLearningPlans());
    private readonly siteId = inject(CoreSitesProvider).getCurrentSiteId();
    private readonly splitView = viewChild.required(CoreSplitViewComponent);
    private readonly utils = inject(CoreUtilsProvider);

    constructor() {
        openFirst({
            splitView: this.splitView,
            items: this.plans,
            isLoaded: this.plansLoaded,
            shown: this.shownPlanId,
            open: ({ id }) => this.openPlan(id),
        });
    }

    async ngOnInit(): Promise<void> {
        await this.fetchLearningPlans();
        this.plansLoaded.set(true);
    }

    ngAfterViewInit(): void {
        const planId = this.planId();
        if (planId) {
            this.openPlan(planId);
        }
    }

    @CoreReads()
    async fetchLearningPlans(): Promise<void> {
        try {
            const plans = await this.competencies.getLearningPlans(this.userId(), this.siteId);
            this.plans.set(
                plans.map((plan) => ({
                    ...plan,
                    statusname: this.helper.getPlanStatusName(plan.status),
                    statuscolor: STATUS_COLORS[plan.status] ?? 'warning',
                })),
            );
            this.screen.loadError.set('');
        } catch (error) {
            this.screen.showLoadError(error, 'addon.competency.errorlearningplans', this.plans().length > 0);
        }
    }

    async refreshLearningPlans(): Promise<void> {
        await this.utils.ignoreErrors(this.competencies.invalidateLearningPlans(this.userId(), this.siteId));
        await this.fetchLearningPlans();
    }

    openPlan(planId: number): void {
        this.shownPlanId.set(planId);
        void this.splitView().push('AddonCompetencyPlanPage', { planId });
    }
}
