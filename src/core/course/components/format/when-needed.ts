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

/**
 * Calls back once something inside an element has its place on screen: the page may wait for more before it shows any of it, or be
 * covered. Gives a function that ends the waiting.
 */
export function onceLaidOut(element: HTMLElement, selector: string, callBack: (found: Element) => void): () => void {
    const observer = new ResizeObserver(() => {
        const found = element.querySelector(selector);
        if (found?.getClientRects().length) {
            observer.disconnect();
            callBack(found);
        }
    });
    const stop = () => observer.disconnect();
    observer.observe(element);
    // A long list grows in steps. Whoever has begun to look around in it is not taken elsewhere by a later one.
    ['pointerdown', 'wheel'].forEach((name) => element.addEventListener(name, stop, { once: true, passive: true }));

    return stop;
}
