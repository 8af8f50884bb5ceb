/**
 * Calls back once something inside an element has its place on screen: the page may wait for more before it shows any of it, or be
 * covered. Gives a function that ends the waiting.
 */
export function onceLaidOut(element: HTMLElement, selector: string, callBack: (found: Element) => void): () => void {
    const observer = new ResizeObserver(() => {
        const found = element.querySelector(selector);
        if (found?.getClientRects().length) {
            observer.disconnect();
            callBack(found);
        }
    });
    const stop = () => observer.disconnect();
    observer.observe(element);
    // A long list grows in steps. Whoever has begun to look around in it is not taken elsewhere by a later one.
    ['pointerdown', 'wheel'].forEach((name) => element.addEventListener(name, stop, { once: true, passive: true }));

    return stop;
}
