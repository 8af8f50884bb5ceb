import { inject } from '@angular/core';

import type { CorePage } from '@navigation/pages';
import type { CoreCoursesAnyCourse } from '@core/courses/providers/records';

import { CoreCourseProvider } from '@core/course/providers/course';
import {
    CoreCourseModuleHandler,
    CoreCourseModuleHandlerData,
    CoreCourseModuleMainComponentType,
} from '@core/course/providers/module-handler';
import { CoreCourseModuleData } from '@core/course/providers/records';

/** Base of the handlers of activities and resources that have a page of their own. */
export abstract class CoreCourseModuleHandlerBase implements CoreCourseModuleHandler {
    abstract name: string;
    abstract modName: string;
    supportedFeatures: Record<string, unknown> = {};

    /** Name of the page that shows a module. It gets the parameters `module` and `courseId`. */
    protected abstract readonly page: CorePage;
    protected readonly courseProvider = inject(CoreCourseProvider);

    isEnabled(): boolean | Promise<boolean> {
        return true;
    }

    getData(
        module: CoreCourseModuleData,
        _courseId?: number,
        _sectionId?: number,
        _forCoursePage?: boolean,
    ): CoreCourseModuleHandlerData {
        return {
            icon: this.courseProvider.getModuleIconSrc(this.modName, module.modicon),
            title: module.name,
            class: `addon-mod_${this.modName}-handler`,
            showDownloadButton: true,
            action: (_event, navCtrl, openedModule, courseId, options, params) =>
                navCtrl.push(this.page, { module: openedModule, courseId, ...params }, options),
        };
    }

    abstract getMainComponent(
        injector?: unknown,
        course?: CoreCoursesAnyCourse,
        module?: CoreCourseModuleData,
    ): Promise<CoreCourseModuleMainComponentType | undefined>;
}
