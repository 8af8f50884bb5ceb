/** Whether a key only confirms what an input method offers, as in Japanese. Safari says so by the old code alone. */
export function endsWord({ isComposing, keyCode }: KeyboardEvent): boolean {
    return isComposing || keyCode === 229;
}
