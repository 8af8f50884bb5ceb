import { TestBed } from '@angular/core/testing';

import { CoreConfigConstants } from '@configconstants';
import { CoreLangProvider } from '@providers/lang';
import { provideTesting } from '@testing/providers';

import { CoreUrlUtilsProvider } from './url';

describe('CoreUrlUtilsProvider', () => {
    let utils: CoreUrlUtilsProvider;
    const getCurrentLanguage = vi.fn<() => Promise<string>>();

    beforeEach(() => {
        getCurrentLanguage.mockResolvedValue('es');
        TestBed.configureTestingModule({
            providers: [provideTesting(), { provide: CoreLangProvider, useValue: { getCurrentLanguage } }],
        });
        utils = TestBed.inject(CoreUrlUtilsProvider);
    });

    describe('files of a site', () => {
        const site = 'https://s.org/x';
        const path = '7/mod_page/content/3/a.png';

        it.each([
            [
                'the access key in the path',
                `${site}/pluginfile.php/${path}`,
                'KEY',
                `${site}/tokenpluginfile.php/KEY/${path}?offline=1`,
            ],
            [
                'the access key, from the form of the web service',
                `${site}/webservice/pluginfile.php/${path}?forcedownload=1&amp;x=2`,
                'KEY',
                `${site}/tokenpluginfile.php/KEY/${path}?forcedownload=1&x=2&offline=1`,
            ],
            ['the token', `${site}/pluginfile.php/${path}`, '', `${site}/webservice/pluginfile.php/${path}?token=T&offline=1`],
            [
                'the token before a fragment',
                `${site}/pluginfile.php/${path}#page=2`,
                '',
                `${site}/webservice/pluginfile.php/${path}?token=T&offline=1#page=2`,
            ],
            [
                'the token when the file is a parameter',
                `${site}/pluginfile.php?file=/${path}`,
                'KEY',
                `${site}/webservice/pluginfile.php?file=/${path}&token=T&offline=1`,
            ],
            [
                'the token from a plug-in',
                `${site}/mod/certificate/pluginfile.php/${path}`,
                'KEY',
                `${site}/mod/certificate/pluginfile.php/${path}?token=T&offline=1`,
            ],
            ['what it has', `${site}/pluginfile.php/${path}?token=OLD`, '', `${site}/pluginfile.php/${path}?token=OLD`],
            [
                'the access key at the site’s own address, for a link from before the site was encrypted',
                `http://www.s.org/x/pluginfile.php/${path}#page=2`,
                'KEY',
                `${site}/tokenpluginfile.php/KEY/${path}?offline=1#page=2`,
            ],
            [
                'the token there',
                `http://s.org/x/pluginfile.php/${path}?x=1`,
                '',
                `${site}/webservice/pluginfile.php/${path}?x=1&token=T&offline=1`,
            ],
            [
                'nothing for another site',
                `https://s.org/xy/pluginfile.php/${path}`,
                'KEY',
                `https://s.org/xy/pluginfile.php/${path}`,
            ],
            ['nothing for a page', `${site}/course/view.php`, 'KEY', `${site}/course/view.php`],
            ['nothing for nothing', undefined, 'KEY', ''],
        ])('fetches with %s', (_how, url, accessKey, fixed) => {
            expect(utils.fixPluginfileURL(url, 'T', site, accessKey)).toBe(fixed);
        });

        const ways = [
            '/pluginfile.php/../../elsewhere.png',
            '/pluginfile.php/..\\..\\elsewhere.png',
            '/pluginfile.php/%2E%2e/%2e./elsewhere.png',
            '/pluginfile.php/..%2F..%2Felsewhere.png',
            '/pluginfile.php/..%5C..%5Celsewhere.png',
            '/pluginfile.php/.\t./.\n./elsewhere.png',
            '/redirect.php/pluginfile.php/elsewhere.png',
            '/webservice/pluginfile.php/../rest/server.php?x=/pluginfile.php/1',
            '/~mallory/pluginfile.php/cat.png',
            '/~mallory/mod/page/pluginfile.php/cat.png',
            '/mod/~mallory/pluginfile.php/cat.png',
            '//~mallory/pluginfile.php/cat.png',
        ];
        it.each([
            ...ways.flatMap((way) => [site + way, `http://www.s.org/x${way}`]),
            'https://s.org:8443/x/pluginfile.php/cat.png',
            'https://s.org@mallory.org/x/pluginfile.php/cat.png',
            'http://www.s.org.mallory.org/x/pluginfile.php/cat.png',
            'http://www.s.org/x/../xy/pluginfile.php/cat.png',
        ])('hands no key to %s, which leads elsewhere', (url) => {
            expect(utils.fixPluginfileURL(url, 'T', site)).toBe(url);
            expect(utils.fixPluginfileURL(url, 'T', site, 'KEY')).toBe(url);
        });

        it('opens without the token in a browser', () => {
            const url = `${site}/webservice/pluginfile.php/${path}`;

            expect(utils.unfixPluginfileURL(`${url}?token=T&amp;offline=1#p`, site)).toBe(
                `${site}/pluginfile.php/${path}?offline=1#p`,
            );
            expect(utils.unfixPluginfileURL(`${url}?token=T`, 'https://other.org')).toBe(`${url}?token=T`);
        });

        it('are told from other addresses', () => {
            const urls = [
                `${site}/pluginfile.php/${path}`,
                `${site}/webservice/pluginfile.php/${path}`,
                `${site}/tokenpluginfile.php/KEY/${path}`,
                `${site}/theme/image.php/boost/core/1/u/f1`,
                'https://secure.gravatar.com/avatar/1?s=35',
                `${site}/course/view.php`,
                `${site}/embed.php?url=${site}/pluginfile.php/${path}`,
            ];

            expect(urls.map((url) => utils.isPluginFileUrl(url))).toEqual([true, true, true, false, false, false, false]);
            expect(urls.map((url) => utils.isDownloadableUrl(url))).toEqual([true, true, true, true, true, false, false]);
            expect(utils.getLastFileWithoutParams(`${urls[0]}?a=/b`)).toBe('a.png');
        });
    });

    it('reads parameters', () => {
        expect(utils.extractUrlParams('https://s/a?x=1&y=http%3A%2F%2Fo&z&x=2#frag#more')).toEqual({
            x: '2',
            y: 'http://o',
            z: '',
            urlHash: 'frag#more',
        });
        expect(utils.extractUrlParams('https://s/a?u=https://o/b?c=1&d=2')).toEqual({ u: 'https://o/b?c=1&d=2' });
        expect(utils.extractUrlParams('https://s/a')).toEqual({});
        expect(utils.removeUrlParams('https://s/a?x=1#f')).toBe('https://s/a#f');
    });

    it('adds parameters', () => {
        expect(utils.addParamsToUrl('https://s/a?x=1', { b: true, c: null, d: {}, e: [1], f: 0 }, undefined, true)).toBe(
            'https://s/a?x=1&b=1&f=0',
        );
        expect(utils.addParamsToUrl('https://s/a#old', { b: false }, 'new')).toBe('https://s/a?b=false#new');
        expect(utils.addParamsToUrl('https://s/a', {})).toBe('https://s/a');
    });

    it('mends and varies addresses of sites', () => {
        expect([' HTTP://Site/ ', 'site', 'https://site/x/'].map((url) => utils.formatURL(url))).toEqual([
            'http://Site',
            'https://site',
            'https://site/x',
        ]);
        expect(['https://www.s', 'https://s', 'http://s', ''].map((url) => utils.addOrRemoveWWW(url))).toEqual([
            'https://s',
            'https://www.s',
            'http://www.s',
            '',
        ]);
        expect(utils.removeProtocolAndWWW('https://www.s.org/www.x')).toBe('s.org/www.x');
    });

    it.each([
        ['https://user@site/login', 'user'],
        ['https://user:secret@site/login', 'user'],
        ['https://site/user/view.php?email=a@b', undefined],
        ['https://site', undefined],
    ])('finds the user name in %s', (url, username) => {
        expect(utils.getUsernameFromUrl(url)).toBe(username);
    });

    it('tells schemes, also from a host before a port', () => {
        const urls = [
            'https://s',
            'mailto:a@b',
            'tel:112',
            'site.org:8080/x',
            'localhost:8100',
            'a/b:c',
            '//s',
            'javascript:x()',
        ];

        expect(urls.map((url) => utils.getUrlScheme(url))).toEqual([
            'https',
            'mailto',
            'tel',
            undefined,
            undefined,
            undefined,
            undefined,
            'javascript',
        ]);
        expect(
            [
                'FILE:///a',
                `${CoreConfigConstants.ioswebviewscheme}://a`,
                `${document.baseURI}stored/a`,
                'https://s/stored/a',
                'a',
            ].map((url) => utils.isLocalFileUrl(url)),
        ).toEqual([true, true, true, false, false]);
    });

    it.each([
        ['2.3', ''],
        ['3.9.1 (Build: 20200713)', '39/'],
        ['3.10', '310/'],
        ['4.1+', '41/'],
        [undefined, ''],
    ])('finds the documentation of release %s', async (release, folder) => {
        await expect(utils.getDocsUrl(release, 'Page')).resolves.toBe(`${CoreConfigConstants.docsurl}${folder}es/Page`);
    });

    it('shows the documentation in English when the language is not known', async () => {
        getCurrentLanguage.mockRejectedValue(new Error());

        await expect(utils.getDocsUrl()).resolves.toBe(`${CoreConfigConstants.docsurl}en/Mobile_app`);
    });

    it.each([
        ['https://www.youtube.com/watch?v=abcdefghijk&amp;t=1h2m3s', 'abcdefghijk?start=3723'],
        ['https://youtu.be/abcdefghijk?t=90', 'abcdefghijk?start=90'],
        ['https://youtu.be/abcdefghijk?t=90s', 'abcdefghijk?start=90'],
        ['https://www.youtube.com/embed/abcdefghijk?list=L&start=5', 'abcdefghijk?list=L&start=5'],
        ['https://www.youtube.com/watch?v=abcdefghij', undefined],
        ['https://example.org/v/abcdefghijk', undefined],
        ['', undefined],
    ])('embeds the video %s', (url, embedded) => {
        expect(utils.getYoutubeEmbedUrl(url)).toBe(embedded && `https://www.youtube.com/embed/${embedded}`);
    });
});
