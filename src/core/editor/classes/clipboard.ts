import { withoutFileKeys } from '@providers/utils/secrets';
import { copySelected, getElement, isBlank } from '@singletons/html/selected';

import { readEditable } from './editable-text';
import { cleanPasted, textToHtml } from './pasted-text';
import { BLOCKS } from './structure';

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

    const html = readEditable(copySelected(selection));
    event.clipboardData.setData(OWN_TYPE, html);
    event.clipboardData.setData('text/html', html);
    event.clipboardData.setData('text/plain', selection.toString());
    event.preventDefault();
    if (event.type === 'cut') {
        document.execCommand('delete');
    }
}

function placeCaret({ clientX, clientY }: MouseEvent): void {
    const place = document.caretPositionFromPoint?.(clientX, clientY);
    if (place) {
        window.getSelection()?.collapse(place.offsetNode, place.offset);
    }
}
