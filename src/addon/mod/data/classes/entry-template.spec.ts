import { AddonModDataEntryTemplate, AddonModDataTemplateHtml, AddonModDataTemplatePart } from './entry-template';

interface Entry {
    name: string;
}

class Component {}

describe('Templates of entries', () => {
    const PARTS: Record<string, AddonModDataTemplatePart<Entry>> = {
        '[[Name]]': { text: ({ name }) => name },
        '[[Q&A (x+y)]]': { text: () => 'found' },
        '##more##': { text: () => 'more', component: Component, inputs: ({ name }) => (name === 'plain' ? undefined : {}) },
        '##export##': {},
    };

    const render = (html: AddonModDataTemplateHtml | string, ...names: string[]) => {
        const template = new AddonModDataEntryTemplate(typeof html === 'string' ? ['', html, ''] : html, PARTS);
        const created = template.createPage();
        if (!created) {
            return undefined;
        }
        const box = document.createElement('div');
        box.append(created.page);
        const { copies, places } = template.createEntries(names.map((name) => ({ name })));
        created.end.before(...copies);
        created.end.remove();

        return { html: box.innerHTML, box, places };
    };

    const beside = (columns: number, html: string) =>
        `<tr><td class="addon-mod-data-beside" colspan="${columns}">${html}</td></tr>`;

    it.each([
        [
            'rows without a table',
            ['<table><tbody>', '<tr><td>[[Name]]</td></tr>', '</tbody></table>'],
            '<table><tbody><tr><td>One</td></tr><tr><td>Two</td></tr></tbody></table>',
        ],
        [
            'signs, letter case and entities',
            ['', '<i>[[q&amp;a (X+Y)]] [[NAME]]</i>##export##', ''],
            '<i>found One</i><i>found Two</i>',
        ],
        [
            'markers that nobody knows, and those of the header',
            ['##more##', '<b>##id## [[Else]] {{ 1 + 1 }} (a@b.c)</b>', ''],
            `##more##${'<b>##id## [[Else]] {{ 1 + 1 }} (a@b.c)</b>'.repeat(2)}`,
        ],
        [
            'what an entry leaves open',
            ['<section>', '<div><p>[[Name]]', '</section><hr>'],
            '<section><div><p>One</p></div><div><p>Two</p></div></section><hr>',
        ],
        [
            'what stands beside the rows of a table, below those of its entry',
            ['<table><tbody><tr><th>A</th><th>B</th></tr>', '<tr><td>[[Name]]</td></tr> <i>[[Name]]</i><br>', '</tbody></table>'],
            `<table><tbody><tr><th>A</th><th>B</th></tr>${['One', 'Two']
                .map((name) => `<tr><td>${name}</td></tr>${beside(2, `<i>${name}</i><br>`)}`)
                .join('')}</tbody></table>`,
        ],
        [
            'entries without a row in a table',
            ['<p>Boats</p><table><col>', '[[Name]]<table><tbody><tr><td>x</td></tr></tbody></table>', '</table><hr>'],
            `<p>Boats</p><table><colgroup><col></colgroup>${['One', 'Two']
                .map((name) => beside(1, `${name}<table><tbody><tr><td>x</td></tr></tbody></table>`))
                .join('')}</table><hr>`,
        ],
        [
            'entries that stand beside each other in a row',
            ['<table><tbody><tr>', '<td>[[Name]]</td>', '</tr></tbody></table>'],
            '<table><tbody><tr><td>One</td><td>Two</td></tr></tbody></table>',
        ],
        [
            'each in its row if it ends the one that was begun',
            ['<table><tbody><tr><th>A</th></tr><tr>', '<td>[[Name]]</td></tr><tr>', '</tr></tbody></table>'],
            '<table><tbody><tr><th>A</th></tr><tr><td>One</td></tr><tr><td>Two</td></tr></tbody></table>',
        ],
        [
            'no empty rows between entries that end a cell of the header',
            ['<table><tbody><tr><th>A', '<tr><td>[[Name]]</td></tr>', '</tbody></table>'],
            '<table><tbody><tr><th>A</th></tr><tr><td>One</td></tr><tr><td>Two</td></tr></tbody></table>',
        ],
        [
            'rows behind which something is left open',
            ['<table><tbody>', '<tr><td>[[Name]]</td></tr><b>', '</tbody></table>'],
            '<table><tbody><tr><td>One</td></tr><tr><td>Two</td></tr></tbody></table>',
        ],
        [
            'no row for what an entry does not have',
            ['<table><tbody>', '<tr><td>[[Name]]</td></tr> ##export##&nbsp;', '</tbody></table>'],
            '<table><tbody><tr><td>One</td></tr><tr><td>Two</td></tr></tbody></table>',
        ],
    ] as [string, AddonModDataTemplateHtml, string][])('keep %s', (_what, html, expected) => {
        expect(render(html, 'One', 'Two')!.html).toBe(expected);
    });

    it('put components where they belong, if the entry has one', () => {
        const { places, box } = render('<p title="##more##">##more##</p><option>##more##</option>', 'One', 'plain')!;
        expect(places).toHaveLength(1);
        expect(places[0].element.textContent).toBe('more');
        expect(box.querySelectorAll('p')[1].innerHTML).toBe('more');
        expect(box.querySelector('p')!.title).toBe('more');
    });

    it.each(['<p title="[[Name]]>', '<!-- [[Name]] -->'])('are of no use if %s swallows the entries', (html) => {
        expect(render(html)).toBeUndefined();
    });

    it.each([
        ['<a href="[[Name]]">x</a>', 'javascript:attack()'],
        ['<a href="[[Name]]">x</a>', 'java\nscript:attack()'],
        ['<p title="[[Name]]">x</p>', '"><img src=x onerror=attack()>'],
        ['<p style="[[Name]]">x</p>', 'position:fixed;inset:0'],
        ['<p>[[Name]]</p>', '<script>attack()</script><img src=x onerror=attack()>'],
        ['<img src=x onerror="attack()"><script>attack()</script><p onclick="[[Name]]">x</p>', 'attack()'],
        ['<addon-mod-data-action action="delete" onclick="attack()"></addon-mod-data-action>', ''],
        ['<iframe srcdoc="[[Name]]"></iframe><iframe src="[[Name]]"></iframe>', '<script>attack()</script>'],
        ['<svg><a xlink:href="[[Name]]"><text>x</text></a></svg>', 'javascript:attack()'],
    ])('let nothing run: %s with %s', (html, name) => {
        const { box } = render(`${html}[[Name]]`, name)!;
        expect(box.querySelector('script, addon-mod-data-action, [srcdoc]')).toBeNull();
        for (const element of box.querySelectorAll('*')) {
            for (const { name: attribute, value } of element.attributes) {
                expect(attribute).not.toMatch(/^on/);
                expect(attribute === 'title' ? '' : value).not.toMatch(/script:|fixed/i);
            }
        }
    });
});
