/**
 * Puts a button in the place of a frame. Authors can hide a frame, or lay something over it, in more ways than anybody could list, and
 * people would tap in it without knowing. So the page opens elsewhere, and nothing but its size is the author's.
 *
 * @param label Says what the button does.
 */
export function replaceByButton(frame: HTMLIFrameElement, label: string, open: () => void): void {
    const button = frame.ownerDocument.createElement('button');
    button.type = 'button';
    button.textContent = label;
    button.className = 'core-media-adapt-width core-frame-button';
    for (const side of ['width', 'height'] as const) {
        const size = frame.getAttribute(side);
        button.style[side] = frame.style[side] || (size ? size.replace(/^\d+$/, '$&px') : '');
    }
    button.addEventListener('click', (event) => {
        event.stopPropagation();
        open();
    });
    frame.replaceWith(button);
}
