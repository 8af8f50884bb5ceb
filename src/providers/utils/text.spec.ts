import { TestBed } from '@angular/core/testing';

import { CoreLangProvider } from '@providers/lang';
import { provideTesting } from '@testing/providers';
import { useTexts } from '@testing/texts';

import { CoreTextUtilsProvider } from './text';
import { unserialize } from './unserialize';
import { CoreTextUtilsProviderForScripts } from './text-for-scripts';

describe('CoreTextUtilsProvider', () => {
    let utils: CoreTextUtilsProvider;
    let language: string;

    beforeEach(() => {
        language = 'en';
        TestBed.configureTestingModule({
            providers: [
                provideTesting(),
                { provide: CoreLangProvider, useValue: { getCurrentLanguage: () => Promise.resolve(language) } },
            ],
        });
        useTexts();
        utils = TestBed.inject(CoreTextUtilsProvider);
    });

    it.each([
        [1023, undefined, '1023 bytes'],
        [1024, undefined, '1 KB'],
        [1536, undefined, '1.5 KB'],
        [1029.12, undefined, '1.01 KB'],
        [1152, undefined, '1.13 KB'],
        [1536, 0, '2 KB'],
        [1152, -1, '1.13 KB'],
        [1024 * 1024 - 1, undefined, '1024 KB'],
        [2 * 1024 ** 5, undefined, '2048 TB'],
        [-1, undefined, 'n/a'],
        [null, undefined, 'n/a'],
    ])('writes %s bytes with precision %s as %s', (bytes, precision, text) => {
        expect(utils.bytesToSize(bytes, precision)).toBe(text);
    });

    it('writes sizes with the decimal separator of the language', () => {
        useTexts({ 'core.decsep': ',' });
        expect(utils.bytesToSize(1536)).toBe('1,5 KB');
    });

    it.each([
        ['<p>one</p><p>two</p>', 2],
        ['one<b>two</b>', 1],
        ['<p></p>', 0],
        ['snake_case word', 3],
        ['<details>a</details>b', 2],
        ['a<SCRIPT>\nvar x = 1;\n</script>&nbsp;b', 2],
        ['Üben 四十 слово', 3],
        [undefined, 0],
    ])('counts the words of %j', (text, words) => {
        expect(utils.countWords(text)).toBe(words);
    });

    it('escapes and decodes', () => {
        expect(utils.escapeHTML(`&amp; & <a href='x' title="y">`)).toBe(
            '&amp;amp; &amp; &lt;a href=&#039;x&#039; title=&quot;y&quot;&gt;',
        );
        expect(utils.escapeHTML('&amp; & <', false)).toBe('&amp; &amp; &lt;');
        expect([undefined, null, NaN, 5].map((value) => utils.escapeHTML(value))).toEqual(['', '', '', '5']);
        expect(utils.decodeHTML('&amp;quot;&nbsp;')).toBe('" ');
        expect(utils.decodeHTMLEntities('<b>&eacute;&#8364;</b> &lt;i&gt;')).toBe('<b>é€</b> <i>');
        expect([utils.decodeURIComponent('100%'), utils.decodeURI('%'), utils.decodeURIComponent('%C3%A9')]).toEqual([
            '100%',
            '%',
            'é',
        ]);
    });

    it('takes tags away and tells whether anything is left', () => {
        expect(utils.cleanTags('a<b>c</b>&amp;\nd')).toBe('ac&<br>d');
        expect(utils.cleanTags('a\r\nb', true)).toBe('a b');
        expect(utils.cleanTags(5)).toBe(5);
        const name = '<span lang="en" class="multilang">Sea &amp; Shore</span><span lang="de" class="multilang">See</span>';
        expect([utils.readName(name), utils.readName('a < b &#38; c'), utils.readName(null)]).toEqual([
            'Sea & Shore',
            'a < b & c',
            '',
        ]);
        expect(utils.toLine('Hello<div>how are <b>you</b></div>')).toBe('Hello how are you');
        expect(utils.toLine('<p>First.</p><ul><li>a</li><li>b</li></ul>1 <b>&lt;</b>2<br>\n3')).toBe('First. a b 1 <2 3');
        expect(['', '<p>&nbsp;</p>', '<p><img src="x"></p>', '<p>a</p>'].map((html) => utils.htmlIsBlank(html))).toEqual([
            true,
            true,
            false,
            false,
        ]);
    });

    it('parses HTML without loading or running any of it', () => {
        const element = utils.convertToElement('<tr><td>a<img src="x" onerror="window.hacked = true"></td></tr>');

        expect(element.querySelector('td')?.textContent).toBe('a');
        expect(element.ownerDocument).not.toBe(document);
    });

    it('makes HTML of plain lines', () => {
        expect(['a\nb', '<p>x</p>', '<b>x</b>\n', '1 < 2\n'].map((text) => utils.formatHtmlLines(text))).toEqual([
            '<p>a<br>b</p>',
            '<p>x</p>',
            '<p><b>x</b>\n</p>',
            '<p>1 < 2<br></p>',
        ]);
    });

    it.each([
        ['hello world again', 10, 'hello&hellip;'],
        ['hello world again', 12, 'hello world&hellip;'],
        ['abcdefgh', 4, 'abcd&hellip;'],
        [' abcdef', 4, ' abc&hellip;'],
        ['abc😀d', 4, 'abc&hellip;'],
        ['abc', 3, 'abc'],
    ])('shortens %j to %i', (text, length, shortened) => {
        expect(TestBed.inject(CoreTextUtilsProviderForScripts).shortenText(text, length)).toBe(shortened);
        expect(utils.shortenPlainText(text, length)).toBe(shortened.replace('&hellip;', '…'));
    });

    it('marks found text only where people read it', () => {
        expect(utils.highlightText('<a title="Tom">tom &amp; jerry</a>', 'Tom')).toBe(
            '<a title="Tom"><mark class="matchtext">tom</mark> &amp; jerry</a>',
        );
        expect(utils.highlightText('tom &amp; jerry', 'amp')).toBe('tom &amp; jerry');
        expect(utils.highlightText('tom &amp; jerry $', 'm & j')).toBe('to<mark class="matchtext">m &amp; j</mark>erry $');
    });

    it('joins paths and makes names of files that stay in their folder', () => {
        expect(
            [
                ['a/', '/b'],
                ['a', 'b'],
                ['a/', 'b'],
                ['', 'b'],
                ['a', undefined],
            ].map(([left, right]) => utils.concatenatePaths(left, right)),
        ).toEqual(['a/b', 'a/b', 'a/b', 'b', 'a']);
        expect(
            ['../../x?y#z.txt', '..', 'a\\b', 'Übung (1).pdf'].map((name) => utils.removeSpecialCharactersForFiles(name)),
        ).toEqual(['.._.._x_y_z.txt', '_', 'a_b', 'Übung (1).pdf']);
    });

    it('finds and joins the messages of errors', () => {
        expect(
            ['a', { message: 'b' }, new Error('c'), { error: { x: 1 }, body: 'd' }, null, {}].map((error) =>
                utils.getErrorMessageFromError(error),
            ),
        ).toEqual(['a', 'b', 'c', 'd', '', '']);
        expect(utils.buildSeveralParagraphsMessage(['a', null, { message: 'b' }, '', 'c'])).toBe('a<br><br>b<br><br>c');
        expect([utils.buildSeveralParagraphsMessage([]), utils.buildSeveralParagraphsMessage(['a'])]).toEqual(['', 'a']);

        const error = { content: 'x', body: 'y' };
        expect(utils.addTextToError(error, '!')).toBe(error);
        expect(error).toEqual({ content: 'x!', body: 'y' });
        expect([utils.addTextToError('x', '!'), utils.addTextToError(undefined, '!')]).toEqual(['x!', undefined]);
    });

    it('reads JSON, or gives the default and tells', () => {
        const log = vi.fn();

        expect(utils.parseJSON('{"a":1}', {}, log)).toEqual({ a: 1 });
        expect(log).not.toHaveBeenCalled();
        expect(utils.parseJSON('{', null, log)).toBeNull();
        expect(utils.parseJSON(null, [], log)).toEqual([]);
        expect(log).toHaveBeenCalledTimes(2);
    });

    describe('texts of sites', () => {
        const site = 'https://s.org/x';
        const both = '<span lang="en" class="multilang">One</span><span lang="es" class="multilang">Uno</span>!';

        it.each([
            ['es', both, 'Uno!'],
            ['fr', both, 'One!'],
            ['es-mx', both, 'Uno!'],
            ['es-mx', '<span lang="es">Uno</span><span lang="es_mx">Un</span>', 'Un'],
            ['es', '<span lang="en">a\nb</span><span lang="es"></span>', ''],
            ['es', '<span class="x">a</span>', '<span class="x">a</span>'],
            ['es', undefined, ''],
        ])('keeps the language %s of %j', async (code, text, expected) => {
            language = code;

            await expect(utils.treatMultilangTags(text)).resolves.toBe(expected);
        });

        it('shows stored files in place of drafts and puts the drafts back', () => {
            const draft = `${site}/draftfile.php/5/user/draft/77/My%20%C3%BCbung.png`;
            const other = `${site}/draftfile.php/5/user/draft/77/other.png`;
            const url = `${site}/pluginfile.php/9/question/answer/1/a.png`;
            const files = [{ filename: 'My übung.png', fileurl: url }];
            const text = `<img src="${draft}"><a href='${draft}?forcedownload=1'>x</a><img src="${other}">`;

            const treated = utils.replaceDraftfileUrls(site, text, files);

            expect(treated.text).toBe(`<img src="${url}"><a href='${url}'>x</a><img src="${other}">`);
            expect(treated.replaceMap).toEqual({ [draft]: url, [`${draft}?forcedownload=1`]: url });
            expect(utils.restoreDraftfileUrls(site, `<img src="${url}"> ${url}.bak`, text, files)).toBe(
                `<img src="${draft}"> ${url}.bak`,
            );
            expect(utils.replaceDraftfileUrls(site, 'none', files)).toEqual({ text: 'none' });
        });

        it('swaps placeholders and addresses of embedded files, also when the first one lies in a folder', () => {
            const files = [
                { filename: 'a.png', filepath: '/sub/', fileurl: `${site}/pluginfile.php/1/mod_x/y/2/sub/a.png` },
                { filename: 'b.png', filepath: '/', fileurl: `${site}/pluginfile.php/1/mod_x/y/2/b.png` },
            ];
            const stored = '<img src="@@PLUGINFILE@@/sub/a.png"><img src="@@PLUGINFILE@@/b.png">';
            const shown = utils.replacePluginfileUrls(stored, files);

            expect(shown).toBe(`<img src="${files[0].fileurl}"><img src="${files[1].fileurl}">`);
            expect(utils.restorePluginfileUrls(shown, files)).toBe(stored);
            expect(utils.replacePluginfileUrls(stored, [])).toBe(stored);
            expect(
                TestBed.inject(CoreTextUtilsProviderForScripts).getTextPluginfileUrl([
                    { url: 'https://s/p.php?file=%2Fa%2Fb.png' },
                ]),
            ).toBe('https://s/p.php?file=%2Fa');
        });

        it('knows old names of features, and characters that sites cannot store', () => {
            expect(utils.treatDisabledFeatures('_bvaModQuiz,$bvSideMenuDelegate')).toBe('_AddonModQuiz,CoreMainMenuDelegate');
            expect(utils.treatDisabledFeatures(undefined)).toBe('');
            expect([{ a: [{ b: 'x😀' }], c: null }, { a: ['é四'] }].map((data) => utils.hasUnicodeData(data))).toEqual([
                true,
                false,
            ]);
            expect(utils.stripUnicode('a😀b')).toBe('ab');
        });
    });

    describe('unserialize', () => {
        it.each([
            ['a:2:{i:0;s:1:"x";i:1;s:1:"y";}', ['x', 'y']],
            ['a:2:{i:1;s:1:"x";i:2;s:1:"y";}', { 1: 'x', 2: 'y' }],
            ['a:2:{s:1:"0";s:1:"x";s:1:"1";s:1:"y";}', { 0: 'x', 1: 'y' }],
            ['a:1:{s:10:"printintro";i:1;}', { printintro: 1 }],
            ['a:2:{s:1:"a";a:1:{i:0;N;}s:1:"b";d:0.5;}', { a: [null], b: 0.5 }],
            ['a:0:{}', []],
            ['s:2:"ü";', 'ü'],
            ['S:3:"四";', '四'],
            ['s:5:"😀a";', '😀a'],
            ['b:0;', false],
            ['b:2;', true],
            ['i:-7;', -7],
            ['i:1;i:2;', 1],
        ])('reads %s', (text, value) => {
            const report = vi.fn();

            expect(unserialize(text, report)).toEqual(value);
            expect(report).not.toHaveBeenCalled();
        });

        it.each([
            ['O:1:"x":0:{}', undefined, 'SyntaxErrorUnknown / Unhandled data type(s): o'],
            ['', undefined, 'SyntaxErrorUnknown / Unhandled data type(s): '],
            ['s:10:"abc', 'abc', 'SyntaxErrorString length mismatch'],
            ['i:5', 5, 'ErrorInvalid'],
            ['a:999999999:{i:0;i:1;', [1], undefined],
        ])('reads what it can of %s', (text, value, problem) => {
            const report = vi.fn();

            expect(unserialize(text, report)).toEqual(value);
            expect(report.mock.calls[0]?.[0]).toBe(problem);
        });
    });
});
