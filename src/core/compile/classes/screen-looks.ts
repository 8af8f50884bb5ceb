import { AsyncVariable } from '@singletons/async-context';

/** In milliseconds. Nobody notices that something shows so late. */
const SHORTEST = 100;
/** Between looks at a screen that has not changed for long. */
const LONGEST = 1000;
/** How many times longer each pause is than the one before, while nothing changes, and while drawing leads to new work. */
const GROWTH = 1.02;
const BRAKE = 1.1;
/** So many drawings in a row may each be followed by work of the script, or by requests, before its author is told. */
const MAX_BUSY = 50;
const MAX_ASKING = 20;

interface Drawing {
    /** Whether it led to a request. */
    asks: boolean;
}

/** The one that led to the running code. */
const drawings = new AsyncVariable<Drawing>();
/** The last one that called an async function of a script: what that does after an `await` cannot be followed. */
let suspect: Drawing | undefined;

/** To be told of whatever scripts ask the site or the device for. */
export function noteRequest(): void {
    const drawing = drawings.get() ?? suspect;
    if (drawing) {
        drawing.asks = true;
    }
}

/** Notes requests that scripts make without the app's services. */
export function followRequests(): void {
    const { fetch } = window;
    const { send } = XMLHttpRequest.prototype;
    window.fetch = (...args) => {
        noteRequest();

        return fetch(...args);
    };
    XMLHttpRequest.prototype.send = function (body) {
        noteRequest();
        send.call(this, body);
    };
}

/**
 * Decides when a screen is drawn that a script changes. Scripts change plain fields whenever they like, and tell nobody. So the screen
 * is looked over again and again, the rarer the longer nothing has changed.
 */
export class ScreenLooks {
    private next?: { readonly wait: number; readonly timer: ReturnType<typeof setTimeout> };
    private pause = SHORTEST;
    private isLooking = false;
    private isUsed = false;
    private latest: Drawing = { asks: false };
    /** How many drawings in a row the script went on after, and how many led to requests. */
    private busy = 0;
    private asking = 0;
    private readonly ending = new AbortController();
    private readonly changes = new MutationObserver(() => undefined);
    private readonly sight = new IntersectionObserver(() => this.lookIn(0));

    /** @param warn Called once, if drawing seems to start what leads to the next drawing. */
    constructor(
        private readonly element: Element,
        private readonly draw: () => void,
        private warn?: () => void,
    ) {
        this.changes.observe(element, { subtree: true, childList: true, characterData: true, attributes: true });
        this.sight.observe(element);
        for (const event of ['pointerdown', 'keydown', 'visibilitychange']) {
            document.addEventListener(event, () => this.wake(), { capture: true, passive: true, signal: this.ending.signal });
        }
    }

    end(): void {
        this.ending.abort();
        this.changes.disconnect();
        this.sight.disconnect();
        clearTimeout(this.next?.timer);
    }

    /** Draws now. */
    look(): void {
        if (this.isLooking || this.ending.signal.aborted) {
            return;
        }
        this.busy = this.isUsed ? this.busy + 1 : 0;
        this.asking = this.latest.asks ? this.asking + 1 : 0;
        if (this.busy === MAX_BUSY || this.asking === MAX_ASKING) {
            this.warn?.();
            this.warn = undefined;
        }
        this.isUsed = false;
        this.latest = { asks: false };
        this.changes.takeRecords();
        this.isLooking = true;
        drawings.run(this.latest, this.draw);
        this.isLooking = false;

        const hasChanged = this.changes.takeRecords().length > 0;
        if (this.asking || this.latest.asks) {
            // Without a longest pause, or the site would be asked for ever.
            this.pause *= BRAKE;
        } else {
            this.pause = hasChanged ? SHORTEST : Math.min(this.pause * GROWTH, LONGEST);
        }
        clearTimeout(this.next?.timer);
        this.next = undefined;
        this.lookIn(this.pause);
    }

    /** To be told of each value that the script, or its template, takes or sets: soon after, the screen is drawn. */
    noteUse(value: unknown): void {
        if (this.isLooking && Object.prototype.toString.call(value) === '[object AsyncFunction]') {
            suspect = this.latest;
        }
        this.lookSoon();
    }

    /** @param isNow Whether the script goes on only after it. */
    lookSoon(isNow = false): void {
        if (this.isLooking) {
            return;
        }
        this.isUsed = true;
        if (this.asking && this.latest.asks) {
            return;
        }
        this.pause = SHORTEST;
        if (isNow && this.busy < MAX_BUSY) {
            this.look();
        } else {
            // At once, unless it never ends.
            this.lookIn(Math.min(BRAKE ** this.busy - 1, SHORTEST));
        }
    }

    /** People did something, which may change the screen. */
    private wake(): void {
        this.pause = SHORTEST;
        this.lookIn(SHORTEST);
    }

    private lookIn(wait: number): void {
        if (this.next && this.next.wait <= wait) {
            return;
        }
        clearTimeout(this.next?.timer);
        const timer = setTimeout(() => {
            this.next = undefined;
            // What nobody sees is drawn when it comes into sight.
            if (!document.hidden && this.element.checkVisibility()) {
                this.look();
            }
        }, wait);
        this.next = { wait, timer };
    }
}
