/** Of people who have none of their own. */
export const DEFAULT_PICTURE = 'assets/img/user-avatar.png';

/** What pictures that did not load without a network were to show, and what they show instead. */
const missed = new WeakMap<HTMLImageElement, { source: string; address: string }>();
/** The same pictures, held so that the pages around them can go. */
const waiting = new Set<WeakRef<HTMLImageElement>>();

function tryAgain(): void {
    for (const reference of waiting) {
        const image = reference.deref();
        const miss = image && missed.get(image);
        if (miss) {
            missed.delete(image);
            if (image.isConnected && image.src.endsWith(miss.address)) {
                image.src = miss.source;
            }
        }
    }
    waiting.clear();
}

/**
 * Puts a picture of the app in place of one that does not load, until there is a network again. Without one that of the app may be
 * missing too.
 */
export function replacePicture({ target }: Event, address = DEFAULT_PICTURE): void {
    const image = target as HTMLImageElement;
    if (image.src.endsWith(address)) {
        return;
    }
    if (!navigator.onLine) {
        if (!missed.has(image)) {
            waiting.add(new WeakRef(image));
        }
        missed.set(image, { source: image.src, address });
        // The same function is only added once.
        window.addEventListener('online', tryAgain, { once: true });
    }
    image.src = address;
}
