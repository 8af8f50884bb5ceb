import DOMPurify, { type Config } from 'dompurify';

import { CoreConfigConstants } from '@configconstants';
import { isStoredFileUrl } from '@device/stored-files';

import { AUTHORED_PREFIX, confineEmbedded, putPathAside, restoreEmbedded } from './frames';
import { addIdPrefix, ID_PREFIX, nameDrawings, removeIdPrefix } from './references';
import { hideSigns, showSigns, withoutSmuggled, writeSigns } from './signs';
import { limitTags } from './tags';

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
    // Ids and names are kept from doing harm below, instead of being left out.
    SANITIZE_DOM: false,
    ALLOWED_URI_REGEXP: new RegExp(
        // A known scheme, or none: no colon before the first character that a scheme cannot hold.
        `^(?:(?:${[...linkSchemes, ...localSchemes].join('|')}):|[^a-z]|[a-z+.\\-]+(?:[^a-z+.\\-:]|$))`,
        'i',
    ),
};

const richText: Config = {
    ...common,
    ADD_TAGS: ['iframe', 'object', 'embed', 'use'],
    ADD_DATA_URI_TAGS: ['feimage'],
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

const richFragment: Config = { ...richText, RETURN_DOM_FRAGMENT: true };
const plainFragment: Config = { ...plainText, RETURN_DOM_FRAGMENT: true };

const framePositions = new Set(['', 'static', 'relative', 'absolute']);

/** Paragraphs and emphasis without any attribute: nothing to be cleaned. */
const SIMPLE = /^(?:[^<&\r\0]|&(?:amp|lt|gt|quot|nbsp|#39);|<\/?(?:p|br|b|i|em|strong) ?\/?>)+$/;
const LONGEST_SIMPLE = 2000;

/** The one place that decides what HTML from a site, or from anyone else, may hold. See `src/directives/README.md`. */
export class CoreHtmlCleaner {
    /** One for each kind of text: what it may hold is worked out once, and not with every text. */
    private static readonly purifiers = new Map<Config, typeof DOMPurify>();

    /** The HTML without anything that runs or leaves its place. */
    static clean(html: string, { rich = true }: CoreHtmlCleanerOptions = {}): string {
        return writeSigns(this.getPurifier(rich ? richText : plainText).sanitize(limitTags(html)));
    }

    /** Whether there is nothing to be cleaned: most messages and posts are like that. */
    static isSimple(html: string): boolean {
        return html.length < LONGEST_SIMPLE && SIMPLE.test(html);
    }

    /** The same as `clean()`, as nodes, which saves parsing the text once more. Nothing in them loads before they are put into the page. */
    static cleanToFragment(html: string, { rich = true }: CoreHtmlCleanerOptions = {}): DocumentFragment {
        if (/^[^<&\r\0]+$/.test(html)) {
            // Names and short answers, of which a screen may hold hundreds.
            const fragment = document.createDocumentFragment();
            fragment.append(html);

            return fragment;
        }
        if (this.isSimple(html)) {
            // A list makes dozens of them while it is being scrolled.
            const template = document.createElement('template');
            template.innerHTML = html;

            return template.content;
        }

        const cleaned: unknown = this.getPurifier(rich ? richFragment : plainFragment).sanitize(limitTags(html));

        // A text in frames, as pages were long ago, leaves an empty text and no node.
        return cleaned instanceof DocumentFragment ? cleaned : document.createDocumentFragment();
    }

    /** Cleaned HTML with the ids and frames that its author wrote: for texts that go back to the site after they were edited. */
    static restore(html: string): string {
        if (!html.includes(ID_PREFIX) && !html.includes(AUTHORED_PREFIX)) {
            // An editor asks with every key.
            return html;
        }

        const template = document.createElement('template');
        template.innerHTML = html;
        for (const element of template.content.querySelectorAll('*')) {
            restoreEmbedded(element);
            for (const { name, value } of [...element.attributes]) {
                const restored = removeIdPrefix(element, name, value);
                if (restored !== value) {
                    element.setAttribute(name, restored);
                }
            }
        }

        return template.innerHTML;
    }

    /** Whether the address of a link may be followed: no script, and no page that consists of its address. */
    static isSafeLink(url: string): boolean {
        return !/^(?:\w*script|data|blob|about):/i.test(withoutGaps(url));
    }

    /** Whether an address may be shown in a frame: pages of others, and files stored on the device. */
    static isSafeFrameUrl(url: string): boolean {
        const address = withoutGaps(url) ? URL.parse(url, document.baseURI) : null;

        return (
            !!address &&
            (this.isPageOfOthers(address.href) ||
                localSchemes.includes(address.protocol.slice(0, -1)) ||
                isStoredFileUrl(address.href))
        );
    }

    /** Whether an address leads to the web, and not to the app itself: a second one inside it would take over its databases. */
    static isPageOfOthers(url: string): boolean {
        const address = URL.parse(url, document.baseURI);

        return !!address && /^https?:$/.test(address.protocol) && address.origin !== location.origin;
    }

    private static getPurifier(config: Config): typeof DOMPurify {
        let purifier = this.purifiers.get(config);
        if (!purifier) {
            purifier = DOMPurify(window);
            this.purifiers.set(config, purifier);
            purifier.setConfig(config);
            purifier.addHook('beforeSanitizeAttributes', keepWindowToOpen);
            const isFragment = !!config.RETURN_DOM_FRAGMENT;
            let drawings = '';
            purifier.addHook('beforeSanitizeElements', (node) => {
                if (node.nodeName === 'BODY') {
                    const text = node as Element;
                    drawings = text.querySelector('svg') ? nameDrawings(text.innerHTML) : '';
                    if (text.querySelector('svg a')) {
                        // Nobody catches clicks on links that a drawing repeats: they would replace the app.
                        text.querySelectorAll('use').forEach((repetition) => repetition.remove());
                    }
                }
            });
            purifier.addHook('uponSanitizeAttribute', (element, attribute) => {
                attribute.attrValue = withoutSmuggled(attribute.attrValue);
                if (attribute.attrName === 'style') {
                    attribute.attrValue = addIdPrefix(element, 'style', keepInPlace(element), drawings);
                } else if (attribute.attrName === 'class') {
                    // Classes of the toolkit would make a part of the text a page of its own.
                    attribute.attrValue = attribute.attrValue.replace(/(^|\s)ion-\S+/g, '$1').trim();
                } else if (
                    isFrameAddress(element, attribute.attrName) &&
                    putPathAside(element, attribute.attrName, attribute.attrValue)
                ) {
                    attribute.attrValue = '';
                } else if (
                    (attribute.attrValue &&
                        isFrameAddress(element, attribute.attrName) &&
                        !this.isPageOfOthers(attribute.attrValue)) ||
                    isLinkInFormula(element, attribute.attrName) ||
                    isForeignPart(element, attribute.attrName, attribute.attrValue) ||
                    // The app notes there what an address was before it was replaced.
                    attribute.attrName.startsWith('data-original-')
                ) {
                    attribute.keepAttr = false;
                } else {
                    attribute.attrValue = addIdPrefix(element, attribute.attrName, attribute.attrValue, drawings);
                }
                attribute.attrValue = hideSigns(attribute.attrValue, isFragment ? element : undefined);
            });
            if (isFragment) {
                purifier.addHook('afterSanitizeAttributes', showSigns);
            }
            purifier.addHook('afterSanitizeAttributes', confineEmbedded);
        }

        return purifier;
    }
}

function isFrameAddress(element: Element, attribute: string): boolean {
    return (
        (attribute === 'src' && ['IFRAME', 'EMBED'].includes(element.nodeName.toUpperCase())) ||
        (attribute === 'data' && element.nodeName.toUpperCase() === 'OBJECT')
    );
}

/** Some browsers follow them, and nobody catches their clicks. */
function isLinkInFormula(element: Element, attribute: string): boolean {
    return element.namespaceURI === 'http://www.w3.org/1998/Math/MathML' && /^(?:xlink:)?href$/.test(attribute);
}

/** Drawings repeat parts of their own text only. */
function isForeignPart(element: Element, attribute: string, value: string): boolean {
    return element.localName === 'use' && attribute.endsWith('href') && !value.startsWith('#');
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
