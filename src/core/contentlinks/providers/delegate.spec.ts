import { TestBed } from '@angular/core/testing';

import { CoreSite } from '@providers/site';
import { CoreSitesProvider } from '@providers/sites';
import { provideTesting } from '@testing/providers';

import { CoreContentLinksHandlerBase } from '../classes/base-handler';
import { CoreContentLinksDelegate } from './delegate';

const URL = 'https://a.example/x.php?id=3';

describe('CoreContentLinksDelegate', () => {
    const isEnabled = vi.fn(async (siteId: string) => siteId !== '2');
    let delegate: CoreContentLinksDelegate;
    let siteIds: string[];

    beforeEach(() => {
        isEnabled.mockClear();
        TestBed.configureTestingModule({ providers: provideTesting() });
        const sites = TestBed.inject(CoreSitesProvider);
        siteIds = ['1', '2', '3'];
        vi.spyOn(sites, 'getSiteIdsFromUrl').mockImplementation(async () => siteIds);
        vi.spyOn(sites, 'getSite').mockResolvedValue({ getURL: () => 'https://a.example' } as CoreSite);
        vi.spyOn(sites, 'isFeatureDisabled').mockImplementation(async (feature) => feature === 'off');
        delegate = TestBed.inject(CoreContentLinksDelegate);
    });

    /** A handler whose action carries its name as icon. */
    function add(name: string, more: Partial<CoreContentLinksHandlerBase> = {}): boolean {
        const handler = new CoreContentLinksHandlerBase();
        const getActions = () => [{ icon: name, action: () => undefined }];

        return delegate.registerHandler(Object.assign(handler, { name, pattern: /\/x\.php/, getActions, isEnabled, ...more }));
    }

    const found = async (url = URL) => (await delegate.getActionsFor(url)).map(({ icon, sites }) => [icon, sites.join()]);

    it('asks for one account, or for each where users can differ', async () => {
        add('one');
        expect(await found()).toEqual([['one', '1,2,3']]);
        expect(isEnabled).toHaveBeenCalledTimes(1);
        siteIds = ['2', '1'];
        expect(await found()).toEqual([]);

        siteIds = ['1', '2', '3'];
        add('each', { checkAllUsers: true, priority: 50 });
        expect(await found()).toEqual([
            ['each', '1,3'],
            ['one', '1,2,3'],
        ]);
    });

    it('leaves out what is switched off, fails or knows nothing of the address', async () => {
        const fail = () => Promise.reject(new Error('broken'));
        add('off', { featureName: 'off', isEnabled: () => true });
        add('broken test', { isEnabled: fail });
        add('broken actions', { getActions: fail });
        add('other', { pattern: /\/y\.php/ });
        add('good', { getActions: () => [{ action: () => undefined }] });
        expect(add('good')).toBe(false);
        expect(await delegate.getActionsFor(URL)).toMatchObject([{ message: 'core.view', icon: 'eye', sites: siteIds }]);

        siteIds = [];
        expect(await found()).toEqual([]);
        expect(delegate.getSiteUrl(URL)).toBe('https://a.example');
        expect(delegate.getSiteUrl('https://a.example/z.php')).toBeUndefined();
    });

    it.each([
        ['http://www.a.example/b/../x.php?id=3#c', true],
        ['/x.php', true],
        ['https://a.example/pluginfile.php/5/mod_a/b/7/sketch.html?/x.php', false],
        ['https://a.example/pluginfile.php/5/mod_a/b/7/x.php', false],
        ['https://a.example/tokenpluginfile.php/KEY/5/mod_a/b/7/sketch.html#/x.php', false],
        ['https://a.example/y.php?u=/x.php', false],
        ['https://a.example/~mallory/x.php', false],
    ])('finds a handler by the page that a link leads to, and by nothing behind it: %s', async (url, isFound) => {
        add('one');
        expect(await found(url)).toEqual(isFound ? [['one', '1,2,3']] : []);
        if (url.startsWith('https:')) {
            expect(delegate.getSiteUrl(url)).toBe(url.includes('~') ? 'https://a.example/~mallory' : undefined);
        }
    });
});
