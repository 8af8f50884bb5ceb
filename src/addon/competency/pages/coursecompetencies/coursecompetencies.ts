import { ChangeDetectionStrategy, Component, input } from '@angular/core';
import { IonButtons } from '@ionic/angular/ion-buttons';
import { IonHeader } from '@ionic/angular/ion-header';
import { IonTitle } from '@ionic/angular/ion-title';
import { IonToolbar } from '@ionic/angular/ion-toolbar';
import { TranslatePipe } from '@ngx-translate/core';

import { CoreBackButtonComponent } from '@components/back-button/back-button';
import { toId } from '@singletons/to-id';

import { AddonCompetencyCourseComponent } from '../../components/course/course';

/** The competencies of a course, as one person has them. */
@Component({
    selector: 'page-addon-competency-coursecompetencies',
    template: `
        <ion-header>
            <ion-toolbar>
                <ion-buttons slot="start"><core-back-button /></ion-buttons>
                <ion-title>{{ 'addon.competency.coursecompetencies' | translate }}</ion-title>
            </ion-toolbar>
        </ion-header>
        <addon-competency-course [courseId]="courseId()" [userId]="userId()" />
    `,
    changeDetection: ChangeDetectionStrategy.OnPush,
    imports: [
        AddonCompetencyCourseComponent,
        CoreBackButtonComponent,
        IonButtons,
        IonHeader,
        IonTitle,
        IonToolbar,
        TranslatePipe,
    ],
})
export class AddonCompetencyCourseCompetenciesPage {
    readonly courseId = input.required({ transform: Number });
    readonly userId = input(undefined, { transform: toId });
}
