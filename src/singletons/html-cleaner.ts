import DOMPurify, { type Config } from 'dompurify';

import { CoreConfigConstants } from '@configconstants';

export interface CoreHtmlCleanerOptions {
    /**
     * Whether the text may bring its own look, media, frames and inputs, as page content does. Default true. Dialogs, titles
     * and the like want text with simple marks only.
     */
    rich?: boolean;
}

/** Where files stored on the device are read from, besides http addresses of the app itself. */
const localSchemes = ['file', 'filesystem', 'cdvfile', CoreConfigConstants.ioswebviewscheme];

const linkSchemes = ['https?', 'ftps?', 'mailto', 'tel', 'sms', 'callto', 'xmpp', 'geo', CoreConfigConstants.customurlscheme];

const common: Config = {
    ADD_ATTR: ['target'],
    ALLOWED_URI_REGEXP: new RegExp(
        // A known scheme, or none: no colon before the first character that a scheme cannot hold.
        `^(?:(?:${[...linkSchemes, ...localSchemes].join('|')}):|[^a-z]|[a-z+.\\-]+(?:[^a-z+.\\-:]|$))`,
        'i',
    ),
};

const richText: Config = {
    ...common,
    ADD_TAGS: ['iframe', 'object', 'embed'],
    ADD_ATTR: [
        'target',
        'allow',
        'allowfullscreen',
        'data',
        'frameborder',
        'referrerpolicy',
        'sandbox',
        'scrolling',
        'webkitallowfullscreen',
    ],
    // A style sheet reaches the whole app, a form would leave it, a dialog and a popover lie on top of everything.
    FORBID_TAGS: ['style', 'form', 'dialog'],
    FORBID_ATTR: ['srcdoc', 'action', 'formaction', 'form', 'popover', 'popovertarget', 'popovertargetaction', 'autofocus'],
};

const plainText: Config = {
    ...common,
    // prettier-ignore
    ALLOWED_TAGS: [
        '#text', 'a', 'abbr', 'b', 'bdi', 'bdo', 'big', 'blockquote', 'br', 'center', 'cite', 'code', 'dd', 'del', 'dfn', 'div', 'dl',
        'dt', 'em', 'font', 'h1', 'h2', 'h3', 'h4', 'h5', 'h6', 'hr', 'i', 'img', 'ins', 'kbd', 'li', 'mark', 'ol', 'p', 'pre', 'q',
        'rp', 'rt', 'ruby', 's', 'samp', 'section', 'small', 'span', 'strike', 'strong', 'sub', 'sup', 'table', 'tbody', 'td',
        'tfoot', 'th', 'thead', 'time', 'tr', 'tt', 'u', 'ul', 'var', 'wbr',
    ],
    FORBID_ATTR: ['style', 'id', 'name'],
};

const framePositions = new Set(['', 'static', 'relative', 'absolute']);

/** The one place that decides what HTML from a site, or from anyone else, may hold. See "HTML from a site" in ARCHITECTURE.md. */
export class CoreHtmlCleaner {
    private static purifier?: typeof DOMPurify;

    /** The HTML without anything that runs or leaves its place. */
    static clean(html: string, { rich = true }: CoreHtmlCleanerOptions = {}): string {
        return this.getPurifier().sanitize(html, rich ? richText : plainText);
    }

    /** The same as nodes, which saves parsing the text once more. Nothing in them loads before they are put into the page. */
    static cleanToFragment(html: string, { rich = true }: CoreHtmlCleanerOptions = {}): DocumentFragment {
        return this.getPurifier().sanitize(html, {
            ...(rich ? richText : plainText),
            RETURN_DOM_FRAGMENT: true,
        }) as DocumentFragment;
    }

    /** Whether the address of a link may be followed: no script, and no page that consists of its address. */
    static isSafeLink(url: string): boolean {
        return !/^(?:\w*script|data|blob|about):/i.test(withoutGaps(url));
    }

    /** Whether an address may be shown in a frame: http, https and files stored on the device. */
    static isSafeFrameUrl(url: string): boolean {
        try {
            const scheme = new URL(withoutGaps(url) && url, document.baseURI).protocol.slice(0, -1);

            return /^https?$/.test(scheme) || localSchemes.includes(scheme);
        } catch {
            return false;
        }
    }

    private static getPurifier(): typeof DOMPurify {
        if (!this.purifier) {
            this.purifier = DOMPurify(window);
            this.purifier.addHook('beforeSanitizeAttributes', keepWindowToOpen);
            this.purifier.addHook('uponSanitizeAttribute', (element, attribute) => {
                if (attribute.attrName === 'style') {
                    attribute.attrValue = keepInPlace(element);
                } else if (attribute.attrName === 'class') {
                    // Classes of the toolkit would make a part of the text a page of its own.
                    attribute.attrValue = attribute.attrValue.replace(/(^|\s)ion-\S+/g, '$1').trim();
                } else if (isFrameAddress(element, attribute.attrName) && !this.isSafeFrameUrl(attribute.attrValue)) {
                    attribute.keepAttr = false;
                }
            });
        }

        return this.purifier;
    }
}

function isFrameAddress(element: Element, attribute: string): boolean {
    return (
        (attribute === 'src' && ['IFRAME', 'EMBED'].includes(element.nodeName.toUpperCase())) ||
        (attribute === 'data' && element.nodeName.toUpperCase() === 'OBJECT')
    );
}

/** Schemes are recognised in spite of blanks and control characters in them. */
function withoutGaps(url: string): string {
    return url.replace(/[\u0000-\u0020\u00A0\u1680\u180E\u2000-\u2029\u205F\u3000]/g, '');
}

/** The inline style, without a position that is taken from the window in place of the text. */
function keepInPlace(element: Element): string {
    const style = (element as HTMLElement).style;
    if (style && !framePositions.has(style.getPropertyValue('position'))) {
        style.removeProperty('position');
    }

    return element.getAttribute('style') ?? '';
}

/**
 * Handlers in the text never run, but many pages open their links with nothing more than `onclick="window.open('address')"`.
 * Such an address stays as `data-open-window`, for whoever shows the text.
 */
function keepWindowToOpen(element: Element): void {
    const handler = element.getAttribute?.('onclick');
    const url = handler?.match(/\bwindow\s*\.\s*open\s*\(\s*(['"])(.+?)\1/)?.[2];
    if (url && CoreHtmlCleaner.isSafeLink(url)) {
        element.setAttribute('data-open-window', url);
    }
}
