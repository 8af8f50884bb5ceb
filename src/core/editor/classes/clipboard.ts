import { withoutFileKeys } from '@providers/utils/secrets';

import { getElement } from './caret';
import { isBlank, readEditable } from './editable-text';
import { cleanPasted, textToHtml } from './pasted-text';
import { BLOCKS, FRAMES } from './structure';

/** Under this type a part of a text moves within the app with all that its author gave it. */
const OWN_TYPE = 'application/x-quenlark-text';

interface ClipboardOwner {
    /** Makes HTML ready for the text. */
    prepare(html: string): string;
    /** Somebody wants to put files into the text. */
    refuseFiles(): void;
}

/** Copies from an edited text, and puts into it what is pasted or dropped. */
export class CoreEditorClipboard {
    private isDragging = false;

    constructor(
        private readonly area: HTMLElement,
        private readonly owner: ClipboardOwner,
    ) {
        area.addEventListener('copy', copySelection);
        area.addEventListener('cut', copySelection);
        area.addEventListener('paste', (event) => {
            event.preventDefault();
            this.insert(event.clipboardData);
        });
        area.addEventListener('dragstart', () => (this.isDragging = true));
        area.addEventListener('dragend', () => (this.isDragging = false));
        area.addEventListener('drop', (event) => {
            // What is dragged within the text the browser moves by itself.
            if (!this.isDragging) {
                event.preventDefault();
                placeCaret(event);
                this.insert(event.dataTransfer);
            }
        });
    }

    private insert(data: DataTransfer | null): void {
        if (!data || !this.area.isContentEditable) {
            return;
        }

        const foreign = data.getData('text/html');
        const own = data.getData(OWN_TYPE);
        const html = own || (foreign && cleanPasted(foreign)) || textToHtml(data.getData('text/plain'));
        if (html) {
            if (own && data.getData('text/plain').endsWith('\n')) {
                this.makeRoom();
            }
            const unset = ['superscript', 'subscript'].filter((style) => !document.queryCommandState(style));
            document.execCommand('insertHTML', false, this.owner.prepare(withoutFileKeys(html)));
            // What follows the number of a footnote would be raised too, and no button ends that.
            unset.filter((style) => document.queryCommandState(style)).forEach((style) => document.execCommand(style));
        }
        // Other programs may give a picture of their text as a file too, which nobody misses.
        const isLost = html ? !own && countPictures(foreign) > countPictures(html) : data.files.length;
        if (isLost) {
            this.owner.refuseFiles();
        }
    }

    /** Whole paragraphs that are put in front of other words stay ones. */
    private makeRoom(): void {
        const selection = window.getSelection()!;
        if (!selection.isCollapsed) {
            document.execCommand('delete');
        }
        const caret = selection.getRangeAt(0);
        const block = getElement(caret.startContainer)!.closest(`${BLOCKS}, div`)!;
        const [before, after] = [caret.cloneRange(), caret.cloneRange()];
        before.setStart(block, 0);
        after.setEnd(block, block.childNodes.length);
        const rest = after.cloneContents();
        rest.querySelectorAll(BLOCKS).forEach((inner) => inner.remove());
        if (isBlank(rest)) {
            return;
        }
        const isHeading = block.matches('h3, h4, h5, h6') && isBlank(before.cloneContents());
        document.execCommand('insertParagraph');
        selection.modify('move', 'backward', 'character');
        if (isHeading) {
            // It is no heading only because the next one is.
            document.execCommand('formatBlock', false, '<p>');
        }
    }
}

const countPictures = (html: string): number => html.match(/<img\b/gi)?.length ?? 0;

/** Puts the selected part of a text on the clipboard, with the site's addresses in place of those of stored copies. */
function copySelection(event: ClipboardEvent): void {
    const selection = window.getSelection();
    if (!event.clipboardData || !selection?.rangeCount || selection.isCollapsed) {
        return;
    }

    const box = document.implementation.createHTMLDocument('').createElement('div');
    const range = getMeant(selection.getRangeAt(0));
    box.append(range.cloneContents());
    // Items and rows are nothing without what holds them.
    for (
        let frame: Node | null = range.commonAncestorContainer;
        frame instanceof Element && frame.matches(FRAMES);
        frame = frame.parentNode
    ) {
        const copy = frame.cloneNode() as Element;
        copy.append(...box.childNodes);
        box.append(copy);
    }
    const html = readEditable(box);
    event.clipboardData.setData(OWN_TYPE, html);
    event.clipboardData.setData('text/html', html);
    event.clipboardData.setData('text/plain', selection.toString());
    event.preventDefault();
    if (event.type === 'cut') {
        document.execCommand('delete');
    }
}

/** Whoever selects a whole paragraph, as with three taps, selects up to the start of the next one. */
function getMeant(selected: Range): Range {
    const range = selected.cloneRange();
    while (range.endContainer !== range.commonAncestorContainer && range.endOffset <= countBlanks(range.endContainer)) {
        range.setEndBefore(range.endContainer);
    }
    const place = getElement(range.startContainer)!.closest('li, td, th');
    if (place && !place.contains(range.endContainer)) {
        const rest = range.cloneRange();
        rest.setStartAfter(place);
        if (isBlank(rest.cloneContents())) {
            // One item or cell is no list or table.
            range.setEnd(place, place.childNodes.length);
        }
    }

    return range;
}

/** Pages may have a line break before the first item or row, which counts as a node. */
const countBlanks = (node: Node): number =>
    Number(node instanceof Element && node.matches(FRAMES) && node.firstChild instanceof Text);

function placeCaret({ clientX, clientY }: MouseEvent): void {
    const place = document.caretPositionFromPoint?.(clientX, clientY);
    if (place) {
        window.getSelection()?.collapse(place.offsetNode, place.offset);
    }
}
