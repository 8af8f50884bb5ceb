/** Whether a key only confirms what an input method offers, as in Japanese. Safari says so by the old code alone. */
export function endsWord(event: Event): boolean {
    const { isComposing, keyCode } = event as KeyboardEvent;

    return isComposing || keyCode === 229;
}
