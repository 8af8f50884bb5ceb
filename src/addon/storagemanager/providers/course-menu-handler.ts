import { Service } from '@angular/core';

import type { CoreCourseOptionsHandler, CoreCourseOptionsMenuHandlerData } from '@core/course/providers/options-delegate';

/** Adds to the menu of every course what it keeps on the device. */
@Service()
export class AddonStorageManagerCourseMenuHandler implements CoreCourseOptionsHandler {
    readonly name = 'AddonStorageManager';
    readonly priority = 500;
    readonly isMenuHandler = true;

    isEnabled(): boolean {
        return true;
    }

    isEnabledForCourse(): boolean {
        return true;
    }

    getMenuDisplayData(): CoreCourseOptionsMenuHandlerData {
        return {
            icon: 'cube-outline',
            title: 'addon.storagemanager.managestorage',
            page: 'AddonStorageManagerCourseStoragePage',
            class: 'addon-storagemanager-coursemenu-handler',
        };
    }
}
