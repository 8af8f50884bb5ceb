import { ChangeDetectionStrategy, Component, inject, input } from '@angular/core';
import { IonItem } from '@ionic/angular/ion-item';
import { IonLabel } from '@ionic/angular/ion-label';
import { TranslatePipe } from '@ngx-translate/core';

import { CoreIconComponent } from '@components/icon/icon';
import { injectOpeningNav } from '@components/split-view/split-view-ref';
import { CoreNamePipe } from '@pipes/name';
import { CoreDomUtilsProvider } from '@providers/utils/dom';

import { CoreCourseOpening } from '../../opening/opening';

/** A course that carries a tag. */
export interface CoreCourseTagAreaItem {
    courseId: number;
    courseName: string;
    categoryName?: string | null;
}

/** Lists the courses that carry a tag. */
@Component({
    selector: 'core-course-tag-area',
    template: `
        @for (item of items(); track item.courseId) {
            <ion-item button [detail]="false" [title]="item.courseName | coreName" (click)="openCourse(item.courseId)">
                <core-icon slot="start" name="school-outline" fixed-width />
                <ion-label class="ion-text-wrap">
                    <h2>{{ item.courseName | coreName }}</h2>
                    @if (item.categoryName) {
                        <p>
                            {{ 'core.labelled' | translate: { label: ('core.category' | translate), value: item.categoryName } }}
                        </p>
                    }
                </ion-label>
            </ion-item>
        }
    `,
    changeDetection: ChangeDetectionStrategy.OnPush,
    imports: [CoreNamePipe, CoreIconComponent, IonItem, IonLabel, TranslatePipe],
})
export class CoreCourseTagAreaComponent {
    readonly items = input<CoreCourseTagAreaItem[]>([]);

    private readonly courseOpening = inject(CoreCourseOpening);
    private readonly domUtils = inject(CoreDomUtilsProvider);
    /** A course opened beside a list takes the place of the list. */
    private readonly getNav = injectOpeningNav();

    /** Whoever is not enrolled sees how to get in. */
    async openCourse(courseId: number): Promise<void> {
        const loading = this.domUtils.showModalLoading();
        try {
            const { course, enrolled } = await loading
                .orCancel(this.courseOpening.getCourse(courseId))
                .finally(() => void loading.dismiss());
            await (enrolled
                ? this.courseOpening.openCourse(this.getNav(), course)
                : this.getNav()?.push('CoreCoursesCoursePreviewPage', { course }));
        } catch (error) {
            void this.domUtils.showErrorModal(error);
        }
    }
}
