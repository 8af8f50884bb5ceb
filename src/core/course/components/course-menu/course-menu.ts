import { booleanAttribute, ChangeDetectionStrategy, Component, inject, input } from '@angular/core';
import { IonItem } from '@ionic/angular/ion-item';
import { IonLabel } from '@ionic/angular/ion-label';
import { IonList } from '@ionic/angular/ion-list';
import { IonSpinner } from '@ionic/angular/ion-spinner';
import { PopoverController } from '@ionic/angular/popover-controller';
import { TranslatePipe } from '@ngx-translate/core';

import { CoreIconComponent } from '@components/icon/icon';

import { CoreCourseOptionsHandlerToDisplay, CoreCourseOptionsMenuHandlerData } from '../../providers/options-delegate';
import { CoreCoursePrefetchCourseData } from '../../providers/records';

/** What was chosen from the menu of a course: one of its own entries, or that of a feature. */
export type CoreCourseMenuChoice = 'downloads' | 'download' | CoreCourseOptionsMenuHandlerData;

/** The menu of a course's page, in a popover that closes with what was chosen. */
@Component({
    selector: 'core-course-menu',
    template: `
        <ion-list lines="none">
            @if (prefetch(); as download) {
                <ion-item
                    button
                    [detail]="false"
                    [disabled]="download.prefetchCourseIcon === 'spinner'"
                    (click)="choose('download')"
                >
                    @if (download.prefetchCourseIcon === 'spinner') {
                        <ion-spinner slot="start" aria-hidden="true" />
                    } @else {
                        <core-icon slot="start" [name]="download.prefetchCourseIcon + '-outline'" fixed-width />
                    }
                    <ion-label class="ion-text-wrap">{{ download.title | translate }}</ion-label>
                </ion-item>
            }
            @if (displayEnableDownload()) {
                <ion-item
                    button
                    [detail]="false"
                    role="menuitemcheckbox"
                    [attr.aria-checked]="downloadEnabled()"
                    (click)="choose('downloads')"
                >
                    <core-icon slot="start" [name]="downloadEnabled() ? 'checkbox-outline' : 'square-outline'" fixed-width />
                    <ion-label class="ion-text-wrap">{{ 'core.courses.showdownloads' | translate }}</ion-label>
                </ion-item>
            }
            @for (handler of handlers(); track handler.name) {
                <ion-item button [detail]="false" [class]="handler.data.class ?? ''" (click)="choose(handler.data)">
                    <core-icon slot="start" [name]="handler.data.icon" fixed-width />
                    <ion-label class="ion-text-wrap">{{ handler.data.title | translate }}</ion-label>
                </ion-item>
            }
        </ion-list>
    `,
    changeDetection: ChangeDetectionStrategy.OnPush,
    imports: [CoreIconComponent, IonItem, IonLabel, IonList, IonSpinner, TranslatePipe],
})
export class CoreCourseMenuComponent {
    /** The download of the whole course, where that is offered. */
    readonly prefetch = input<CoreCoursePrefetchCourseData>();
    readonly displayEnableDownload = input(false, { transform: booleanAttribute });
    readonly downloadEnabled = input(false, { transform: booleanAttribute });
    readonly handlers = input<CoreCourseOptionsHandlerToDisplay<CoreCourseOptionsMenuHandlerData>[]>([]);

    private readonly popovers = inject(PopoverController);

    protected choose(choice: CoreCourseMenuChoice): void {
        void this.popovers.dismiss(choice);
    }
}
