import { Injector } from '@angular/core';

import type {
    CoreCourseOptionsHandler,
    CoreCourseOptionsHandlerData,
    CoreCourseOptionsMenuHandlerData,
} from '@core/course/providers/options-delegate';
import type { CoreCoursesAnyCourse } from '@core/courses/providers/records';

import { CoreSitePluginsCourseRestrictHandler } from './course-restrict-handler';
import { getPluginPageParams } from './plugin-page';

/** A tab of courses, or an entry of their menu. */
export class CoreSitePluginsCourseOptionHandler extends CoreSitePluginsCourseRestrictHandler implements CoreCourseOptionsHandler {
    readonly priority = this.origin.schema.priority || 0;
    readonly isMenuHandler = !!this.origin.schema.ismenuhandler;

    isEnabledForCourse(courseId: number): Promise<boolean> {
        return this.isAllowedInCourse(courseId);
    }

    async getDisplayData(): Promise<CoreCourseOptionsHandlerData> {
        const { CoreSitePluginsCourseOptionComponent } = await import('../../components/course-option/course-option');

        return {
            title: this.origin.title,
            class: this.origin.schema.displaydata?.class,
            component: CoreSitePluginsCourseOptionComponent,
            componentData: { handlerUniqueName: this.name },
        };
    }

    getMenuDisplayData(_injector: Injector, { id }: CoreCoursesAnyCourse): CoreCourseOptionsMenuHandlerData {
        const { title, schema } = this.origin;

        return {
            title,
            class: schema.displaydata?.class,
            icon: schema.displaydata?.icon || '',
            page: 'CoreSitePluginsPluginPage',
            pageParams: getPluginPageParams({ ...this.origin, initResult: this.initResult }, { courseid: id }),
        };
    }

    prefetch({ id }: CoreCoursesAnyCourse, siteId?: string): Promise<void> {
        return this.sitePlugins.prefetchFunctions({
            component: this.origin.plugin.component,
            args: { courseid: id },
            handlerSchema: this.origin.schema,
            courseId: id,
            prefetch: true,
            siteId,
        });
    }
}
