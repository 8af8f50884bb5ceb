import { ComponentFixtureAutoDetect, TestBed } from '@angular/core/testing';

import { CoreSite } from '@providers/site';
import { CoreCourseProvider } from '@core/course/providers/course';
import { CoreSitesProvider } from '@providers/sites';
import { provideTesting } from '@testing/providers';

import { CoreSiteHomeProvider } from '../../providers/sitehome';
import { CoreSiteHomeIndexComponent } from './index';

describe('CoreSiteHomeIndexComponent', () => {
    it('loads again only when all that is old is marked, also if a part of that fails', async () => {
        TestBed.configureTestingModule({
            providers: [provideTesting(), { provide: ComponentFixtureAutoDetect, useValue: false }],
        });
        TestBed.overrideComponent(CoreSiteHomeIndexComponent, { set: { template: '', imports: [] } });
        const config = Promise.withResolvers<void>();
        const site = {
            getId: () => 's',
            getSiteHomeId: () => 1,
            getSiteName: () => 'School',
            getStoredConfig: () => ({}),
            invalidateConfig: () => config.promise,
            getConfig: async () => ({}),
            setConfig: () => undefined,
        };
        vi.spyOn(TestBed.inject(CoreSitesProvider), 'getCurrentSite').mockReturnValue(site as unknown as CoreSite);
        const courses = TestBed.inject(CoreCourseProvider);
        const getSections = vi.spyOn(courses, 'getSections').mockResolvedValue([]);
        vi.spyOn(courses, 'logView').mockResolvedValue(undefined);
        vi.spyOn(courses, 'invalidateSections').mockRejectedValue(new Error('broken'));
        vi.spyOn(TestBed.inject(CoreSiteHomeProvider), 'invalidateNewsForum').mockResolvedValue(undefined);

        const refreshing = TestBed.createComponent(CoreSiteHomeIndexComponent).componentInstance.doRefresh();
        await new Promise((resolve) => setTimeout(resolve, 10));
        expect(getSections).not.toHaveBeenCalled();
        config.resolve();
        await refreshing;
        expect(getSections).toHaveBeenCalledOnce();
    });
});
