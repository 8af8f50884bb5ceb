import { TestBed } from '@angular/core/testing';

import { CoreCourseProvider } from '@core/course/providers/course';
import { CoreCourseSection } from '@core/course/providers/records';
import { CoreSite } from '@providers/site';
import { CoreSitesProvider } from '@providers/sites';
import { provideTesting } from '@testing/providers';

import { CoreSiteHomeIndexLinkHandler } from './index-link-handler';
import { CoreSiteHomeProvider } from './sitehome';

const empty = { id: 1, name: '', summary: '', modules: [] };

describe('CoreSiteHomeProvider', () => {
    it.each<[string, Partial<CoreCourseSection>[] | undefined, string | undefined, boolean]>([
        ['a text', [empty, { ...empty, summary: 'Hello' }], undefined, true],
        ['only what the site was set to show', [empty], '6', true],
        ['nothing', [empty], '', false],
        ['nothing, and does not answer', undefined, undefined, false],
        ['something, but does not answer', undefined, '0,7', true],
    ])('knows whether there is a site home for a site with %s', async (_, sections, frontpage, expected) => {
        let isDisabled = false;
        const site = {
            getId: () => 's',
            getSiteHomeId: () => 1,
            getStoredConfig: () => frontpage,
            isFeatureDisabled: () => isDisabled,
        } as unknown as CoreSite;
        const getSections = vi.fn(async () => sections ?? Promise.reject(new Error()));
        TestBed.configureTestingModule({
            providers: [provideTesting(), { provide: CoreCourseProvider, useValue: { getSections } }],
        });
        const sites = TestBed.inject(CoreSitesProvider);
        vi.spyOn(sites, 'getSite').mockResolvedValue(site);
        vi.spyOn(sites, 'getSiteHomeId').mockResolvedValue(1);
        const siteHome = TestBed.inject(CoreSiteHomeProvider);
        await expect(siteHome.isAvailable()).resolves.toBe(expected);

        const handler = TestBed.inject(CoreSiteHomeIndexLinkHandler);
        expect(handler.handles('https://a.example/course/view.php?section=2&id=1')).toBe(true);
        await expect(handler.isEnabled('s', '', { id: '1' })).resolves.toBe(expected);
        await expect(handler.isEnabled('s', '', { id: '2' })).resolves.toBe(false);

        getSections.mockClear();
        isDisabled = true;
        await expect(siteHome.isAvailable()).resolves.toBe(false);
        expect(getSections).not.toHaveBeenCalled();
    });
});
