import { ChangeDetectionStrategy, Component, input, output } from '@angular/core';
import { IonButton } from '@ionic/angular/ion-button';
import { IonButtons } from '@ionic/angular/ion-buttons';
import { IonHeader } from '@ionic/angular/ion-header';
import { IonTitle } from '@ionic/angular/ion-title';
import { IonToolbar } from '@ionic/angular/ion-toolbar';
import { TranslatePipe } from '@ngx-translate/core';

import { CoreBackButtonComponent } from '@components/back-button/back-button';
import { flag } from '@components/flag';
import { CoreIconComponent } from '@components/icon/icon';
import { CoreNamePipe } from '@pipes/name';

/**
 * The header of a page: the way back if there is one, its title, and at the end what is marked `end`. `pageTitle` marks a title that is
 * more than a text.
 */
@Component({
    selector: 'core-header',
    template: `
        <ion-header>
            <ion-toolbar>
                <ion-buttons slot="start"><core-back-button /></ion-buttons>
                <ion-title>
                    @if (heading()) {
                        <span dir="auto">{{ heading() | coreName }}</span>
                    }
                    <ng-content select="[pageTitle]" />
                </ion-title>
                <ion-buttons slot="end">
                    <ng-content select="[end]" />
                    @if (closable()) {
                        <ion-button [attr.aria-label]="'core.close' | translate" (click)="closed.emit()">
                            <core-icon slot="icon-only" name="close" />
                        </ion-button>
                    }
                </ion-buttons>
            </ion-toolbar>
        </ion-header>
    `,
    styles: ':host { display: contents; }',
    changeDetection: ChangeDetectionStrategy.OnPush,
    imports: [
        CoreBackButtonComponent,
        CoreIconComponent,
        CoreNamePipe,
        IonButton,
        IonButtons,
        IonHeader,
        IonTitle,
        IonToolbar,
        TranslatePipe,
    ],
})
export class CoreHeaderComponent {
    readonly heading = input<string>();
    /** For a page in a modal, which ends when it hears of `closed`. */
    readonly closable = input(false, { transform: flag });

    readonly closed = output<void>();
}
