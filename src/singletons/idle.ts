/** Completes when the page has nothing more urgent to do, as after a screen was drawn, or at the latest after some milliseconds. */
export function whenIdle(timeout: number): Promise<void> {
    return new Promise((resolve) => {
        if ('requestIdleCallback' in globalThis) {
            requestIdleCallback(() => resolve(), { timeout });
        } else {
            setTimeout(resolve, timeout / 2);
        }
    });
}
