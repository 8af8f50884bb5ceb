import { ChangeDetectionStrategy, Component, inject, input, OnInit, signal } from '@angular/core';
import { TranslatePipe } from '@ngx-translate/core';

import { CorePageComponent } from '@components/page/page';
import { CorePageContent } from '@navigation/page-content';
import { CoreEmptyBoxComponent } from '@components/empty-box/empty-box';
import { injectOpeningNav } from '@components/split-view/split-view-ref';
import { CoreFormatTextDirective } from '@directives/format-text';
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
        CorePageComponent,
        AddonCompetencyHeadComponent,
        AddonCompetencyListComponent,
        CoreEmptyBoxComponent,
        CoreFormatDatePipe,
        CoreFormatTextDirective,
        TranslatePipe,
    ],
})
export class AddonCompetencyPlanPage implements OnInit {
    readonly planId = input(undefined, { transform: toId });

    protected readonly content = new CorePageContent(
        () => this.read(),
        'addon.competency.errorlearningplan',
        () => this.competencies.invalidateLearningPlan(this.planId()!, this.siteId),
    );
    protected readonly plan = this.content.value;
    /** Whose plan it is, if it is not one's own. */
    protected readonly user = signal<AddonCompetencyProfile | false | undefined>(undefined);

    private readonly app = inject(CoreAppProvider);
    private readonly competencies = inject(AddonCompetencyProvider);
    private readonly getNav = injectOpeningNav();
    private readonly helper = inject(AddonCompetencyHelperProvider);
    private readonly siteId = inject(CoreSitesProvider).getCurrentSiteId();
    private readonly utils = inject(CoreUtilsProvider);

    ngOnInit(): Promise<void> {
        return this.content.load();
    }

    openCompetency(competencyId: number): void {
        const page = this.app.isWide() ? 'AddonCompetencyCompetenciesPage' : 'AddonCompetencyCompetencyPage';
        void this.getNav()?.push(page, { competencyId, planId: this.planId() });
    }

    private async read(): Promise<AddonCompetencyPlanPageData & { plan: AddonCompetencyPlan & { statusname: string } }> {
        const data = await this.competencies.getLearningPlan(this.planId()!, this.siteId);
        void this.fetchUser(data.plan.userid);

        return { ...data, plan: { ...data.plan, statusname: this.helper.getPlanStatusName(data.plan.status) } };
    }

    private async fetchUser(userId: number): Promise<void> {
        this.user.set(await this.utils.ignoreErrors(this.helper.getProfile(userId, this.siteId)));
    }
}
