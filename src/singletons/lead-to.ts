/** Brings the focus to what took the place of what somebody has read, so that keyboards and screen readers go on from there. */
export function leadTo(element: HTMLElement | null | undefined): void {
    if (element) {
        if (element.tabIndex < 0) {
            element.tabIndex = -1;
        }
        element.focus({ preventScroll: true });
    }
}
