import { CoreError } from '@classes/error';

/** How often the page is looked at, and how long it may take, in milliseconds. */
const LOOK_INTERVAL = 20;
const PATIENCE = 15_000;

/** Completes when nothing of this kind is left in an element: what stood for parts that were still being made. */
export async function waitUntilNone(element: Element | undefined, selector: string): Promise<void> {
    const end = Date.now() + PATIENCE;
    while (element?.querySelector(selector)) {
        if (Date.now() > end) {
            throw new CoreError();
        }
        await new Promise((resolve) => setTimeout(resolve, LOOK_INTERVAL));
    }
}
