/** How a frame that needs the network looks while there is none. The styles of the app do not reach into other frames. */
export interface CoreOfflineFrameTexts {
    /** The text of the button for content that the app itself can open. */
    open: string;
    /** The text for all other content. */
    unavailable: string;
    iconHtml: string;
}

const DISABLED_CLASS = 'core-iframe-offline-disabled';

export function isDisabled(frame: Element): boolean {
    return frame.classList.contains(DISABLED_CLASS);
}

export function disableFrame(frame: HTMLElement, isSubframe: boolean): void {
    frame.classList.add(DISABLED_CLASS);
    if (isSubframe) {
        frame.style.display = 'none';
    }
}

export function enableFrame(frame: HTMLElement, isSubframe: boolean): void {
    frame.classList.remove(DISABLED_CLASS);
    if (isSubframe) {
        frame.style.display = '';
    }
}

/** What stands in a frame's place: a way to open its content in the app, or why it is missing. */
export function createWarning(
    document: Document,
    isSubframe: boolean,
    texts: CoreOfflineFrameTexts,
    openInApp?: () => void,
): HTMLElement {
    const warning = document.createElement('div');
    warning.className = 'core-iframe-offline-warning';
    if (isSubframe) {
        warning.style.cssText = 'padding: 1em; text-align: center';
    }

    if (openInApp) {
        const link = document.createElement('a');
        link.href = '#';
        link.setAttribute('role', 'button');
        link.textContent = texts.open;
        if (isSubframe) {
            link.style.cssText =
                'display: block; padding: 1em; font-weight: 500; text-align: center; text-transform: uppercase; cursor: pointer';
        }
        link.addEventListener('click', (event) => {
            event.preventDefault();
            openInApp();
        });
        warning.append(link);

        return warning;
    }

    if (!isSubframe) {
        warning.innerHTML = texts.iconHtml;
    }
    const paragraph = document.createElement('p');
    paragraph.textContent = texts.unavailable;
    warning.append(paragraph);

    return warning;
}
