import { inject, NgModule } from '@angular/core';
import { TestBed } from '@angular/core/testing';

import { logIn, startDemoSite } from '@testing/demo-site';
import { provideTesting } from '@testing/providers';

import { CoreEventsProvider } from './events';
import { CORE_FEATURES, CoreFeatures } from './features';
import { CoreSitesProvider } from './sites';

@NgModule()
class FeatureModule {
    static logins = 0;

    constructor() {
        inject(CoreEventsProvider).on(CoreEventsProvider.LOGIN, () => FeatureModule.logins++);
        void inject(CoreSitesProvider).registerSiteSchema({
            name: 'Feature',
            version: 1,
            tables: [{ name: 'feature', columns: [{ name: 'id', type: 'INTEGER' }] }],
        });
    }
}

describe('CoreFeatures', () => {
    it('has all features plugged in before the first account is there, once, though they could not be fetched at first', async () => {
        const fetch = vi.fn().mockRejectedValueOnce(new Error('No network')).mockResolvedValue(FeatureModule);
        TestBed.configureTestingModule({ providers: [provideTesting(), { provide: CORE_FEATURES, useValue: fetch }] });
        const school = await startDemoSite({ port: 0, quiet: true });

        const siteId = await logIn(school.url);
        await TestBed.inject(CoreFeatures).load();
        expect(fetch).toHaveBeenCalledTimes(2);
        expect(FeatureModule.logins).toBe(1);
        const db = await TestBed.inject(CoreSitesProvider).getSiteDb(siteId);
        await expect(db.countRecords('feature')).resolves.toBe(0);

        await school.close();
    });
});
