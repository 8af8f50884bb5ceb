import {
    afterNextRender,
    booleanAttribute,
    ChangeDetectionStrategy,
    Component,
    DestroyRef,
    ElementRef,
    inject,
    input,
    output,
    viewChild,
} from '@angular/core';
import { IonRefresher } from '@ionic/angular/ion-refresher';
import { IonRefresherContent } from '@ionic/angular/ion-refresher-content';
import { TranslatePipe, TranslateService } from '@ngx-translate/core';

import { CoreIconComponent } from '@components/icon/icon';
import { CoreExternalContentTreatment } from '@directives/external-content-treatment';
import { announce } from '@singletons/announce';

/** Loads a page anew when it is pulled down, or by a button that only keyboards and screen readers come to. */
@Component({
    selector: 'core-refresher',
    template: `
        <ion-refresher slot="fixed" [disabled]="disabled()" (ionRefresh)="begin($any($event.target))">
            <ion-refresher-content [pullingText]="'core.pulltorefresh' | translate" />
        </ion-refresher>
        <button
            #button
            type="button"
            class="core-refresh"
            [disabled]="disabled()"
            [attr.aria-label]="'core.refresh' | translate"
            (click)="press()"
        >
            <core-icon name="refresh" />
        </button>
    `,
    styles: `
        :host {
            display: contents;
        }

        /* Or it would count as something that covers the top of the page, which frames there want to be seen. */
        ion-refresher:not(.refresher-active) {
            visibility: hidden;
        }

        .core-refresh {
            position: absolute;
            inset-block-start: var(--core-space-2);
            inset-inline-end: var(--core-space-2);
            z-index: 2;
            display: flex;
            align-items: center;
            justify-content: center;
            width: 44px;
            height: 44px;
            border: 1px solid var(--core-line);
            border-radius: 22px;
            background: var(--core-surface);
            color: var(--ion-text-color);
            font-size: 22px;
        }

        .core-refresh:not(:focus-visible) {
            opacity: 0;
            pointer-events: none;
        }
    `,
    host: { slot: 'fixed' },
    changeDetection: ChangeDetectionStrategy.OnPush,
    imports: [CoreIconComponent, IonRefresher, IonRefresherContent, TranslatePipe],
})
export class CoreRefresherComponent {
    readonly disabled = input(false, { transform: booleanAttribute });
    /** Asks to load anew. Whoever does hands the work to the function it is given, and what was pulled down stays until its end. */
    readonly refresh = output<(work: Promise<unknown>) => void>();

    private readonly translate = inject(TranslateService);
    private readonly externalContent = inject(CoreExternalContentTreatment);
    private readonly host = inject<ElementRef<HTMLElement>>(ElementRef).nativeElement;
    private readonly button = viewChild.required<ElementRef<HTMLElement>>('button');
    private isBusy = false;

    constructor() {
        const destroyRef = inject(DestroyRef);
        afterNextRender(() => {
            // What is fixed comes after all that the page holds.
            const button = this.button().nativeElement;
            this.host.after(button);
            destroyRef.onDestroy(() => button.remove());
        });
    }

    protected press(): void {
        if (!this.isBusy) {
            this.isBusy = true;
            announce(this.translate.instant('core.loading'));
            this.begin({ complete: () => (this.isBusy = false) });
        }
    }

    protected begin(refresher: { complete(): unknown }): void {
        const page = this.host.parentElement!;
        this.refresh.emit(
            (work) =>
                void Promise.allSettled([work]).then(() => {
                    refresher.complete();
                    void this.externalContent.renew(page);
                }),
        );
    }
}
