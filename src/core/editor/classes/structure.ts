import { FRAMES, OBJECTS } from '@singletons/html/selected';

export const BLOCKS = 'blockquote, dd, dl, dt, h1, h2, h3, h4, h5, h6, hr, li, ol, p, pre, table, td, th, tr, ul';

/** What may be empty without being of no use. */
const CONTENT = 'img, hr, math, table, td, th, br';

/** The highest heading that the editor offers: those above belong to the page around a text. */
const TOP_HEADING = 3;

/** Brings elements that were taken out of any page into the order in which texts of the editor have them. */
export function tidyStructure(root: Element): void {
    for (const frame of root.querySelectorAll(FRAMES)) {
        removeBlanks(frame);
    }
    dissolveBoxes(root);
    tidyLists(root);
    lowerHeadings(root);
    tidyWords(root);
}

/** Boxes go. The words in them, and those beside paragraphs, become paragraphs; words alone stay as they are. */
function dissolveBoxes(root: Element): void {
    for (const box of [root, ...root.querySelectorAll('div')].reverse()) {
        if (box === root && !root.querySelector(BLOCKS)) {
            return;
        }
        wrapWords(box);
        if (box !== root) {
            box.replaceWith(...box.childNodes);
        }
    }
}

/** Puts words that stand beside paragraphs into paragraphs of their own. */
export function wrapWords(box: Element): void {
    let paragraph: Element | undefined;
    for (const node of [...box.childNodes]) {
        if (node instanceof Element && (node.matches(BLOCKS) || node.querySelector(BLOCKS))) {
            paragraph = undefined;
        } else if (paragraph) {
            paragraph.append(node);
        } else if (isBlank(node)) {
            node.remove();
        } else {
            paragraph = box.ownerDocument.createElement('p');
            node.replaceWith(paragraph);
            paragraph.append(node);
        }
    }
}

function tidyLists(root: Element): void {
    for (const list of root.querySelectorAll(':is(ul, ol) > :is(ul, ol)')) {
        // Many put a list inside a list beside the item that it belongs to.
        list.previousElementSibling?.append(list);
    }
    for (const item of root.querySelectorAll('li')) {
        if (!item.parentElement!.matches('ul, ol')) {
            const list = root.ownerDocument.createElement('ul');
            item.replaceWith(list);
            list.append(item);
        }
    }
    for (const place of root.querySelectorAll('li, td, th, dd, dt')) {
        const paragraphs = place.querySelectorAll(':scope > p');
        if (paragraphs.length === 1) {
            paragraphs[0].replaceWith(...paragraphs[0].childNodes);
        }
    }
}

function lowerHeadings(root: Element): void {
    const headings = [...root.querySelectorAll('h1, h2, h3, h4, h5, h6')];
    const getLevel = ({ localName }: Element) => Number(localName[1]);
    const step = Math.max(0, TOP_HEADING - Math.min(...headings.map(getLevel)));
    for (const heading of step ? headings : []) {
        const lowered = root.ownerDocument.createElement(`h${Math.min(6, getLevel(heading) + step)}`);
        lowered.append(...heading.childNodes);
        heading.replaceWith(lowered);
    }
}

function tidyWords(root: Element): void {
    for (const element of [...root.querySelectorAll('*')].reverse()) {
        if (!element.matches(CONTENT) && !element.closest('math, pre') && isBlank(element)) {
            element.replaceWith(element.matches(BLOCKS) || !element.textContent ? '' : ' ');
        }
    }
    for (const mark of root.querySelectorAll('strong, em, u, strike, sub, sup')) {
        // Word processors cut a sentence into pieces.
        for (let next = mark.nextSibling; next?.nodeName === mark.nodeName; next = mark.nextSibling) {
            mark.append(...next.childNodes);
            (next as Element).remove();
        }
    }
    for (const block of root.querySelectorAll('p, li, h3, h4, h5, h6, td, th')) {
        trimEnd(block, 'firstChild', /^ +/);
        trimEnd(block, 'lastChild', / +$/);
    }
}

function trimEnd(block: Element, end: 'firstChild' | 'lastChild', blanks: RegExp): void {
    const node = block[end];
    if (node?.nodeType === Node.TEXT_NODE) {
        node.nodeValue = node.nodeValue!.replace(blanks, '');
    } else if (node?.nodeName === 'BR') {
        node.remove();
    }
}

function removeBlanks(element: Element): void {
    for (const node of [...element.childNodes]) {
        if (node.nodeType === Node.TEXT_NODE && isBlank(node)) {
            node.remove();
        }
    }
}

function isBlank(node: Node): boolean {
    return !node.textContent!.trim() && !(node instanceof Element && (node.matches(OBJECTS) || node.querySelector(OBJECTS)));
}
