import { ChangeDetectionStrategy, Component, inject, input } from '@angular/core';
import { IonItem } from '@ionic/angular/ion-item';
import { IonList } from '@ionic/angular/ion-list';
import { IonRadio } from '@ionic/angular/ion-radio';
import { IonRadioGroup } from '@ionic/angular/ion-radio-group';
import { PopoverController } from '@ionic/angular/popover-controller';

import { CoreFormatTextDirective } from '@directives/format-text';

/** A course as the picker lists it; the one that is picked is handed back whole. */
export interface CorePickableCourse {
    id: number;
    fullname: string;
}

/** Lets the user pick one of their courses, in a popover. */
@Component({
    selector: 'core-course-picker-menu-popover',
    template: `
        <ion-list lines="none">
            <ion-radio-group [value]="courseId()">
                @for (course of courses(); track course.id) {
                    <ion-item button [detail]="false" (click)="coursePicked($event, course)">
                        <ion-radio [value]="course.id" labelPlacement="end" justify="start" class="ion-text-wrap">
                            <core-format-text [text]="course.fullname" contextLevel="course" [contextInstanceId]="course.id" />
                        </ion-radio>
                    </ion-item>
                }
            </ion-radio-group>
        </ion-list>
    `,
    changeDetection: ChangeDetectionStrategy.OnPush,
    imports: [CoreFormatTextDirective, IonItem, IonList, IonRadio, IonRadioGroup],
})
export class CoreCoursePickerMenuPopoverComponent {
    readonly courses = input<readonly CorePickableCourse[]>([]);
    readonly courseId = input(-1);

    private readonly popovers = inject(PopoverController);

    protected coursePicked(event: Event, course: CorePickableCourse): void {
        event.preventDefault();
        event.stopPropagation();
        void this.popovers.dismiss(course);
    }
}
