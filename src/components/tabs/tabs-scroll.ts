import { NgZone, signal } from '@angular/core';

/** Windows lower than this have no room to spare for a bar while the user reads. */
const SHORT_WINDOW = '(max-height: 599px)';

/** What moves in a tab set: the strip of buttons, and on short screens the bar, which leaves with the content below it. */
export class CoreTabsScroll {
    /** Whether there are buttons beyond the start, or the end, of the strip. */
    readonly hasPrevious = signal(false);
    readonly hasNext = signal(false);

    private readonly followed = new WeakSet<HTMLElement>();
    private readonly shortWindow = window.matchMedia?.(SHORT_WINDOW);
    private resizes?: ResizeObserver;
    private strip?: HTMLElement;

    constructor(
        private readonly host: HTMLElement,
        private readonly zone: NgZone,
    ) {}

    start(strip: HTMLElement): void {
        this.strip = strip;
        this.zone.runOutsideAngular(() => {
            strip.addEventListener('scroll', this.measure, { passive: true });
            // Contents of panes come when they like. Whoever scrolls has touched them before.
            for (const name of ['pointerdown', 'touchstart', 'wheel', 'keydown']) {
                this.host.addEventListener(name, this.follow, { passive: true });
            }
            if (typeof ResizeObserver !== 'undefined') {
                this.resizes = new ResizeObserver(this.measure);
                this.resizes.observe(strip);
            }
        });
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

    /** Brings a tab's button into the strip's window, and the bar back. */
    reveal(id: string): void {
        const button = document.getElementById(`${id}-tab`);
        if (button && this.strip) {
            const left = button.offsetLeft - (this.strip.clientWidth - button.offsetWidth) / 2;
            this.strip.scrollTo?.({ left, behavior: 'smooth' });
        }
        this.host.style.removeProperty('--core-tabs-scrolled');
    }

    private readonly follow = async (event: Event): Promise<void> => {
        const target = event.target as HTMLElement;
        const content = target.closest('ion-content') as HTMLIonContentElement | null;
        const scroller =
            content && this.host.contains(content) ? await content.getScrollElement() : target.closest<HTMLElement>('core-tab');
        if (scroller && !this.followed.has(scroller)) {
            this.followed.add(scroller);
            scroller.addEventListener(
                'scroll',
                () => {
                    if (this.shortWindow?.matches) {
                        this.host.style.setProperty('--core-tabs-scrolled', `${Math.max(scroller.scrollTop, 0)}px`);
                    }
                },
                { passive: true },
            );
        }
    };
}
