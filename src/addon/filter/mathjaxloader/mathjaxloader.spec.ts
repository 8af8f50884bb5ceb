import { TestBed } from '@angular/core/testing';

import { CoreSitesProvider } from '@providers/sites';
import { provideTesting } from '@testing/providers';

import { findFormulas } from './classes/formula-finder';
import { AddonFilterTypesetter } from './classes/typesetter';
import { AddonFilterMathJaxLoaderHandler } from './providers/handler';

const r = String.raw;

describe('Formulas', () => {
    const find = (text: string) => findFormulas(text).map(({ tex, isDisplay }) => (isDisplay ? `[${tex}]` : tex));

    it.each([
        [r`\(a\) and \[b\] or $$c$$`, ['a', '[b]', '[c]']],
        [r`\(a \(b\)`, ['b']],
        [r`\(a $$b$$ \(c\)`, ['[b]', 'c']],
        [r`\[a \text{ if \(b\)} \\[2pt] c\]`, [r`[a \text{ if \(b\)} \\[2pt] c]`]],
        [r`\begin{align*}a&=b\end{align*} \begin{matrix}\(x\)\end{matrix}`, [r`[\begin{align*}a&=b\end{align*}]`, 'x']],
        [r`costs $5 and $6, \$$ or \\(x\\), \(never closed`, []],
        [r`$$ \(a\) \[ \(b\)`, ['a', 'b']],
    ])('are found in %s', (text, formulas) => {
        expect(find(text)).toEqual(formulas);
    });

    it('stay text when they are too long to typeset, and are read once if they never end', () => {
        expect(find(r`\(${'x'.repeat(5000)}\) \(y\)`)).toEqual(['y']);

        // Otherwise this would take minutes.
        const text = r`\( \[ \begin{align} `;
        expect(find(text.repeat(50_000) + r`\begin{gather}x\end{gather}`)).toHaveLength(1);
    });

    it('are given up when what they define would be repeated without end', async () => {
        const typesetter = new AddonFilterTypesetter();
        const element = document.body.appendChild(document.createElement('span'));
        const typeset = (tex: string) => typesetter.typeset({ element, tex, isDisplay: false });

        // 250,000 fractions, which would take an hour.
        const hostile = r`\def\a{${r`\frac12`.repeat(270)}}${r`\a`.repeat(900)}`;
        await expect(typeset(hostile)).rejects.toThrow('too many parts');
        await expect(typeset(r`\def\a{\frac12}\a\a`)).resolves.toBeUndefined();
        element.remove();
    });

    describe('in texts', () => {
        let handler: AddonFilterMathJaxLoaderHandler;
        let release = 3.6;

        beforeEach(() => {
            const site = { isVersionGreaterEqualThan: () => release >= 3.7 };
            TestBed.configureTestingModule({
                providers: [provideTesting(), { provide: CoreSitesProvider, useValue: { getSite: async () => site } }],
            });
            handler = TestBed.inject(AddonFilterMathJaxLoaderHandler);
        });

        it('are marked where the site has not done it', async () => {
            const text = r`<p title="\(a\)">\(x&lt;<em>y</em>\) \[b<br>c\]</p><pre>\(d\)</pre>`;
            const marked =
                r`<span class="filter_mathjaxloader_equation"><p title="\(a\)"><span class="nolink">\(x&lt;<em>y</em>\)</span> ` +
                r`<span class="nolink">\[b<br>c\]</span></p><pre>\(d\)</pre></span>`;
            const filter = (html: string, options = {}) => handler.filter(html, {} as never, options);

            release = 3.6;
            expect(await filter(text)).toBe(marked);
            expect(await filter(marked)).toBe(marked);
            expect(await filter('<p>\\(a<p>b\\) $$')).toBe('<p>\\(a<p>b\\) $$');
            release = 3.7;
            expect(await filter(text)).toBe(text);
            expect(await filter(text, { wsNotFiltered: true })).toBe(marked);
        });

        it('stay text in lists to choose from, whoever has marked them', async () => {
            const mark = (html: string) => `<span class="filter_mathjaxloader_equation">${html}</span>`;
            const question = document.body.appendChild(document.createElement('div'));
            question.innerHTML = mark(r`\(a\) <select><option>\(b\)</option><option>${mark(r`\(c\)`)}</option></select> \(d\)`);
            await handler.handleHtml(question);
            const drawn = [...question.querySelectorAll<HTMLElement>('.core-formula')].map(({ dataset }) => dataset['tex']);
            expect(drawn).toEqual([r`\(a\)`, r`\(d\)`]);
            expect([...question.querySelectorAll('option')].map(({ text }) => text)).toEqual([r`\(b\)`, r`\(c\)`]);
            question.remove();
        });
    });
});
