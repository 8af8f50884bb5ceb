/*
 * Feeds HTML to `CoreHtmlCleaner` and checks what comes out, as a string from `clean` or as nodes
 * from `cleanToFragment`. Markup that would run, load or leave its place has to vanish while the
 * words around it stay, and harmless content has to come back letter for letter. Some changes are
 * meant only for as long as a text is shown; `restore` takes them back, so those tests go through
 * `clean`, often twice, and then compare with the first HTML. The last table asks the address
 * checks directly, without any HTML.
 */
import { CoreHtmlCleaner } from './cleaner';

/** The text that stands around every attack, and must still be there. */
const around = (html: string) => `<p>before</p>${html}<p>after</p>`;

describe('CoreHtmlCleaner', () => {
    // Each key completes the title of one test. The checks below search for the host
    // `attack.example` and a few telling words, so a new entry has to use the same host, or the
    // search for it passes without proving anything.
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
        // The browser parses the result once more, as it would in the page. A tag left open that
        // swallows what follows shows up here as a missing "after".
        box.innerHTML = clean;

        // The colon counts: a note such as `data-authored-src` may stay, an address that begins
        // with `data:` may not. Handlers are found by the blank before their name, so the word
        // "on" in a text does no harm.
        expect(clean).not.toMatch(/(?:script|data):|<(?:script|style|form|base|meta|link)|\son\w+=|srcdoc|popover/i);
        // The host may not survive anywhere, not even in an attribute that no browser follows,
        // since other code could read a note like `data-original-href` and go there.
        expect(clean).not.toContain('//attack.example');
        expect(box.textContent).toContain('before');
        expect(box.textContent).toContain('after');
    });

    // In the second row the browser reads `\6f` as the letter o, so the property is `position`
    // although a search for that word finds nothing. The last row shows that `absolute` stays,
    // because it is measured from an element around it and not from the window.
    it.each([
        ['position: fixed; inset: 0; color: red', 'color: red'],
        ['p\\6fsition: fixed !important; color: red', 'color: red'],
        ['position: sticky; color: red', 'color: red'],
        ['position: absolute; top: 0px', 'position: absolute; top: 0px'],
    ])('keeps the style "%s" in its place', (style, kept) => {
        const element = CoreHtmlCleaner.cleanToFragment(`<div style="${style}">x</div>`).firstElementChild as HTMLElement;

        expect(element.getAttribute('style')).toContain(kept);
        // Asks the parsed style and not the attribute, because an escaped name would slip past a
        // comparison of letters.
        expect(element.style.position).not.toMatch(/fixed|sticky/);
    });

    // Written just as a browser serialises them, with `controls=""` and `&amp;`, so that the
    // results can be compared as strings. A `data:` address stays in a picture, while links and
    // frames lose theirs in the tests above.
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
        // Gives null for a frame without `sandbox` and an empty string for one that grants
        // nothing. If the cleaner drops the frame itself, this throws and the test fails.
        const rights = (html: string) => CoreHtmlCleaner.cleanToFragment(html).querySelector('iframe')!.getAttribute('sandbox');

        // Each row holds a title, the HTML of the author and what is shown. The link keeps
        // `#location` because `findTextTarget` looks for the name with the prefix as well as
        // without. The relative path of the frame would be looked up at the address of the app, so
        // it waits in a note and `src` is empty.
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
            // Cleaning twice must change nothing more. Otherwise `a` would become `qltext-a` and
            // then `qltext-qltext-a`, and `restore` would take off only one of them.
            expect(CoreHtmlCleaner.clean(cleaned)).toBe(cleaned);
            expect(CoreHtmlCleaner.restore(cleaned)).toBe(html);
        });

        it('lets drawings find their parts, and none of another text', () => {
            // Both drawings call their gradient `a` and differ only in colour. With the same id in
            // one page, the second path would be filled from the first gradient.
            const found = ['red', 'blue'].map((colour) => {
                const drawing =
                    `<svg><linearGradient id="a"><stop stop-color="${colour}"></stop></linearGradient>` +
                    '<path fill="url(#a)" mask="url(\'#a\')"></path></svg>';
                const cleaned = CoreHtmlCleaner.clean(drawing);
                // Comes from a second, separate cleaning. The next check therefore also demands
                // that the same drawing gets the same id every time.
                const { id } = CoreHtmlCleaner.cleanToFragment(drawing).querySelector('linearGradient')!;

                expect(cleaned).toContain(`fill="url(#${id})" mask="url('#${id}')"`);
                expect(CoreHtmlCleaner.clean(cleaned)).toBe(cleaned);
                expect(CoreHtmlCleaner.restore(cleaned)).toBe(drawing);

                return id;
            });
            // Two different ids make a set of two; one id shared by both drawings would leave a
            // set of one.
            expect(new Set(found).size).toBe(2);
        });

        it('keeps frames in their place, whatever they ask for', () => {
            const film =
                '<iframe src="https://film.example/1" allow="camera *; autoplay; fullscreen *; geolocation" allowfullscreen=""></iframe>';
            const frame = CoreHtmlCleaner.cleanToFragment(film).querySelector('iframe')!;

            // Of the four wishes, camera and geolocation go; the other two keep their order and
            // their `*`.
            expect(frame.getAttribute('allow')).toBe('autoplay; fullscreen *');
            expect(frame.getAttribute('sandbox')).toContain('allow-scripts');
            expect(frame.getAttribute('sandbox')).not.toMatch(/top-navigation|modals|pointer-lock/);
            // A frame that brings its own `sandbox` gets no more than it asked for, less what is
            // forbidden: of two rights, one is left.
            expect(rights('<iframe src="https://a.example" sandbox="allow-scripts allow-top-navigation"></iframe>')).toBe(
                'allow-scripts',
            );
            // An empty `sandbox` is the strictest there is. Code that takes the empty string for a
            // missing attribute would hand such a frame the usual rights.
            expect(rights('<iframe src="https://a.example" sandbox></iframe>')).toBe('');
            // The second cleaning meets an `allow` that is already shortened. It must not note
            // that one as the author's, or camera and geolocation would be lost for good.
            expect(CoreHtmlCleaner.restore(CoreHtmlCleaner.clean(CoreHtmlCleaner.clean(film)))).toBe(film);
        });
    });

    it('keeps drawings as they were made', () => {
        // The marker in the middle of a line, the filter with a light and the eight columns are
        // things that `limitDrawings` and `limitStyles` take out. They must still be there after
        // the way through `clean` and `restore`.
        const drawing =
            '<svg id="Layer_1"><defs><clipPath id="a"><rect mask="url(#b)"></rect></clipPath><mask id="b"><rect></rect></mask>' +
            '<marker id="m"><path d="M0 0h9"></path></marker><linearGradient id="g"></linearGradient>' +
            '<filter id="f"><feSpecularLighting><fePointLight x="1"></fePointLight></feSpecularLighting></filter><symbol id="s"><rect></rect></symbol></defs>' +
            '<path id="path-0305e82c" marker-mid="url(#m)" stroke-dasharray="8 4" filter="url(#f)"></path>' +
            '<g clip-path="url(#a)" style="fill: url(&quot;#g&quot;);"><use href="#s" xlink:href="#s"></use></g></svg>' +
            '<p style="clip-path: url(#a); columns: 8;">x</p>';
        const cleaned = CoreHtmlCleaner.cleanToFragment(drawing);
        const references = CoreHtmlCleaner.clean(drawing).match(/(?<=href="#|url\([^#)]*#)[^"&)]+/g)!;

        // Two from `href` and `xlink:href` of the same element, and six from `url(...)`: mask,
        // marker, filter, fill and two clip paths. A lower number means that a reference was
        // dropped, which the next line alone would not notice.
        expect(references).toHaveLength(8);
        references.forEach((id) => expect(cleaned.querySelector(`[id="${id}"]`)).not.toBeNull());
        expect(CoreHtmlCleaner.restore(CoreHtmlCleaner.clean(drawing))).toBe(drawing);
    });

    it('lets drawings repeat nothing from elsewhere, and no link, which would replace the app', () => {
        const foreign = '<svg><use href="https://attack.example/a.svg#a" xlink:href="data:image/svg+xml,x#a"></use></svg>';
        expect(CoreHtmlCleaner.clean(foreign)).toBe('<svg><use></use></svg>');
        // That part may be a link in the text of somebody else.
        const other = CoreHtmlCleaner.clean('<svg><use href="#\nqltext-logo"></use></svg>');
        // Browsers ignore line breaks in an address, so `#\nqltext-logo` leads to `#qltext-logo`.
        // Blanks are taken out before the search to see the address as they do.
        expect(other.replace(/\s/g, '')).not.toContain('"#qltext-logo"');

        // The reference stays within the text here, yet the group that it repeats holds a link. So
        // the whole element has to go, not just its address as above.
        const link = '<svg><g id="a"><a href="https://attack.example"><text>x</text></a></g></svg>';
        expect(CoreHtmlCleaner.clean(`${link}<svg><use href="#a"></use></svg>`)).not.toContain('<use');
    });

    it('shows only the words of a text that has too many tags for any browser', () => {
        const cell = '<td>x</td>';
        expect(CoreHtmlCleaner.clean(cell.repeat(200_000))).not.toContain('<');
        // A sign with a blank after it opens no tag. Counting these 200,000 as tags would cost a
        // plain text its paragraph.
        expect(CoreHtmlCleaner.clean(`<p>${'a < b '.repeat(200_000)}</p>`)).toContain('<p>');
    });

    it('keeps the address of a window that a handler would open', () => {
        const clean = CoreHtmlCleaner.clean(
            `<a href="#" onclick="window.open('https://site.example/a', ''); return false;">x</a>`,
        );

        // The handler is gone, and its address is left as a note for whoever shows the text. A
        // script address, as in the next check, leaves no note either.
        expect(clean).toBe('<a href="#" data-open-window="https://site.example/a">x</a>');
        expect(CoreHtmlCleaner.clean(`<a onclick="window.open('javascript:attack()')">x</a>`)).toBe('<a>x</a>');
    });

    it.each(['2H2 + O2 --> 2H2O', 'if (a[i]>max)', '<!-- x --!>', '</title></script>', '  x  '])(
        'keeps "%s" in what people typed, and in names of pictures',
        (text) => {
            // The text is set as an attribute and read back as HTML, so the browser does the
            // escaping and the test need not.
            const box = document.createElement('div');
            for (const [name, html] of Object.entries({ value: '<input>', alt: '<img src="a.png">', title: '<b>x</b>' })) {
                box.innerHTML = html;
                box.firstElementChild!.setAttribute(name, text);
                // Blanks around a value that somebody typed belong to the answer; around other
                // attributes they are trimmed, so `  x  ` becomes `x` in a title.
                const expected = name === 'value' ? text : text.trim();

                expect(CoreHtmlCleaner.cleanToFragment(box.innerHTML).firstElementChild!.getAttribute(name)).toBe(expected);
                const written = CoreHtmlCleaner.clean(box.innerHTML);
                // The string may be parsed again elsewhere, so signs that could end a comment or
                // an element must not stand in it as they are. The closing tag of the `b` from the
                // table is the one exception.
                expect(written).not.toMatch(/-->|--!>|\]>|<\/(?!b>)/);
                box.innerHTML = written;
                expect(box.firstElementChild!.getAttribute(name)).toBe(expected);
            }
        },
    );

    it('lets nobody bring such signs into formulas by others that stand for them', () => {
        // The same two characters, once as they are and once as references, which the parser turns
        // into them before the cleaner sees the attribute.
        for (const [begin, end] of [
            ['\uFDD0', '\uFDD1'],
            ['&#xFDD0;', '&#xFDD1;'],
        ]) {
            // Were these characters changed into signs, the title would hold the end of a comment,
            // a closing tag and a picture with a handler.
            const attack = `title="--${end}${begin}/title${end}${begin}img src=x onerror=attack()${end}"`;
            const html = `<math ${attack}><mtext><b ${attack}>x</b></mtext></math>`;
            const marks = [...CoreHtmlCleaner.cleanToFragment(html).querySelectorAll('b, math')];

            // Without this, the check below would pass on an empty list if both elements were
            // dropped.
            expect(marks).toHaveLength(2);
            expect(marks.map((mark) => mark.getAttribute('title')).join('')).not.toMatch(/[<>]/);
            // In a string the signs would appear escaped, so the search is for their escaped form.
            expect(CoreHtmlCleaner.clean(html)).not.toMatch(/&lt;|&gt;/);
        }
    });

    it('leaves an empty text of a page that consists of frames', () => {
        // A page of frames has a frameset in place of its body. The caller must still get a
        // fragment, if an empty one, because null would make it throw.
        expect(CoreHtmlCleaner.cleanToFragment('<frameset><frame src="a.html"></frameset>').textContent).toBe('');
    });

    it('keeps only simple marks where the text is not page content', () => {
        const html =
            '<p style="color: red">a <b>b</b> <a href="https://site.example">c</a></p><iframe src="https://x.example"></iframe>';

        // With the default options the colour and the frame would both stay; here they go, and
        // paragraph, bold and link are kept.
        expect(CoreHtmlCleaner.clean(html, { rich: false })).toBe('<p>a <b>b</b> <a href="https://site.example">c</a></p>');
    });

    // The columns are the address, whether a link may lead there, and whether a frame may show it.
    // They differ for `mailto:`, which opens another program but is no page. A path without a
    // scheme takes that of the page, and the blank and line break in the script address must not
    // hide it.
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
