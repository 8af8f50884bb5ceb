/** How many messages a second are never too many. */
const RATE = 300;

/** The event that tells of a frame's end. */
export const FRAME_ENDED = 'core-frame-ended';

/** Counts messages. Who sends them without end keeps the app from doing anything else. */
export class FloodWatch {
    private level = 0;
    private last = 0;

    /** @param burst How many may come at once besides. */
    constructor(private readonly burst = 1000) {}

    /** To be called with each message. Gives whether it is one too many. */
    isFlood(): boolean {
        const now = performance.now();
        this.level = Math.max(0, this.level - ((now - this.last) / 1000) * RATE) + 1;
        this.last = now;

        return this.level > this.burst;
    }
}

/** Ends a frame whose page floods the app, and tells whoever shows it. */
export function endFrame(frame: Element): void {
    frame.dispatchEvent(new Event(FRAME_ENDED));
    frame.remove();
}

/** Ends from now on each frame whose page, or one inside it, posts messages to the app without end. */
export function watchFrames(): void {
    const watches = new WeakMap<Window, FloodWatch>();
    addEventListener('message', ({ source }) => {
        let sender = source as Window | null;
        // A frame that is gone by now has no parent.
        if (!sender?.parent) {
            return;
        }
        while (sender.parent !== window && sender.parent !== sender) {
            sender = sender.parent;
        }
        const watch = watches.get(sender) ?? new FloodWatch();
        watches.set(sender, watch);
        const frame = watch.isFlood() && [...document.querySelectorAll('iframe')].find((each) => each.contentWindow === sender);
        if (frame) {
            endFrame(frame);
        }
    });
}
