/** Buttons whose title came from here, which follows their name. */
const titled = new WeakSet<HTMLElement>();

/** Tells what a button without words does as the mouse rests on it, with the name that it has for screen readers. */
export function showIconTitles(): void {
    document.addEventListener('pointerover', (event) => {
        const path = event.composedPath().filter((element) => element instanceof HTMLElement);
        const button = path.find((element) => element.matches('button, a[href]'));
        if (event.pointerType !== 'mouse' || !button || (button.title && !titled.has(button))) {
            return;
        }

        // The toolkit's buttons hold a real one, and have their words and icon outside of it.
        const host = button.getRootNode() instanceof ShadowRoot ? (button.getRootNode() as ShadowRoot).host : button;
        const name = button.ariaLabel ?? host.querySelector('[aria-label]')?.ariaLabel;
        if (name && !(host as HTMLElement).innerText.trim()) {
            button.title = name;
            titled.add(button);
        }
    });
}
