import type { BrowserContext } from '@playwright/test';

/** With this a translation ends. Otherwise it looks the same, so that flows still find it. */
export const TRANSLATED = '\u00AD';

/** Does to the pages of a browser what those do that translate them: whenever words come, it puts font elements in their place. */
export async function translatePages(context: BrowserContext): Promise<void> {
    await context.addInitScript((sign) => {
        const LEFT_OUT = 'script, style, textarea, noscript, svg, math, code, [translate=no]';
        const translations = new WeakSet<Node>();

        const translate = (words: Text): void => {
            if (
                !words.isConnected ||
                translations.has(words) ||
                !/\p{L}/u.test(words.data) ||
                words.parentElement!.closest(LEFT_OUT)
            ) {
                return;
            }
            const translation = document.createTextNode(words.data.trimEnd() + sign + /\s*$/.exec(words.data)![0]);
            translations.add(translation);
            const inner = document.createElement('font');
            inner.style.verticalAlign = 'inherit';
            const outer = inner.cloneNode() as Element;
            inner.append(translation);
            outer.append(inner);
            words.replaceWith(outer);
        };
        const look = (root: Node): void => {
            const walker = document.createTreeWalker(root, NodeFilter.SHOW_TEXT);
            const found = root instanceof Text ? [root] : [];
            while (walker.nextNode()) {
                found.push(walker.currentNode as Text);
            }
            found.forEach(translate);
        };
        document.addEventListener('DOMContentLoaded', () => {
            look(document.body);
            new MutationObserver((changes) => {
                const news = changes.flatMap(({ type, target, addedNodes }) =>
                    type === 'characterData' ? [target] : [...addedNodes],
                );
                // It takes browsers a while.
                setTimeout(() => news.forEach(look), 20);
            }).observe(document.body, { childList: true, characterData: true, subtree: true });
        });
    }, TRANSLATED);
}
