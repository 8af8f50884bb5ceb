/** A style that text can have, under the name of its tag. */
export type CoreEditorStyle = 'strong' | 'em' | 'u' | 'strike' | 'p' | 'h3' | 'h4' | 'h5' | 'ul' | 'ol';

interface Format {
    style: CoreEditorStyle;
    /** A text key. */
    name: string;
    /** What the button shows. */
    sign: string;
}

/** The buttons, in groups. */
export const formats: Format[][] = [
    [
        { style: 'strong', name: 'core.editor.bold', sign: 'B' },
        { style: 'em', name: 'core.editor.italic', sign: 'I' },
        { style: 'u', name: 'core.editor.underline', sign: 'U' },
        { style: 'strike', name: 'core.editor.strike', sign: 'S' },
    ],
    [
        { style: 'p', name: 'core.editor.p', sign: 'P' },
        { style: 'h3', name: 'core.editor.h3', sign: 'H1' },
        { style: 'h4', name: 'core.editor.h4', sign: 'H2' },
        { style: 'h5', name: 'core.editor.h5', sign: 'H3' },
    ],
    [
        { style: 'ul', name: 'core.editor.unorderedlist', sign: '•' },
        { style: 'ol', name: 'core.editor.orderedlist', sign: '1.' },
    ],
];

/** The browser's command behind each style; blocks have one in common. */
const commands: Partial<Record<CoreEditorStyle, string>> = {
    strong: 'bold',
    em: 'italic',
    u: 'underline',
    strike: 'strikeThrough',
    ul: 'insertUnorderedList',
    ol: 'insertOrderedList',
};

const styleOfTag: Record<string, CoreEditorStyle> = {
    STRONG: 'strong',
    B: 'strong',
    EM: 'em',
    I: 'em',
    U: 'u',
    STRIKE: 'strike',
    S: 'strike',
    DEL: 'strike',
    P: 'p',
    H3: 'h3',
    H4: 'h4',
    H5: 'h5',
    UL: 'ul',
    OL: 'ol',
};

/**
 * Gives the selected text a style, or takes it away. The text changes only through the browser's commands: they alone keep its
 * undo and the caret whole.
 */
export function runCommand(style: CoreEditorStyle, isOn: boolean): void {
    document.execCommand('styleWithCSS', false, 'false');
    const command = commands[style];
    if (command) {
        document.execCommand(command);
    } else {
        document.execCommand('formatBlock', false, isOn ? '<p>' : `<${style}>`);
    }
}

/** The styles of the place where the caret stands; none if it stands outside the area. */
export function getStylesAtCaret(area: HTMLElement): Set<CoreEditorStyle> {
    const styles = new Set<CoreEditorStyle>();
    let node = window.getSelection()?.focusNode ?? null;
    if (!node || !area.contains(node)) {
        return styles;
    }
    for (; node && node !== area; node = node.parentNode) {
        const style = styleOfTag[node.nodeName.toUpperCase()];
        if (style) {
            styles.add(style);
        }
    }

    return styles;
}
