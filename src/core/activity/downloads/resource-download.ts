import { CoreSitesReadingStrategy } from '@providers/sites';
import type { CoreWSExternalFile } from '@providers/ws/records';

import { CoreCourseActivityRecord, CoreCourseActivityRecords } from '../classes/activity-records';
import { unlessRefused } from '@core/course/downloads/lost-requests';
import { CoreCourseModuleData } from '@core/course/providers/records';
import { CoreCourseResourcePrefetchHandlerBase } from './resource-prefetch-handler-base';

/**
 * Base of the downloads of resources that have a record: it gets that, the files of the description, and those in the `contents`.
 * Name and type come from where the resource is registered.
 */
export abstract class CoreCourseResourceDownload extends CoreCourseResourcePrefetchHandlerBase {
    override updatesNames = /^configuration$|^.*files$/;

    protected constructor(protected readonly records: CoreCourseActivityRecords<CoreCourseActivityRecord>) {
        super();
        this.component = records.component;
    }

    override async getIntroFiles(
        module: CoreCourseModuleData,
        courseId: number,
        ignoreCache = false,
        siteId?: string,
    ): Promise<CoreWSExternalFile[]> {
        const readingStrategy = ignoreCache ? CoreSitesReadingStrategy.PreferNetwork : undefined;
        const reading = this.records.get(courseId, module.id, { siteId, readingStrategy });
        // Older sites have no records of some types. A download needs those that there are.
        const record = await (ignoreCache ? unlessRefused(reading) : this.utils.ignoreErrors(reading));

        return this.getIntroFilesFromInstance(module, record);
    }

    override invalidateContent(moduleId: number, courseId: number, siteId?: string): Promise<void> {
        return this.utils.allPromises([
            this.records.invalidateContent(moduleId, courseId, siteId),
            this.courseProvider.invalidateModule(moduleId, siteId, this.modName),
        ]);
    }

    /** Makes old what tells whether a downloaded copy is. */
    invalidateModule(module: CoreCourseModuleData, courseId: number, siteId?: string): Promise<void> {
        return this.utils.allPromises([
            this.records.invalidate(courseId, siteId),
            this.courseProvider.invalidateModule(module.id, siteId, this.modName),
        ]);
    }
}
