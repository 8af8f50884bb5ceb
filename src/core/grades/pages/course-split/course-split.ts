import { ChangeDetectionStrategy, Component, input } from '@angular/core';
import { IonButtons } from '@ionic/angular/ion-buttons';
import { IonHeader } from '@ionic/angular/ion-header';
import { IonTitle } from '@ionic/angular/ion-title';
import { IonToolbar } from '@ionic/angular/ion-toolbar';

import { CoreBackButtonComponent } from '@components/back-button/back-button';
import { CoreSplitViewComponent } from '@components/split-view/split-view';

import { CoreGradesCourseComponent } from '../../components/course/course';
import { CoreGradesTitleComponent } from '../../components/title/title';

/** The grades of one user in one course, and one of them beside the table. */
@Component({
    selector: 'page-core-grades-course-split',
    template: `
        <ion-header>
            <ion-toolbar>
                <ion-buttons slot="start"><core-back-button /></ion-buttons>
                <ion-title><core-grades-title [courseId]="courseId()" /></ion-title>
            </ion-toolbar>
        </ion-header>
        <core-split-view>
            <core-grades-course [courseId]="courseId()" [userId]="userId()" [gradeId]="gradeId()" />
        </core-split-view>
    `,
    changeDetection: ChangeDetectionStrategy.OnPush,
    imports: [
        CoreBackButtonComponent,
        CoreGradesCourseComponent,
        CoreGradesTitleComponent,
        CoreSplitViewComponent,
        IonButtons,
        IonHeader,
        IonTitle,
        IonToolbar,
    ],
})
export class CoreGradesCourseSplitPage {
    readonly courseId = input.required<number>();
    readonly userId = input<number>();
    readonly gradeId = input<number>();
}
