import { getElement } from '@singletons/html/selected';

import type { CoreEditorCaret } from './caret';

/** A style that text can have, under the name of its tag. */
export type CoreEditorStyle = 'strong' | 'em' | 'u' | 'strike' | 'p' | 'h3' | 'h4' | 'h5' | 'ul' | 'ol' | 'a';

/** The browser's command behind each style; blocks have one in common. */
const commands: Partial<Record<CoreEditorStyle, string>> = {
    strong: 'bold',
    em: 'italic',
    u: 'underline',
    strike: 'strikeThrough',
    ul: 'insertUnorderedList',
    ol: 'insertOrderedList',
};

const wordStyles = ['strong', 'em', 'u', 'strike'] as const;

/** What looks that way by itself. */
const looks: Partial<Record<CoreEditorStyle, CoreEditorStyle[]>> = { strong: ['h3', 'h4', 'h5'], u: ['a'] };

const styleOfTag: Record<string, CoreEditorStyle> = {
    A: 'a',
    B: 'strong',
    DEL: 'strike',
    EM: 'em',
    H3: 'h3',
    H4: 'h4',
    H5: 'h5',
    I: 'em',
    OL: 'ol',
    P: 'p',
    S: 'strike',
    STRIKE: 'strike',
    STRONG: 'strong',
    U: 'u',
    UL: 'ul',
};

/** Whether it is a style of words, and not of whole paragraphs. */
export function isForWords(style: CoreEditorStyle): boolean {
    return wordStyles.some((wordStyle) => wordStyle === style);
}

/**
 * Gives the selected text a style, or takes it away. The text changes only through the browser's commands: they alone keep its
 * undo and the caret whole.
 */
export function toggleStyle(style: Exclude<CoreEditorStyle, 'a'>, isOn: boolean, caret: CoreEditorCaret): void {
    document.execCommand('styleWithCSS', false, 'false');
    const command = commands[style];
    if (command) {
        const before = caret.countTextBefore();
        document.execCommand(command);
        // Some browsers leave the caret before the words that have become an item of a list.
        caret.moveOn(before - caret.countTextBefore());
    } else {
        document.execCommand('formatBlock', false, isOn ? '<p>' : `<${style}>`);
    }
}

/** Makes the selected words a link; without any, the address is written as one. */
export function insertLink(address: string, caret: CoreEditorCaret): void {
    const typed = address.trim();
    const url = completeAddress(typed);
    if (caret.getRange()?.collapsed) {
        const link = document.implementation.createHTMLDocument('').createElement('a');
        link.href = url;
        link.textContent = typed;
        document.execCommand('insertHTML', false, link.outerHTML);
    } else {
        document.execCommand('createLink', false, url);
    }
}

/** People leave out how an address begins. A port after a name is no scheme, and an "@" in a path no mailbox. */
export function completeAddress(typed: string): string {
    if (/^[a-z][a-z\d+.-]*:/i.test(typed) && !/^[^:]+\.[^:]+:\d+(?:[/?#]|$)/.test(typed)) {
        return typed;
    }

    return /^[^\s/?#]+@[^\s/?#]+(?:\?|$)/.test(typed) ? `mailto:${typed}` : `https://${typed}`;
}

/** Takes the link away in which the caret stands. */
export function removeLink(caret: CoreEditorCaret): void {
    const range = caret.getRange();
    const link = getElement(range?.startContainer)?.closest('a');
    if (range?.collapsed && link) {
        const whole = document.createRange();
        whole.selectNodeContents(link);
        caret.select(whole);
    }
    document.execCommand('unlink');
}

/** The styles of the place where the caret stands, or of the next words there; none if it stands outside the area. */
export function getStylesAtCaret(area: HTMLElement): Set<CoreEditorStyle> {
    const styles = new Set<CoreEditorStyle>();
    const selection = window.getSelection();
    let node = selection?.focusNode ?? null;
    if (!node || !area.contains(node)) {
        return styles;
    }
    for (; node && node !== area; node = node.parentNode) {
        const style = styleOfTag[node.nodeName];
        if (style) {
            styles.add(style);
        }
    }
    for (const style of selection!.isCollapsed ? wordStyles : []) {
        // Only the browser knows what was chosen before there are words.
        if (!document.queryCommandState(commands[style]!)) {
            styles.delete(style);
        } else if (!looks[style]?.some((other) => styles.has(other))) {
            styles.add(style);
        }
    }

    return styles;
}
