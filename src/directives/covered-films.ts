import { REST_TIME } from '@navigation/screen';

/**
 * Has films pause that play on below other pages or in other tabs for some minutes, where nobody sees them and they cost data, and go on
 * when people are back. Sounds are there to be heard, and play on.
 */
export function restCoveredFilms(): void {
    const pauses = new WeakMap<Element, ReturnType<typeof setTimeout>>();
    const resting = new WeakSet<Element>();
    const sight = new ResizeObserver((changes) => {
        for (const { target } of changes) {
            const film = target as HTMLVideoElement;
            clearTimeout(pauses.get(film));
            if (!film.checkVisibility()) {
                pauses.set(film, setTimeout(pause, REST_TIME, film));
            } else if (resting.delete(film)) {
                film.play().catch(() => undefined);
            }
        }
    });
    const pause = (film: HTMLVideoElement): void => {
        // On a television, or in a window of its own, people see it.
        const isSeenElsewhere = document.pictureInPictureElement === film || film.remote?.state === 'connected';
        if (!film.paused && !isSeenElsewhere) {
            resting.add(film);
            film.pause();
        }
    };
    document.addEventListener('play', ({ target }) => target instanceof HTMLVideoElement && sight.observe(target), true);
}
