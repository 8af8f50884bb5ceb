import { ChangeDetectionStrategy, Component, computed, inject, input } from '@angular/core';
import { IonItem } from '@ionic/angular/ion-item';
import { IonLabel } from '@ionic/angular/ion-label';
import { IonList } from '@ionic/angular/ion-list';
import { IonSpinner } from '@ionic/angular/ion-spinner';
import { PopoverController } from '@ionic/angular/popover-controller';
import { TranslatePipe } from '@ngx-translate/core';

import { CoreIconComponent } from '@components/icon/icon';
import { CoreConstants } from '@singletons/constants';
import { CoreCoursePrefetchCourseData } from '@core/course/providers/records';

import { CoreCoursesProvider } from '../../providers/courses';
import { CoreCoursesUserCourse } from '../../providers/records';

/** What can be chosen for a course. */
export type CoreCoursesCourseAction = 'download' | 'delete' | 'hide' | 'show' | 'favourite' | 'unfavourite';

/** The menu of a course's card, in a popover that closes with what was chosen. */
@Component({
    selector: 'core-courses-course-options-menu',
    template: `
        <ion-list lines="none">
            @if (downloadCourseEnabled) {
                <ion-item button [detail]="false" (click)="action('download')">
                    @if (prefetch()?.prefetchCourseIcon === 'spinner') {
                        <ion-spinner slot="start" aria-hidden="true" />
                    } @else {
                        <core-icon slot="start" [name]="prefetch()?.prefetchCourseIcon" fixed-width />
                    }
                    <ion-label class="ion-text-wrap">{{
                        prefetch()?.title ?? 'core.course.downloadcourse' | translate
                    }}</ion-label>
                </ion-item>
            }
            @if (isDownloaded()) {
                <ion-item button [detail]="false" (click)="action('delete')">
                    <core-icon slot="start" name="trash-outline" fixed-width />
                    <ion-label class="ion-text-wrap">{{ 'addon.storagemanager.deletecourse' | translate }}</ion-label>
                </ion-item>
            }
            <ion-item button [detail]="false" (click)="action(course().hidden ? 'show' : 'hide')">
                <core-icon slot="start" [name]="course().hidden ? 'eye-outline' : 'eye-off-outline'" fixed-width />
                <ion-label class="ion-text-wrap">
                    {{ (course().hidden ? 'core.courses.show' : 'core.courses.hidecourse') | translate }}
                </ion-label>
            </ion-item>
            <ion-item button [detail]="false" (click)="action(course().isfavourite ? 'unfavourite' : 'favourite')">
                <core-icon slot="start" name="star-outline" [slash]="!!course().isfavourite" fixed-width />
                <ion-label class="ion-text-wrap">
                    {{
                        (course().isfavourite ? 'core.courses.removefromfavourites' : 'core.courses.addtofavourites') | translate
                    }}
                </ion-label>
            </ion-item>
        </ion-list>
    `,
    styles: `
        core-icon,
        ion-spinner {
            color: var(--core-text-quiet);
            font-size: 22px;
        }
    `,
    changeDetection: ChangeDetectionStrategy.OnPush,
    imports: [CoreIconComponent, IonItem, IonLabel, IonList, IonSpinner, TranslatePipe],
})
export class CoreCoursesCourseOptionsMenuComponent {
    readonly course = input<Partial<CoreCoursesUserCourse>>({});
    readonly courseStatus = input<string>(CoreConstants.NOT_DOWNLOADED);
    readonly prefetch = input<CoreCoursePrefetchCourseData>();

    protected readonly downloadCourseEnabled = !inject(CoreCoursesProvider).isDownloadCourseDisabledInSite();
    protected readonly isDownloaded = computed(() =>
        [CoreConstants.DOWNLOADED, CoreConstants.OUTDATED].includes(this.courseStatus() as never),
    );

    private readonly popovers = inject(PopoverController);

    protected action(name: CoreCoursesCourseAction): void {
        void this.popovers.dismiss(name);
    }
}
