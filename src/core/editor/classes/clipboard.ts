import { withoutFileKeys } from '@providers/utils/secrets';

import { readEditable } from './editable-text';
import { cleanPasted, textToHtml } from './pasted-text';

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
            document.execCommand('insertHTML', false, this.owner.prepare(withoutFileKeys(html)));
        }
        // Other programs may give a picture of their text as a file too, which nobody misses.
        const isLost = html ? !own && countPictures(foreign) > countPictures(html) : data.files.length;
        if (isLost) {
            this.owner.refuseFiles();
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
    box.append(selection.getRangeAt(0).cloneContents());
    const html = readEditable(box);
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
