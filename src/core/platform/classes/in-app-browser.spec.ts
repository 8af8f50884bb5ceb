import { TestBed } from '@angular/core/testing';

import { DeviceInAppBrowser } from '@device/in-app-browser';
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
});
