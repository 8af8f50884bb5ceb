import { ChangeDetectionStrategy, Component, input } from '@angular/core';
import { IonButton } from '@ionic/angular/ion-button';
import { IonSpinner } from '@ionic/angular/ion-spinner';
import { TranslatePipe } from '@ngx-translate/core';

import { CoreIconComponent } from '@components/icon/icon';
import type { CoreCoursesCoursesDownload } from '@core/courses/classes/courses-download';

/** The title of a block that lists courses, with the download of all of them, and further buttons. */
@Component({
    selector: 'addon-block-courses-header',
    template: `
        <h2>{{ title() | translate }}</h2>
        <div class="addon-courses-header-tools">
            @if (download()?.data?.icon; as icon) {
                <ion-button
                    fill="clear"
                    color="dark"
                    [disabled]="icon === 'spinner'"
                    [attr.aria-label]="'core.courses.downloadcourses' | translate"
                    (click)="download()?.start()"
                >
                    @if (icon === 'spinner') {
                        <ion-spinner slot="start" />
                    } @else {
                        <core-icon slot="icon-only" [name]="icon" />
                    }
                    {{ download()?.data?.badge }}
                </ion-button>
            }
            <ng-content />
        </div>
    `,
    styles: `
        :host {
            display: flex;
            align-items: center;
            justify-content: space-between;
            gap: var(--core-space-2);

            /* As high before the buttons are there. */
            box-sizing: border-box;
            min-height: calc(var(--core-target) + var(--core-space-6) + var(--core-space-2) + 4px);
        }

        .addon-courses-header-tools {
            display: flex;
            margin-inline-end: calc(-1 * var(--core-space-2));
        }
    `,
    host: { class: 'core-block-title' },
    changeDetection: ChangeDetectionStrategy.OnPush,
    imports: [CoreIconComponent, IonButton, IonSpinner, TranslatePipe],
})
export class AddonBlockCoursesHeaderComponent {
    readonly title = input.required<string>();
    /** None where courses cannot be downloaded. */
    readonly download = input<CoreCoursesCoursesDownload>();
}
