import { isStoredFileUrl } from '@device/stored-files';
import { CoreHtmlCleaner } from '@singletons/html/cleaner';

import { asAuthored } from './editable-text';
import { makeListsOfParagraphs } from './pasted-lists';
import { BLOCKS, tidyStructure } from './structure';

/** What has no place in a text, with all that it holds. */
const DROPPED =
    'script, style, link, meta, title, template, noscript, iframe, object, embed, svg, canvas, audio, video, ' +
    'button, input, select, textarea, [hidden], [aria-hidden="true"], .Apple-interchange-newline';

/** Elements that stay, and their attributes besides the language. Of all others only what they hold. */
const KEPT: Record<string, string[]> = {
    a: ['href', 'title'],
    blockquote: [],
    br: [],
    caption: [],
    code: [],
    dd: [],
    dl: [],
    dt: [],
    h1: [],
    h2: [],
    h3: [],
    h4: [],
    h5: [],
    h6: [],
    hr: [],
    img: ['src', 'alt', 'title', 'width', 'height'],
    li: [],
    ol: ['start', 'type'],
    p: [],
    pre: [],
    sub: [],
    sup: [],
    table: [],
    tbody: [],
    td: ['colspan', 'rowspan'],
    tfoot: [],
    th: ['colspan', 'rowspan', 'scope'],
    thead: [],
    tr: [],
    ul: [],
};

const BOXES = /^(?:address|article|aside|center|details|div|fieldset|figcaption|figure|footer|form|header|main|nav|section)$/;

type Mark = 'strong' | 'em' | 'u' | 'strike';

const MARK_TAGS: Record<string, Mark> = {
    b: 'strong',
    strong: 'strong',
    i: 'em',
    em: 'em',
    u: 'u',
    s: 'strike',
    strike: 'strike',
    del: 'strike',
};

/** Text from another program as the editor would have written it: the words and their structure, without their looks. */
export function cleanPasted(html: string): string {
    const { body } = new DOMParser().parseFromString(asAuthored(html), 'text/html');
    // Formulas come back as their authors wrote them.
    body.querySelectorAll<HTMLElement>('[data-tex]').forEach((formula) => formula.replaceWith(formula.dataset['tex']!));
    body.querySelectorAll(DROPPED).forEach((element) => element.remove());
    // Safari writes the blanks beside links and bold words so.
    body.querySelectorAll('.Apple-converted-space').forEach((blank) => blank.replaceWith(' '));
    makeListsOfParagraphs(body);
    keepIndentation(body);

    const result = body.ownerDocument.createElement('div');
    copyChildren(body, result);
    tidyStructure(result);
    if (result.childElementCount === 1 && result.firstElementChild!.matches('p:not([dir], [lang])')) {
        // Also a few words out of a paragraph come as one.
        result.firstElementChild!.replaceWith(...result.firstElementChild!.childNodes);
    }

    return CoreHtmlCleaner.restore(CoreHtmlCleaner.clean(result.innerHTML.trim()));
}

/** Programs for writing code put each line into a box, and say in a style that blanks count. */
function keepIndentation(root: ParentNode): void {
    for (const box of root.querySelectorAll<HTMLElement>('div[style*="white-space"]')) {
        const style = box.getAttribute('style')!;
        if (!/white-space:\s*pre/i.test(style) || !/font-family:[^;]*(?:mono|courier|consolas|menlo)/i.test(style)) {
            continue;
        }
        box.querySelectorAll('br').forEach((end) => end.replaceWith(end.parentElement === box ? '\n' : ''));
        box.querySelectorAll(':scope > div').forEach((line) => line.append('\n'));
        const code = document.implementation.createHTMLDocument('').createElement('pre');
        code.textContent = box.textContent!.replace(/\n$/, '');
        if (code.textContent.includes('\n')) {
            box.replaceWith(code);
        }
    }
}

/** Plain text: an empty line ends a paragraph. */
export function textToHtml(text: string): string {
    const escape = (part: string) => part.replaceAll('&', '&amp;').replaceAll('<', '&lt;').replaceAll('>', '&gt;');
    const paragraphs = text
        .replace(/\r\n?/g, '\n')
        .replace(/^\s*\n/, '')
        .trimEnd()
        // One blank is none of importance, but several show how code belongs together.
        .replace(/^(?:\t| {2,})[ \t]*/gm, (blanks) => '\u00A0'.repeat(blanks.replaceAll('\t', '    ').length))
        .split(/\n\s*\n/)
        .map((paragraph) => escape(paragraph).replaceAll('\n', '<br>'));

    return paragraphs.length > 1 ? paragraphs.map((paragraph) => `<p>${paragraph}</p>`).join('') : paragraphs[0];
}

function copyChildren(source: Node, target: Element): void {
    for (const child of source.childNodes) {
        if (child.nodeType === Node.TEXT_NODE) {
            const text = child.nodeValue!;
            target.append(target.closest('pre') ? text : text.replace(/[ \t\r\n]+/g, ' '));
        } else if (child instanceof Element) {
            copyElement(child, target);
        }
    }
}

function copyElement(source: Element, target: Element): void {
    const style = source.getAttribute('style') ?? '';
    const tag = source.localName;
    if (/display:\s*none|mso-hide:\s*all/i.test(style) || (tag === 'img' && !isPictureOfSite(source))) {
        return;
    }
    if (source.namespaceURI?.endsWith('/MathML')) {
        target.append(source.cloneNode(true));

        return;
    }

    let inner = target;
    const holdsBlocks = !!source.querySelector(`${BLOCKS}, div`);
    const isLink = !holdsBlocks && /^(?:https?|mailto|tel):/i.test(source.getAttribute('href') ?? '');
    if (BOXES.test(tag)) {
        inner = append(inner, 'div');
    } else if (tag === 'a' ? isLink : KEPT[tag]) {
        inner = append(inner, tag);
        for (const name of ['lang', 'dir', ...KEPT[tag]]) {
            const value = source.getAttribute(name);
            if (value) {
                inner.setAttribute(name, value);
            }
        }
    }
    if (!holdsBlocks) {
        for (const mark of getMarks(tag, style)) {
            inner = inner.closest(mark) ? inner : append(inner, mark);
        }
    }
    copyChildren(source, inner);
}

/** Nobody else could see a file of this device. */
function isPictureOfSite(image: Element): boolean {
    const url = image.getAttribute('src') ?? '';

    return /^https?:/i.test(url) && !isStoredFileUrl(url);
}

/** What the looks of a text say about its words. */
function getMarks(tag: string, style: string): Iterable<Mark> {
    const marks = new Set<Mark>(MARK_TAGS[tag] ? [MARK_TAGS[tag]] : []);
    // Headings, and the heads of tables, are bold by themselves.
    if (/^(?:h\d|th)$/.test(tag)) {
        return marks;
    }

    const read = (mark: Mark, property: RegExp, isSet: RegExp) => {
        const value = style.match(property)?.[1];
        if (value && isSet.test(value)) {
            marks.add(mark);
        } else if (value) {
            marks.delete(mark);
        }
    };
    read('strong', /(?:^|;|\s)font-weight:\s*([\w]+)/i, /^(?:bold|bolder|[6-9]00)$/i);
    read('em', /(?:^|;|\s)font-style:\s*(\w+)/i, /^(?:italic|oblique)$/i);
    if (tag !== 'a') {
        read('u', /(?:^|;|\s)text-decoration(?:-line)?:\s*([^;]+)/i, /underline/i);
    }
    read('strike', /(?:^|;|\s)text-decoration(?:-line)?:\s*([^;]+)/i, /line-through/i);

    return marks;
}

function append(target: Element, tag: string): Element {
    return target.appendChild(target.ownerDocument.createElement(tag));
}
