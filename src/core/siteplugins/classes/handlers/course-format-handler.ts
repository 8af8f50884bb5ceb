import { Type } from '@angular/core';

import type { CoreCourseFormatHandler } from '@core/course/providers/format-delegate';

import { CoreSitePluginsBaseHandler } from './base-handler';

/** A format of courses. With a method, its template takes the place of the course's contents. */
export class CoreSitePluginsCourseFormatHandler extends CoreSitePluginsBaseHandler implements CoreCourseFormatHandler {
    readonly format = this.origin.key;

    canViewAllSections(): boolean {
        return this.origin.schema.canviewallsections ?? true;
    }

    displayEnableDownload(): boolean {
        return this.origin.schema.displayenabledownload ?? true;
    }

    displaySectionSelector(): boolean {
        return this.origin.schema.displaysectionselector ?? true;
    }

    async getCourseFormatComponent(): Promise<Type<unknown> | undefined> {
        return this.origin.schema.method
            ? (await import('../../components/course-format/course-format')).CoreSitePluginsCourseFormatComponent
            : undefined;
    }
}
