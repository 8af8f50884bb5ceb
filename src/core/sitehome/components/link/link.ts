import { ChangeDetectionStrategy, Component, inject, input } from '@angular/core';
import { IonItem } from '@ionic/angular/ion-item';
import { IonLabel } from '@ionic/angular/ion-label';
import { TranslatePipe } from '@ngx-translate/core';

import { NavController } from '@navigation/nav-controller';
import type { CorePage } from '@navigation/pages';
import { CoreIconComponent } from '@components/icon/icon';

/** One entry of the site home that leads to another page. */
@Component({
    selector: 'core-sitehome-link',
    template: `
        <ion-item button [detail]="true" lines="none" (click)="open()">
            <core-icon slot="start" [name]="icon()" fixed-width />
            <ion-label class="ion-text-wrap">{{ text() | translate }}</ion-label>
        </ion-item>
    `,
    styles: `
        core-icon {
            color: var(--core-text-quiet);
            font-size: 22px;
        }
    `,
    changeDetection: ChangeDetectionStrategy.OnPush,
    imports: [CoreIconComponent, IonItem, IonLabel, TranslatePipe],
})
export class CoreSiteHomeLinkComponent {
    readonly icon = input.required<string>();
    /** Its key. Named "title", browsers would show it as a tooltip. */
    readonly text = input.required<string>();
    readonly page = input.required<CorePage>();

    private readonly nav = inject(NavController);

    protected open(): void {
        void this.nav.push(this.page());
    }
}
