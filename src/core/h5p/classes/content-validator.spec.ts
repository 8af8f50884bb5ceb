import { TestBed } from '@angular/core/testing';

import { CoreTextUtilsProvider } from '@providers/utils/text';
import { provideTesting } from '@testing/providers';

import { CoreH5PContentValidator } from './content-validator';
import { CoreH5PDependencyTree } from './dependencies';
import { CoreH5PLibraryData, libraryFromString, libraryToString } from './libraries';
import { filterMarkup } from './markup-filter';
import { moveReferences } from './played-content';
import { CoreH5PSemanticsField } from './semantics';

const library = (name: string, more: Partial<CoreH5PLibraryData> = {}): [string, CoreH5PLibraryData] => {
    const data = { ...libraryFromString(name)!, title: name, patchVersion: 0, semantics: [], ...more };

    return [libraryToString(data, true), data];
};
const needs = (...names: string[]) => names.map((name) => libraryFromString(name)!);

describe('The parameters of interactive content', () => {
    beforeEach(() => {
        TestBed.configureTestingModule({ providers: [provideTesting()] });
        TestBed.inject(CoreTextUtilsProvider);
    });

    const validator = () => new CoreH5PContentValidator(new CoreH5PDependencyTree(new Map()));
    const texts: CoreH5PSemanticsField = { type: 'list', max: 3, field: { type: 'text' } };
    const options = [{ value: 'a' }, { value: 'b' }];
    const group: CoreH5PSemanticsField = {
        type: 'group',
        fields: [
            { name: 'text', type: 'text' },
            { name: 'list', ...texts },
        ],
    };

    it.each<[unknown, CoreH5PSemanticsField, unknown]>([
        [7, { type: 'number', min: 2, step: 2 }, 6],
        [-3, { type: 'number', step: 2 }, -2],
        // Neither can be written as a sum of powers of two.
        [0.3, { type: 'number', step: 0.1 }, 0.3],
        [0.7, { type: 'number', step: 0.1 }, 0.7],
        [3.14159, { type: 'number', decimals: 2 }, '3.14'],
        ['12px', { type: 'number' }, 0],
        ['c', { type: 'select', options }, 'a'],
        ['c', { type: 'select', options, optional: true }, 'c'],
        [['a', 'c'], { type: 'select', options, multiple: true }, ['a']],
        ['<b>&amp;&', { type: 'text' }, '&lt;b&gt;&amp;&amp;'],
        ['a&b&c', { type: 'text', maxLength: 5 }, 'a&amp;b&amp;c'],
        ['<p>one</p>', { type: 'text', tags: [], maxLength: 8 }, '<p>one'],
        [['1', '2', '3', '4'], texts, ['1', '2', '3']],
        [[], texts, null],
        ['a<b', { type: 'group', fields: [{ name: 'only', type: 'text' }] }, 'a&lt;b'],
        [{ text: 'x', list: [], unknown: 1 }, group, { text: 'x' }],
        [
            { path: '../../content/12/images/a.png#tmp', mime: 'image/png', evil: 1 },
            { type: 'image' },
            { path: 'images/a.png', mime: 'image/png' },
        ],
    ])('%j become what the field %j describes', (value, field, expected) => {
        expect(validator().validate(value, field)).toEqual(expected);
    });

    it('name the libraries that are needed, each after those that it needs itself', () => {
        const semantics: CoreH5PSemanticsField[] = [
            { name: 'part', type: 'library' },
            { name: 'other', type: 'text' },
        ];
        const libraries = new Map([
            library('A 1.0', { semantics, preloadedDependencies: needs('D 1.0') }),
            library('B 1.0', { preloadedDependencies: needs('C 1.0'), dynamicDependencies: needs('E 1.2') }),
            library('C 1.0', { preloadedDependencies: needs('B 1.0') }),
            // Packages come without what only editors need.
            library('D 1.0', { editorDependencies: needs('Editor 1.0') }),
            library('E 1.2'),
        ]);
        const tree = new CoreH5PDependencyTree(libraries);
        const part = { library: 'B 1.0', params: {}, subContentId: 'not one' };
        const value = { library: 'A 1.0', params: { part } };
        new CoreH5PContentValidator(tree).validateLibrary(value);

        expect(tree.getAll().map(({ type, library: { machineName } }) => `${type} ${machineName}`)).toEqual([
            'dynamic E',
            'preloaded C',
            'preloaded B',
            'preloaded D',
            'preloaded A',
        ]);
        expect(value.params.part).toEqual({ library: 'B 1.0', params: {} });
        expect(() => new CoreH5PContentValidator(tree).validateLibrary({ library: 'F 1.0', params: {} })).toThrow('F 1.0');
    });

    it('take the version of a library that is there, and do without one that is not', () => {
        const semantics: CoreH5PSemanticsField[] = [{ name: 'parts', type: 'list', field: { type: 'library' } }];
        const libraries = new Map([
            library('A 1.0', { semantics, preloadedDependencies: needs('B 1.9', 'C 1.0', 'Gone 1.0') }),
            library('B 1.9', { preloadedDependencies: needs('C 1.1') }),
            library('B 1.10'),
            library('C 1.0'),
        ]);
        const tree = new CoreH5PDependencyTree(libraries);
        const parts = ['B 1.2', 'Gone 1.0', 'C 1.0'].map((name) => ({ library: name, params: {} }));
        const value = { library: 'A 1.0', params: { parts } };
        new CoreH5PContentValidator(tree).validateLibrary(value);

        expect(value.params.parts.map((part) => part.library)).toEqual(['B 1.10', 'C 1.0']);
        expect(tree.getAll().map((entry) => libraryToString(entry.library))).toEqual(['B 1.10', 'C 1.0', 'A 1.0']);
    });

    it.each([
        ['<p>1 < 2 > 0</p> <', '<p>1 &lt; 2 &gt; 0</p> &lt;'],
        ['<script>alert(1)</script><!-- x -->', 'alert(1)'],
        ['<b onclick="x()" class="y" STYLE="color: red">z</b>', '<b class="y">z</b>'],
        ['<span style="text-align: center;">a</span>', '<span style="text-align: center;">a</span>'],
        [`<span style='text-align: center'>a</span>`, '<span>a</span>'],
        ['<a href="javascript:x()">a</a>', '<a href="x()">a</a>'],
        ['<a href="&#106;avascript:data:text/html,x">a</a>', '<a href="text/html,x">a</a>'],
        ['<a href="MAILTO:a@b.c" title="a &amp; b">a</a >', '<a href="MAILTO:a@b.c" title="a &amp; b">a</a>'],
        ['<a href="x/y:z" a="1"b="2">', '<a href="x/y:z">'],
        ['<br/><img src="a.png" />', '<br /><img src="a.png" />'],
        ['&eacute; &#233; &#xE9; &#xE; & &{x};y', '&eacute; &#233; &#xE9; &amp;#xE; &amp; y'],
    ])('keep of %j what may be used', (text, expected) => {
        expect(filterMarkup(text, ['p', 'a', 'b', 'img', 'br', 'span'], [/^text-align: *center;?$/i])).toBe(expected);
    });
});

it('Style sheets find their pictures from the folder that holds all', () => {
    const css = `a { b: url(x.png) url('../f/y.woff?v=1') url("../../z.png") url(data:x) url(/r.png) url(https://a.b/c) }`;
    expect(moveReferences(css, 'libraries/A-1.0/styles/a.css')).toBe(
        `a { b: url("libraries/A-1.0/styles/x.png") url("libraries/A-1.0/f/y.woff?v=1") url("libraries/z.png") url(data:x) url(/r.png) url(https://a.b/c) }`,
    );
});
