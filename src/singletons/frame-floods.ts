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
    const watch = new FloodWatch();
    addEventListener('message', ({ source }) => {
        if (!source || !watch.isFlood()) {
            return;
        }
        let sender = source as Window;
        while (sender.parent !== window && sender.parent !== sender) {
            sender = sender.parent;
        }
        const frame = [...document.querySelectorAll('iframe')].find(({ contentWindow }) => contentWindow === sender);
        if (frame) {
            endFrame(frame);
        }
    });
}
