import { getScrollElement } from '@providers/utils/dom-scroll';

/** What people do when they move on, or to something else. */
export const MOVES = ['pointerdown', 'wheel', 'keydown', 'focusin'];

/** Keeps what is on screen in its place while questions above it find their heights. Not every browser does so by itself. */
export class AddonModQuizPlaceKeeper {
    private readonly sizes = new ResizeObserver((changes) => this.settle(changes.map(({ target }) => target)));
    /** By the ids of the places: a question that comes again, such as after a check, has the height of the one before it. */
    private heights = new Map<string, number>();
    private places: readonly HTMLElement[] = [];
    private scroller?: HTMLElement;
    /** What got the focus outside of the questions, as long as nobody has moved since. Questions that grow must not push it away. */
    private focused?: Element;

    constructor() {
        MOVES.forEach((type) => addEventListener(type, this.noteMove, { passive: true }));
    }

    /** @param places Where the questions stand, from top to bottom. */
    watch(places: readonly HTMLElement[]): void {
        const ids = new Set(places.map(({ id }) => id));
        this.heights = new Map([...this.heights].filter(([id]) => ids.has(id)));
        this.sizes.disconnect();
        for (const place of places) {
            const height = this.heights.get(place.id);
            if (height && !this.places.includes(place)) {
                // While a question comes again it is low, and would seem to grow above the screen.
                place.style.boxSizing = 'border-box';
                place.style.minHeight = `${height}px`;
            }
            this.sizes.observe(place);
        }
        this.places = places;
    }

    /** Once all questions are there, they are as high as they are. */
    release(): void {
        this.places.forEach((place) => place.style.removeProperty('min-height'));
    }

    stop(): void {
        this.sizes.disconnect();
        this.scroller?.style.removeProperty('overflow-anchor');
        MOVES.forEach((type) => removeEventListener(type, this.noteMove));
    }

    private readonly noteMove = ({ target, type }: Event): void => {
        const element = target as Element;
        const isOutside = type === 'focusin' && !this.places.some((place) => place.contains(element) || element.contains(place));
        this.focused = isOutside ? element : undefined;
    };

    private settle(changed: readonly Element[]): void {
        const content = changed[0].closest<HTMLElement>('ion-content');
        // Pages below others have no size.
        if (!content?.getClientRects().length) {
            return;
        }
        this.scroller ??= getScrollElement(content);
        this.scroller.style.setProperty('overflow-anchor', 'none');
        const { top } = this.scroller.getBoundingClientRect();
        let growth = 0;
        let growthAbove = 0;
        for (const place of changed) {
            const { bottom, height } = place.getBoundingClientRect();
            growth += height - (this.heights.get(place.id) ?? height);
            this.heights.set(place.id, height);
            if (bottom - growth < top + 1) {
                growthAbove = growth;
            }
        }
        if (growthAbove) {
            this.scroller.scrollTop += growthAbove;
        }
        this.focused?.scrollIntoView({ block: 'nearest' });
    }
}
