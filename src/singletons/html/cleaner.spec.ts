import { CoreHtmlCleaner } from './cleaner';

/** The text that stands around every attack, and must still be there. */
const around = (html: string) => `<p>before</p>${html}<p>after</p>`;

describe('CoreHtmlCleaner', () => {
    const attacks: Record<string, string> = {
        script: '<script>attack()</script>',
        'script in SVG': '<svg><script>attack()</script><g onload="attack()"></g></svg>',
        'broken script tag': '<scr<script>ipt>attack()</scr</script>ipt>',
        'event handler': '<img src="x" onerror="attack()">',
        'event handler without quotes or spaces': '<svg/onload=attack()>',
        'script address': '<a href="javascript:attack()">text</a>',
        'script address with gaps': '<a href=" java\tscript&#58;attack()">text</a>',
        'script address in SVG': '<svg><a xlink:href="javascript:attack()"><text>x</text></a></svg>',
        'script address in math': '<math><mi xlink:href="javascript:attack()">x</mi></math>',
        'page in a link': '<a href="data:text/html,<script>attack()</script>">text</a>',
        'script in a frame': '<iframe src="javascript:attack()"></iframe>',
        'page in a frame': '<iframe src="data:text/html,<script>attack()</script>"></iframe>',
        'frame with its document in an attribute': '<iframe srcdoc="<script>attack()</script>"></iframe>',
        'script in an object': '<object data="javascript:attack()"></object><embed src="javascript:attack()">',
        'animated address': '<svg><a><animate attributeName="href" values="javascript:attack()"/><text>x</text></a></svg>',
        'markup that changes when it is read twice':
            '<math><mtext><table><mglyph><style><!--</style><img title="--&gt;&lt;img src=1 onerror=attack()&gt;"></style></mglyph></table></mtext></math>',
        'new base for addresses': '<base href="https://attack.example/">',
        'page that moves on': '<meta http-equiv="refresh" content="0;url=https://attack.example/">',
        'style sheet for the whole app': '<style>body { background: url(//attack.example) }</style>',
        'linked style sheet': '<link rel="stylesheet" href="https://attack.example/x.css">',
        'form to somewhere else':
            '<form action="https://attack.example/"><button formaction="https://attack.example/">x</button></form>',
        'frame with the app in it': '<iframe src="/"></iframe><iframe src="assets/data:x"></iframe>',
        'formula that is a link': '<math><mi href="//attack.example">x</mi></math>',
        'note of another address than is shown': '<a href="https://site.example" data-original-href="//attack.example">x</a>',
        'popover over the page': '<div popover id="attack">x</div><button popovertarget="attack">x</button>',
    };

    it.each(Object.entries(attacks))('leaves nothing of an attack by %s, and the text around it', (_name, html) => {
        const clean = CoreHtmlCleaner.clean(around(html));
        const box = document.createElement('div');
        box.innerHTML = clean;

        expect(clean).not.toMatch(/(?:script|data):|<(?:script|style|form|base|meta|link)|\son\w+=|srcdoc|popover/i);
        expect(clean).not.toContain('//attack.example');
        expect(box.textContent).toContain('before');
        expect(box.textContent).toContain('after');
    });

    it.each([
        ['position: fixed; inset: 0; color: red', 'color: red'],
        ['p\\6fsition: fixed !important; color: red', 'color: red'],
        ['position: sticky; color: red', 'color: red'],
        ['position: absolute; top: 0px', 'position: absolute; top: 0px'],
    ])('keeps the style "%s" in its place', (style, kept) => {
        const element = CoreHtmlCleaner.cleanToFragment(`<div style="${style}">x</div>`).firstElementChild as HTMLElement;

        expect(element.getAttribute('style')).toContain(kept);
        expect(element.style.position).not.toMatch(/fixed|sticky/);
    });

    it.each([
        '<a href="https://site.example/a?b=1&amp;c=2" target="_blank" data-open-in="app">x</a>',
        '<a href="mailto:a@b.example">x</a>',
        '<a href="quenlarkapp://link=https://site.example">x</a>',
        '<img src="data:image/png;base64,AAAA" alt="x" width="50%">',
        '<video controls="" poster="p.png"><source src="https://site.example/a.mp4" type="video/mp4"><track src="a.vtt" kind="captions"></video>',
        '<span class="nolink filter_mathjaxloader_equation">\\(x &lt; 1\\)</span>',
        '<math><mfrac><mi>a</mi><mi>b</mi></mfrac></math>',
        '<div class="que" data-region="question"><input type="text" name="q1:1_answer" value="x"><select name="q"><option value="1">a</option></select></div>',
        '<input name="title"><input name="action"><select name="body"></select><a name="links">x</a>',
        '<span lang="en" class="multilang" dir="rtl">x</span>',
        '<table border="1" cellpadding="2"><tbody><tr><td colspan="2" style="background-color: rgb(1, 2, 3);">x</td></tr></tbody></table>',
    ])('keeps %s as it is', (html) => {
        expect(CoreHtmlCleaner.clean(html)).toBe(html);
    });

    // What an editor shows is cleaned too, and goes back to the site.
    describe('for as long as a text is shown', () => {
        const rights = (html: string) => CoreHtmlCleaner.cleanToFragment(html).querySelector('iframe')!.getAttribute('sandbox');

        it.each([
            [
                'gives ids a prefix, with all that refers to them',
                '<h2 id="location">x</h2><label for="a" aria-describedby="location b">x</label><input id="a"><a href="#location">x</a>',
                '<h2 id="qltext-location">x</h2><label for="qltext-a" aria-describedby="qltext-location qltext-b">x</label>' +
                    '<input id="qltext-a"><a href="#location">x</a>',
            ],
            [
                'leaves no object its page, and no picture a name',
                '<object data="https://site.example/a.pdf">x</object><img src="a.png" name="body">',
                '<object data-authored-data="https://site.example/a.pdf">x</object><img src="a.png" data-authored-name="body">',
            ],
            [
                'looks for no path at the app',
                '<iframe src="tides/x.html?a=1" width="5" sandbox="allow-scripts"></iframe>',
                '<iframe src="" width="5" sandbox="allow-scripts" data-authored-src="tides/x.html?a=1"></iframe>',
            ],
        ])('%s', (_what, html, cleaned) => {
            expect(CoreHtmlCleaner.clean(html)).toBe(cleaned);
            expect(CoreHtmlCleaner.clean(cleaned)).toBe(cleaned);
            expect(CoreHtmlCleaner.restore(cleaned)).toBe(html);
        });

        it('lets drawings find their parts, and none of another text', () => {
            const found = ['red', 'blue'].map((colour) => {
                const drawing =
                    `<svg><linearGradient id="a"><stop stop-color="${colour}"></stop></linearGradient>` +
                    '<path fill="url(#a)" mask="url(\'#a\')"></path></svg>';
                const cleaned = CoreHtmlCleaner.clean(drawing);
                const { id } = CoreHtmlCleaner.cleanToFragment(drawing).querySelector('linearGradient')!;

                expect(cleaned).toContain(`fill="url(#${id})" mask="url('#${id}')"`);
                expect(CoreHtmlCleaner.clean(cleaned)).toBe(cleaned);
                expect(CoreHtmlCleaner.restore(cleaned)).toBe(drawing);

                return id;
            });
            expect(new Set(found).size).toBe(2);
        });

        it('keeps frames in their place, whatever they ask for', () => {
            const film =
                '<iframe src="https://film.example/1" allow="camera *; autoplay; fullscreen *; geolocation" allowfullscreen=""></iframe>';
            const frame = CoreHtmlCleaner.cleanToFragment(film).querySelector('iframe')!;

            expect(frame.getAttribute('allow')).toBe('autoplay; fullscreen *');
            expect(frame.getAttribute('sandbox')).toContain('allow-scripts');
            expect(frame.getAttribute('sandbox')).not.toMatch(/top-navigation|modals|pointer-lock/);
            expect(rights('<iframe src="https://a.example" sandbox="allow-scripts allow-top-navigation"></iframe>')).toBe(
                'allow-scripts',
            );
            expect(rights('<iframe src="https://a.example" sandbox></iframe>')).toBe('');
            expect(CoreHtmlCleaner.restore(CoreHtmlCleaner.clean(CoreHtmlCleaner.clean(film)))).toBe(film);
        });
    });

    it('shows only the words of a text that would keep the browser busy', () => {
        const page = '<ul><li><p>a <b>b</b><br>'.repeat(20) + '<table><tr><td><p>c'.repeat(5000);

        const marks = Array.from({ length: 400 }, (_, size) => `<font size="${size}"></i>`).join('');

        for (const tags of ['<div>'.repeat(60_000), '<div></b>'.repeat(60_000), `<p>${marks}</p>${'<p>'.repeat(400)}`]) {
            expect(CoreHtmlCleaner.clean(`${tags}words`).trim()).toBe('words');
        }
        expect(CoreHtmlCleaner.clean(page.replaceAll('<table>', '</table><table>'))).toContain('<td>');

        const lines = '<path d="M0 0h9"/>'.repeat(4000);
        expect(CoreHtmlCleaner.clean(`<svg><title>Map</title>${lines}</svg>`)).toContain('<path');
        for (const opens of ['', '<svg></svg>', '<svg><p>', '<svg><desc><p></desc>']) {
            expect(CoreHtmlCleaner.clean(`${opens}${lines}words`).trim()).toBe('words');
        }

        expect(CoreHtmlCleaner.clean(`${'<!-->'.repeat(60_000)}<p>words</p>`).trim()).toBe('words');

        const picture = '<img src="a.png">';
        expect(CoreHtmlCleaner.clean(`${picture.repeat(15_000)}words`).trim()).toBe('words');
        expect(CoreHtmlCleaner.clean(picture.repeat(2000))).toContain('<img');

        for (const [name, count] of Object.entries({ marquee: 1000, q: 6000, del: 30_000, option: 40_000 })) {
            const piece = `<${name}></${name}>`;
            expect(CoreHtmlCleaner.clean(`${piece.repeat(count)}words`).trim()).toBe('words');
            expect(CoreHtmlCleaner.clean(piece.repeat(count / 10))).toContain(`<${name}>`);
        }
    });

    const layers = (tag: string, reference: string, count = 8) =>
        Array.from(
            { length: count },
            (_, index) => `<${tag} id="m${index}">${`<rect ${reference}="url(#m${index - 1})"/>`.repeat(8)}</${tag}>`,
        ).join('');
    const draw = (parts: string, shape = '', shapes = '<rect/>') => `<svg>${parts}<g ${shape}>${shapes}</g></svg>`;
    const filter = (steps: string, shapes = '<rect/>') => draw(`<filter id="f">${steps}</filter>`, 'filter="url(#f)"', shapes);
    const style = (value: string, content = 'x') => `<div style="${value}">${content}</div>`;
    const lines = 'x<br>'.repeat(500);
    const shadow = 'drop-shadow(0px 0px 9px) ';

    it.each([
        ['masks in masks', draw(layers('mask', 'mask'), 'mask="url(#m7)"'), /<svg/],
        ['patterns in patterns', draw(layers('pattern', 'fill'), 'fill="url( \'#m7\')"'), /<svg/],
        ['paths cut by each other', draw(layers('clipPath', 'clip-path'), 'style="clip-path: url(#m7)"'), /<svg/],
        ['marks at marks', draw(layers('marker', 'marker-end'), 'marker-end="url(#m7)"'), /<svg/],
        ['marks at inner points', draw('<marker id="a"/>', 'marker-mid="url(#a)"', '<path style="marker: url(#a)"/>'), /-mid|r:/],
        [
            'patterns that are like others',
            draw(`${layers('pattern', 'fill')}<pattern id="n" href="#m7"/>`, 'fill="url(#n)"'),
            /<svg/,
        ],
        ['a mask that holds itself', draw('<mask id="a"><rect mask="url(#a)"/></mask>', 'mask="url(#a)"'), /<svg/],
        [
            'a large mask of many',
            draw(`<mask id="a">${'<rect/>'.repeat(2000)}</mask>`, '', '<rect mask="url(#a)"/>'.repeat(2000)),
            /<svg/,
        ],
        [
            'a mask that all inherit',
            draw(layers('mask', 'mask', 3), 'mask="url(#m2)"', '<rect mask="inherit"/>'.repeat(500)),
            /<svg/,
        ],
        [
            'marks that all inherit',
            draw(layers('marker', 'marker-end', 3), 'marker-end="url(#m2)"', '<path/>'.repeat(500)),
            /<svg/,
        ],
        ['layers without end', `<svg>${'<g opacity=".9">'.repeat(100)}<rect/></svg>`, /<svg/],
        ['filters that do more than soften and colour', filter('<feMorphology radius="99"/><feTurbulence/>'), /<fe[MT]/],
        [
            'a filter that begins anew with each step',
            filter('<feMerge result="a"><feMergeNode in="a"/><feMergeNode in="a"/></feMerge>'.repeat(30)),
            /filter/,
        ],
        ['softness everywhere', filter('<feGaussianBlur/>', '<g filter="url(#f)"><rect/></g>'.repeat(200)), /filter/],
        ['filters in a row', style(`filter: ${shadow.repeat(30)}`), /shadow/],
        ['filters with odd names', style(`f\\69lter: ${shadow.repeat(30)}`), /shadow/],
        ['filters in filters', '<div style="filter: blur(9px)">'.repeat(20), /blur/],
        [
            'dashes that nobody could see',
            draw('', 'stroke-dasharray=".0004"', '<path d="M5 5q99 99 290 190"/>'.repeat(9)),
            /dash/,
        ],
        ['dashes of an endless line', draw('', '', '<path style="stroke-dasharray: 2px" d="M0 0Q9 9 9e6 9"/>'), /dash/],
        ['thousands of shadows', style(`box-shadow: ${Array(6000).fill('0 0 9px rgb(1, 2, 3)').join()}`), /shadow/],
        ['shadows of a long text', style(`text-shadow: ${Array(50).fill('0 0 9px red').join()}`, 'Tide '.repeat(500)), /shadow/],
        ['shadows as wide as the page', style('text-shadow: 0 0 500px red', 'Tide '.repeat(500)), /shadow/],
        [
            'shadows that repeat each other',
            style('--a: 0 0 9px red, 0 0 9px red; --b: var(--a), var(--a); text-shadow: var(--b)'),
            /--\w+:/,
        ],
        ['columns without end', style('columns: 9999', lines), /column/],
        ['columns without room', style('column-count: 2; height: 1px', lines), /column/],
        ['columns in columns', style('columns: 2', style('columns: 2', lines)), /column.*column/],
    ])('leaves out %s, and keeps the words', (_name, html, gone) => {
        const text = CoreHtmlCleaner.clean(`${html}words`);

        expect(text).not.toMatch(gone);
        expect(text).toContain('words');
    });

    it('looks into drawings that are written into addresses', () => {
        const wrap = (content: string, start = '') =>
            `${start}<svg xmlns="http://www.w3.org/2000/svg" xmlns:x="http://www.w3.org/1999/xlink">${content}</svg>`;
        const uses = Array.from(
            { length: 8 },
            (_, index) => `<g id="a${index + 1}">${`<use x:href="#a${index}"/>`.repeat(8)}</g>`,
        );
        const bad = wrap(`<rect id="a0"/>${uses.join('')}`);
        const classes = Array.from({ length: 8 }, (_, index) => `.m${index} { mask: url(#m${index}) }`).join('');
        const masks = layers('mask', 'class').replace(/"url\(#m(-?\d)\)"/g, '"m$1"');
        const formula = wrap(`<defs><path id="x" d="M0 0h9"/></defs>${'<use x:href="#x"/>'.repeat(500)}`);
        const escape = (drawing: string) => `data:image/svg+xml,${encodeURIComponent(drawing)}`;
        const encode = (drawing: string) => `data:image/svg+xml;charset=utf-8;base64,${btoa(drawing)}`;
        const write = (address: string) => `<img src="${address}">`;
        /** The drawing that people see. */
        const show = (address: string) =>
            decodeURIComponent(CoreHtmlCleaner.cleanToFragment(write(address)).querySelector('img')!.getAttribute('src') ?? '');

        for (const pack of [escape, encode]) {
            expect(show(pack(formula))).toContain('data:');
            expect(show(pack(bad))).toBe('');
            expect(show(pack(wrap(`<image href="${pack(bad)}"/>`)))).toMatch(/<image ?\/?>/);
            for (const rules of [classes, `@media all { ${classes} }`, classes.replaceAll('.m', ':root .m')]) {
                expect(show(pack(wrap(`<style>${rules}</style>${masks}<rect class="m7"/>`)))).toBe('');
            }
            expect(show(pack(wrap(`<style>.a { mask: url(#a) }</style><mask id="a"><rect/></mask><g class="a"/>`)))).toContain(
                'data:',
            );
            expect(show(pack(wrap(`<g filter="blur(9px)">`.repeat(20) + '</g>'.repeat(20))))).toMatch(/<svg[^>]*>(<g>){19}<g\/>/);
            expect(show(pack(wrap('&a;', '<!DOCTYPE svg [<!ENTITY a "<rect/>">]>')))).toBe('');
            expect(CoreHtmlCleaner.clean(`<p style="background: url('${pack(bad)}')">x</p>`)).not.toContain('data:');
            expect(CoreHtmlCleaner.clean(`<img srcset="${pack(bad)} 1x">`)).not.toContain('data:');
            // Who corrects a word of the text takes nothing away from others.
            expect(CoreHtmlCleaner.restore(CoreHtmlCleaner.clean(write(pack(bad))))).toBe(write(pack(bad)));
        }
        expect(show(escape(bad).replace('data:', 'DA\tTA:'))).toBe('');
    });

    it('keeps what authors use of all this', () => {
        const drawing =
            '<svg id="Layer_1"><defs><clipPath id="c"><path d="M0 0h9"></path></clipPath><linearGradient id="g"><stop></stop></linearGradient>' +
            '<linearGradient id="h" href="#g"></linearGradient><mask id="m"><rect fill="url(#h)"></rect></mask>' +
            '<filter id="f"><feOffset in="SourceAlpha"></feOffset><feGaussianBlur></feGaussianBlur><feBlend in="SourceGraphic" in2="x"></feBlend></filter>' +
            `</defs><g clip-path="url(#c)"><g filter="url(#f)" mask="url(#m)">${'<path fill="url(#g)"></path>'.repeat(1000)}</g></g></svg>`;
        const card =
            '<div style="box-shadow: rgb(1, 2, 3) 0px 1px 2px, rgb(1, 2, 3) 0px 2px 4px; filter: grayscale(1) blur(1px);">x</div>';
        const list = `<ul style="columns: 2; text-shadow: 0px 0px 1px red;">${'<li>x</li>'.repeat(100)}</ul>`;
        const html = drawing + card.repeat(100) + list;

        expect(CoreHtmlCleaner.restore(CoreHtmlCleaner.clean(html))).toBe(html);
    });

    it.each([
        ['a comment', '<div><!--</div>-->'],
        ['an attribute', '<div title="></div>">'],
        ['a field', '<div><textarea></div></textarea>'],
        ['a table', '<div><table></div></table>'],
        ['a list', '<div><select></div></select>'],
        ['a block', '<span><div></span></div>'],
        ['what looks like a comment', '<div><!x </div>'],
        ['a part of a drawing', '<svg><g></svg><svg><g><![CDATA[</g>]]>'],
        ['what is hidden in a drawing only', '<svg><style><p><![CDATA[><div></style></div>]]>'],
    ])('is not deceived by ends in %s, which end nothing', (_name, piece) => {
        expect(CoreHtmlCleaner.clean(`${piece.repeat(8000)}Tide`)).not.toContain('<');
    });

    it('counts marks that end in comments only', () => {
        const html = Array.from({ length: 600 }, (_, index) => `<b a=${index}><!--</b>--><p>Tide`).join('');
        expect(CoreHtmlCleaner.clean(html)).not.toContain('<');
    });

    it('leaves long texts as they are, however carelessly they are written', () => {
        const piece =
            '<!-- <div><b> --><p>High <b>and <i>low</b></i> tide<p title="a > b">Table<table><tr><td>1<td><div>2</table>' +
            '<ul><li>Ebb<li>Flood <a href="https://a.b/?c=1&d">more</a></ul><img src="https://a.b/c.png" alt=""><br/></p>';
        expect(CoreHtmlCleaner.clean(piece.repeat(500)).match(/<li>/g)).toHaveLength(1000);
    });

    it.each([
        '<style><!-- p.Text > b { margin: 0 } --></style>',
        '<script>//<![CDATA[\nif (a > b) { show("<b>"); }\n//]]></script>',
        '<svg><style>/* <![CDATA[ */ g > path { fill: red } /* ]]> */</style></svg>',
    ])('takes %s beside a formula for harmless', (hidden) => {
        const html = `<math><mi>x</mi></math>${hidden}${'<p>High <b>tide</b></p>'.repeat(100)}`;
        expect(CoreHtmlCleaner.clean(html).match(/<p>/g)).toHaveLength(100);
    });

    it('keeps the address of a window that a handler would open', () => {
        const clean = CoreHtmlCleaner.clean(
            `<a href="#" onclick="window.open('https://site.example/a', ''); return false;">x</a>`,
        );

        expect(clean).toBe('<a href="#" data-open-window="https://site.example/a">x</a>');
        expect(CoreHtmlCleaner.clean(`<a onclick="window.open('javascript:attack()')">x</a>`)).toBe('<a>x</a>');
    });

    it.each(['2H2 + O2 --> 2H2O', 'if (a[i]>max)', '<!-- x --!>', '</title></script>', '  x  '])(
        'keeps "%s" in what people typed, and in names of pictures',
        (text) => {
            const box = document.createElement('div');
            for (const [name, html] of Object.entries({ value: '<input>', alt: '<img src="a.png">', title: '<b>x</b>' })) {
                box.innerHTML = html;
                box.firstElementChild!.setAttribute(name, text);
                const expected = name === 'value' ? text : text.trim();

                expect(CoreHtmlCleaner.cleanToFragment(box.innerHTML).firstElementChild!.getAttribute(name)).toBe(expected);
                const written = CoreHtmlCleaner.clean(box.innerHTML);
                expect(written).not.toMatch(/-->|--!>|\]>|<\/(?!b>)/);
                box.innerHTML = written;
                expect(box.firstElementChild!.getAttribute(name)).toBe(expected);
            }
        },
    );

    it('lets nobody bring such signs into formulas by others that stand for them', () => {
        for (const [begin, end] of [
            ['\uFDD0', '\uFDD1'],
            ['&#xFDD0;', '&#xFDD1;'],
        ]) {
            const attack = `title="--${end}${begin}/title${end}${begin}img src=x onerror=attack()${end}"`;
            const html = `<math ${attack}><mtext><b ${attack}>x</b></mtext></math>`;
            const marks = [...CoreHtmlCleaner.cleanToFragment(html).querySelectorAll('b, math')];

            expect(marks).toHaveLength(2);
            expect(marks.map((mark) => mark.getAttribute('title')).join('')).not.toMatch(/[<>]/);
            expect(CoreHtmlCleaner.clean(html)).not.toMatch(/&lt;|&gt;/);
        }
    });

    it('leaves an empty text of a page that consists of frames', () => {
        expect(CoreHtmlCleaner.cleanToFragment('<frameset><frame src="a.html"></frameset>').textContent).toBe('');
    });

    it('keeps only simple marks where the text is not page content', () => {
        const html =
            '<p style="color: red">a <b>b</b> <a href="https://site.example">c</a></p><iframe src="https://x.example"></iframe>';

        expect(CoreHtmlCleaner.clean(html, { rich: false })).toBe('<p>a <b>b</b> <a href="https://site.example">c</a></p>');
    });

    it.each([
        ['https://site.example', true, true],
        ['/stored/a/index.html', true, true],
        ['file:///data/a.html', true, true],
        ['mailto:a@b.example', true, false],
        [' java\nscript:attack()', false, false],
        ['data:text/html,x', false, false],
        ['blob:https://site.example/1', false, false],
    ])('tells whether %s may be followed and framed', (url, link, frame) => {
        expect(CoreHtmlCleaner.isSafeLink(url)).toBe(link);
        expect(CoreHtmlCleaner.isSafeFrameUrl(url)).toBe(frame);
    });
});
