/** Of people who have none of their own. */
export const DEFAULT_PICTURE = 'assets/img/user-avatar.png';

/** The addresses of pictures that did not load without a network. */
const missed = new WeakMap<HTMLImageElement, string>();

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
        missed.set(image, image.src);
        const tryAgain = () => {
            if (image.src.endsWith(address)) {
                image.src = missed.get(image)!;
            }
        };
        window.addEventListener('online', tryAgain, { once: true });
    }
    image.src = address;
}
