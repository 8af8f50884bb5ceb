/**
 * Has films pause that people have left below another page or tab, where nobody sees them and they cost data. Sounds go on: people
 * listen while they read something else.
 */
export function pauseCoveredFilms(): void {
    const sight = new ResizeObserver((changes) => {
        for (const { target } of changes) {
            if (!target.checkVisibility() && target !== document.pictureInPictureElement) {
                (target as HTMLVideoElement).pause();
            }
        }
    });
    document.addEventListener('play', ({ target }) => target instanceof HTMLVideoElement && sight.observe(target), true);
    document.addEventListener('pause', ({ target }) => target instanceof HTMLVideoElement && sight.unobserve(target), true);
}
