/** On an element that is being inserted: the style that its author gave it. */
const AUTHORED = 'data-kept-style';

/** On an element that the browser made for nothing but a style. */
const NEEDLESS = 'data-needless';

/**
 * Keeps an edited text free of styles that nobody gave it. Browsers write the looks of a place into what they insert, join or
 * split there: a line that is joined to a heading gets the size and weight that it had before.
 */
export class CoreEditorAuthorStyles {
    /** Whole styles, and each of their declarations. */
    private readonly known = new Set<string>();

    constructor(private readonly area: Element) {}

    /** To be called when the area holds another text. */
    learn(): void {
        this.known.clear();
        this.area.querySelectorAll<HTMLElement>('[style]').forEach((element) => this.learnFrom(element));
    }

    /** Prepares what is going to be inserted. */
    mark(text: ParentNode): void {
        for (const element of text.querySelectorAll<HTMLElement>('[style]')) {
            this.learnFrom(element);
            element.setAttribute(AUTHORED, element.getAttribute('style')!);
        }
    }

    /** To be called after each change. */
    keep(): void {
        for (const element of this.area.querySelectorAll(`[${AUTHORED}]`)) {
            element.setAttribute('style', element.getAttribute(AUTHORED)!);
            element.removeAttribute(AUTHORED);
        }
        for (const element of this.area.querySelectorAll<HTMLElement>('[style]')) {
            if (!this.known.has(element.getAttribute('style')!)) {
                this.reduce(element);
            }
        }
    }

    private learnFrom(element: HTMLElement): void {
        this.known.add(element.getAttribute('style')!);
        getDeclarations(element).forEach(([, declaration]) => this.known.add(declaration));
    }

    private reduce(element: HTMLElement): void {
        for (const [name, declaration] of getDeclarations(element)) {
            if (!this.known.has(declaration)) {
                element.style.removeProperty(name);
            }
        }
        if (!element.style.length) {
            element.removeAttribute('style');
            element.toggleAttribute(NEEDLESS, element.matches('span, font') && !element.attributes.length);
        }
    }
}

function getDeclarations({ style }: HTMLElement): [name: string, declaration: string][] {
    return Array.from(style ?? [], (name) => [name, `${name}: ${style.getPropertyValue(name)}`]);
}

/** Takes out what has no use once its style is gone. In the page it stays, since the browser's undo counts on it. */
export function removeNeedless(copy: Element): void {
    copy.querySelectorAll(`[${NEEDLESS}]`).forEach((element) => element.replaceWith(...element.childNodes));
}
