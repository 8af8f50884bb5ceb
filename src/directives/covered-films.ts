import { REST_TIME } from '@navigation/screen';

/**
 * Has films without a sound pause that play on below other pages or in other tabs for some minutes, where nobody sees them and they cost
 * data. They go on for whoever is back soon. What is heard plays on, such as a film to which a class does an exercise.
 */
export function restCoveredFilms(): void {
    const pauses = new WeakMap<Element, ReturnType<typeof setTimeout>>();
    /** Since when they rest. */
    const resting = new WeakMap<Element, number>();
    const sight = new ResizeObserver((changes) => {
        for (const { target } of changes) {
            const film = target as HTMLVideoElement;
            clearTimeout(pauses.get(film));
            if (!film.checkVisibility()) {
                pauses.set(film, setTimeout(pause, REST_TIME, film));
                continue;
            }
            const isBackSoon = Date.now() - (resting.get(film) ?? -Infinity) < REST_TIME;
            resting.delete(film);
            if (isBackSoon) {
                film.play().catch(() => undefined);
            }
        }
    });
    const pause = (film: HTMLVideoElement): void => {
        const isHeard = !film.muted && film.volume > 0;
        // On a television, or in a window of its own, people see it.
        const isSeenElsewhere = document.pictureInPictureElement === film || film.remote?.state === 'connected';
        if (!film.paused && !isHeard && !isSeenElsewhere) {
            resting.set(film, Date.now());
            film.pause();
        }
    };
    document.addEventListener('play', ({ target }) => target instanceof HTMLVideoElement && sight.observe(target), true);
}
