import { ChangeDetectionStrategy, Component, inject } from '@angular/core';
import { IonItem } from '@ionic/angular/ion-item';
import { IonLabel } from '@ionic/angular/ion-label';
import { TranslatePipe } from '@ngx-translate/core';

import { injectOpeningNav } from '@components/split-view/split-view-ref';
import { CoreContentLinksHelperProvider } from '@core/contentlinks/providers/contentlinks-helper';

import { CoreBlockBaseComponent } from '../../classes/base-block-component';

/** A block that is one row, which opens a page of the app if there is one for it. */
@Component({
    selector: 'core-block-only-title',
    template: `
        <ion-item [button]="!!link()" [detail]="!!link()" lines="none" (click)="gotoBlock()">
            <ion-label class="ion-text-wrap"
                ><h2>{{ title() | translate }}</h2></ion-label
            >
        </ion-item>
    `,
    styles: `
        :host {
            display: block;
            max-width: calc(var(--core-page-width) + 2 * var(--core-space-4));
            margin-inline: auto;
        }
    `,
    changeDetection: ChangeDetectionStrategy.OnPush,
    imports: [IonItem, IonLabel, TranslatePipe],
})
export class CoreBlockOnlyTitleComponent extends CoreBlockBaseComponent {
    private readonly getNav = injectOpeningNav();
    private readonly linksHelper = inject(CoreContentLinksHelperProvider);

    constructor() {
        super('CoreBlockOnlyTitleComponent');
    }

    protected gotoBlock(): void {
        const page = this.link();
        if (page) {
            void this.linksHelper.goInSite(this.getNav(), page, this.linkParams(), undefined, true);
        }
    }
}
