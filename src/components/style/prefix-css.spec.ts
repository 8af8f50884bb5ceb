import { prefixCSS } from './prefix-css';

describe('prefixCSS', () => {
    const cases: [string, string, string][] = [
        ['a rule', 'p { color: red; }', '.x p  { color: red; }'],
        ['a list of selectors', 'p, :is(b, :not(i)) { top: 0 }', '.x p ,.x  :is(b, :not(i))  { top: 0 }'],
        ['a block comment', 'p /* a { */ { top: 0 }', '.x p   { top: 0 }'],
        ['a line comment', 'p { top: 0; // why\n }', '.x p  { top: 0; \n }'],
        [
            'addresses',
            'p { background: url(//a.b/c), url(https://a.b/c) }',
            '.x p  { background: url(//a.b/c), url(https://a.b/c) }',
        ],
        ['texts', `a::after { content: "} // /* {" }`, `.x a::after  { content: "} // /* {" }`],
        ['a media rule', '@media print { p { top: 0 } b { top: 1px } }', '@media print {.x  p  { top: 0 }.x  b  { top: 1px } }'],
        [
            'frames of a movement',
            '@keyframes a { to { top: 0 } } p { top: 0 }',
            '@keyframes a { to { top: 0 } }.x  p  { top: 0 }',
        ],
        ['statements', '@charset "utf-8"; p { top: 0 }', '@charset "utf-8";.x  p  { top: 0 }'],
        ['a rule without its end', 'p { top: 0', '.x p  { top: 0'],
        ['nothing', '', ''],
    ];

    it.each(cases)('prefixes %s', (_name, css, expected) => expect(prefixCSS(css, '.x')).toBe(expected));

    it('leaves the rules as they are without a prefix', () => expect(prefixCSS('p {} /* a */')).toBe('p {} /* a */'));
});
