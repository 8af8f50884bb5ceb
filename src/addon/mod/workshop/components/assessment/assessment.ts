import { ChangeDetectionStrategy, Component, computed, input, output } from '@angular/core';
import { IonAvatar } from '@ionic/angular/ion-avatar';
import { IonBadge } from '@ionic/angular/ion-badge';
import { IonItem } from '@ionic/angular/ion-item';
import { IonLabel } from '@ionic/angular/ion-label';
import { TranslatePipe } from '@ngx-translate/core';

import { CoreIconComponent } from '@components/icon/icon';
import { CoreUserAvatarComponent } from '@components/user-avatar/user-avatar';
import { CoreFormatTextDirective } from '@directives/format-text';

import { CoreUnsentPipe } from '@pipes/unsent';
import { injectProfile } from '../../classes/profile';
import { isGraded, toPoints } from '../../classes/work';
import type {
    AddonModWorkshopAccess,
    AddonModWorkshopAssessment,
    AddonModWorkshopData,
    AddonModWorkshopSubmission,
} from '../../providers/records';
import { AddonModWorkshopGradeComponent } from '../grade/grade';

/** An assessment in a list: of a work that the user has to assess, or by somebody who has assessed the work on screen. */
@Component({
    selector: 'addon-mod-workshop-assessment, addon-mod-workshop-assessment-row',
    template: `
        <ion-item [button]="canOpen()" [detail]="canOpen() && !canSelfAssess()" (click)="canOpen() && open.emit(assessment())">
            <ion-avatar slot="start" core-user-avatar [user]="profile()" [courseId]="courseId()" [linkProfile]="false" />
            <ion-label class="ion-text-wrap">
                @if (submission(); as submission) {
                    <h3 dir="auto">
                        <core-format-text
                            [text]="submission.title"
                            contextLevel="module"
                            [contextInstanceId]="workshop().coursemodule"
                            [courseId]="courseId()"
                        />
                    </h3>
                    <p dir="auto">{{ profile()?.fullname }}</p>
                } @else {
                    <h3 dir="auto">{{ profile()?.fullname }}</h3>
                }
                <addon-mod-workshop-grade [grade]="points().grade" [most]="workshop().grade" />
                @if (access().canviewallsubmissions) {
                    <addon-mod-workshop-grade
                        label="addon.mod_workshop.gradinggradeof"
                        [grade]="points().gradinggrade"
                        [override]="points().gradinggradeover"
                        [most]="workshop().gradinggrade"
                    />
                }
                @if (hasWeight()) {
                    <p>{{ 'addon.mod_workshop.weightinfo' | translate: { $a: assessment().weight } }}</p>
                }
                @if (!isAssessed() && !isWaiting()) {
                    <ion-badge color="danger">{{ 'addon.mod_workshop.notassessed' | translate }}</ion-badge>
                }
                @if (isWaiting()) {
                    <p class="addon-mod-workshop-waiting">
                        <core-icon name="time-outline" />
                        {{ 'core.notsent' | coreUnsent: 'bvaModWorkshop' : workshop().id | translate }}
                    </p>
                }
            </ion-label>
            @if (canSelfAssess()) {
                <span slot="end" class="addon-mod-workshop-action">
                    {{ (isAssessed() || isWaiting() ? 'addon.mod_workshop.reassess' : 'addon.mod_workshop.assess') | translate }}
                </span>
            }
        </ion-item>
    `,
    styleUrl: '../summary.scss',
    changeDetection: ChangeDetectionStrategy.OnPush,
    imports: [
        AddonModWorkshopGradeComponent,
        CoreFormatTextDirective,
        CoreIconComponent,
        CoreUnsentPipe,
        CoreUserAvatarComponent,
        IonAvatar,
        IonBadge,
        IonItem,
        IonLabel,
        TranslatePipe,
    ],
})
export class AddonModWorkshopAssessmentComponent {
    readonly assessment = input.required<AddonModWorkshopAssessment>();
    readonly workshop = input.required<AddonModWorkshopData>();
    readonly access = input.required<AddonModWorkshopAccess>();
    readonly courseId = input.required<number>();
    /** The work, where that is not on screen anyway. */
    readonly submission = input<AddonModWorkshopSubmission>();
    /** Whether it is the user's own. */
    readonly isOwn = input(false);
    /** Whether something of it is on this device only. */
    readonly isWaiting = input(false);
    readonly open = output<AddonModWorkshopAssessment>();

    protected readonly isAssessed = computed(() => isGraded(this.assessment().grade));
    protected readonly canSelfAssess = computed(() => this.isOwn() && this.access().assessingallowed);
    protected readonly canOpen = computed(() => this.canSelfAssess() || this.isAssessed());
    protected readonly hasWeight = computed(() => !['', '0', '1'].includes(String(this.assessment().weight ?? '')));
    /** The site tells percentages. */
    protected readonly points = computed(() => {
        const { grade, gradinggrade, gradinggradeover } = this.assessment();
        const workshop = this.workshop();

        return {
            grade: toPoints(grade, workshop.grade, workshop.gradedecimals),
            gradinggrade: toPoints(gradinggrade, workshop.gradinggrade, workshop.gradedecimals),
            gradinggradeover: toPoints(gradinggradeover, workshop.gradinggrade, workshop.gradedecimals),
        };
    });
    protected readonly profile = injectProfile(
        () => (this.submission() ? this.submission()!.authorid : this.assessment().reviewerid),
        () => this.courseId(),
    );
}
