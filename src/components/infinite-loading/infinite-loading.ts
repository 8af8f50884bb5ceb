import {
    afterNextRender,
    ChangeDetectionStrategy,
    Component,
    computed,
    DestroyRef,
    effect,
    ElementRef,
    inject,
    input,
    output,
    signal,
    untracked,
} from '@angular/core';
import { IonButton } from '@ionic/angular/ion-button';
import { IonSpinner } from '@ionic/angular/ion-spinner';
import { TranslatePipe } from '@ngx-translate/core';

import { flag } from '@components/flag';
import { areListsDrawn } from '@components/long-list/long-list';

/** How far from the end of the list the next part is asked for, in pixels. */
const DISTANCE = '400px';

/** Asks for the next part of a list when the user comes near its end, until the screen is full or there is no more. */
@Component({
    selector: 'core-infinite-loading',
    template: `
        @if (enabled() || error() || loadingMore()) {
            @if (loadingMore()) {
                <div role="status">
                    <ion-spinner aria-hidden="true" />
                    <span class="core-visually-hidden">{{ 'core.loading' | translate }}</span>
                </div>
            } @else if (error() || !loadsByItself()) {
                <ion-button fill="clear" (click)="loadMore()">
                    {{ (error() ? 'core.tryagain' : 'core.loadmore') | translate }}
                </ion-button>
            }
        }
    `,
    styles: `
        :host {
            display: flex;
            justify-content: center;
            // Seen when it comes into view, but without a gap in the list.
            min-height: 1px;
            margin-bottom: -1px;
        }

        div {
            padding: var(--core-space-4);
        }
    `,
    changeDetection: ChangeDetectionStrategy.OnPush,
    imports: [IonButton, IonSpinner, TranslatePipe],
})
export class CoreInfiniteLoadingComponent {
    /** Whether there is more to load. */
    readonly enabled = input(false, { transform: flag });
    /** Whether the last load failed. Then the user decides whether to try again, also if nobody knows whether there is more. */
    readonly error = input(false, { transform: flag });
    /** The end of the list at which it stands. */
    readonly position = input<'bottom' | 'top'>('bottom');
    /** Asks for more. Whoever loads calls the function it is given when that is over, also after a failure. */
    readonly action = output<() => void>();

    readonly loadingMore = signal(false);

    private readonly host = inject<ElementRef<HTMLElement>>(ElementRef).nativeElement;
    private readonly isNear = signal(false);
    private readonly wasAway = signal(false);
    /** At the top, where a list stands before it shows its end, only somebody who came back from there wants more. */
    protected readonly loadsByItself = computed(() => this.position() === 'bottom' || this.wasAway());
    private observer?: IntersectionObserver;

    constructor() {
        afterNextRender(() => {
            const margins = { rootMargin: DISTANCE, scrollMargin: DISTANCE };
            this.observer = new IntersectionObserver((entries) => {
                const isNear = entries.at(-1)!.isIntersecting;
                this.isNear.set(isNear);
                this.wasAway.update((wasAway) => wasAway || !isNear);
            }, margins);
            this.observer.observe(this.host);
        });
        inject(DestroyRef).onDestroy(() => this.observer?.disconnect());
        effect(() => {
            if (areListsDrawn(this.host)) {
                untracked(() => this.lookAgain());
            }
        });
        effect(() => {
            if (
                areListsDrawn(this.host) &&
                this.isNear() &&
                this.loadsByItself() &&
                this.enabled() &&
                !this.error() &&
                !this.loadingMore()
            ) {
                untracked(() => this.loadMore());
            }
        });
    }

    /** Its height on screen in pixels, which changes while something is loaded. */
    getHeight(): number {
        return this.host.getBoundingClientRect().height;
    }

    protected loadMore(): void {
        if (!this.loadingMore()) {
            this.loadingMore.set(true);
            this.action.emit(() => this.completeLoadMore());
        }
    }

    private completeLoadMore(): void {
        this.loadingMore.set(false);
        this.lookAgain();
    }

    /** What came may have moved the end away. */
    private lookAgain(): void {
        this.isNear.set(false);
        this.observer?.unobserve(this.host);
        this.observer?.observe(this.host);
    }
}
