import { readSiteAddress } from './site-address';

const site = 'https://school.example/site';
const work = '12/assignsubmission_file/submission_files/7';

/** What a test says of a result in a few words. */
function tell(url: string, siteUrl: string | undefined = site): string {
    const address = readSiteAddress(url, siteUrl);
    switch (address?.kind) {
        case 'file':
            return `${address.script}: ${[address.context, address.component, address.area, address.item ?? '-', address.path].join(' ')}`;
        case 'page':
            return `page ${address.path}`;
        default:
            return address?.kind ?? 'nothing';
    }
}

describe('An address', () => {
    const essay = 'pluginfile.php: 12 assignsubmission_file submission_files 7 essay.txt';
    it.each([
        // The forms that sites and the app give a file.
        [`${site}/pluginfile.php/${work}/essay.txt`, essay],
        [`${site}/webservice/pluginfile.php/${work}/essay.txt?token=T&offline=1`, essay],
        [`${site}/tokenpluginfile.php/KEY/${work}/essay.txt`, essay],
        [`${site}/pluginfile.php?file=/${work}/essay.txt`, essay],
        [`${site}/pluginfile.php?forcedownload=1&file=%2F${work.replaceAll('/', '%2F')}%2Fessay.txt`, essay],
        [`${site}/tokenpluginfile.php?file=/KEY/${work}/essay.txt`, essay],
        [`/site/pluginfile.php/${work}/essay.txt`, essay],
        [`${site}/draftfile.php/5/user/draft/93/a%20b.png`, 'draftfile.php: 5 user draft 93 a b.png'],
        [
            `${site}/mod/certificate/pluginfile.php/1/mod_certificate/issue/3/a.pdf`,
            'mod/certificate/pluginfile.php: 1 mod_certificate issue 3 a.pdf',
        ],
        [`${site}/pluginfile.php/5/user/private/2024/b.png`, 'pluginfile.php: 5 user private 2024 b.png'],
        [`${site}/pluginfile.php/5/mod_page/intro/2024`, 'pluginfile.php: 5 mod_page intro - 2024'],
        [`${site}/pluginfile.php/1/cat.png`, 'pluginfile.php: 1 cat.png  - '],

        // Other spellings of the same.
        [`http://WWW.School.Example:80/site//pluginfile.php//${work}/./essay.txt`, essay],
        [` https://school.example\\site\\plugin\tfile.php\\${work}/es\nsay.txt `, essay],
        [`${site}/%70luginfile.php/${work}/%65ssay.txt`, essay],
        [`${site}/PluginFile.PHP/${work}/essay.txt`, essay],
        [`${site}/pluginfile.php/${work}/x/%2e%2E/essay.txt#page=2`, essay],
        [`${site}/pluginfile.php?f%69le=/${work}/essay.txt`, essay],
        [`${site}/pluginfile.php?%20file%00x=/${work}/essay.txt`, essay],
        [`${site}/pluginfile.php/${work}/essay%252Etxt`, essay.replace('.txt', '%2Etxt')],
        [`${site}/pluginfile.php/${work}/100%.txt`, essay.replace('essay', '100%')],
        [`${site}/pluginfile.php/${work}/C%3A%5Cessay.txt`, essay.replace('essay', 'C:\\essay')],

        // What says one file and leads to another.
        [`${site}/pluginfile.php/${work}/essay.txt%3Ftoken=/../../8/own.txt`, essay.replace('7 essay', '8 own')],
        [
            `${site}/pluginfile.php/${work}/own.h5p?x=/pluginfile.php/1/core_h5p/export/own.h5p`,
            essay.replace('essay.txt', 'own.h5p'),
        ],
        [`${site}/pluginfile.php/${work}/own.html?/mod/wiki/create.php&swid=9`, essay.replace('essay.txt', 'own.html')],
        [`${site}/pluginfile.php/${work}/own.html#/mod/wiki/create.php?swid=9`, essay.replace('essay.txt', 'own.html')],
        [`${site}/pluginfile.php/${work}/../../../../../my/`, 'page my/'],
        [`${site}/pluginfile.php/../../other/`, 'elsewhere'],
        [`https://school.example%2fsite@thief.example/pluginfile.php/${work}/essay.txt`, 'nothing'],
        [`https://me:secret@school.example/site/pluginfile.php/${work}/essay.txt`, 'nothing'],

        // Servers differ in how they read these.
        [`${site}/pluginfile.php/${work}/essay.txt?file=/${work}/own.txt`, 'nothing'],
        [`${site}/pluginfile.php?+file=/${work}/own.txt&file=/${work}/essay.txt`, 'nothing'],
        [`${site}/pluginfile.php?file%00%FF=/${work}/own.txt&file=/${work}/essay.txt`, 'nothing'],
        [`${site}/pluginfile.php/${work.replaceAll('/', '%5C')}/core_h5p/export/own.h5p`, 'nothing'],
        [`${site}/pluginfile.php/${work}/..%2Fessay.txt`, 'nothing'],
        [`${site}/pluginfile.php%2F${work}/essay.txt`, 'nothing'],
        [`${site}/pluginfile.php/${work}/x%5C..%5Cessay.txt`, 'nothing'],
        [`${site}/pluginfile.php%5C${work}/essay.txt`, 'nothing'],
        [`${site}/pluginfile.php/${work}/own.txt%00.png`, 'nothing'],
        [`${site}/pluginfile.php?file=/${work}/x/../essay.txt`, 'nothing'],
        [`${site}/pluginfile.php/${work}/%E9.txt`, 'nothing'],

        // Pages.
        [site, 'page '],
        [`${site}/?redirect=0`, 'page '],
        [`${site}/mod/quiz/view.php?id=5`, 'page mod/quiz/view.php'],
        [`${site}/%6Dod/quiz/x/../view.php?id=5`, 'page mod/quiz/view.php'],
        ['mod/quiz/view.php?id=5', 'page mod/quiz/view.php'],
        [`${site}/redirect.php/pluginfile.php/5/a.png`, 'page redirect.php/pluginfile.php/5/a.png'],
        [`${site}/theme/image.php/boost/core/1/u/f1`, 'page theme/image.php/boost/core/1/u/f1'],
        [`${site}/user/profile.php?id=1`, 'page user/profile.php'],

        // Other people's places on the host, and other hosts.
        [`${site}/~mallory/mod/quiz/view.php?id=5`, 'nothing'],
        [`${site}/~mallory/pluginfile.php/${work}/essay.txt`, 'nothing'],
        [`${site}/2023/pluginfile.php/${work}/essay.txt`, 'nothing'],
        [`${site}/2023/mod/quiz/view.php?id=5`, 'elsewhere'],
        ['https://school.example/sites/my/', 'elsewhere'],
        ['https://school.example.org/site/my/', 'elsewhere'],
        ['https://school.example:8443/site/my/', 'elsewhere'],
        ['//other.example/site/my/', 'elsewhere'],

        // No addresses of web pages.
        ...['', ' ', 'mailto:a@school.example', 'javascript:alert(1)', 'https://', 'http://a b/'].map((url) => [url, 'nothing']),
    ])('%s leads to %s', (url, expected) => {
        expect(tell(url)).toBe(expected);
    });

    it.each([
        ['https://School.example/pluginfile.php/1/a/b/2/c.txt', 'https://School.example'],
        ['https://school.example/my/site/webservice/pluginfile.php/1/a/b/2/c.txt', 'https://school.example/my/site'],
        ['https://school.example/x/mod/data/pluginfile.php/1/a/b/2/c.txt', 'https://school.example/x'],
        ['https://school.example/x/tokenpluginfile.php/KEY/1/a/b/2/c.txt', 'https://school.example/x'],
        ['https://school.example/x/view.php?u=/pluginfile.php/1/a/b/2/c.txt', undefined],
        ['/pluginfile.php/1/a/b/2/c.txt', undefined],
    ])('of a file tells its site: %s', (url, siteUrl) => {
        const address = readSiteAddress(url);
        expect(address?.kind === 'file' ? address.siteUrl : undefined).toBe(siteUrl);
    });

    it.each([
        [
            `http://www.school.example/site/tokenpluginfile.php/KEY/${work}/a%20b.txt?x=1&token=T&y=%26#p`,
            `/pluginfile.php/${work}/a%20b.txt?x=1&y=%26#p`,
        ],
        [`${site}/webservice/pluginfile.php?file=/${work}/a%20b.txt&token=T`, `/pluginfile.php?file=/${work}/a%20b.txt`],
        ['http://school.example/site/./my/?a=%2F#b', '/my/?a=%2F#b'],
        [site, '/'],
        [`${site}/my/`, '/my/', 'https://School.example/site'],
    ])('is written without keys, below the site: %s', (url, expected, siteUrl = site) => {
        expect(readSiteAddress(url, siteUrl)?.url).toBe(siteUrl + expected);
    });

    it('has parameters, each decoded once', () => {
        expect(readSiteAddress(`${site}/my/?a=%252F&b=x%26c&b=2`, site)?.params).toEqual({ a: '%2F', b: '2' });
    });
});
