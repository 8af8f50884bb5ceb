import { TestBed } from '@angular/core/testing';

import { pageNamed } from '@navigation/pages';
import { CoreEventsProvider } from '@providers/events';
import { CoreSitesProvider } from '@providers/sites';
import { provideTesting } from '@testing/providers';

import { CoreSettingsDelegate } from './delegate';

describe('CoreSettingsDelegate', () => {
    it('lists what the account offers, the most important first, until it is logged out', async () => {
        const site = { isFeatureDisabled: () => false };
        const sites = { current: site as object | undefined };
        TestBed.configureTestingModule({
            providers: [
                provideTesting(),
                {
                    provide: CoreSitesProvider,
                    useValue: {
                        getCurrentSite: () => sites.current,
                        getCurrentSiteId: () => (sites.current ? 'a' : ''),
                        isLoggedIn: () => !!sites.current,
                    },
                },
            ],
        });
        const delegate = TestBed.inject(CoreSettingsDelegate);
        const add = (name: string, priority?: number, isEnabled = () => true) =>
            delegate.registerHandler({
                name,
                priority,
                isEnabled,
                getDisplayData: () => ({ icon: 'cog', title: name, page: pageNamed(name) }),
            });
        const titles = () => delegate.getHandlers().map(({ title }) => title);
        add('Last', -1);
        add('Plain');
        add('Notifications', 500);
        add('Messages', 600);
        add('Refused', 700, () => false);
        add('AlsoPlain');

        await delegate.updateHandlers();
        const before = delegate.getHandlers();
        expect(titles()).toEqual(['Messages', 'Notifications', 'Plain', 'AlsoPlain', 'Last']);

        // An update that ends after the logout does not bring them back.
        const update = delegate.updateHandlers();
        sites.current = undefined;
        TestBed.inject(CoreEventsProvider).trigger(CoreEventsProvider.LOGOUT, {}, 'a');
        await update;
        expect(titles()).toEqual([]);
        expect(before).toHaveLength(5);
    });
});
