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
import { TranslateService } from '@ngx-translate/core';

import { CoreError } from '@classes/error';
import { CoreContentComponent } from '@components/content/content';
import { CoreHeaderComponent } from '@components/header/header';
import { CoreSplitViewComponent } from '@components/split-view/split-view';
import { CorePageContent } from '@navigation/page-content';
import { CoreSitesProvider } from '@providers/sites';
import { toId } from '@singletons/to-id';

import { AddonCompetencyListComponent } from '../../components/list/list';
import { AddonCompetencyProvider } from '../../providers/competency';
import { AddonCompetencyEntry } from '../../providers/records';

/** The competencies of a plan or a course, with the chosen one beside them. */
@Component({
    selector: 'page-addon-competency-competencies',
    templateUrl: './competencies.html',
    changeDetection: ChangeDetectionStrategy.OnPush,
    imports: [AddonCompetencyListComponent, CoreContentComponent, CoreHeaderComponent, CoreSplitViewComponent],
})
export class AddonCompetencyCompetenciesPage implements OnInit, AfterViewInit {
    /** With a plan, the course does not matter. */
    readonly planId = input(undefined, { transform: toId });
    readonly courseId = input(undefined, { transform: toId });
    /** In a course, the person whose ratings are shown; the current user without one. */
    readonly userId = input(undefined, { transform: toId });
    /** A competency to open at once. */
    readonly competencyId = input(undefined, { transform: toId });

    protected readonly content = new CorePageContent(
        () => this.readCompetencies(),
        'addon.competency.errorcompetencies',
        () =>
            this.planId()
                ? this.provider.invalidateLearningPlan(this.planId()!, this.siteId)
                : this.provider.invalidateCourseCompetencies(this.courseId()!, this.userId(), this.siteId),
    );
    protected readonly competencies = computed(() => this.content.value()?.competencies ?? []);
    protected readonly shownCompetencyId = linkedSignal(() => this.competencyId());

    private readonly provider = inject(AddonCompetencyProvider);
    private readonly siteId = inject(CoreSitesProvider).getCurrentSiteId();
    private readonly splitView = viewChild.required(CoreSplitViewComponent);
    private readonly translate = inject(TranslateService);

    ngOnInit(): Promise<void> {
        return this.content.load();
    }

    ngAfterViewInit(): void {
        const competencyId = this.competencyId();
        if (competencyId) {
            this.openCompetency(competencyId);
        }
    }

    protected openCompetency(competencyId: number): void {
        const [planId, courseId, userId] = [this.planId(), this.courseId(), this.userId()];
        this.shownCompetencyId.set(competencyId);
        void this.splitView().push(
            'AddonCompetencyCompetencyPage',
            planId ? { competencyId, planId } : { competencyId, courseId, userId },
        );
    }

    private async readCompetencies(): Promise<{ title: string; planUserId?: number; competencies: AddonCompetencyEntry[] }> {
        const [planId, courseId] = [this.planId(), this.courseId()];
        if (planId) {
            const { plan, competencies, competencycount } = await this.provider.getLearningPlan(planId, this.siteId);
            if ((competencycount ?? competencies.length) <= 0) {
                throw new CoreError(this.translate.instant('addon.competency.errornocompetenciesfound'));
            }

            return { title: plan.name, planUserId: plan.userid, competencies };
        }
        if (!courseId) {
            throw new CoreError();
        }
        const { competencies } = await this.provider.getCourseCompetencies(courseId, this.userId(), this.siteId);

        return { title: this.translate.instant('addon.competency.coursecompetencies'), competencies };
    }
}
