import {
    afterNextRender,
    ChangeDetectionStrategy,
    Component,
    computed,
    DestroyRef,
    ElementRef,
    inject,
    input,
    output,
    Signal,
    signal,
} from '@angular/core';

import { onIdle } from '@singletons/idle';

/** How many entries of a long list are on the page at first, and how many come at a time: few enough for one frame. */
const FIRST = 12;
const STEP = 6;

/** Shows a long list as far as the user gets, and starts again from the top when its entries change. */
export class CoreCoursesGrowingList<T> {
    private readonly limit = signal(FIRST);

    readonly shown = computed(() => this.all().slice(0, this.limit()));
    readonly hasMore = computed(() => this.all().length > this.limit());

    private stopWaiting?: () => void;

    /** @param growsByItself Whether the rest follows, a little at a time, once the user has begun to scroll. */
    constructor(
        private readonly all: Signal<readonly T[]>,
        private readonly growsByItself = false,
    ) {}

    grow(): void {
        this.stopWaiting?.();
        this.limit.update((limit) => limit + STEP);
        if (this.growsByItself && this.hasMore()) {
            this.stopWaiting = onIdle(() => this.grow());
        }
    }

    restart(): void {
        this.stopWaiting?.();
        this.limit.set(FIRST);
    }
}

/** Stands at the end of a list that is still growing, and tells when the user comes near. */
@Component({
    selector: 'core-courses-list-end',
    template: '',
    styles: ':host { display: block; height: 1px; }',
    changeDetection: ChangeDetectionStrategy.OnPush,
})
export class CoreCoursesListEndComponent {
    /** How near, in pixels. */
    readonly distance = input(2500);
    readonly near = output<void>();

    private readonly element = inject<ElementRef<HTMLElement>>(ElementRef).nativeElement;
    private observer?: IntersectionObserver;
    private readonly destroyRef = inject(DestroyRef);

    constructor() {
        afterNextRender(() => void this.observe());
        this.destroyRef.onDestroy(() => this.observer?.disconnect());
    }

    private async observe(): Promise<void> {
        const root = await this.element.closest('ion-content')?.getScrollElement();
        if (this.destroyRef.destroyed) {
            return;
        }
        const observer = new IntersectionObserver(
            ([entry]) => {
                if (entry.isIntersecting && !this.destroyRef.destroyed) {
                    this.near.emit();
                    // The observer tells changes only, and the end may still be near.
                    observer.unobserve(this.element);
                    requestAnimationFrame(() => !this.destroyRef.destroyed && observer.observe(this.element));
                }
            },
            { root, rootMargin: `${this.distance()}px 0px` },
        );
        observer.observe(this.element);
        this.observer = observer;
    }
}
