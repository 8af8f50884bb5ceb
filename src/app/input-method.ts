/**
 * Return that only confirms a word which an input method offers, as in Japanese, and Escape that takes it back, are not meant for
 * the app: it would go on in the middle of a name.
 */
export function leaveKeysToInputMethod(): void {
    document.addEventListener(
        'keydown',
        (event) => {
            // Safari says so by the old code alone.
            const isTaken = event.isComposing || event.keyCode === 229;
            if (isTaken && ['Enter', 'Escape'].includes(event.key)) {
                event.stopPropagation();
            }
        },
        true,
    );
}
