interface Translated {
    /** The app's own. */
    words: Text;
    original: string;
    translation: Element;
}

/** What browsers put in the place of words that they translate. */
const TRANSLATION = 'font[style="vertical-align: inherit;"], font[_mstmutation]';

/** By the words, and by their translation. */
const translated = new WeakMap<Node, Translated>();

const observer = new MutationObserver((changes) => {
    for (const { target, type, addedNodes, removedNodes, previousSibling, nextSibling } of changes) {
        if (type === 'characterData') {
            endTranslation(target);
        }
        for (const node of removedNodes) {
            const ended = endTranslation(node);
            if (ended) {
                showOriginal(ended);
            } else if (node instanceof Text && !node.isConnected) {
                const translation = [...addedNodes, previousSibling, nextSibling].find(isNewTranslation);
                if (translation) {
                    keepBeside(translation, node);
                }
            }
        }
    }
    // What follows is not from here.
    observer.takeRecords();
});

/**
 * A browser that translates the page takes the app's words out of it. The app would go on writing into them, and nobody would see that
 * time passes, or that a message was sent. So they stay beside their translation, empty, and take its place once they say something new.
 */
export function outliveTranslation(): void {
    observer.observe(document.body, { childList: true, subtree: true });
}

/** What people have written may hold such elements too, copied from a translated page. The app does not write into its words. */
const isNewTranslation = (node: Node | null): node is Element =>
    node instanceof Element &&
    node.matches(TRANSLATION) &&
    node.isConnected &&
    !translated.has(node) &&
    !node.closest('core-format-text, [translate=no]');

function keepBeside(translation: Element, words: Text): void {
    const entry = { words, original: words.data, translation };
    translated.set(words, entry).set(translation, entry);
    words.data = '';
    translation.before(words);
    // A screen that loads is out of the page, and changes there too.
    observer.observe(words, { characterData: true });
    observer.observe(words.parentNode!, { childList: true, subtree: true });
}

function endTranslation(node: Node): Translated | undefined {
    const entry = translated.get(node);
    if (entry) {
        translated.delete(entry.words);
        translated.delete(entry.translation);
        entry.translation.remove();
    }

    return entry;
}

/** The words were moved, or the browser shows the original again, maybe in a node of its own. */
function showOriginal({ words, original }: Translated): void {
    const copy = words.nextSibling;
    if (copy instanceof Text && copy.data === original) {
        copy.remove();
    }
    words.data = original;
}
