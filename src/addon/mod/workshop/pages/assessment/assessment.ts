import { ChangeDetectionStrategy, Component, computed, inject, input, OnInit, viewChildren } from '@angular/core';
import { IonAvatar } from '@ionic/angular/ion-avatar';
import { IonList } from '@ionic/angular/ion-list';
import { TranslatePipe } from '@ngx-translate/core';

import { CorePageComponent } from '@components/page/page';
import { CoreUserAvatarComponent } from '@components/user-avatar/user-avatar';
import type { CoreCourseModuleData } from '@core/course/providers/records';
import { CoreFormatTextDirective } from '@directives/format-text';
import { NavController } from '@navigation/nav-controller';
import { CorePageContent } from '@navigation/page-content';
import type { CoreUnsavedForm } from '@navigation/unsaved-form';
import { CoreSitesProvider } from '@providers/sites';
import { CoreUtilsProvider } from '@providers/utils/utils';

import { injectProfile } from '../../classes/profile';
import { getFeedback, toPoints, toWork } from '../../classes/work';
import { AddonModWorkshopAssessmentStrategyComponent } from '../../components/assessment-strategy/assessment-strategy';
import { AddonModWorkshopEvaluationComponent } from '../../components/evaluation/evaluation';
import { AddonModWorkshopGradeComponent } from '../../components/grade/grade';
import { AddonModWorkshopSubmissionComponent } from '../../components/submission/submission';
import { WorkshopPhase } from '../../constants';
import { AddonModWorkshopProvider } from '../../providers/workshop';
import { AddonModWorkshopHelperProvider } from '../../providers/workshop-helper';

/** An assessment as its reviewer made it. Teachers give it a weight, and the reviewer another grade for it. */
@Component({
    selector: 'page-addon-mod-workshop-assessment',
    template: `
        <core-page [heading]="module().name" [content]="content">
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
                            [module]="module()"
                            [assessmentId]="assessmentId()"
                            [modified]="shown.assessment.timemodified"
                        />
                    </section>
                    @if (canEvaluate()) {
                        <section>
                            <h2>{{ 'addon.mod_workshop.evaluation' | translate }}</h2>
                            <addon-mod-workshop-evaluation
                                #form
                                [workshop]="shown.workshop"
                                [access]="shown.access"
                                [module]="module()"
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
                                [contextInstanceId]="module().id"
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
    readonly module = input.required<CoreCourseModuleData>();
    readonly courseId = input.required<number>();
    readonly submissionId = input.required<number>();
    readonly assessmentId = input.required<number>();

    private readonly helper = inject(AddonModWorkshopHelperProvider);
    private readonly nav = inject(NavController);
    private readonly sites = inject(CoreSitesProvider);
    private readonly siteId = this.sites.getCurrentSiteId();
    private readonly utils = inject(CoreUtilsProvider);
    private readonly workshops = inject(AddonModWorkshopProvider);
    private readonly forms = viewChildren<Pick<CoreUnsavedForm, 'canLeave' | 'hasBegun'>>('form');

    protected readonly getFeedback = getFeedback;
    protected readonly content = new CorePageContent(
        () => this.read(),
        'core.course.errorgetmodule',
        () => this.workshops.records.invalidateAnswers(Number(this.module().instance), this.siteId),
    );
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

    async ionViewCanLeave(isCovered?: boolean): Promise<boolean> {
        return (await this.forms()[0]?.canLeave(isCovered)) ?? true;
    }

    async hasBegun(): Promise<boolean> {
        return (await this.forms()[0]?.hasBegun()) ?? false;
    }

    protected openWork(submissionId: number): void {
        void this.nav.push('AddonModWorkshopSubmissionPage', {
            module: this.module(),
            courseId: this.courseId(),
            submissionId,
        });
    }

    private async read() {
        const options = { cmId: this.module().id, siteId: this.siteId };
        const workshop = await this.workshops.getWorkshop(this.courseId(), this.module().id, options);
        const [access, found] = await Promise.all([
            this.workshops.getWorkshopAccessInformation(workshop.id, options),
            this.workshops.getAssessment(workshop.id, this.assessmentId(), options),
        ]);

        const [assessment] = await this.helper.applyAssessmentGrades([found], workshop, this.siteId);

        // Others come from the work. The user's own come from a list.
        const submission =
            Number(found.reviewerid) === this.sites.getCurrentSiteUserId() &&
            (await this.utils.ignoreErrors(this.workshops.getSubmission(workshop.id, found.submissionid, options)));

        return { workshop, access, assessment, work: submission ? toWork(submission, workshop) : undefined };
    }
}
