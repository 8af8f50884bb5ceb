/**
 * Return that only confirms a word which an input method offers, as in Japanese, and Escape that takes it back, are not meant for
 * the app: it would go on in the middle of a name.
 */
export function leaveKeysToInputMethod(): void {
    document.addEventListener(
        'keydown',
        (event) => {
            // Not `isComposing`: the keyboard of a phone may still be at a word when people tap its "Next".
            if (event.keyCode === 229 && ['Enter', 'Escape'].includes(event.key)) {
                event.stopPropagation();
            }
        },
        true,
    );
}
