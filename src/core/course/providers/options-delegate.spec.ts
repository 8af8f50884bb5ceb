import { Component, Injector } from '@angular/core';
import { TestBed } from '@angular/core/testing';

import { CoreCoursesProvider } from '@core/courses/providers/courses';
import { CoreEventsProvider } from '@providers/events';
import { CoreSitesProvider } from '@providers/sites';
import { provideTesting } from '@testing/providers';

import { CoreCourseProvider } from './course';
import { CoreCourseOptionsDelegate, CoreCourseOptionsHandler } from './options-delegate';

@Component({ template: '' })
class TabComponent {}

describe('CoreCourseOptionsDelegate', () => {
    let delegate: CoreCourseOptionsDelegate;
    let siteId: string;
    let asked: string[];

    const register = async (name: string, values: Partial<CoreCourseOptionsHandler> = {}): Promise<void> => {
        delegate.registerHandler({
            name,
            isEnabled: () => true,
            isEnabledForCourse: (courseId, { type }) => {
                asked.push(`${name} ${courseId} ${type === CoreCourseProvider.ACCESS_GUEST ? 'guest' : 'user'}`);

                return true;
            },
            getDisplayData: () => ({ title: name, component: TabComponent }),
            ...values,
        });
        await delegate.updateHandlers();
    };
    const getTabs = async (id = 2, refresh = false, isGuest = false): Promise<string[]> => {
        const tabs = await delegate.getHandlersToDisplay(TestBed.inject(Injector), { id }, refresh, isGuest);

        return tabs.map(({ name }) => name);
    };

    beforeEach(() => {
        TestBed.configureTestingModule({ providers: [provideTesting()] });
        vi.spyOn(console, 'error').mockReturnValue();
        siteId = 'a';
        asked = [];
        const sites = TestBed.inject(CoreSitesProvider);
        vi.spyOn(sites, 'getCurrentSiteId').mockImplementation(() => siteId);
        vi.spyOn(sites, 'getCurrentSite').mockReturnValue({
            isFeatureDisabled: (name: string) => name === 'CoreCourseOptionsDelegate_Off',
        } as never);
        vi.spyOn(TestBed.inject(CoreCoursesProvider), 'canGetAdminAndNavOptions').mockReturnValue(false);
        delegate = TestBed.inject(CoreCourseOptionsDelegate);
    });

    afterEach(() => vi.restoreAllMocks());

    it('lists tabs and the menu by priority, without what fails or is switched off', async () => {
        await register('Last');
        await register('First', { priority: 600 });
        await register('Off', { priority: 700 });
        await register('Fails', { isEnabledForCourse: () => Promise.reject(new Error()) });
        await register('Empty', { getDisplayData: () => Promise.reject(new Error()) });
        const prefetch = vi.fn();
        await register('Storage', {
            isMenuHandler: true,
            getMenuDisplayData: () => ({ title: 'Storage', icon: 'cube', page: 'TestStoragePage' }),
            prefetch,
        });

        await expect(getTabs()).resolves.toEqual(['First', 'Last']);
        const menu = await delegate.getMenuHandlersToDisplay(TestBed.inject(Injector), { id: 2 });
        expect(menu).toMatchObject([{ name: 'Storage', priority: 0, data: { page: 'TestStoragePage' } }]);
        await menu[0].prefetch!({ id: 2 }, 'a');
        expect(prefetch).toHaveBeenCalledWith({ id: 2 }, 'a');
    });

    it('asks the handlers once for a course, and again as a guest, on a refresh or in another account', async () => {
        await register('Tab');
        await Promise.all([getTabs(), getTabs(2, true), getTabs()]);
        await getTabs();
        expect(asked.splice(0)).toEqual(['Tab 2 user']);

        await getTabs(2, false, true);
        await getTabs(2, true, true);
        siteId = 'b';
        await getTabs(2, false, true);
        expect(asked).toEqual(['Tab 2 guest', 'Tab 2 guest', 'Tab 2 guest']);
    });

    it('lets nobody wait for ever when the account changes meanwhile, and keeps nothing of that', async () => {
        const { promise, resolve } = Promise.withResolvers<boolean>();
        const isEnabledForCourse = vi.fn(() => promise);
        await register('Slow', { isEnabledForCourse });
        const tabs = getTabs();
        await vi.waitUntil(() => isEnabledForCourse.mock.calls.length);
        siteId = 'b';
        TestBed.inject(CoreEventsProvider).trigger(CoreEventsProvider.LOGOUT, {}, 'a');
        resolve(true);
        await expect(tabs).resolves.toEqual(['Slow']);

        siteId = 'a';
        await getTabs();
        expect(isEnabledForCourse).toHaveBeenCalledTimes(2);
    });

    it('finds everything out anew after a refresh of the lists', async () => {
        const invalidateEnabledForCourse = vi.fn();
        await register('Tab', { invalidateEnabledForCourse });
        const courses = TestBed.inject(CoreCoursesProvider);
        vi.spyOn(courses, 'invalidateUserNavigationOptions').mockResolvedValue();
        vi.spyOn(courses, 'invalidateUserAdministrationOptions').mockResolvedValue();
        await Promise.all([getTabs(2), getTabs(3)]);
        await delegate.clearAndInvalidateCoursesOptions();
        expect(invalidateEnabledForCourse.mock.calls.map(([id]) => id)).toEqual([2, 3]);

        await getTabs(3);
        expect(asked).toHaveLength(3);
    });

    it('asks the handlers again about a course that somebody has come into or left', async () => {
        await register('Tab');
        await Promise.all([getTabs(2), getTabs(3), getTabs(4)]);
        asked = [];
        TestBed.inject(CoreEventsProvider).trigger(
            CoreCoursesProvider.EVENT_MY_COURSES_CHANGED,
            { added: [2], removed: [3] },
            'a',
        );
        await Promise.all([getTabs(2), getTabs(3), getTabs(4)]);
        expect(asked).toEqual(['Tab 2 user', 'Tab 3 user']);
    });
});
