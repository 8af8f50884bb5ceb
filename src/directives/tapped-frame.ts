/**
 * Completes once people tap to see the page of a frame. Authors can hide a frame in more ways than anybody could list, and no browser
 * knows of all: so a button stands in its place, and a tap on that is as good as one on a link.
 *
 * @param label Says what the button does.
 */
export function whenTapped(frame: HTMLIFrameElement, label: string): Promise<void> {
    const button = frame.ownerDocument.createElement('button');
    button.type = 'button';
    button.textContent = label;
    button.className = `${frame.className} core-frame-button`;
    button.style.cssText = frame.style.cssText;
    for (const side of ['width', 'height'] as const) {
        const size = frame.getAttribute(side);
        button.style[side] ||= size ? size.replace(/^\d+$/, '$&px') : '';
    }
    frame.replaceWith(button);

    return new Promise((resolve) =>
        button.addEventListener('click', (event) => {
            event.stopPropagation();
            button.replaceWith(frame);
            resolve();
        }),
    );
}
