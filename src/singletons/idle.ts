/**
 * Does something when the page has nothing more urgent to do, as after a screen was drawn, or at the latest after some
 * milliseconds. Gives a function that takes it back.
 */
export function onIdle(action: () => void, timeout = 500): () => void {
    if ('requestIdleCallback' in globalThis) {
        const request = requestIdleCallback(action, { timeout });

        return () => cancelIdleCallback(request);
    }
    // Not every device tells when it is idle.
    const timer = setTimeout(action, Math.min(timeout / 2, 50));

    return () => clearTimeout(timer);
}

/** Completes when the page is idle, as `onIdle` tells. */
export const whenIdle = (timeout: number): Promise<void> => new Promise((resolve) => onIdle(resolve, timeout));
