import { signal } from '@angular/core';
import { TestBed } from '@angular/core/testing';

import { CoreConstants, CorePackageStatus } from '@singletons/constants';
import { CoreEventsProvider } from '@providers/events';
import { CoreFilepoolPackages } from '@providers/filepool/packages';
import { provideTesting } from '@testing/providers';

import { CoreCourseModulePrefetchDelegate } from './module-prefetch-delegate';
import { CoreCourseContextMenus, CoreCourseContextMenuScreen } from './context-menu';

describe('The context menu of an activity', () => {
    afterEach(() => {
        vi.useRealTimers();
        vi.restoreAllMocks();
    });

    it('offers to remove what is stored, but not while files are still arriving', async () => {
        TestBed.configureTestingModule({ providers: [provideTesting()] });
        let status: CorePackageStatus = CoreConstants.DOWNLOADING;
        const delegate = TestBed.inject(CoreCourseModulePrefetchDelegate);
        vi.spyOn(delegate, 'getModuleStoredSize').mockResolvedValue(2048);
        vi.spyOn(delegate, 'getModuleStatus').mockImplementation(async () => status);
        vi.spyOn(delegate, 'canCheckUpdates').mockReturnValue(true);
        vi.spyOn(TestBed.inject(CoreFilepoolPackages), 'getPackageData').mockRejectedValue(undefined);
        const screen: CoreCourseContextMenuScreen = {
            size: signal<string | 0>(0),
            prefetchStatus: signal<CorePackageStatus | undefined>(undefined),
            prefetchStatusIcon: signal(''),
            prefetchText: signal(''),
            isDestroyed: false,
        };
        const module = { id: 7, name: 'A page', instance: 1, modname: 'page' };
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
});
