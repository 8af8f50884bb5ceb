/** How long after the first tap of a double tap the second one comes at most, in milliseconds. */
const PAUSE = 500;

/** How far apart the two are at most, in pixels. */
const REACH = 24;

/**
 * Keeps the second tap of a double tap from what the first one has opened: beside a question it would close that unread, and within a
 * menu choose something.
 *
 * @param kinds What may open, as the toolkit's events call it.
 */
export function ignoreSecondTaps(kinds: readonly string[]): void {
    const opened = new WeakMap<EventTarget, number>();
    let last: MouseEvent | undefined;
    for (const kind of kinds) {
        document.addEventListener(`ion${kind}WillPresent`, ({ target, timeStamp }) => opened.set(target!, timeStamp));
    }

    const look = (event: MouseEvent): void => {
        // Keys click too, and have no place.
        if (!event.detail) {
            return;
        }
        const surface = event.composedPath().find((part) => opened.has(part));
        const isSecond =
            !!last &&
            !!surface &&
            opened.get(surface)! > last.timeStamp &&
            event.timeStamp - last.timeStamp < PAUSE &&
            Math.hypot(event.clientX - last.clientX, event.clientY - last.clientY) < REACH;
        if (isSecond) {
            event.preventDefault();
            event.stopImmediatePropagation();
        } else {
            last = event;
        }
    };
    document.addEventListener('click', look, true);
    // Whoever has typed something since has seen what is there.
    document.addEventListener('input', () => (last = undefined), true);
}
