import { inject, Service } from '@angular/core';
import { TranslateService } from '@ngx-translate/core';

import { CoreCourseProvider } from '@core/course/providers/course';
import { CoreFilepoolLists } from '@providers/filepool/lists';
import { CoreFilepoolStore } from '@providers/filepool/store';
import { CoreSitesProvider } from '@providers/sites';
import { CoreDomUtilsProvider } from '@providers/utils/dom';
import { CoreTextUtilsProvider } from '@providers/utils/text';
import { sum } from '@singletons/array';

/** Makes room on a full device, with what can be had again at any time. */
@Service()
export class CoreDeviceSpace {
    private readonly sites = inject(CoreSitesProvider);
    private readonly fileLists = inject(CoreFilepoolLists);
    private readonly fileStore = inject(CoreFilepoolStore);
    private readonly courses = inject(CoreCourseProvider);
    private readonly domUtils = inject(CoreDomUtilsProvider);
    private readonly textUtils = inject(CoreTextUtilsProvider);
    private readonly translate = inject(TranslateService);

    /** Asks whether the downloaded files of all accounts may go. */
    async offerToFree(): Promise<void> {
        const siteIds = await this.sites.getSitesIds();
        const sizes = await Promise.all(siteIds.map((siteId) => this.fileStore.getTotalSize(siteId)));
        const size = sum(sizes);
        if (!size) {
            void this.domUtils.showAlertTranslated('core.platform.freespace', 'core.platform.nothingtofree');

            return;
        }

        try {
            await this.domUtils.showConfirm(
                this.translate.instant('core.platform.confirmfreespace', { $a: this.textUtils.bytesToSize(size) }),
                this.translate.instant('core.platform.freespace'),
                this.translate.instant('core.delete'),
            );
            await Promise.all(
                siteIds.map(async (siteId) => {
                    await this.fileLists.deleteAllFiles(siteId);
                    await this.courses.clearAllCoursesStatus(siteId);
                }),
            );
        } catch (error) {
            this.domUtils.showErrorModalDefault(error, 'core.errordeletefile', true);
        }
    }
}
