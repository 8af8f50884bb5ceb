import { inject, Service } from '@angular/core';

import { CoreCourseResourcePrefetchHandlerBase } from '@core/course/downloads/resource-prefetch-handler-base';
import { CoreCourseModuleData } from '@core/course/providers/records';
import { CoreSitesReadingStrategy } from '@providers/sites/records';
import type { CoreWSExternalFile } from '@providers/ws/records';

import { AddonModLabelProvider } from './label';

/** Downloads the files that the texts of labels show. */
@Service()
export class AddonModLabelPrefetchHandler extends CoreCourseResourcePrefetchHandlerBase {
    override readonly name = 'AddonModLabel';
    override readonly modName = 'label';
    override readonly component = AddonModLabelProvider.COMPONENT;
    override readonly skipListStatus = true;

    private readonly labels = inject(AddonModLabelProvider);

    override async getIntroFiles(
        module: CoreCourseModuleData,
        courseId: number,
        ignoreCache = false,
        siteId = this.sitesProvider.getCurrentSiteId(),
    ): Promise<CoreWSExternalFile[]> {
        const readingStrategy = ignoreCache ? CoreSitesReadingStrategy.OnlyNetwork : undefined;
        const label = (await this.labels.isGetLabelAvailable(siteId))
            ? await this.labels.getLabel(courseId, module.id, { readingStrategy, siteId })
            : // A course that is shown has moved the text from the description to the title.
              { intro: module.description || module.handlerData?.title };

        return this.getIntroFilesFromInstance(module, label);
    }

    /** There are none: asking the site for each of many labels would only take time. */
    override async loadContents(module: CoreCourseModuleData): Promise<void> {
        module.contents ??= [];
    }

    override invalidateContent(moduleId: number, courseId: number, siteId?: string): Promise<void> {
        return this.labels.invalidateContent(moduleId, courseId, siteId);
    }

    invalidateModule(module: CoreCourseModuleData, courseId: number, siteId?: string): Promise<void> {
        return this.utils.allPromises([
            this.labels.invalidateLabelData(courseId, siteId),
            this.courseProvider.invalidateModule(module.id, siteId),
        ]);
    }
}
