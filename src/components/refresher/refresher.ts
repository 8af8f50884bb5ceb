import { booleanAttribute, ChangeDetectionStrategy, Component, input, output } from '@angular/core';
import { IonRefresher } from '@ionic/angular/ion-refresher';
import { IonRefresherContent } from '@ionic/angular/ion-refresher-content';
import { TranslatePipe } from '@ngx-translate/core';

/** Loads a page anew when it is pulled down. */
@Component({
    selector: 'core-refresher',
    template: `
        <ion-refresher slot="fixed" [disabled]="disabled()" (ionRefresh)="begin($any($event.target))">
            <ion-refresher-content [pullingText]="'core.pulltorefresh' | translate" />
        </ion-refresher>
    `,
    styles: `
        :host {
            display: contents;
        }

        /* Or it would count as something that covers the top of the page, which frames there want to be seen. */
        ion-refresher:not(.refresher-active) {
            visibility: hidden;
        }
    `,
    host: { slot: 'fixed' },
    changeDetection: ChangeDetectionStrategy.OnPush,
    imports: [IonRefresher, IonRefresherContent, TranslatePipe],
})
export class CoreRefresherComponent {
    readonly disabled = input(false, { transform: booleanAttribute });
    /** Asks to load anew. Whoever does hands the work to the function it is given, and what was pulled down stays until its end. */
    readonly refresh = output<(work: Promise<unknown>) => void>();

    protected begin(refresher: { complete(): unknown }): void {
        this.refresh.emit((work) => void Promise.allSettled([work]).then(() => refresher.complete()));
    }
}
