import { withoutFileKeys } from '@providers/utils/secrets';
import { copySelected } from '@singletons/html/selected';

/**
 * While a file comes from its site, its address in the page holds a key of the account. What people copy or drag out of the app goes to
 * others, so it takes the addresses that are there for everybody.
 */
export function keepKeysInside(): void {
    // The last to hear of it: an editor has put its own on the clipboard by then.
    window.addEventListener('copy', cleanCopied);
    window.addEventListener('dragstart', ({ dataTransfer }) => cleanData(dataTransfer));
    window.addEventListener('contextmenu', refuseMenu);
}

function cleanCopied(event: ClipboardEvent): void {
    const { clipboardData } = event;
    const selection = window.getSelection();
    if (event.defaultPrevented || !clipboardData || !selection || selection.isCollapsed) {
        cleanData(clipboardData);

        return;
    }
    // The browser writes down what is selected only after this. Most pages hold no key, and to tell what is shown takes long on a large one.
    const all = copySelected(selection).innerHTML;
    const html = withoutFileKeys(all) === all ? all : copySelected(selection, copyShown).innerHTML;
    const cleaned = withoutFileKeys(html);
    if (cleaned !== html) {
        clipboardData.setData('text/html', cleaned);
        clipboardData.setData('text/plain', withoutFileKeys(selection.toString()));
        event.preventDefault();
    }
}

/** What the browser itself would copy: nothing that is hidden or covered, or that nobody can select, as the drawing of a formula. */
function copyShown(range: Range): DocumentFragment {
    // Nothing loads there.
    const page = document.implementation.createHTMLDocument('');
    const { commonAncestorContainer: root, startContainer, startOffset, endContainer, endOffset } = range;
    const copy = (node: Node, isAroundShown: boolean): Node[] => {
        if (!range.intersectsNode(node)) {
            return [];
        }
        if (node instanceof Text) {
            const end = node === endContainer ? endOffset : undefined;

            return isAroundShown ? [page.createTextNode(node.data.slice(node === startContainer ? startOffset : 0, end))] : [];
        }
        if (!(node instanceof Element) || node.hasAttribute('inert')) {
            return [];
        }
        const style = getComputedStyle(node);
        if (style.display === 'none') {
            return [];
        }
        const selectable = style.getPropertyValue('-webkit-user-select');
        const isShown = style.visibility === 'visible' && (selectable === 'auto' ? isAroundShown : selectable !== 'none');
        const inside = node.matches('details:not([open])') ? node.querySelectorAll(':scope > summary') : node.childNodes;
        const content = Array.from<Node>(inside).flatMap((child) => copy(child, isShown));
        if (!isShown && !content.length) {
            return [];
        }
        const copied = page.importNode(node);
        copied.append(...content);

        return [copied];
    };
    const copied = page.createDocumentFragment();
    copied.append(...(root instanceof Element ? Array.from(root.childNodes) : [root]).flatMap((node) => copy(node, true)));

    return copied;
}

function cleanData(data: DataTransfer | null): void {
    for (const type of data?.types ?? []) {
        const text = data!.getData(type);
        const cleaned = withoutFileKeys(text);
        if (cleaned !== text) {
            data!.setData(type, cleaned);
        }
    }
}

/** The browser's own menu offers the address of a picture or film as it stands in the page, and tells nobody what was chosen. */
function refuseMenu(event: MouseEvent): void {
    const [target] = event.composedPath();
    const address =
        target instanceof HTMLImageElement || target instanceof HTMLMediaElement ? target.currentSrc || target.src : '';
    if (withoutFileKeys(address) !== address) {
        event.preventDefault();
    }
}
