/** Shortens what people read of the HTML to a length, at the end of a word if it can. Tags stay whole, and are closed. */
export function shortenHtml(html: string, length: number): string {
    const template = document.createElement('template');
    template.innerHTML = html;
    if (template.content.textContent.length <= length) {
        return html;
    }

    const texts = document.createTreeWalker(template.content, NodeFilter.SHOW_TEXT);
    let left = length;
    let last: Text | undefined;
    for (let node = texts.nextNode() as Text | null; node; node = texts.nextNode() as Text | null) {
        if (left <= 0) {
            node.data = '';
        } else if (node.data.length > left) {
            node.data = node.data.slice(0, left).replace(/[\uD800-\uDBFF]$/, '');
            const space = node.data.lastIndexOf(' ');
            node.data = space > 0 ? node.data.slice(0, space) : node.data;
            left = 0;
            last = node;
        } else {
            left -= node.data.length;
            last = node;
        }
    }
    if (last) {
        last.data += '…';
    }

    // What stands behind the end would look like something left over.
    for (const element of [...template.content.querySelectorAll('*')].reverse()) {
        const isBehind = last && last.compareDocumentPosition(element) & Node.DOCUMENT_POSITION_FOLLOWING;
        if (isBehind) {
            element.remove();
        }
    }

    return template.innerHTML;
}
