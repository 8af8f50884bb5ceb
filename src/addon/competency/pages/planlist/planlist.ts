import {
    AfterViewInit,
    ChangeDetectionStrategy,
    Component,
    computed,
    inject,
    input,
    linkedSignal,
    OnInit,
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
import { CoreSplitViewComponent } from '@components/split-view/split-view';
import { CoreUserHeadingComponent } from '@core/user/components/heading/heading';
import { CorePageContent } from '@navigation/page-content';
import { CoreFormatDatePipe } from '@pipes/format-date';
import { CoreNamePipe } from '@pipes/name';
import { CoreSitesProvider } from '@providers/sites';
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

    protected readonly content = new CorePageContent(
        () => this.readPlans(),
        'addon.competency.errorlearningplans',
        () => this.competencies.invalidateLearningPlans(this.userId(), this.siteId),
    );
    protected readonly plans = computed(() => this.content.value() ?? []);
    protected readonly shownPlanId = linkedSignal(() => this.planId());

    private readonly competencies = inject(AddonCompetencyProvider);
    private readonly helper = inject(AddonCompetencyHelperProvider);
    private readonly siteId = inject(CoreSitesProvider).getCurrentSiteId();
    private readonly splitView = viewChild.required(CoreSplitViewComponent);

    ngOnInit(): Promise<void> {
        return this.content.load();
    }

    ngAfterViewInit(): void {
        const planId = this.planId();
        if (planId) {
            this.openPlan(planId);
        }
    }

    protected openPlan(planId: number): void {
        this.shownPlanId.set(planId);
        void this.splitView().push('AddonCompetencyPlanPage', { planId });
    }

    private async readPlans(): Promise<ShownPlan[]> {
        const plans = await this.competencies.getLearningPlans(this.userId(), this.siteId);

        return plans.map((plan) => ({
            ...plan,
            statusname: this.helper.getPlanStatusName(plan.status),
            statuscolor: STATUS_COLORS[plan.status] ?? 'warning',
        }));
    }
}
