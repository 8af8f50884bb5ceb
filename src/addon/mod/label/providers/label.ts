import { inject, Service } from '@angular/core';

import type { CoreSite } from '@providers/site';
import { CoreCourseActivityRecord, CoreCourseActivityRecords } from '@core/activity/classes/activity-records';
import { CoreFilepoolFiles } from '@providers/filepool/files';
import { CoreSitesProvider } from '@providers/sites';
import { CoreActivityWSOptions } from '@providers/sites/records';
import { CoreUtilsProvider } from '@providers/utils/utils';
import type { CoreWSExternalFile } from '@providers/ws/records';

export interface AddonModLabelLabel extends CoreCourseActivityRecord {
    /** HTML: the text of the label. */
    intro: string;
    introfiles?: CoreWSExternalFile[];
}

/** Reads labels: texts that stand between the activities of a course. */
@Service()
export class AddonModLabelProvider {
    static readonly COMPONENT = 'bvaModLabel';
    static readonly ROOT_CACHE_KEY = 'bvaModLabel:';

    private readonly filepool = inject(CoreFilepoolFiles);
    private readonly sites = inject(CoreSitesProvider);
    private readonly utils = inject(CoreUtilsProvider);
    readonly records = new CoreCourseActivityRecords<AddonModLabelLabel>({
        type: 'label',
        component: AddonModLabelProvider.COMPONENT,
        method: 'mod_label_get_labels_by_courses',
        list: 'labels',
    });

    /** @param moduleId Id of the course module. */
    getLabel(courseId: number, moduleId: number, options?: CoreActivityWSOptions): Promise<AddonModLabelLabel> {
        return this.getLabelByField(courseId, 'coursemodule', moduleId, options);
    }

    /** The first label of a course in which a field has this value. */
    getLabelByField(
        courseId: number,
        field: keyof AddonModLabelLabel,
        value: unknown,
        options?: CoreActivityWSOptions,
    ): Promise<AddonModLabelLabel> {
        return this.records.find(courseId, field, value, options);
    }

    invalidateLabelData(courseId: number, siteId?: string): Promise<void> {
        return this.records.invalidate(courseId, siteId);
    }

    invalidateContent(moduleId: number, courseId: number, siteId = this.sites.getCurrentSiteId()): Promise<void> {
        return this.utils.allPromises([
            this.invalidateLabelData(courseId, siteId),
            this.filepool.invalidateFilesByComponent(siteId, AddonModLabelProvider.COMPONENT, moduleId),
        ]);
    }

    isGetLabelAvailableForSite(site?: CoreSite): boolean {
        return this.records.isAvailable(site);
    }
}
