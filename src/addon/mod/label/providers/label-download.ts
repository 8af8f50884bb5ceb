import { inject, Service } from '@angular/core';

import { CoreCourseResourceDownload } from '@core/activity/downloads/resource-download';
import { CoreCourseModuleData } from '@core/course/providers/records';
import type { CoreWSExternalFile } from '@providers/ws/records';

import { AddonModLabelProvider } from './label';

/** Downloads the files that the texts of labels show. */
@Service()
export class AddonModLabelPrefetchHandler extends CoreCourseResourceDownload {
    override readonly skipListStatus = true;
    override readonly updatesNames = /^.*files$/;

    constructor() {
        super(inject(AddonModLabelProvider).records);
    }

    override getIntroFilesFromInstance(
        module: CoreCourseModuleData,
        // A course that is shown has moved the text from the description to the title.
        label: { intro?: string; introfiles?: CoreWSExternalFile[] } = { intro: module.description || module.handlerData?.title },
    ): CoreWSExternalFile[] {
        return super.getIntroFilesFromInstance(module, label);
    }

    /** There are none: asking the site for each of many labels would only take time. */
    override async loadContents(module: CoreCourseModuleData): Promise<void> {
        module.contents ??= [];
    }
}
