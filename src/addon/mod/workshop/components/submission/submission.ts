import { ChangeDetectionStrategy, Component, input, output } from '@angular/core';
import { IonAvatar } from '@ionic/angular/ion-avatar';
import { IonItem } from '@ionic/angular/ion-item';
import { IonLabel } from '@ionic/angular/ion-label';
import { TranslatePipe } from '@ngx-translate/core';

import { CoreIconComponent } from '@components/icon/icon';
import { CoreUserAvatarComponent } from '@components/user-avatar/user-avatar';
import { CoreFormatTextDirective } from '@directives/format-text';
import { CoreTimeAgoPipe } from '@pipes/time-ago';
import { CoreUnsentPipe } from '@pipes/unsent';

import { injectProfile } from '../../classes/profile';
import type { AddonModWorkshopWork } from '../../classes/work';
import type { AddonModWorkshopData } from '../../providers/records';
import { AddonModWorkshopGradeComponent } from '../grade/grade';

/** A work in a list. */
@Component({
    selector: 'addon-mod-workshop-submission, addon-mod-workshop-submission-row',
    template: `
        @let shown = work();
        <ion-item [button]="!!shown.id" [detail]="!!shown.id" (click)="shown.id && open.emit(shown.id)">
            <ion-avatar slot="start" core-user-avatar [user]="profile()" [courseId]="courseId()" [linkProfile]="false" />
            <ion-label class="ion-text-wrap">
                <h3 dir="auto" [class.addon-mod-workshop-deleted]="shown.isDeleted">
                    @if (shown.id) {
                        <core-format-text
                            [text]="shown.title"
                            contextLevel="module"
                            [contextInstanceId]="workshop().coursemodule"
                            [courseId]="courseId()"
                        />
                    } @else {
                        {{ profile()?.fullname }}
                    }
                </h3>
                @if (shown.id) {
                    <p>
                        <bdi>{{ profile()?.fullname }}</bdi>
                        @if (shown.timemodified && !shown.isWaiting) {
                            · {{ shown.timemodified | coreTimeAgo }}
                        }
                    </p>
                } @else {
                    <p>{{ 'addon.mod_workshop.nosubmission' | translate }}</p>
                }
                <addon-mod-workshop-grade [grade]="shown.grade" [override]="shown.gradeover" [most]="workshop().grade" />
                @if (shown.received !== undefined && shown.id) {
                    <p>{{ 'addon.mod_workshop.receivedassessments' | translate: { $a: shown.received } }}</p>
                }
                @if (shown.given || (shown.given === 0 && shown.id)) {
                    <p>{{ 'addon.mod_workshop.givenassessments' | translate: { $a: shown.given } }}</p>
                }
                @if (shown.isWaiting || shown.isDeleted) {
                    <p class="addon-mod-workshop-waiting">
                        <core-icon [name]="shown.isDeleted ? 'trash-outline' : 'time-outline'" />
                        {{
                            (shown.isDeleted ? 'core.deletionwaits' : ('core.notsent' | coreUnsent: 'bvaModWorkshop')) | translate
                        }}
                    </p>
                }
            </ion-label>
        </ion-item>
    `,
    styleUrl: '../summary.scss',
    changeDetection: ChangeDetectionStrategy.OnPush,
    imports: [
        AddonModWorkshopGradeComponent,
        CoreFormatTextDirective,
        CoreIconComponent,
        CoreTimeAgoPipe,
        CoreUnsentPipe,
        CoreUserAvatarComponent,
        IonAvatar,
        IonItem,
        IonLabel,
        TranslatePipe,
    ],
})
export class AddonModWorkshopSubmissionComponent {
    readonly work = input.required<AddonModWorkshopWork>();
    readonly workshop = input.required<AddonModWorkshopData>();
    readonly courseId = input.required<number>();
    /** Its id. */
    readonly open = output<number>();

    protected readonly profile = injectProfile(
        () => this.work().authorid,
        () => this.courseId(),
    );
}
