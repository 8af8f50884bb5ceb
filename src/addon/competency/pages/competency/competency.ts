import { ChangeDetectionStrategy, Component, computed, inject, input, OnInit, signal } from '@angular/core';
import { IonBadge } from '@ionic/angular/ion-badge';
import { IonItem } from '@ionic/angular/ion-item';
import { IonLabel } from '@ionic/angular/ion-label';
import { IonList } from '@ionic/angular/ion-list';
import { TranslatePipe, TranslateService } from '@ngx-translate/core';

import { CoreError } from '@classes/error';
import { CorePageComponent } from '@components/page/page';
import { injectOpeningNav } from '@components/split-view/split-view-ref';
import type { CoreUserProfile } from '@core/user/providers/records';
import { CoreExternalContentDirective } from '@directives/external-content';
import { CoreFormatTextDirective } from '@directives/format-text';
import { CoreLinkDirective } from '@directives/link';
import { CorePageContent } from '@navigation/page-content';
import { CoreFormatDatePipe } from '@pipes/format-date';
import { CoreNamePipe } from '@pipes/name';
import { CoreSitesProvider } from '@providers/sites';
import { CoreUtilsProvider } from '@providers/utils/utils';
import { toId } from '@singletons/to-id';

import { AddonCompetencyHeadComponent } from '../../components/head/head';
import { AddonCompetencyProvider } from '../../providers/competency';
import { AddonCompetencyHelperProvider } from '../../providers/competency-helper';
import {
    AddonCompetencyCourseModule,
    AddonCompetencyEvidence,
    AddonCompetencyRating,
    AddonCompetencyUserSummary,
} from '../../providers/records';

/** How far a person is with one competency, in a plan or a course, and what speaks for it. */
@Component({
    selector: 'page-addon-competency-competency',
    templateUrl: './competency.html',
    styleUrls: ['../competency-texts.scss', './competency.scss'],
    changeDetection: ChangeDetectionStrategy.OnPush,
    imports: [
        CoreNamePipe,
        AddonCompetencyHeadComponent,
        CoreExternalContentDirective,
        CoreFormatDatePipe,
        CoreFormatTextDirective,
        CoreLinkDirective,
        CorePageComponent,
        IonBadge,
        IonItem,
        IonLabel,
        IonList,
        TranslatePipe,
    ],
})
export class AddonCompetencyCompetencyPage implements OnInit {
    readonly competencyId = input(undefined, { transform: toId });
    /** With a plan, the course only says in which context texts stand. */
    readonly planId = input(undefined, { transform: toId });
    readonly courseId = input(undefined, { transform: toId });
    readonly userId = input(undefined, { transform: toId });

    protected readonly content = new CorePageContent(
        () => this.read(),
        'addon.competency.errorcompetency',
        () => this.invalidate(),
    );
    protected readonly competency = this.content.value;
    protected readonly userCompetency = signal<AddonCompetencyRating | undefined>(undefined);
    protected readonly planStatus = signal<number | null>(null);
    protected readonly coursemodules = signal<AddonCompetencyCourseModule[]>([]);
    /** Whose it is, if it is not one's own. */
    protected readonly user = computed((): CoreUserProfile | undefined => {
        const user = this.competency()?.user;

        return user && Number(user.id) !== this.ownId ? user : undefined;
    });
    protected readonly contextLevel = computed(() => (this.courseId() ? 'course' : 'user'));
    protected readonly contextInstanceId = computed(() => this.courseId() ?? this.userId() ?? this.competency()?.user.id);
    /** Nobody needs to be told that no review was asked for. */
    protected readonly reviewStatus = computed(() => {
        const status = this.planId() && this.competency()?.usercompetency?.status;

        return status ? this.helper.getCompetencyStatusName(status) : undefined;
    });

    private readonly competencies = inject(AddonCompetencyProvider);
    private readonly getNav = injectOpeningNav();
    private readonly helper = inject(AddonCompetencyHelperProvider);
    private readonly sites = inject(CoreSitesProvider);
    private readonly translate = inject(TranslateService);
    private readonly utils = inject(CoreUtilsProvider);
    private readonly ownId = this.sites.getCurrentSiteUserId();
    private readonly siteId = this.sites.getCurrentSiteId();

    async ngOnInit(): Promise<void> {
        await this.content.load();
        const summary = this.competency();
        if (summary) {
            void this.utils.ignoreErrors(this.logView(summary));
        }
    }

    openCompetencySummary(competencyId: number): void {
        void this.getNav()?.push('AddonCompetencyCompetencySummaryPage', {
            competencyId,
            contextLevel: this.contextLevel(),
            contextInstanceId: this.contextInstanceId(),
        });
    }

    private async read(): Promise<AddonCompetencyUserSummary> {
        const summary = await this.readSummary();

        return { ...summary, evidence: summary.evidence?.map((evidence) => this.describe(evidence)) };
    }

    private invalidate(): Promise<unknown> {
        const [planId, competencyId] = [this.planId(), this.competencyId()!];

        return planId
            ? this.competencies.invalidateCompetencyInPlan(planId, competencyId, this.siteId)
            : this.competencies.invalidateCompetencyInCourse(this.courseId()!, competencyId, this.userId(), this.siteId);
    }

    private async readSummary(): Promise<AddonCompetencyUserSummary> {
        const [planId, courseId, competencyId] = [this.planId(), this.courseId(), this.competencyId()!];
        if (planId) {
            this.planStatus.set(null);
            const { usercompetencysummary, plan } = await this.competencies.getCompetencyInPlan(
                planId,
                competencyId,
                this.siteId,
            );
            this.planStatus.set(plan.status);
            this.userCompetency.set(usercompetencysummary.usercompetencyplan ?? usercompetencysummary.usercompetency);

            return usercompetencysummary;
        }
        if (!courseId) {
            throw new CoreError();
        }
        const { usercompetencysummary, coursemodules } = await this.competencies.getCompetencyInCourse(
            courseId,
            competencyId,
            this.userId(),
            this.siteId,
        );
        this.userCompetency.set(usercompetencysummary.usercompetencycourse);
        this.coursemodules.set(coursemodules ?? []);

        return usercompetencysummary;
    }

    /** Says in the app's words what the site only names, where the app has words for it. */
    private describe(evidence: AddonCompetencyEvidence): AddonCompetencyEvidence {
        const key = `addon.competency.${evidence.descidentifier}`;
        const description = evidence.descidentifier && this.translate.instant(key, { $a: evidence.desca });

        return description && description !== key ? { ...evidence, description } : evidence;
    }

    /** The view is that of the person shown, whoever looks. */
    private logView({ competency, user }: AddonCompetencyUserSummary): Promise<void> {
        const [planId, competencyId, name] = [this.planId(), this.competencyId()!, competency.competency.shortname];

        return planId
            ? this.competencies.logCompetencyInPlanView(planId, competencyId, this.planStatus(), name, user.id, this.siteId)
            : this.competencies.logCompetencyInCourseView(this.courseId()!, competencyId, name, user.id, this.siteId);
    }
}
