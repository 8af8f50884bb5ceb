import { TestBed } from '@angular/core/testing';

import { CoreTextUtilsProvider } from '@providers/utils/text';
import { provideTesting } from '@testing/providers';

import { isSameText, isSameWork, isSameWriting } from './arrival';

describe('What arrived is told from all else', () => {
    beforeEach(() => {
        TestBed.configureTestingModule({ providers: [provideTesting()] });
        TestBed.inject(CoreTextUtilsProvider);
    });

    it.each([
        ['Sea weed', '<p>Sea weed</p>'],
        ['<p>One</p>\n<p>two &amp; three</p>', '<div class="no-overflow"><p>One</p><p>two & three</p></div>'],
        ['a < b\u00a0c', 'a &lt; b&nbsp;c'],
        [
            'See example.org/a?b=1&c',
            'See <a href="http://example.org/a?b=1&amp;c" class="_blanktarget">example.org/a?b=1&amp;c</a>',
        ],
        [
            '<p>One<br>two \\(a &lt; b\\)</p>',
            '<div class="text_to_html">One<br />\ntwo <span class="nolink">\\(a &lt; b\\)</span></div>',
        ],
        ['Good :-)', 'Good <img class="icon emoticon" alt="smile" src="s.gif">'],
        [
            '<p><img src="https://s.example/draftfile.php/5/user/draft/9/A%20b.png"></p>',
            '<p><img src="https://s.example/webservice/pluginfile.php/7/mod_forum/post/3/A%20b.png"></p>',
        ],
    ])('%s is the same as %s', (sent, found) => expect(isSameText(sent, found)).toBe(true));

    it.each([
        ['Sea weed', 'Seaweed'],
        ['Good', 'Good <img class="emoticon" src="s.gif">'],
        ['007', '7'],
        ['<p>Not now</p>', '<p><b>Not</b> now</p>'],
        ['<p><a href="https://a.example">Here</a></p>', '<p><a href="https://b.example">Here</a></p>'],
        ['<p>One</p><p>two</p>', '<p>One two</p>'],
    ])('%s is not %s', (sent, found) => expect(isSameText(sent, found)).toBe(false));

    it('compares essays too', () => {
        const essay = ' (More words.)'.repeat(5000);
        const picture = '<img class="emoticon" src="s.gif">';
        for (const isSame of [isSameText, isSameWriting]) {
            expect(isSame(essay, essay)).toBe(true);
            expect(isSame(`:-) ;-P${essay}`, `${picture} ${picture}${essay}`)).toBe(true);
            expect(isSame(`:-) ;-P${essay}`, `${picture} ${picture}${essay}.`)).toBe(false);
        }
    });

    it('tells whom it is for, who wrote it, and its files', () => {
        const work = { userId: 2, facts: [7, false], texts: ['Here'], files: [{ filename: 'a.png', filesize: 5 }] };
        const same = { ...work, userId: '2', files: [{ filename: 'a.png', filesize: 5, fileurl: 'https://s.example/a.png' }] };
        expect(isSameWork(work, same)).toBe(true);
        expect(isSameWork({ ...work, facts: [undefined, false] }, same)).toBe(true);
        for (const other of [{ userId: 3 }, { facts: [8, false] }, { facts: [7, true] }, { files: [] }, { texts: ['There'] }]) {
            expect(isSameWork(work, { ...work, ...other })).toBe(false);
        }
    });
});
