import { ChangeDetectionStrategy, Component, computed, input } from '@angular/core';
import { IonAvatar } from '@ionic/angular/ion-avatar';
import { TranslatePipe } from '@ngx-translate/core';

import { CoreProgressBarComponent } from '@components/progress-bar/progress-bar';
import { CoreUserAvatarComponent } from '@components/user-avatar/user-avatar';

import type { AddonCompetencyCounts } from '../../providers/records';

/** Says whose competencies these are, where they are not one's own, and how many have been reached. */
@Component({
    selector: 'addon-competency-head',
    template: `
        @if (user(); as user) {
            <div class="addon-competency-person">
                <ion-avatar core-user-avatar [user]="user" [courseId]="courseId()" />
                <span dir="auto">{{ user.fullname }}</span>
            </div>
        }
        @if (counts()?.competencycount) {
            <p>
                {{
                    'addon.competency.reached'
                        | translate: { $a: { reached: counts()?.proficientcompetencycount ?? 0, all: counts()?.competencycount } }
                }}
            </p>
            <core-progress-bar [progress]="progress()" aria-hidden="true" />
        }
    `,
    styles: `
        :host {
            display: block;
            padding: 0 var(--core-space-4);
        }

        .addon-competency-person {
            display: flex;
            align-items: center;
            gap: var(--core-space-3);
            padding-top: var(--core-space-4);
            font-weight: 600;
            overflow-wrap: anywhere;
        }

        ion-avatar {
            flex-shrink: 0;
            width: 40px;
            height: 40px;
        }

        p {
            margin: var(--core-space-4) 0 var(--core-space-2);
        }
    `,
    changeDetection: ChangeDetectionStrategy.OnPush,
    imports: [CoreProgressBarComponent, CoreUserAvatarComponent, IonAvatar, TranslatePipe],
})
export class AddonCompetencyHeadComponent {
    readonly user = input<{ fullname: string } | false>();
    readonly courseId = input<number>();
    readonly counts = input<AddonCompetencyCounts>();

    protected readonly progress = computed(() => {
        const { competencycount = 0, proficientcompetencycount = 0 } = this.counts() ?? {};

        return competencycount ? (100 * proficientcompetencycount) / competencycount : undefined;
    });
}
