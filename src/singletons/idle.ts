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

/** How long a screen may wait for what is stored before its next part is drawn, in milliseconds. */
const PAUSE = 300;

/**
 * Completes when a screen that is being opened stands whole, as far as can be told: work that nobody waits for would slow it down.
 */
export async function whenSettled(): Promise<void> {
    await whenIdle(1000);
    await new Promise((resolve) => setTimeout(resolve, PAUSE));
    await whenIdle(1000);
}

/**
 * Fetches code that is probably needed soon, piece by piece while nobody waits for anything: a slow phone then opens an assignment a
 * quarter sooner. Where the app is not kept on the device yet, that would take the network from those who do wait.
 */
export async function fetchAhead(pieces: readonly (() => Promise<unknown>)[]): Promise<void> {
    if (isFirstVisit || !navigator.serviceWorker?.controller) {
        return;
    }
    await whenSettled();
    for (const fetchPiece of pieces) {
        await whenIdle(1000);
        await fetchPiece().catch(() => undefined);
    }
}

/** Whether this device has neither accounts nor the app itself yet. */
export const isFirstVisit = 'window' in globalThis && !window.quenlarkDatabases && !navigator.serviceWorker?.controller;

/**
 * On the first visit a slow phone is busy for a while, and can paint and answer only between two steps. Whoever has an account waits for
 * what is stored, and for nothing else.
 */
export const nextStep = async (): Promise<void> => {
    if (isFirstVisit) {
        await ('scheduler' in window && 'yield' in scheduler ? scheduler.yield() : new Promise((resolve) => setTimeout(resolve)));
    }
};
