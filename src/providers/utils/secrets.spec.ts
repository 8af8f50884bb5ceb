import { withoutFileKeys } from './secrets';

describe('A text that others may read', () => {
    const site = 'https://site.example/x';
    const file = `${site}/pluginfile.php/7/mod_page/content/3/a%20b.png`;

    it.each([
        [
            'a key in the path',
            `<img src="${site}/tokenpluginfile.php/KEY/7/mod_page/content/3/a%20b.png?offline=1#x">`,
            `<img src="${file}#x">`,
        ],
        [
            'a token among others',
            `${file.replace('/plugin', '/webservice/plugin')}?forcedownload=1&amp;token=KEY&amp;offline=1, see there?`,
            `${file}?forcedownload=1, see there?`,
        ],
        ['a token that comes first', `(${file}?token=KEY&offline=1&preview=thumb)`, `(${file}?preview=thumb)`],
        ['a token after an apostrophe', `<img src="${file}'.png?token=KEY">`, `<img src="${file}'.png">`],
        ['a token in single quotes', `<img src='${file}?token=KEY'>`, `<img src='${file}'>`],
        ['a token in a style', `url(&quot;${file}?token=KEY&quot;)`, `url(&quot;${file}&quot;)`],
        ['a token in JSON', JSON.stringify(`<img src="${file}?token=KEY">`), JSON.stringify(`<img src="${file}">`)],
        [
            'the file as a parameter',
            `${site}/webservice/pluginfile.php?file=/7/a.png&token=KEY`,
            `${site}/pluginfile.php?file=/7/a.png`,
        ],
        [
            'the token that a film of Vimeo plays with',
            `<iframe src="${site}/media/player/vimeo/wsplayer.php?video=123&amp;token=KEY&amp;width=5"></iframe>`,
            '<iframe src="https://player.vimeo.com/video/123"></iframe>',
        ],
        ['no key', `Is it in ${file}? Or at /login?token=5`, `Is it in ${file}? Or at /login?token=5`],
    ])('holds %s no more', (_what, copied, shared) => {
        expect(withoutFileKeys(copied)).toBe(shared);
    });
});
