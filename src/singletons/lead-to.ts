let place: HTMLElement | undefined;

/** Brings the focus to what took the place of what somebody has read, so that keyboards and screen readers go on from there. */
export function leadTo(element: HTMLElement | null | undefined): void {
    if (element) {
        place = element;
        if (element.tabIndex < 0) {
            element.tabIndex = -1;
        }
        element.focus({ preventScroll: true });
    }
}

/** Whether people have not gone on yet from where they were led. */
export const isStillLed = (): boolean => !!place?.matches(':focus');
