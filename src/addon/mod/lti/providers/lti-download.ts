import { inject, Service } from '@angular/core';

import { CoreCourseActivityPrefetchHandlerBase } from '@core/activity/downloads/activity-prefetch-handler-base';
import type { CoreCourseModuleData } from '@core/course/providers/records';

import { AddonModLtiProvider } from './lti';

/** A tool is somewhere else: there is nothing to download. */
@Service()
export class AddonModLtiPrefetchHandler extends CoreCourseActivityPrefetchHandlerBase {
    override component = AddonModLtiProvider.COMPONENT;

    private readonly lti = inject(AddonModLtiProvider);

    async isDownloadable(): Promise<boolean> {
        return false;
    }

    override async download(): Promise<void> {}

    async prefetch(): Promise<void> {}

    prefetchOverview({ id }: CoreCourseModuleData, courseId: number, siteId: string): Promise<unknown> {
        return this.lti.records.get(courseId, id, { siteId });
    }

    invalidateModule(_module: CoreCourseModuleData, courseId: number, siteId?: string): Promise<void> {
        return this.lti.records.invalidate(courseId, siteId);
    }
}
