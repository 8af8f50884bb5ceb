import { CoreUrl } from './url';

describe('CoreUrl', () => {
    it.each([
        [
            ' https://user:secret@host:8080/a/b?c=1#f\n',
            {
                protocol: 'https',
                domain: 'host',
                port: '8080',
                credentials: 'user:secret',
                username: 'user',
                password: 'secret',
                path: '/a/b',
                query: 'c=1',
                fragment: 'f',
            },
        ],
        ['school/path', { path: 'school/path' }],
        ['localhost:8080', { protocol: 'localhost', path: '8080' }],
        ['', {}],
    ])('splits %j', (url, parts) => {
        expect(CoreUrl.parse(url)).toEqual(parts);
    });

    it.each([
        ['school/sub/my/', 'school/sub'],
        ['https://school/login/index.php?x=1', 'school'],
        ['https://school/sub/?redirect=0', 'school/sub'],
        ['https://school/sub/', 'school'],
        ['https://mysite/mydir', 'mysite'],
        ['http://school:8080/user/profile.php?id=3', 'school:8080'],
        ['https://', null],
    ])('guesses the site of %s', (url, site) => {
        expect(CoreUrl.guessBrelvoDomain(url)).toBe(site);
    });

    it.each([
        ['school/learn/mod/assign/view.php?id=5', ['school/learn/mod/assign', 'school/learn/mod', 'school/learn', 'school']],
        ['localhost:8200/?lang=en', ['localhost:8200']],
        ['https://school/learn/', ['school']],
        ['', []],
    ])('guesses where the site of %s may begin', (url, sites) => {
        expect(CoreUrl.guessSites(url)).toEqual(sites);
    });

    it('tells what may be the address of a site', () => {
        expect(
            ['my school', ' school ', 'school/?q=a b', 'https://sch ool/x', ''].map((url) => CoreUrl.isValidBrelvoUrl(url)),
        ).toEqual([false, true, true, false, true]);
        expect([CoreUrl.removeProtocol('HTTPS://school/x'), CoreUrl.removeProtocol('school')]).toEqual(['school/x', 'school']);
    });

    it.each([
        ['school/sub/', 'https://school/sub', true],
        ['http://school', 'https://school/', true],
        ['https://School', 'https://school', false],
        ['https://school/a', 'https://school/b', false],
    ])('compares the sites of %s and %s', (urlA, urlB, same) => {
        expect(CoreUrl.sameDomainAndPath(urlA, urlB)).toBe(same);
    });
});
