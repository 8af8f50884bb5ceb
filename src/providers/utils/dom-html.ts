import { CoreRestoredLinkFunction } from './dom-types';
import { decodeUriPart } from './text-functions';

/** HTML parsed in here neither loads nor runs anything, and the fragments of a table keep their cells. */
const template = document.createElement('template');

/** What the name of an attribute is made of when it comes from broken HTML, such as a stray quote. */
const INVALID_ATTRIBUTE_NAME = /^[\u0000-\u0020\u007F-\u009F"'>/=]+$/;

export function convertToElement(html: string): HTMLElement {
    template.innerHTML = html;
    const element = template.content.ownerDocument.createElement('div');
    element.append(template.content);

    return element;
}

export function fixHtml(html: string): string {
    const element = convertToElement(html);
    for (const child of element.querySelectorAll('*')) {
        for (const name of child.getAttributeNames()) {
            if (INVALID_ATTRIBUTE_NAME.test(name)) {
                child.removeAttribute(name);
            }
        }
    }

    return element.innerHTML;
}

export function removeElementFromHtml(html: string, selector: string, removeAll: boolean): string {
    const element = convertToElement(html);
    const found = removeAll ? [...element.querySelectorAll(selector)] : [element.querySelector(selector)];
    found.forEach((child) => child?.remove());

    return element.innerHTML;
}

export function wrapElement(element: Element, wrapper: Element): void {
    element.replaceWith(wrapper);
    wrapper.append(element);
}

export function moveChildren(oldParent: Node, newParent: Node, prepend: boolean): Node[] {
    const children = [...oldParent.childNodes];
    // Elements of the toolkit do not tell their first child.
    const reference = prepend && newParent instanceof Element ? newParent.querySelector(':scope > *') : null;
    children.forEach((child) => newParent.insertBefore(child, reference));

    return children;
}

/** Puts other addresses, such as those of local copies, in place of those that the map knows. */
export function restoreSourcesInHtml(html: string, paths: Record<string, string>, anchorFn?: CoreRestoredLinkFunction): string {
    const element = convertToElement(html);
    const restore = (child: Element, attribute: string): string | undefined => {
        const written = child.getAttribute(attribute) ?? '';
        const decoded = decodeUriPart(written);
        // The paths are decoded, although a name itself may hold "%20".
        const whole = [decoded, decodeUriPart(decoded)].find((path) => path && Object.hasOwn(paths, path));
        if (whole !== undefined) {
            child.setAttribute(attribute, paths[whole]);

            return whole;
        }

        // The site's editor adds the time of a change, and authors a place in a film.
        const [file, place = ''] = written.split(/(?=#)/, 2);
        const address = decodeUriPart(file.split('?')[0]);
        if (!address || !Object.hasOwn(paths, address)) {
            return undefined;
        }
        child.setAttribute(attribute, paths[address] + place);

        return address;
    };

    element.querySelectorAll('img, video, audio, source, track, iframe, embed').forEach((media) => restore(media, 'src'));
    element.querySelectorAll('object').forEach((object) => restore(object, 'data'));
    element.querySelectorAll('video[poster]').forEach((video) => restore(video, 'poster'));
    element.querySelectorAll('a').forEach((anchor) => {
        const address = restore(anchor, 'href');
        if (address !== undefined) {
            anchorFn?.(anchor, address);
        }
    });

    return element.innerHTML;
}

/** The addresses that an element links to or shows, and that the app keeps. */
export function findDownloadableFiles(container: Element, isDownloadableUrl: (url: string) => boolean): string[] {
    const urls = new Set<string>();
    const add = (url: string | null | undefined) => {
        if (url && isDownloadableUrl(url)) {
            urls.add(url);
        }
    };

    for (const element of container.querySelectorAll('a, img, audio, video, source, track')) {
        add(element.tagName === 'A' ? (element as HTMLAnchorElement).href : (element as HTMLImageElement).src);
        if (element.tagName === 'VIDEO') {
            add(element.getAttribute('poster'));
        }
    }

    return [...urls];
}

/** No part can take what another one could, so an address that nobody closes is given up at once. */
const cssReference = /url\((?!data:)\s*(?:(["'])([^"')]+)\1|([^"'()\s](?:[^"'()]*[^"'()\s])?))\s*\)/gi;

/** The addresses that a style sheet refers to, with repetitions. */
export function extractUrlsFromCSS(code: string): string[] {
    return Array.from(code.matchAll(cssReference), ([, , quoted, bare]) => quoted ?? bare);
}

/** Puts other addresses in place of those that the function gives one for. */
export function replaceUrlsInCSS(code: string, getReplacement: (url: string) => string | undefined): string {
    return code.replace(cssReference, (reference: string, _quote?: string, quoted?: string, bare?: string) => {
        const url = quoted ?? bare ?? '';
        const replacement = getReplacement(url);

        return replacement === undefined || replacement === url ? reference : `url("${replacement.replaceAll('"', '%22')}")`;
    });
}

/** A style sheet for use elsewhere than where it came from: its addresses are whole. */
export function completeUrlsInCSS(code: string, sheetUrl: string, isLocalFileUrl: (url: string) => boolean): string {
    return replaceUrlsInCSS(code, (url) =>
        url.startsWith('#') || isLocalFileUrl(url) ? undefined : URL.parse(url, sheetUrl)?.href,
    );
}

/** What cannot hold a length: media queries, which know no text size, addresses, texts and comments. */
const cssLength =
    /@media[^{]*|url\((?:\s*(?:"[^"]*"|'[^']*'))?[^)]*|"[^"\n]*"?|'[^'\n]*'?|\/\*[\s\S]*?(?:\*\/|$)|(?<![\w.#\\-])([+-]?(?:\d*\.)?\d+)rem\b/gi;

/** Authors of style sheets for the app take a "rem" for 10 pixels at the smallest text size. In the app's page it is 16. */
export function convertLengths(code: string): string {
    return code.replace(cssLength, (match, length?: string) =>
        length === undefined ? match : `${Number((Number(length) * 0.625).toFixed(5))}rem`,
    );
}

/** Marks media whose address is still being looked up. */
export const AWAITED_SOURCE = 'data-core-awaited-source';

/** Resolves when all images inside have loaded or failed, with whether there was any to wait for. */
export async function waitForImages(element: HTMLElement): Promise<boolean> {
    const loading = [...element.querySelectorAll('img')].filter((image) => !image.complete || image.hasAttribute(AWAITED_SOURCE));
    // Otherwise those out of sight would wait for the user.
    loading.forEach((image) => (image.loading = 'eager'));
    await Promise.all(
        loading.map(
            (image) =>
                new Promise<void>((resolve) => {
                    const finish = () => {
                        image.removeEventListener('load', finish);
                        image.removeEventListener('error', finish);
                        resolve();
                    };
                    image.addEventListener('load', finish);
                    image.addEventListener('error', finish);
                }),
        ),
    );

    return loading.length > 0;
}

/** The popover of a tooltip: where it is to appear, its text, and whether that is HTML. */
export type CoreTooltipFunction = (event: MouseEvent, content: string, html: boolean) => void;

/** Makes the tooltips that sites write work with a tap. */
export function handleBootstrapTooltips(container: Element, showTooltip: CoreTooltipFunction): void {
    for (const element of container.querySelectorAll<HTMLElement>('[data-toggle="tooltip"]')) {
        const content = element.title || element.dataset['originalTitle'];
        const trigger = element.dataset['trigger'] || 'hover focus';
        if (!content || element.dataset['bstooltipTreated'] === 'true' || !/hover|focus|click/.test(trigger)) {
            continue;
        }

        element.dataset['bstooltipTreated'] = 'true';
        element.dataset['originalTitle'] = content;
        element.title = '';
        element.addEventListener('click', (event) => showTooltip(event, content, element.dataset['html'] === 'true'));
    }
}

/** Hands the addresses of the links inside to the function in place of following them. */
export function treatAnchors(container: ParentNode, open: (url: string) => void): void {
    for (const anchor of container.querySelectorAll('a')) {
        anchor.addEventListener('click', (event) => {
            const href = anchor.getAttribute('href');
            if (!event.defaultPrevented && href !== null) {
                // One without an address would load the app anew.
                event.preventDefault();
                event.stopPropagation();
                if (href.trim()) {
                    open(href);
                }
            }
        });
    }
}
