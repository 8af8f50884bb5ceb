/** What is content even without words. */
export const OBJECTS = 'img, video, audio, iframe, object, embed, svg, math, hr, table, input, select, button';

/** Elements that hold nothing but certain others. */
export const FRAMES = 'ul, ol, dl, table, thead, tbody, tfoot, tr';

/** The element in which a place of a text lies. */
export const getElement = (node?: Node | null): Element | null | undefined =>
    node instanceof Element ? node : node?.parentElement;

export function isBlank(area: Element | DocumentFragment): boolean {
    return !/[^\s\u200B\uFEFF]/.test(area.textContent ?? '') && !area.querySelector(OBJECTS);
}

/** A copy of what is selected in the page, to be put on the clipboard. */
export function copySelected(selection: Selection, copy = (range: Range) => range.cloneContents()): HTMLElement {
    const box = document.implementation.createHTMLDocument('').createElement('div');
    // Firefox lets people select several parts, such as the cells of a column.
    for (let index = 0; index < selection.rangeCount; index++) {
        const range = getMeant(selection.getRangeAt(index), copy);
        let part: Node = copy(range);
        // Items and rows are nothing without what holds them.
        for (
            let frame: Node | null = range.commonAncestorContainer;
            frame instanceof Element && frame.matches(FRAMES);
            frame = frame.parentNode
        ) {
            const around = box.ownerDocument.importNode(frame);
            around.append(part);
            part = around;
        }
        box.append(part);
    }

    return box;
}

/** Whoever selects a whole paragraph, as with three taps, selects up to the start of the next one. */
function getMeant(selected: Range, copy: (range: Range) => DocumentFragment): Range {
    const range = selected.cloneRange();
    while (range.endContainer !== range.commonAncestorContainer && range.endOffset <= countBlanks(range.endContainer)) {
        range.setEndBefore(range.endContainer);
    }
    const place = getElement(range.startContainer)!.closest('li, td, th');
    if (place && !place.contains(range.endContainer)) {
        const rest = range.cloneRange();
        rest.setStartAfter(place);
        if (isBlank(copy(rest))) {
            // One item or cell is no list or table.
            range.setEnd(place, place.childNodes.length);
        }
    }

    return range;
}

/** Pages may have a line break before the first item or row, which counts as a node. */
const countBlanks = (node: Node): number =>
    Number(node instanceof Element && node.matches(FRAMES) && node.firstChild instanceof Text);
