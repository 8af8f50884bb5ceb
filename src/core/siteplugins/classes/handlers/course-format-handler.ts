import { inject, Type } from '@angular/core';

import type { CoreCourseFormatHandler } from '@core/course/providers/format-delegate';
import type { CoreCoursesAnyCourse } from '@core/courses/providers/records';

import { CoreSitePluginsProvider } from '../../providers/siteplugins';
import { CoreSitePluginsBaseHandler } from './base-handler';

/** A format of courses. With a method, its template takes the place of the course's contents. */
export class CoreSitePluginsCourseFormatHandler extends CoreSitePluginsBaseHandler implements CoreCourseFormatHandler {
    readonly format = this.origin.key;

    private readonly sitePlugins = inject(CoreSitePluginsProvider);

    canViewAllSections(): boolean {
        return this.origin.schema.canviewallsections ?? true;
    }

    displayEnableDownload(): boolean {
        return this.origin.schema.displayenabledownload ?? true;
    }

    displaySectionSelector(): boolean {
        return this.origin.schema.displaysectionselector ?? true;
    }

    /** Reads what the page of the course will ask for, whether or not its switch for downloads is on. */
    async prefetch({ id }: CoreCoursesAnyCourse, siteId: string): Promise<void> {
        const { plugin, schema } = this.origin;
        if (schema.method) {
            const handlerSchema = { ...schema, offlinefunctions: { ...schema.offlinefunctions, [schema.method]: [] } };
            await Promise.all(
                [false, true].map((downloadenabled) =>
                    this.sitePlugins.prefetchFunctions({
                        component: plugin.component,
                        args: { courseid: id, downloadenabled },
                        handlerSchema,
                        courseId: id,
                        prefetch: true,
                        siteId,
                    }),
                ),
            );
        }
    }

    async getCourseFormatComponent(): Promise<Type<unknown> | undefined> {
        return this.origin.schema.method
            ? (await import('../../components/course-format/course-format')).CoreSitePluginsCourseFormatComponent
            : undefined;
    }
}
