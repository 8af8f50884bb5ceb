import { ChangeDetectionStrategy, Component, input } from '@angular/core';
import { IonButtons } from '@ionic/angular/ion-buttons';
import { IonHeader } from '@ionic/angular/ion-header';
import { IonTitle } from '@ionic/angular/ion-title';
import { IonToolbar } from '@ionic/angular/ion-toolbar';
import { TranslatePipe } from '@ngx-translate/core';

import { CoreBackButtonComponent } from '@components/back-button/back-button';

import { AddonNotesListComponent } from '../../components/list/list';

/** The notes about one user in a course. */
@Component({
    selector: 'page-addon-notes-list-page',
    template: `
        <ion-header>
            <ion-toolbar>
                <ion-buttons slot="start"><core-back-button /></ion-buttons>
                <ion-title>{{ 'addon.notes.notes' | translate }}</ion-title>
            </ion-toolbar>
        </ion-header>
        <addon-notes-list [courseId]="courseId()" [userId]="userId()" />
    `,
    changeDetection: ChangeDetectionStrategy.OnPush,
    imports: [AddonNotesListComponent, CoreBackButtonComponent, IonButtons, IonHeader, IonTitle, IonToolbar, TranslatePipe],
})
export class AddonNotesListPage {
    readonly courseId = input.required<number>();
    readonly userId = input<number>();
}
