import { ChangeDetectionStrategy, Component, input } from '@angular/core';
import { IonButtons } from '@ionic/angular/ion-buttons';
import { IonHeader } from '@ionic/angular/ion-header';
import { IonTitle } from '@ionic/angular/ion-title';
import { IonToolbar } from '@ionic/angular/ion-toolbar';
import { TranslatePipe } from '@ngx-translate/core';

import { CoreBackButtonComponent } from '@components/back-button/back-button';

import { AddonCourseCompletionReportComponent } from '../../components/report/report';

/** How far one user is with a course. */
@Component({
    selector: 'page-addon-course-completion-report',
    template: `
        <ion-header>
            <ion-toolbar>
                <ion-buttons slot="start"><core-back-button /></ion-buttons>
                <ion-title>{{ 'addon.coursecompletion.coursecompletion' | translate }}</ion-title>
            </ion-toolbar>
        </ion-header>
        <addon-course-completion-report [courseId]="courseId()" [userId]="userId()" />
    `,
    changeDetection: ChangeDetectionStrategy.OnPush,
    imports: [
        AddonCourseCompletionReportComponent,
        CoreBackButtonComponent,
        IonButtons,
        IonHeader,
        IonTitle,
        IonToolbar,
        TranslatePipe,
    ],
})
export class AddonCourseCompletionReportPage {
    readonly courseId = input.required<number>();
    readonly userId = input<number>();
}
