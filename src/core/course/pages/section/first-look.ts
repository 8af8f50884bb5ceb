import { AWAITED_SOURCE } from '@providers/utils/dom-html';

/** How long what is there already waits for what else belongs to the first look at a course, in milliseconds. */
const LAYOUT_PATIENCE = 400;
/** The same for texts: without them there are rows without names, which wander down the page when those come. */
const TEXT_PATIENCE = 1500;
const FIRST_PICTURES = 3;

const wait = (milliseconds: number) => new Promise((resolve) => setTimeout(resolve, milliseconds));

/** What is there in a moment comes together with the activities, so that nothing moves under the finger. */
export async function untilLaidOut(
    tabs: Promise<unknown>,
    getFormat: () => HTMLElement | undefined,
    screen: { isGone: boolean },
): Promise<void> {
    const start = Date.now();
    await Promise.race([tabs.catch(() => undefined), wait(LAYOUT_PATIENCE)]);
    while (!screen.isGone) {
        const format = getFormat();
        const patience = !hasTexts(format) ? TEXT_PATIENCE : hasPictures(format!) ? 0 : LAYOUT_PATIENCE;
        if (Date.now() - start >= patience) {
            return;
        }
        await wait(16);
    }
}

/** A course without anything in it says so at once, and has no text that would come. */
function hasTexts(format?: HTMLElement): boolean {
    return (
        !!format?.querySelector('core-format-text, .core-course-empty') && !format.querySelector('core-format-text.opacity-hide')
    );
}

/** Whether the pictures are loaded that may stand on the first screen. */
function hasPictures(format: HTMLElement): boolean {
    const pictures = [...format.querySelectorAll<HTMLImageElement>('core-format-text img')].slice(0, FIRST_PICTURES);
    // Pictures that wait to be seen would not load while the page is still hidden.
    pictures.forEach((picture) => (picture.loading = 'eager'));

    return pictures.every((picture) => picture.complete && !picture.hasAttribute(AWAITED_SOURCE));
}
