import { TestBed } from '@angular/core/testing';

import { DeviceInAppBrowser } from '@device/in-app-browser';
import { CoreSiteAccounts } from '@providers/sites/accounts';
import { provideTesting } from '@testing/providers';

describe('the browser of the system', () => {
    it('gets pages, but no scripts, which would run in the name of the app', () => {
        TestBed.configureTestingModule({ providers: provideTesting() });
        const page = { opener: window, location: { href: '' } };
        const open = vi.spyOn(window, 'open').mockReturnValue(page as unknown as Window);
        const browser = TestBed.inject(DeviceInAppBrowser);

        for (const script of ['javascript:alert(1)', ' JavaScript://a%0aalert(1)', 'java\nscript:alert(1)']) {
            expect(() => browser.openInSystem(script)).toThrow();
        }
        expect(open).not.toHaveBeenCalled();
        expect(browser.openInSystem('https://a.example/')).toBe(true);
        expect(page).toMatchObject({ opener: null, location: { href: 'https://a.example/' } });
    });

    it('saves files of sites where the user has an account, and shows those of others', async () => {
        TestBed.configureTestingModule({ providers: provideTesting() });
        const page = { opener: window, location: { href: '' } };
        vi.spyOn(window, 'open').mockReturnValue(page as unknown as Window);
        const browser = TestBed.inject(DeviceInAppBrowser);
        const accounts = TestBed.inject(CoreSiteAccounts);
        const open = (host: string) => {
            browser.openInSystem(`https://${host}/pluginfile.php/5/a/b/c.html`);

            return page.location.href.endsWith('?forcedownload=1') ? 'saved' : 'shown';
        };

        // The accounts are not known yet.
        expect(open('ministry.example')).toBe('saved');
        await accounts.save({
            id: '1',
            siteUrl: 'https://www.school.example/learn',
            token: '',
            privateToken: '',
            loggedOut: true,
        });
        expect(open('ministry.example')).toBe('shown');
        expect(open('school.example')).toBe('saved');
        await accounts.update('1', { siteUrl: 'https://moved.example' });
        expect(open('moved.example')).toBe('saved');
    });

    it('leaves it to the browser whether a program or a page reads mail, and lets the app stay', () => {
        TestBed.configureTestingModule({ providers: provideTesting() });
        const open = vi.spyOn(window, 'open').mockReturnValue(null);
        const browser = TestBed.inject(DeviceInAppBrowser);
        const followed: string[] = [];
        vi.spyOn(HTMLAnchorElement.prototype, 'click').mockImplementation(function (this: HTMLAnchorElement) {
            followed.push(`${this.href} ${this.target} ${this.rel}`);
        });

        for (const url of ['mailto:ann@a.example', 'tel:+4912345']) {
            expect(browser.openInSystem(url)).toBe(true);
            expect(followed.pop()).toBe(`${url} _blank noopener`);
        }
        expect(open).not.toHaveBeenCalled();
    });

    it('posts a form with whatever its fields are called, and cannot reach back', () => {
        TestBed.configureTestingModule({ providers: provideTesting() });
        const page = { opener: window, document: document.implementation.createHTMLDocument() };
        vi.spyOn(window, 'open').mockReturnValue(page as unknown as Window);
        const posted: [string, string, FormDataEntryValue][][] = [];
        vi.spyOn(HTMLFormElement.prototype, 'submit').mockImplementation(function (this: HTMLFormElement) {
            posted.push([...new FormData(this)].map(([name, value]) => [this.getAttribute('action')!, name, value]));
        });

        const fields = [
            { name: 'submit', value: 'a "b" <c>' },
            { name: 'action', value: 'ü' },
        ];
        const browser = TestBed.inject(DeviceInAppBrowser);
        expect(browser.postInSystem('https://a.example/', fields)).toBe(true);
        expect(posted).toEqual([fields.map(({ name, value }) => ['https://a.example/', name, value])]);
        expect(page.opener).toBeNull();
        expect(() => browser.postInSystem('javascript:alert(1)', fields)).toThrow();
    });
});
