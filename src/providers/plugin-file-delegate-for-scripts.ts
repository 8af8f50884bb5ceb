import { inject, Service } from '@angular/core';

import { CoreFilepoolLists } from './filepool/lists';
import { CoreSitesProvider } from './sites';
import type { CoreFileSizeSum } from './utils/dom-types';
import type { CoreWSExternalFile } from './ws/records';

/** What scripts of sites find in `CorePluginFileDelegate` besides its own operations. */
@Service()
export class CorePluginFileDelegateForScripts {
    private readonly lists = inject(CoreFilepoolLists);
    private readonly sites = inject(CoreSitesProvider);

    getFilesDownloadSize(files: CoreWSExternalFile[], siteId = this.sites.getCurrentSiteId()): Promise<CoreFileSizeSum> {
        return this.lists.getDownloadSize(siteId, files);
    }
}
