import { signal } from '@angular/core';
import { TestBed } from '@angular/core/testing';

import { CoreConstants, CorePackageStatus } from '@singletons/constants';
import { CoreEventsProvider } from '@providers/events';
import { CoreFilepoolPackages } from '@providers/filepool/packages';
import type { CoreSite } from '@providers/site';
import { CoreSitesProvider } from '@providers/sites';
import { provideTesting } from '@testing/providers';

import { CoreCourseModulePrefetchDelegate } from './module-prefetch-delegate';
import { CoreCourseContextMenus, CoreCourseContextMenuScreen } from './context-menu';

describe('The context menu of an activity', () => {
    afterEach(() => {
        vi.useRealTimers();
        vi.restoreAllMocks();
    });

    const module = { id: 7, name: 'A page', instance: 1, modname: 'page' };
    let delegate: CoreCourseModulePrefetchDelegate;
    let screen: CoreCourseContextMenuScreen;
    let status: CorePackageStatus;

    beforeEach(() => {
        TestBed.configureTestingModule({ providers: [provideTesting()] });
        delegate = TestBed.inject(CoreCourseModulePrefetchDelegate);
        vi.spyOn(delegate, 'getModuleStoredSize').mockResolvedValue(2048);
        vi.spyOn(delegate, 'getModuleStatus').mockImplementation(async () => status);
        vi.spyOn(delegate, 'canCheckUpdates').mockReturnValue(true);
        vi.spyOn(TestBed.inject(CoreFilepoolPackages), 'getPackageData').mockRejectedValue(undefined);
        screen = {
            size: signal<string | 0>(0),
            prefetchStatus: signal<CorePackageStatus | undefined>(undefined),
            prefetchStatusIcon: signal(''),
            prefetchText: signal(''),
            isDestroyed: false,
        };
    });

    it('offers to remove what is stored, but not while files are still arriving', async () => {
        status = CoreConstants.DOWNLOADING;
        const events = TestBed.inject(CoreEventsProvider);
        const ofModule = { component: 'page', componentId: 7 };

        vi.useFakeTimers();
        await TestBed.inject(CoreCourseContextMenus).fill(screen, module, 2, false, 'page', 'a');
        events.trigger(CoreEventsProvider.COMPONENT_FILE_ACTION, { ...ofModule, fileId: 'f', action: 'deleted' }, 'a');
        await vi.advanceTimersByTimeAsync(1500);
        expect(delegate.getModuleStoredSize).toHaveBeenCalledTimes(2);
        expect(screen.size()).toBe(0);

        status = CoreConstants.DOWNLOADED;
        events.trigger(CoreEventsProvider.PACKAGE_STATUS_CHANGED, { ...ofModule, status }, 'a');
        await vi.advanceTimersByTimeAsync(0);
        expect(screen.size()).not.toBe(0);
    });

    it.each([
        ['offers a download', false, 'cloud-download'],
        ['does not where the site lets nobody use the app offline', true, ''],
    ])('%s', async (_, isOfflineDisabled, icon) => {
        status = CoreConstants.NOT_DOWNLOADED;
        const site = { isOfflineDisabled: () => isOfflineDisabled } as CoreSite;
        vi.spyOn(TestBed.inject(CoreSitesProvider), 'getCurrentSite').mockReturnValue(site);
        await TestBed.inject(CoreCourseContextMenus).fill(screen, module, 2, false, '', 'a');
        expect(screen.prefetchStatusIcon()).toBe(icon);
    });
});
