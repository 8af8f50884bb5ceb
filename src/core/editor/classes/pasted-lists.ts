/**
 * Word processors put lists on the clipboard as paragraphs: the number or bullet stands in the text, and how deep it lies in a
 * style. Makes lists of them.
 */
export function makeListsOfParagraphs(root: ParentNode): void {
    /** The lists around the last item, from the outermost. */
    let open: HTMLElement[] = [];
    for (const paragraph of root.querySelectorAll<HTMLElement>('[style*="mso-list" i]')) {
        const level = Number(paragraph.getAttribute('style')?.match(/mso-list:\s*l\d+\s+level(\d)/i)?.[1]);
        if (!level) {
            continue;
        }

        const marker = paragraph.querySelector('[style*="mso-list:Ignore" i]');
        const list = /^\s*\(?[a-z\d]+[.)]/i.test(marker?.textContent ?? '') ? 'ol' : 'ul';
        marker?.remove();

        open = paragraph.previousElementSibling === open[0] ? open.slice(0, level) : [];
        if (open[level - 1] && open[level - 1].localName !== list) {
            open.pop();
        }
        while (open.length < level) {
            const next = paragraph.ownerDocument.createElement(list);
            const around = open.at(-1);
            if (around) {
                (around.lastElementChild ?? around).append(next);
            } else {
                paragraph.before(next);
            }
            open.push(next);
        }

        const item = paragraph.ownerDocument.createElement('li');
        item.append(...paragraph.childNodes);
        open.at(-1)!.append(item);
        paragraph.remove();
    }
}
