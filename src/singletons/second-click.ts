/** Whether this is the second click of a double click. What the first one opened must not open twice. */
export function isSecondClick(event?: Event): boolean {
    return event instanceof UIEvent && event.detail > 1;
}
