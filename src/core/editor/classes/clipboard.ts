import { readEditable } from './editable-text';
import { cleanPasted, textToHtml } from './pasted-text';

/** Under this type a part of a text moves within the app with all that its author gave it. */
const OWN_TYPE = 'application/x-quenlark-text';

/** Puts the selected part of an edited text on the clipboard, with the site's addresses in place of those of stored copies. */
export function copySelection(event: ClipboardEvent): void {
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

/**
 * Puts what comes from the clipboard, or is dropped, where the caret stands.
 *
 * @returns Whether there was anything that a text can hold. The data of a picture is not.
 */
export function insertData(data: DataTransfer, prepare: (html: string) => string): boolean {
    const own = data.getData(OWN_TYPE);
    const foreign = data.getData('text/html');
    const html = own || (foreign && cleanPasted(foreign)) || textToHtml(data.getData('text/plain'));
    if (html) {
        document.execCommand('insertHTML', false, prepare(html));
    }

    return !!html;
}

/** Puts the caret where something was dropped. */
export function placeCaret({ clientX, clientY }: MouseEvent): void {
    const place = document.caretPositionFromPoint?.(clientX, clientY);
    if (place) {
        window.getSelection()?.collapse(place.offsetNode, place.offset);
    }
}
