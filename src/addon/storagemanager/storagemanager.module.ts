import { inject, NgModule } from '@angular/core';

import { CorePages } from '@navigation/pages';
import { CoreCourseOptionsDelegate } from '@core/course/providers/options-delegate';
import { CoreMainMenuDelegate } from '@core/mainmenu/providers/delegate';

import { AddonStorageManagerCourseMenuHandler } from './providers/course-menu-handler';

const PAGES = {
    AddonStorageManagerCoursesStoragePage: () =>
        import('./pages/courses-storage/courses-storage').then((m) => m.AddonStorageManagerCoursesStoragePage),
    AddonStorageManagerCourseStoragePage: () =>
        import('./pages/course-storage/course-storage').then((m) => m.AddonStorageManagerCourseStoragePage),
};

declare module '@navigation/pages' {
    interface CorePageLoaders extends CorePagesOf<typeof PAGES> {}
}

@NgModule()
export class AddonStorageManagerModule {
    constructor() {
        inject(CorePages).register(PAGES);
        inject(CoreCourseOptionsDelegate).registerHandler(inject(AddonStorageManagerCourseMenuHandler));
        inject(CoreMainMenuDelegate).registerHandler({
            name: 'AddonStorageManager',
            priority: 20,
            isEnabled: () => true,
            getDisplayData: () => ({
                icon: 'cube-outline',
                title: 'addon.storagemanager.downloadedcourses',
                page: 'AddonStorageManagerCoursesStoragePage',
                onlyInMore: true,
            }),
        });
    }
}
