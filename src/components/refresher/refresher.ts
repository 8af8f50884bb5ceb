import {
    afterNextRender,
    ChangeDetectionStrategy,
    Component,
    DestroyRef,
    ElementRef,
    inject,
    input,
    output,
    signal,
    viewChild,
} from '@angular/core';
import { IonRefresher } from '@ionic/angular/ion-refresher';
import { IonRefresherContent } from '@ionic/angular/ion-refresher-content';
import { TranslatePipe, TranslateService } from '@ngx-translate/core';

import { CoreIconComponent } from '@components/icon/icon';
import { CoreExternalContentTreatment } from '@directives/external-content-treatment';
import { announce } from '@singletons/announce';
import { readFlag } from '@singletons/flag';

/** Devices with a mouse, where nothing can be pulled. */
const WITH_MOUSE = '(any-pointer: fine)';

/**
 * Loads a page anew when it is pulled down, or by a button: in the header where there is a mouse, and else for keyboards and screen
 * readers alone.
 */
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
            [class.core-refresh-busy]="isBusy()"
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
            display: flex;
            align-items: center;
            justify-content: center;
            width: var(--core-target);
            height: var(--core-target);
            border: 0;
            border-radius: 22px;
            background: none;
            color: inherit;
            font-size: 22px;
            cursor: pointer;
        }

        .core-refresh[hidden] {
            display: none;
        }

        .core-refresh:disabled {
            opacity: 0.4;
            cursor: default;
        }

        .core-refresh:not([slot]) {
            position: absolute;
            inset-block-start: var(--core-space-2);
            inset-inline-end: var(--core-space-2);
            z-index: 2;
            border: 1px solid var(--core-line);
            background: var(--core-surface);
            color: var(--ion-text-color);
        }

        .core-refresh:not([slot], :focus-visible) {
            opacity: 0;
            pointer-events: none;
        }

        .core-refresh-busy core-icon {
            animation: core-refresh-turn 1s linear infinite;
        }

        @keyframes core-refresh-turn {
            to {
                rotate: 360deg;
            }
        }
    `,
    host: { slot: 'fixed' },
    changeDetection: ChangeDetectionStrategy.OnPush,
    imports: [CoreIconComponent, IonRefresher, IonRefresherContent, TranslatePipe],
})
export class CoreRefresherComponent {
    readonly disabled = input(false, { transform: readFlag });
    /** Asks to load anew. Whoever does hands the work to the function it is given, and what was pulled down stays until its end. */
    readonly refresh = output<(work: Promise<unknown>) => void>();

    private readonly translate = inject(TranslateService);
    private readonly externalContent = inject(CoreExternalContentTreatment);
    private readonly host = inject<ElementRef<HTMLElement>>(ElementRef).nativeElement;
    private readonly button = viewChild.required<ElementRef<HTMLElement>>('button');
    protected readonly isBusy = signal(false);

    constructor() {
        const destroyRef = inject(DestroyRef);
        afterNextRender(() => {
            const button = this.button().nativeElement;
            const header = this.host.closest('.ion-page')?.querySelector('ion-header ion-toolbar');
            if (header && window.matchMedia(WITH_MOUSE).matches) {
                button.slot = 'end';
                header.prepend(button);
                // The panes of a page share its header.
                const observer = new IntersectionObserver((changes) => (button.hidden = !changes.at(-1)!.isIntersecting));
                observer.observe(this.host.parentElement!);
                destroyRef.onDestroy(() => observer.disconnect());
            } else {
                // What is fixed comes after all that the page holds.
                this.host.after(button);
            }
            destroyRef.onDestroy(() => button.remove());
        });
    }

    protected press(): void {
        if (!this.isBusy()) {
            this.isBusy.set(true);
            announce(this.translate.instant('core.loading'));
            this.begin({ complete: () => this.isBusy.set(false) });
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
