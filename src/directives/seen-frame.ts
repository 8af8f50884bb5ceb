/** A smaller part of a page tells nobody what it is, in pixels. */
const LEAST = 40;

/**
 * Completes when the frame has come on screen, with whether people can see the page in it: authors can also have it there without
 * anybody knowing, such as transparent, cut away or under something else.
 */
export function whenSeen(frame: HTMLIFrameElement): Promise<boolean> {
    if (typeof IntersectionObserver === 'undefined') {
        return Promise.resolve(true);
    }

    return new Promise((resolve) => {
        const observer = new IntersectionObserver(
            (entries) => {
                const { boundingClientRect: whole, intersectionRect: part } = entries.at(-1)!;
                const isTiny = !!whole.width && !!whole.height && (whole.width < LEAST || whole.height < LEAST);
                if (isTiny || (part.width >= LEAST && part.height >= LEAST)) {
                    observer.disconnect();
                    resolve(!isTiny && isInSight(frame, whole));
                }
            },
            { threshold: Array.from({ length: 21 }, (_, index) => index / 20) },
        );
        observer.observe(frame);
    });
}

/** Only what the author of the text can do counts: the app itself may just be fading the page in, or have something above it. */
function isInSight(frame: HTMLElement, { x, y, width, height }: DOMRectReadOnly): boolean {
    const text = frame.closest('core-format-text');
    let opacity = 1;
    for (let element: HTMLElement | null = frame; element && element !== text; element = element.parentElement) {
        const style = getComputedStyle(element);
        opacity *= Number(style.opacity);
        const isHidden = style.visibility !== 'visible' || style.filter !== 'none' || style.clipPath !== 'none';
        if (isHidden || opacity < 0.5 || Number(style.zIndex) < 0) {
            return false;
        }
    }

    // In a text that is as it seems nothing shares its place with a frame.
    const points = [1, 2, 3].flatMap((column) => [1, 2, 3].map((row) => [x + (width * column) / 4, y + (height * row) / 4]));

    return ![...(text?.querySelectorAll('*') ?? [])].some((element) => {
        const box = element.getBoundingClientRect();
        const covers = points.some(([left, top]) => left > box.left && left < box.right && top > box.top && top < box.bottom);

        return covers && !element.contains(frame);
    });
}
