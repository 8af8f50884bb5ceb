/** Texts and addresses may hold anything; they are set aside while the rules are told apart. */
const KEPT = /"(?:\\[\s\S]|[^"\\])*"|'(?:\\[\s\S]|[^'\\])*'|url\([^)]*\)/;
const COMMENT = /\/\*[\s\S]*?(?:\*\/|$)|(?<!:)\/\/[^\n]*/;

/** At-rules that hold rules of their own. */
const GROUP = /^\s*@(?:media|supports|layer|container)\b/i;

/** Puts a selector before every selector of a style sheet. Comments are dropped on the way. */
export function prefixCSS(css = '', prefix = ''): string {
    if (!css || !prefix) {
        return css;
    }

    const kept: string[] = [];
    const plain = css.replace(new RegExp(`(${KEPT.source})|${COMMENT.source}`, 'gi'), (_match, text?: string) =>
        text ? `\0${kept.push(text) - 1}\0` : '',
    );

    return prefixRules(plain, prefix).replace(/\0(\d+)\0/g, (_match, index: string) => kept[Number(index)]);
}

function prefixRules(css: string, prefix: string): string {
    let result = '';
    let rest = css;
    for (let start = rest.indexOf('{'); start >= 0; start = rest.indexOf('{')) {
        // Statements such as `@import` stand before the rule.
        const statements = rest.lastIndexOf(';', start) + 1;
        const end = findBlockEnd(rest, start);
        const selector = rest.slice(statements, start);
        const block = rest.slice(start, end);

        result += rest.slice(0, statements);
        if (GROUP.test(selector)) {
            result += `${selector}{${prefixRules(block.slice(1, -1), prefix)}}`;
        } else if (selector.trimStart().startsWith('@')) {
            result += selector + block;
        } else {
            result += `${splitSelectors(selector)
                .map((part) => `${prefix} ${part} `)
                .join(',')}${block}`;
        }
        rest = rest.slice(end);
    }

    return result + rest;
}

/** The place after the brace that closes the one at the start. */
function findBlockEnd(css: string, start: number): number {
    let depth = 0;
    for (let index = start; index < css.length; index++) {
        depth += css[index] === '{' ? 1 : css[index] === '}' ? -1 : 0;
        if (!depth) {
            return index + 1;
        }
    }

    return css.length;
}

/** Commas inside brackets, as in `:is(a, b)`, part nothing. */
function splitSelectors(selectors: string): string[] {
    const parts = [''];
    let depth = 0;
    for (const character of selectors) {
        depth += character === '(' ? 1 : character === ')' ? -1 : 0;
        if (character === ',' && !depth) {
            parts.push('');
        } else {
            parts[parts.length - 1] += character;
        }
    }

    return parts;
}
