import { CoreScrollContent } from './dom-types';

const DEFAULT_DURATION = 200;

/** Inputs that are marked as wrong: by their own state, or by the messages below them. */
const INVALID_INPUTS = '.ng-invalid, .core-input-error, [aria-invalid="true"]';

/** The element that the page's content stands in. */
function getContentElement(content: CoreScrollContent): HTMLElement {
    return content instanceof HTMLElement ? content : (content as unknown as { el: HTMLElement }).el;
}

/** The element that scrolls: inside the toolkit's content, or the element itself. */
export function getScrollElement(content: CoreScrollContent): HTMLElement {
    const element = getContentElement(content);

    return element.shadowRoot?.querySelector<HTMLElement>('[part~="scroll"]') ?? element;
}

export async function scrollTo(content: CoreScrollContent, x: number, y: number, duration = DEFAULT_DURATION): Promise<void> {
    const element = getContentElement(content) as HTMLElement & Partial<HTMLIonContentElement>;
    if (element.scrollToPoint && duration > 0) {
        await element.scrollToPoint(x, y, duration);
    } else {
        const scrollElement = getScrollElement(content);
        scrollElement.scrollLeft = x;
        scrollElement.scrollTop = y;
    }
}

export function scrollToBottom(content: CoreScrollContent, duration?: number): Promise<void> {
    const { scrollLeft, scrollHeight, clientHeight } = getScrollElement(content);

    return scrollTo(content, scrollLeft, scrollHeight - clientHeight, duration);
}

export function scrollToElementBySelector(content: CoreScrollContent, selector: string, duration?: number): boolean {
    return scrollToElement(content, getContentElement(content).querySelector(selector), duration);
}

export function scrollToInputError(content: CoreScrollContent): boolean {
    const marked = [...getContentElement(content).querySelectorAll(INVALID_INPUTS)];

    // A form is marked together with the input that is wrong in it; the innermost mark is the input.
    return scrollToElement(content, marked.find((element) => !element.querySelector(INVALID_INPUTS)) ?? null);
}

function scrollToElement(content: CoreScrollContent, element: Element | null, duration?: number): boolean {
    if (!element) {
        return false;
    }

    const scrollElement = getScrollElement(content);
    const distance = element.getBoundingClientRect().top - scrollElement.getBoundingClientRect().top;
    void scrollTo(content, scrollElement.scrollLeft, scrollElement.scrollTop + distance, duration);

    return true;
}
