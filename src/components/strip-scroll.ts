import { signal } from '@angular/core';

/** A strip of buttons that may be longer than the window is wide: it scrolls, and tells where there is more. */
export class CoreStripScroll {
    /** Whether there are buttons beyond the start, or the end, of the strip. */
    readonly hasPrevious = signal(false);
    readonly hasNext = signal(false);

    protected strip?: HTMLElement;
    private resizes?: ResizeObserver;

    start(strip: HTMLElement): void {
        this.strip = strip;
        strip.addEventListener('scroll', this.measure, { passive: true });
        this.resizes = new ResizeObserver(this.measure);
        this.resizes.observe(strip);
    }

    stop(): void {
        this.resizes?.disconnect();
    }

    readonly measure = (): void => {
        if (this.strip) {
            const { scrollWidth, clientWidth } = this.strip;
            // In right-to-left languages it counts downwards from 0.
            const position = Math.abs(this.strip.scrollLeft);
            this.hasPrevious.set(position > 1);
            this.hasNext.set(position + clientWidth < scrollWidth - 1);
        }
    };

    /** One page of buttons forwards or backwards. */
    page(direction: 1 | -1): void {
        if (this.strip) {
            const towards = getComputedStyle(this.strip).direction === 'rtl' ? -direction : direction;
            this.strip.scrollBy({ left: towards * this.strip.clientWidth * 0.8, behavior: 'smooth' });
        }
    }
}
