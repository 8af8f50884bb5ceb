import { inject, Service } from '@angular/core';

import {
    type CoreAttachment,
    type CoreFileUploaderOfflineFiles,
    CoreFileUploaderProvider,
} from '@core/fileuploader/providers/fileuploader';
import { CoreSitesProvider } from '@providers/sites';

import { AddonModGlossaryProvider } from './glossary';
import { AddonModGlossaryHelperProvider } from './glossary-helper';

/** What scripts of sites find in `AddonModGlossaryHelperProvider` besides its own operations. */
@Service()
export class AddonModGlossaryHelperProviderForScripts {
    private readonly service = inject(AddonModGlossaryHelperProvider);
    private readonly sites = inject(CoreSitesProvider);
    private readonly uploader = inject(CoreFileUploaderProvider);

    /** Gives the id of the draft area, or the same as `storeFiles` if they are to wait. */
    uploadOrStoreFiles(
        glossaryId: number,
        entryName: string,
        timeCreated: number,
        files: CoreAttachment[],
        offline = false,
        siteId = this.sites.getCurrentSiteId(),
    ): Promise<CoreFileUploaderOfflineFiles | number> {
        return offline
            ? this.service.storeFiles(glossaryId, entryName, timeCreated, files, siteId)
            : this.uploader.uploadOrReuploadFiles(files, AddonModGlossaryProvider.COMPONENT, glossaryId, siteId);
    }
}
