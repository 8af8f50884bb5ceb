import { ChangeDetectionStrategy, Component, input } from '@angular/core';
import { IonButtons } from '@ionic/angular/ion-buttons';
import { IonHeader } from '@ionic/angular/ion-header';
import { IonTitle } from '@ionic/angular/ion-title';
import { IonToolbar } from '@ionic/angular/ion-toolbar';
import { TranslatePipe } from '@ngx-translate/core';

import { CoreBackButtonComponent } from '@components/back-button/back-button';

import { CoreUserParticipantsComponent } from '../../components/participants/participants';

/** Who takes part in a course, where the course itself cannot be shown. */
@Component({
    selector: 'page-core-user-participants',
    template: `
        <ion-header>
            <ion-toolbar>
                <ion-buttons slot="start"><core-back-button /></ion-buttons>
                <ion-title>{{ 'core.user.participants' | translate }}</ion-title>
            </ion-toolbar>
        </ion-header>
        <core-user-participants [courseId]="courseId()" />
    `,
    changeDetection: ChangeDetectionStrategy.OnPush,
    imports: [CoreBackButtonComponent, CoreUserParticipantsComponent, IonButtons, IonHeader, IonTitle, IonToolbar, TranslatePipe],
})
export class CoreUserParticipantsPage {
    readonly courseId = input.required<number>();
}
