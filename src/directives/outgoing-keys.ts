import { withoutFileKeys } from '@providers/utils/secrets';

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
    if (event.defaultPrevented || !clipboardData || !selection?.rangeCount) {
        cleanData(clipboardData);

        return;
    }
    // The browser writes down what is selected only after this.
    const box = document.implementation.createHTMLDocument('').createElement('div');
    box.append(selection.getRangeAt(0).cloneContents());
    const html = withoutFileKeys(box.innerHTML);
    if (html !== box.innerHTML) {
        clipboardData.setData('text/html', html);
        clipboardData.setData('text/plain', withoutFileKeys(selection.toString()));
        event.preventDefault();
    }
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
