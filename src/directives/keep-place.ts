import { getScrollElement } from '@providers/utils/dom-scroll';

/**
 * Does what makes a picture higher, and leaves in its place what people write or read below it. Few browsers do so by themselves, and none
 * where the picture is still in sight above a field.
 */
export function keepPlaceBelow(picture: Element, change: () => void): void {
    const content = picture.closest('ion-content');
    const scroller = content && getScrollElement(content);
    const below = scroller && findSeen(picture, scroller);
    if (!below) {
        change();

        return;
    }
    const { scrollTop } = scroller;
    const { top } = below.getBoundingClientRect();
    change();
    // It tells the new height before that is painted, and after others have seen to the same.
    new ResizeObserver((_, observer) => {
        observer.disconnect();
        // A page that moves would stop under the finger.
        if (scroller.scrollTop === scrollTop) {
            scroller.scrollTop += below.getBoundingClientRect().top - top;
        }
    }).observe(picture);
}

/** What has the focus, if it is in sight behind the picture; or else, if that is above all that is in sight, what comes first there. */
function findSeen(picture: Element, scroller: Element): Element | undefined {
    const { top: start, bottom: end } = scroller.getBoundingClientRect();
    const { activeElement } = document;
    if (activeElement && picture.compareDocumentPosition(activeElement) & Node.DOCUMENT_POSITION_FOLLOWING) {
        const { top, bottom } = activeElement.getBoundingClientRect();
        if (top < end && bottom > start) {
            return activeElement;
        }
    }
    if (picture.getBoundingClientRect().bottom > start) {
        return undefined;
    }
    for (let element: Element | null = picture; element; element = element.parentElement) {
        for (let next = element.nextElementSibling; next; next = next.nextElementSibling) {
            if (next.getBoundingClientRect().bottom > start) {
                return next;
            }
        }
    }

    return undefined;
}
