import { ChangeDetectionStrategy, Component, computed, input } from '@angular/core';
import { IonButtons } from '@ionic/angular/ion-buttons';
import { IonHeader } from '@ionic/angular/ion-header';
import { IonTitle } from '@ionic/angular/ion-title';
import { IonToolbar } from '@ionic/angular/ion-toolbar';

import { CoreBackButtonComponent } from '@components/back-button/back-button';

import { CoreGradesCourseComponent } from '../../components/course/course';
import { CoreGradesTitleComponent } from '../../components/title/title';

/** The grades of one user in one course. */
@Component({
    selector: 'page-core-grades-course',
    template: `
        <ion-header>
            <ion-toolbar>
                <ion-buttons slot="start"><core-back-button /></ion-buttons>
                <ion-title><core-grades-title [courseId]="id()" /></ion-title>
            </ion-toolbar>
        </ion-header>
        <core-grades-course [courseId]="id()" [userId]="userId()" />
    `,
    changeDetection: ChangeDetectionStrategy.OnPush,
    imports: [
        CoreBackButtonComponent,
        CoreGradesCourseComponent,
        CoreGradesTitleComponent,
        IonButtons,
        IonHeader,
        IonTitle,
        IonToolbar,
    ],
})
export class CoreGradesCoursePage {
    readonly courseId = input<number>();
    /** Whoever has a record of the course may give that; only its id is read. */
    readonly course = input<{ id: number }>();
    readonly userId = input<number>();

    protected readonly id = computed(() => Number(this.course()?.id ?? this.courseId()));
}
