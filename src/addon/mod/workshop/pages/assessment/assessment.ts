import { ChangeDetectionStrategy, Component, computed, inject, input, OnInit } from '@angular/core';
import { IonAvatar } from '@ionic/angular/ion-avatar';
import { IonList } from '@ionic/angular/ion-list';
import { TranslatePipe } from '@ngx-translate/core';

import { CorePageComponent } from '@components/page/page';
import { CoreUserAvatarComponent } from '@components/user-avatar/user-avatar';
import { CoreCourseProvider } from '@core/course/providers/course';
import type { CoreCourseModuleData } from '@core/course/providers/records';
import { CoreFormatTextDirective } from '@directives/format-text';
import { NavController } from '@navigation/nav-controller';
import { CorePageContent } from '@navigation/page-content';
import { CoreSitesProvider } from '@providers/sites';
import { CoreUtilsProvider } from '@providers/utils/utils';

import { injectProfile } from '../../classes/profile';
import { getFeedback, toPoints, toWork } from '../../classes/work';
import { AddonModWorkshopAssessmentStrategyComponent } from '../../components/assessment-strategy/assessment-strategy';
import { AddonModWorkshopEvaluationComponent } from '../../components/evaluation/evaluation';
import { AddonModWorkshopGradeComponent } from '../../components/grade/grade';
import { AddonModWorkshopSubmissionComponent } from '../../components/submission/submission';
import { WorkshopPhase } from '../../constants';
import type { AddonModWorkshopSubmission } from '../../providers/records';
import { AddonModWorkshopProvider } from '../../providers/workshop';
import { AddonModWorkshopHelperProvider } from '../../providers/workshop-helper';

/** An assessment as its reviewer made it. Teachers give it a weight, and the reviewer another grade for it. */
@Component({
    selector: 'page-addon-mod-workshop-assessment',
    template: `
        <core-page [heading]="content.value()?.workshop?.name ?? module()?.name" [content]="content">
            @if (content.value(); as shown) {
                <div class="addon-mod-workshop-page">
                    @if (shown.work; as work) {
                        <ion-list lines="full">
                            <addon-mod-workshop-submission
                                [work]="work"
                                [workshop]="shown.workshop"
                                [courseId]="courseId()"
                                (open)="openWork($event)"
                            />
                        </ion-list>
                    }
                    <section>
                        <div class="addon-mod-workshop-author">
                            <ion-avatar core-user-avatar [user]="profile()" [courseId]="courseId()" />
                            <div>
                                <strong dir="auto">{{ profile()?.fullname }}</strong>
                                <addon-mod-workshop-grade [grade]="points()!.grade" [most]="shown.workshop.grade" />
                                @if (canEvaluate() || isClosed()) {
                                    <addon-mod-workshop-grade
                                        label="addon.mod_workshop.gradinggradeof"
                                        [grade]="points()!.gradinggrade"
                                        [override]="points()!.gradinggradeover"
                                        [most]="shown.workshop.gradinggrade"
                                    />
                                }
                                @if (isClosed() && !canEvaluate()) {
                                    @if (evaluator(); as evaluator) {
                                        <p class="core-quiet">
                                            {{ 'addon.mod_workshop.gradechangedby' | translate: { $a: evaluator.fullname } }}
                                        </p>
                                    }
                                    <p class="core-quiet">
                                        {{ 'addon.mod_workshop.weightinfo' | translate: { $a: shown.assessment.weight ?? 1 } }}
                                    </p>
                                }
                            </div>
                        </div>
                        <addon-mod-workshop-assessment-strategy
                            [workshop]="shown.workshop"
                            [module]="shown.module"
                            [assessmentId]="assessmentId()"
                            [modified]="shown.assessment.timemodified"
                        />
                    </section>
                    @if (canEvaluate()) {
                        <section>
                            <h2>{{ 'addon.mod_workshop.evaluation' | translate }}</h2>
                            <addon-mod-workshop-evaluation
                                [workshop]="shown.workshop"
                                [access]="shown.access"
                                [module]="shown.module"
                                [submission]="{ id: submissionId() }"
                                [assessment]="shown.assessment"
                            />
                        </section>
                    } @else if (isClosed() && getFeedback(shown.assessment.feedbackreviewer)) {
                        <section>
                            <h2>{{ 'addon.mod_workshop.feedbackreviewer' | translate }}</h2>
                            <core-format-text
                                [text]="shown.assessment.feedbackreviewer"
                                contextLevel="module"
                                [contextInstanceId]="shown.module.id"
                                [courseId]="courseId()"
                            />
                        </section>
                    }
                </div>
            }
        </core-page>
    `,
    styleUrl: '../submission/submission.scss',
    changeDetection: ChangeDetectionStrategy.OnPush,
    imports: [
        AddonModWorkshopAssessmentStrategyComponent,
        AddonModWorkshopEvaluationComponent,
        AddonModWorkshopGradeComponent,
        AddonModWorkshopSubmissionComponent,
        CoreFormatTextDirective,
        CorePageComponent,
        CoreUserAvatarComponent,
        IonAvatar,
        IonList,
        TranslatePipe,
    ],
})
export class AddonModWorkshopAssessmentPage implements OnInit {
    readonly module = input<CoreCourseModuleData>();
    /** By which scripts of sites, that give no module, name the workshop. */
    readonly submission = input<Pick<AddonModWorkshopSubmission, 'workshopid'>>();
    readonly courseId = input.required<number>();
    readonly submissionId = input.required<number>();
    readonly assessmentId = input.required<number>();

    private readonly courses = inject(CoreCourseProvider);
    private readonly helper = inject(AddonModWorkshopHelperProvider);
    private readonly nav = inject(NavController);
    private readonly sites = inject(CoreSitesProvider);
    private readonly siteId = this.sites.getCurrentSiteId();
    private readonly utils = inject(CoreUtilsProvider);
    private readonly workshops = inject(AddonModWorkshopProvider);

    protected readonly getFeedback = getFeedback;
    protected readonly content = new CorePageContent(
        () => this.read(),
        'core.course.errorgetmodule',
        () => this.workshops.refreshAssessments(this.workshopId(), this.siteId),
    );
    private readonly workshopId = computed(() => Number(this.module()?.instance ?? this.submission()?.workshopid));
    protected readonly isClosed = computed(() => this.content.value()?.workshop.phase === WorkshopPhase.closed);
    protected readonly canEvaluate = computed(() => {
        const access = this.content.value()?.access;

        return !!access && (access.canallocate || access.canoverridegrades);
    });
    /** The site tells percentages. */
    protected readonly points = computed(() => {
        const value = this.content.value();
        if (!value) {
            return undefined;
        }
        const { assessment, workshop } = value;

        return {
            grade: toPoints(assessment.grade, workshop.grade, workshop.gradedecimals),
            gradinggrade: toPoints(assessment.gradinggrade, workshop.gradinggrade, workshop.gradedecimals),
            gradinggradeover: toPoints(assessment.gradinggradeover, workshop.gradinggrade, workshop.gradedecimals),
        };
    });
    protected readonly profile = injectProfile(
        () => this.content.value()?.assessment.reviewerid,
        () => this.courseId(),
    );
    protected readonly evaluator = injectProfile(
        () => this.content.value()?.assessment.gradinggradeoverby,
        () => this.courseId(),
    );

    ngOnInit(): Promise<void> {
        return this.content.load();
    }

    protected openWork(submissionId: number): void {
        void this.nav.push('AddonModWorkshopSubmissionPage', {
            module: this.content.value()!.module,
            courseId: this.courseId(),
            submissionId,
        });
    }

    private async read() {
        const { siteId } = this;
        const workshop = await this.workshops.getWorkshopById(this.courseId(), this.workshopId(), { siteId });
        const { coursemodule: cmId } = workshop;
        const options = { cmId, siteId };
        const [module, access, found] = await Promise.all([
            this.module() ?? this.courses.getModuleToOpen(cmId, this.courseId(), siteId),
            this.workshops.getWorkshopAccessInformation(workshop.id, options),
            this.workshops.getAssessment(workshop.id, this.assessmentId(), options),
        ]);

        const [assessment] = await this.helper.applyAssessmentGrades([found], workshop, this.siteId);

        // Others come from the work. The user's own come from a list.
        const submission =
            Number(found.reviewerid) === this.sites.getCurrentSiteUserId() &&
            (await this.utils.ignoreErrors(this.workshops.getSubmission(workshop.id, found.submissionid, options)));

        return { workshop, module, access, assessment, work: submission ? toWork(submission, workshop) : undefined };
    }
}
