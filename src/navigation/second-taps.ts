/** How long something must have stood there before people can mean it with a tap in the same place, in milliseconds. */
const LOOK_TIME = 300;

/** How far apart the two taps of a double tap are at most, in pixels. */
const REACH = 24;

/**
 * Keeps the second tap of a double tap from what the first one has opened: beside a question it would close that unread, and within a
 * menu choose something.
 *
 * @param kinds What may open, as the toolkit's events call it.
 */
export function ignoreSecondTaps(kinds: readonly string[]): void {
    /** When each began to open, and until when nobody can mean it. */
    const opened = new WeakMap<EventTarget, { from: number; until: number }>();
    let last: MouseEvent | undefined;
    for (const kind of kinds) {
        document.addEventListener(`ion${kind}WillPresent`, ({ target, timeStamp }) =>
            opened.set(target!, { from: timeStamp, until: Infinity }),
        );
        document.addEventListener(`ion${kind}DidPresent`, ({ target, timeStamp }) =>
            Object.assign(opened.get(target!) ?? {}, { until: timeStamp + LOOK_TIME }),
        );
    }

    const look = (event: MouseEvent): void => {
        // Keys click too, and have no place.
        if (!event.detail) {
            return;
        }
        const surface = event.composedPath().find((part) => opened.has(part));
        const { from, until } = (surface && opened.get(surface)) ?? { from: 0, until: 0 };
        const isSecond =
            !!last &&
            last.timeStamp < from &&
            event.timeStamp < until &&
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
