/** A smaller part of a page tells nobody what it is, in pixels. */
const LEAST = 40;

/** What browsers tell that know whether something is covered, cut away or see-through. */
interface VisibilityOptions extends IntersectionObserverInit {
    trackVisibility: boolean;
    /** In milliseconds. */
    delay: number;
}

/**
 * Completes once people want to see the page of a frame. Authors can hide it in more ways than anybody could list, so only the browser's
 * word counts. Until it says that they see the place of the frame, or where it does not know, a button stands there, and a tap on that
 * is as good as one on a link.
 *
 * @param label Says what the button does.
 */
export function whenSeen(frame: HTMLIFrameElement, label: string): Promise<void> {
    if (typeof IntersectionObserver === 'undefined') {
        return Promise.resolve();
    }

    const button = frame.ownerDocument.createElement('button');
    button.type = 'button';
    button.ariaLabel = label;
    // As hidden as the frame would be.
    button.className = `${frame.className} core-frame-button`;
    button.style.cssText = frame.style.cssText;
    for (const side of ['width', 'height'] as const) {
        const size = frame.getAttribute(side);
        button.style[side] ||= size ? size.replace(/^\d+$/, '$&px') : '';
    }
    frame.replaceWith(button);

    return new Promise((resolve) => {
        const observer = new IntersectionObserver(
            (entries) => {
                const { intersectionRect, isVisible } = entries.at(-1)! as IntersectionObserverEntry & { isVisible?: boolean };
                if (isVisible && intersectionRect.width >= LEAST && intersectionRect.height >= LEAST) {
                    show();
                }
            },
            {
                threshold: Array.from({ length: 21 }, (_, index) => index / 20),
                trackVisibility: true,
                delay: 100,
            } as VisibilityOptions,
        );
        const show = (): void => {
            observer.disconnect();
            button.replaceWith(frame);
            resolve();
        };
        button.addEventListener('click', (event) => {
            event.stopPropagation();
            show();
        });
        observer.observe(button);
    });
}
