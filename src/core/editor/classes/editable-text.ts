import { convertToElement } from '@providers/utils/dom-html';
import { CoreHtmlCleaner } from '@singletons/html/cleaner';
import { isBlank } from '@singletons/html/selected';

import { removeNeedless } from './author-styles';
import { BLOCKS, wrapWords } from './structure';

/** Attributes that load something, and where they wait while the text is being written. */
const ORIGINAL = { src: 'data-original-src', data: 'data-original-data' } as const;

/** The marks that editing commands leave, and what texts of a site have in their place. */
const TIDY_TAGS = { b: 'strong', i: 'em' } as const;

/** Stands for an address that is still being looked up. */
const AWAITED = `img[${ORIGINAL.src}][src=""]`;

/** What sites put around formulas when they send a text. They do it anew each time. */
const ADDED_BY_SITE = '.filter_mathjaxloader_equation .nolink, .filter_mathjaxloader_equation';

const inert = document.implementation.createHTMLDocument('');

const DRAWINGS = 'svg:not(svg svg)';

/** As their authors wrote them: style sheets and the like are left out while a text is edited, and come back then. */
const authoredDrawings = new WeakMap<Element, Element>();

/** An empty paragraph has room for the caret only with a line break. */
const EMPTY = '<p><br></p>';

/**
 * Prepares a text of a site for being edited in the page: clean, without frames at work, and with the addresses of pictures put
 * aside, so that the caller can show stored copies. `readEditable` gives them back.
 */
export function toEditable(html: string | null | undefined): DocumentFragment {
    const text = html?.trim() ? asAuthored(html) : EMPTY;
    const fragment = CoreHtmlCleaner.cleanToFragment(text);
    const drawings = fragment.querySelectorAll(DRAWINGS);
    if (drawings.length) {
        const authored = convertToElement(text).querySelectorAll(DRAWINGS);
        if (authored.length === drawings.length) {
            drawings.forEach((drawing, index) => authoredDrawings.set(drawing, authored[index]));
        }
    }
    for (const element of fragment.querySelectorAll('iframe, object, embed')) {
        putAside(element, 'src');
        putAside(element, 'data');
    }

    return fragment;
}

/** Takes an address out of an element that is being edited. It stays on record, and the attribute in its place. */
export function putAside(element: Element, attribute: keyof typeof ORIGINAL): string | null {
    const address = element.getAttribute(attribute);
    if (address !== null) {
        element.setAttribute(ORIGINAL[attribute], address);
        element.setAttribute(attribute, '');
    }

    return address;
}

/** The edited text as the site is to get it. Empty if there is nothing in it. */
export function readEditable(area: Element): string {
    if (isBlank(area)) {
        return '';
    }

    const copy = inert.importNode(area, true);
    const drawings = [...copy.querySelectorAll(DRAWINGS)];
    area.querySelectorAll(DRAWINGS).forEach((drawing, index) => {
        const authored = authoredDrawings.get(drawing);
        if (authored) {
            drawings[index].replaceWith(authored.cloneNode(true));
        }
    });
    removeNeedless(copy);
    restoreAddresses(copy);
    for (const [tag, tidyTag] of Object.entries(TIDY_TAGS)) {
        // Icons are such elements too, with a class.
        for (const element of copy.querySelectorAll(`${tag}:not([class])`)) {
            rename(element, tidyTag);
        }
    }

    // Browsers put a list into the paragraph that it was made of, where no page can hold it.
    const blocks = copy.querySelectorAll(`p > :is(${BLOCKS}, div)`);
    for (const paragraph of [...new Set(Array.from(blocks, (block) => block.parentElement!))].reverse()) {
        wrapWords(paragraph);
        paragraph.replaceWith(...paragraph.childNodes);
    }

    return CoreHtmlCleaner.restore(copy.innerHTML);
}

/** The pictures whose copies are to be shown. */
export function getAwaitedPictures(area: Element): NodeListOf<HTMLImageElement> {
    return area.querySelectorAll<HTMLImageElement>(AWAITED);
}

export function getSiteAddress(element: Element): string {
    return element.getAttribute(ORIGINAL.src) ?? '';
}

/**
 * A text without what was added on its way here: by the site around formulas, and by the app, which notes the site's addresses
 * beside those of stored copies.
 */
export function asAuthored(html: string): string {
    if (!html.includes('data-original-') && !html.includes('filter_mathjaxloader_equation')) {
        return html;
    }

    const box = inert.createElement('div');
    box.innerHTML = html;
    restoreAddresses(box);
    box.querySelectorAll(ADDED_BY_SITE).forEach((element) => element.replaceWith(...element.childNodes));

    return box.innerHTML;
}

function restoreAddresses(area: Element): void {
    for (const [attribute, original] of Object.entries(ORIGINAL)) {
        for (const element of area.querySelectorAll(`[${original}]`)) {
            element.setAttribute(attribute, element.getAttribute(original)!);
            element.removeAttribute(original);
        }
    }
}

function rename(element: Element, tag: string): void {
    const renamed = inert.createElement(tag);
    for (const { name, value } of element.attributes) {
        renamed.setAttribute(name, value);
    }
    renamed.append(...element.childNodes);
    element.replaceWith(renamed);
}
