import { getElement } from '@singletons/html/selected';

/** On a text while the Return key is at work: the last paragraph of each item of a list counts as mere words then. */
const RETURNING = 'core-rte-returning';

/**
 * Has the Return key do in Safari what it does in other browsers. There it would begin another piece of code with each line, and in a
 * list whose items hold paragraphs never a new item.
 */
export function beginLinesAsOthers(area: HTMLElement): void {
    // Only Safari's engine knows this property.
    if (!CSS.supports('-webkit-nbsp-mode', 'space')) {
        return;
    }

    area.addEventListener('beforeinput', (event) => {
        if (event.inputType !== 'insertParagraph') {
            return;
        }
        if (getElement(window.getSelection()?.focusNode)?.closest('pre')) {
            event.preventDefault();
            document.execCommand('insertLineBreak');
        } else {
            area.classList.add(RETURNING);
            // The browser looks at how things are laid out, but not anew.
            area.getBoundingClientRect();
        }
    });
    area.addEventListener('input', () => area.classList.remove(RETURNING));
}
