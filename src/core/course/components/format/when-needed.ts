import { effect, ElementRef, Signal } from '@angular/core';

/** How far below the screen an element counts as reached: a fast reader should never arrive at an end that is not one. */
const MARGIN = '1500px';

/** Calls back whenever an element comes near the screen, and again while it stays there. Needs an injection context. */
export function onReached(element: Signal<ElementRef<HTMLElement> | undefined>, callBack: () => void): void {
    effect((onCleanup) => {
        const target = element()?.nativeElement;
        if (!target) {
            return;
        }
        const observer = new IntersectionObserver(
            ([entry]) => {
                if (entry.isIntersecting) {
                    callBack();
                    // It tells changes only, and the element may still be near.
                    observer.unobserve(target);
                    requestAnimationFrame(() => target.isConnected && observer.observe(target));
                }
            },
            { root: target.closest('ion-content')?.shadowRoot?.querySelector('.inner-scroll') ?? null, rootMargin: MARGIN },
        );
        observer.observe(target);
        onCleanup(() => observer.disconnect());
    });
}
