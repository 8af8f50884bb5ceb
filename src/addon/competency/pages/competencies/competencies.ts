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
import { TranslateService } from '@ngx-translate/core';

import { CoreError } from '@classes/error';
import { CoreContentComponent } from '@components/content/content';
import { CoreHeaderComponent } from '@components/header/header';
import { openFirst } from '@components/split-view/open-first';
import { CoreSplitViewComponent } from '@components/split-view/split-view';
import { toPageState } from '@navigation/page-content';
import { CoreContentScreen, CoreReads } from '@navigation/screen';
import { CoreSitesProvider } from '@providers/sites';
import { CoreUtilsProvider } from '@providers/utils/utils';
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

    protected readonly competencies = signal<AddonCompetencyEntry[]>([]);
    protected readonly competenciesLoaded = signal(false);
    protected readonly title = signal('');
    protected readonly planUserId = signal<number | undefined>(undefined);
    protected readonly shownCompetencyId = linkedSignal(() => this.competencyId());

    private readonly provider = inject(AddonCompetencyProvider);
    protected readonly screen = new CoreContentScreen(() => this.fetchCompetencies());
    protected readonly content = toPageState(this.screen, this.competenciesLoaded, () => this.refreshCompetencies());
    private readonly siteId = inject(CoreSitesProvider).getCurrentSiteId();
    private readonly splitView = viewChild.required(CoreSplitViewComponent);
    private readonly translate = inject(TranslateService);
    private readonly utils = inject(CoreUtilsProvider);

    constructor() {
        openFirst({
            splitView: this.splitView,
            items: this.competencies,
            isLoaded: this.competenciesLoaded,
            shown: this.shownCompetencyId,
            open: ({ competency }) => this.openCompetency(competency.id),
        });
    }

    async ngOnInit(): Promise<void> {
        await this.fetchCompetencies();
        this.competenciesLoaded.set(true);
    }

    ngAfterViewInit(): void {
        const competencyId = this.competencyId();
        if (competencyId) {
            this.openCompetency(competencyId);
        }
    }

    @CoreReads()
    async fetchCompetencies(): Promise<void> {
        try {
            await this.readCompetencies();
            this.screen.loadError.set('');
        } catch (error) {
            this.screen.showLoadError(error, 'addon.competency.errorcompetencies', this.competencies().length > 0);
        }
    }

    async refreshCompetencies(): Promise<void> {
        const [planId, courseId] = [this.planId(), this.courseId()];
        await this.utils.ignoreErrors(
            planId
                ? this.provider.invalidateLearningPlan(planId, this.siteId)
                : this.provider.invalidateCourseCompetencies(courseId!, this.userId(), this.siteId),
        );
        await this.fetchCompetencies();
    }

    openCompetency(competencyId: number): void {
        const [planId, courseId, userId] = [this.planId(), this.courseId(), this.userId()];
        this.shownCompetencyId.set(competencyId);
        void this.splitView().push(
            'AddonCompetencyCompetencyPage',
            planId ? { competencyId, planId } : { competencyId, courseId, userId },
        );
    }

    private async readCompetencies(): Promise<void> {
        const [planId, courseId] = [this.planId(), this.courseId()];
        if (planId) {
            const { plan, competencies, competencycount } = await this.provider.getLearningPlan(planId, this.siteId);
            if ((competencycount ?? competencies.length) <= 0) {
                throw new CoreError(this.translate.instant('addon.competency.errornocompetenciesfound'));
            }
            this.planUserId.set(plan.userid);
            this.title.set(plan.name);
            this.competencies.set(competencies);
        } else if (courseId) {
            const { competencies } = await this.provider.getCourseCompetencies(courseId, this.userId(), this.siteId);
            this.title.set(this.translate.instant('addon.competency.coursecompetencies'));
            this.competencies.set(competencies);
        } else {
            throw new CoreError();
        }
    }
}
