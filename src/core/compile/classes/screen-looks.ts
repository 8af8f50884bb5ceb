/** Between two looks, in milliseconds. Nobody notices that something shows so late. */
const SHORTEST = 100;
/** Once nothing has happened for a minute. */
const LONGEST = 1000;
const GROWTH = 1.02;
/** So often a script may have its screen drawn at once before people do something: its template may call it again each time. */
const MAX_REDRAWS = 50;

/**
 * Draws a screen that a script changes. Scripts change plain fields whenever they like, and tell nobody. So the screen is looked over
 * again and again, the rarer the longer people have done nothing and its text has stayed the same. That also bounds what a template does
 * to the site and the device if it starts work whenever it is drawn.
 */
export class ScreenLooks {
    private timer?: ReturnType<typeof setTimeout>;
    private pause = LONGEST;
    private text: string | null = null;
    private redraws = 0;
    private isDrawing = false;
    private isInSight = true;
    private readonly ending = new AbortController();
    private readonly sight = new IntersectionObserver(() => this.wake(0));

    constructor(
        private readonly element: Element,
        private readonly drawScreen: () => void,
    ) {
        this.sight.observe(element);
        const options = { capture: true, passive: true, signal: this.ending.signal };
        document.addEventListener('visibilitychange', () => this.wake(0), options);
        document.addEventListener('pointerdown', () => this.wake(), options);
        document.addEventListener('keydown', () => this.wake(), options);
        this.wake();
    }

    end(): void {
        this.ending.abort();
        this.sight.disconnect();
        clearTimeout(this.timer);
    }

    /** Draws now. */
    draw(): void {
        if (this.isDrawing || this.ending.signal.aborted) {
            return;
        }
        this.isDrawing = true;
        this.drawScreen();
        this.isDrawing = false;
    }

    /** Draws now for the script. */
    redraw(): void {
        if (!this.isDrawing && ++this.redraws <= MAX_REDRAWS) {
            this.draw();
        }
    }

    /** The screen may soon change, or has come into sight. */
    private wake(wait = SHORTEST): void {
        this.redraws = 0;
        if (this.pause > wait) {
            this.pause = SHORTEST;
            this.lookIn(wait);
        }
    }

    private lookIn(wait: number): void {
        clearTimeout(this.timer);
        this.timer = setTimeout(() => this.look(), wait);
    }

    private look(): void {
        const wasInSight = this.isInSight;
        this.isInSight = !document.hidden && this.element.checkVisibility();
        if (!this.isInSight) {
            // The rest is drawn when it comes into sight. But it may have buttons in the header of its page, and they go too.
            if (wasInSight) {
                this.draw();
            }
            this.pause = LONGEST;

            return;
        }
        this.draw();
        const text = this.element.textContent;
        this.pause = text === this.text ? Math.min(this.pause * GROWTH, LONGEST) : SHORTEST;
        this.text = text;
        this.lookIn(this.pause);
    }
}
