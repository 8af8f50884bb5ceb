import { ChangeDetectionStrategy, Component, computed, inject } from '@angular/core';
import { IonButton } from '@ionic/angular/ion-button';
import { IonIcon } from '@ionic/angular/ion-icon';
import { TranslatePipe } from '@ngx-translate/core';
import { addIcons } from 'ionicons';
import { arrowBackSharp, chevronBack } from 'ionicons/icons';

import { NAV_PAGE, NavController } from '@navigation/nav-controller';
import { CoreAppProvider } from '@providers/app';

/** The way back in a page's header. Shown only where there is a page to go back to. */
@Component({
    selector: 'core-back-button',
    template: `
        @if (shown()) {
            <ion-button (click)="back()" [attr.aria-label]="'core.back' | translate" class="core-back-button">
                <ion-icon
                    [slot]="hasText ? 'start' : 'icon-only'"
                    ios="chevron-back"
                    md="arrow-back-sharp"
                    aria-hidden="true"
                    [flipRtl]="true"
                />
                @if (hasText) {
                    {{ 'core.back' | translate }}
                }
            </ion-button>
        }
    `,
    changeDetection: ChangeDetectionStrategy.OnPush,
    imports: [IonButton, IonIcon, TranslatePipe],
})
export class CoreBackButtonComponent {
    private readonly nav = inject(NavController);
    private readonly page = inject(NAV_PAGE, { optional: true });

    /** People expect the word on iOS, and only there. */
    protected readonly hasText = inject(CoreAppProvider).isIOS();

    protected readonly shown = computed(() => {
        const pages = this.nav.pages();

        // A page that is just coming in is not on the stack yet.
        return !!this.page && pages.length > 0 && (pages[0] !== this.page || !!this.nav.wayOut());
    });

    constructor() {
        addIcons({ chevronBack, arrowBackSharp });
    }

    protected back(): void {
        if (this.page) {
            void this.nav.leave(this.page);
        }
    }
}
