import { AddonFilterFormula, findFormulas } from './formula-finder';

/** A formula in the page, still as its source. */
export interface AddonFilterMarkedFormula {
    element: HTMLElement;
    tex: string;
    isDisplay: boolean;
}

const CLASS = 'core-formula';

/** Where a formula is an example and not meant to be read, or is typeset already. */
const LEFT_ALONE = `code, pre, kbd, samp, option, script, textarea, svg, math, mjx-container, .${CLASS}`;

/** What a formula may reach across. */
const INLINE = /^(?:A|ABBR|B|BDI|BDO|BIG|BR|DEL|DFN|EM|FONT|I|INS|MARK|Q|S|SMALL|SPAN|STRIKE|STRONG|SUB|SUP|U|VAR|WBR)$/;

/**
 * For each formula the browser copies the text around it. Beyond this many characters the formulas stay as they were written: 15,000
 * of them in one paragraph would take all its memory, the longest pages of a course come to a tenth of this.
 */
const MAX_COPIED = 50_000_000;

/** A stretch of text without a block inside. */
interface Run {
    text: string;
    nodes: { node: Text; start: number }[];
}

/** Puts each formula below an element into an element of its own, from which it can be heard, copied and typeset. */
export function markFormulas(root: Element): AddonFilterMarkedFormula[] {
    return wrapFormulas(root, ({ tex, isDisplay }, source) => {
        const element = document.createElement('span');
        element.className = CLASS;
        element.dataset['tex'] = source;

        return { element, tex: tex.replaceAll('\u00A0', ' '), isDisplay };
    });
}

/** Puts each formula below an element into a wrapper. Gives the wrappers in the order of the text. */
export function wrapFormulas<Wrapper extends { element: HTMLElement }>(
    root: Element,
    createWrapper: (formula: AddonFilterFormula, source: string) => Wrapper,
): Wrapper[] {
    const wrappers: Wrapper[] = [];
    // One for all, since each that there is follows every change.
    const range = document.createRange();
    let copied = 0;
    // From the end, so that the places before stay as they are.
    for (const run of getRuns(root).reverse()) {
        const formulas = findFormulas(run.text).reverse();
        copied += formulas.length * run.text.length;
        if (copied > MAX_COPIED) {
            break;
        }
        for (const formula of formulas) {
            const wrapper = createWrapper(formula, run.text.slice(formula.start, formula.end));
            const [lastNode, lastPlace] = locate(run, formula.end - 1);
            range.setStart(...locate(run, formula.start));
            range.setEnd(lastNode, lastPlace + 1);
            wrapper.element.append(range.extractContents());
            range.insertNode(wrapper.element);
            wrappers.push(wrapper);
        }
    }

    return wrappers.reverse();
}

function getRuns(root: Element): Run[] {
    let run: Run = { text: '', nodes: [] };
    const runs = [run];
    const visit = (parent: Element) => {
        for (const node of parent.childNodes) {
            if (node instanceof Text) {
                run.nodes.push({ node, start: run.text.length });
                run.text += node.data;
            } else if (node.nodeName === 'BR') {
                // Editors put a line break where somebody pressed Enter inside a formula.
                run.text += '\n';
            } else if (node instanceof Element && !node.matches(LEFT_ALONE)) {
                const isInline = INLINE.test(node.nodeName);
                if (!isInline) {
                    runs.push((run = { text: '', nodes: [] }));
                }
                visit(node);
                if (!isInline) {
                    runs.push((run = { text: '', nodes: [] }));
                }
            } else if (node instanceof Element) {
                run.text += ' ';
            }
        }
    };
    visit(root);

    return runs.filter(({ text }) => /\\[[(b]|\$\$/.test(text));
}

function locate({ nodes }: Run, place: number): [Text, number] {
    const { node, start } = nodes.findLast((candidate) => candidate.start <= place)!;

    return [node, place - start];
}
