import { ChangeDetectionStrategy, Component, computed, inject, input, OnInit, signal } from '@angular/core';
import { IonBadge } from '@ionic/angular/ion-badge';
import { IonButtons } from '@ionic/angular/ion-buttons';
import { IonContent } from '@ionic/angular/ion-content';
import { IonHeader } from '@ionic/angular/ion-header';
import { IonItem } from '@ionic/angular/ion-item';
import { IonLabel } from '@ionic/angular/ion-label';
import { IonList } from '@ionic/angular/ion-list';
import { IonTitle } from '@ionic/angular/ion-title';
import { IonToolbar } from '@ionic/angular/ion-toolbar';
import { TranslatePipe, TranslateService } from '@ngx-translate/core';

import { CoreError } from '@classes/error';
import { CoreBackButtonComponent } from '@components/back-button/back-button';
import { CoreLoadErrorComponent } from '@components/load-error/load-error';
import { CoreLoadingComponent } from '@components/loading/loading';
import { CoreRefresherComponent } from '@components/refresher/refresher';
import { injectOpeningNav } from '@components/split-view/split-view-ref';
import type { CoreUserProfile } from '@core/user/providers/records';
import { CoreExternalContentDirective } from '@directives/external-content';
import { CoreFormatTextDirective } from '@directives/format-text';
import { CoreLinkDirective } from '@directives/link';
import { CoreScreen } from '@navigation/screen';
import { CoreFormatDatePipe } from '@pipes/format-date';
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
        AddonCompetencyHeadComponent,
        CoreBackButtonComponent,
        CoreExternalContentDirective,
        CoreFormatDatePipe,
        CoreFormatTextDirective,
        CoreLinkDirective,
        CoreLoadErrorComponent,
        CoreLoadingComponent,
        CoreRefresherComponent,
        IonBadge,
        IonButtons,
        IonContent,
        IonHeader,
        IonItem,
        IonLabel,
        IonList,
        IonTitle,
        IonToolbar,
        TranslatePipe,
    ],
})
export class AddonCompetencyCompetencyPage implements OnInit {
    readonly competencyId = input(undefined, { transform: toId });
    /** With a plan, the course only says in which context texts stand. */
    readonly planId = input(undefined, { transform: toId });
    readonly courseId = input(undefined, { transform: toId });
    readonly userId = input(undefined, { transform: toId });

    protected readonly competency = signal<AddonCompetencyUserSummary | undefined>(undefined);
    protected readonly userCompetency = signal<AddonCompetencyRating | undefined>(undefined);
    protected readonly planStatus = signal<number | null>(null);
    protected readonly coursemodules = signal<AddonCompetencyCourseModule[]>([]);
    protected readonly competencyLoaded = signal(false);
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
    protected readonly screen = new CoreScreen();
    private readonly sites = inject(CoreSitesProvider);
    private readonly translate = inject(TranslateService);
    private readonly utils = inject(CoreUtilsProvider);
    private readonly ownId = this.sites.getCurrentSiteUserId();
    private readonly siteId = this.sites.getCurrentSiteId();

    async ngOnInit(): Promise<void> {
        await this.fetchCompetency();
        this.competencyLoaded.set(true);
        const summary = this.competency();
        if (summary) {
            void this.utils.ignoreErrors(this.logView(summary));
        }
    }

    async fetchCompetency(): Promise<void> {
        try {
            const summary = await this.readCompetency();
            this.competency.set({ ...summary, evidence: summary.evidence?.map((evidence) => this.describe(evidence)) });
        } catch (error) {
            this.screen.showLoadError(error, 'addon.competency.errorcompetency', !!this.competency());
        }
    }

    async refreshCompetency(): Promise<void> {
        const [planId, competencyId] = [this.planId(), this.competencyId()!];
        await this.utils.ignoreErrors(
            planId
                ? this.competencies.invalidateCompetencyInPlan(planId, competencyId, this.siteId)
                : this.competencies.invalidateCompetencyInCourse(this.courseId()!, competencyId, this.userId(), this.siteId),
        );
        await this.fetchCompetency();
    }

    openCompetencySummary(competencyId: number): void {
        void this.getNav()?.push('AddonCompetencyCompetencySummaryPage', {
            competencyId,
            contextLevel: this.contextLevel(),
            contextInstanceId: this.contextInstanceId(),
        });
    }

    private async readCompetency(): Promise<AddonCompetencyUserSummary> {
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
