import { inject, Service } from '@angular/core';
import { TranslateService } from '@ngx-translate/core';

import { CoreFileUploaderHelperProvider } from '@core/fileuploader/providers/fileuploader-helper';
import { CoreSitesProvider } from '@providers/sites';
import { CoreDomUtilsProvider } from '@providers/utils/dom';

import { AddonFilesPrivateFilesInfo, AddonFilesProvider } from './files';

/** Adds to the user's own files. */
@Service()
export class AddonFilesHelperProvider {
    private readonly files = inject(AddonFilesProvider);
    private readonly sites = inject(CoreSitesProvider);
    private readonly dom = inject(CoreDomUtilsProvider);
    private readonly translate = inject(TranslateService);
    private readonly uploader = inject(CoreFileUploaderHelperProvider);

    /** Fails, once the user knows why, when nothing was added. */
    async uploadPrivateFile(info?: AddonFilesPrivateFilesInfo): Promise<void> {
        const siteId = this.sites.getCurrentSiteId();
        const limit = this.getSizeLimit(info);
        if (limit === 0) {
            await this.dom.showErrorModal('addon.files.errorquotafull', true);
            throw undefined;
        }

        const { itemid } = await this.uploader.selectAndUploadFile(limit);
        const loading = this.dom.showModalLoading('core.fileuploader.uploading', true);
        try {
            await this.files.moveFromDraftToPrivate(itemid, siteId);
        } catch (error) {
            void this.dom.showErrorModalDefault(error, 'core.fileuploader.errorwhileuploading', true);
            throw undefined;
        } finally {
            loading.dismiss();
        }

        this.dom.showToast(this.translate.instant('core.fileuploader.fileuploaded'), false, undefined, 'core-toast-success');
    }

    /**
     * The smallest of the limits that the site sets; -1 when it sets none, and 0 when there is no room left. Without a quota a file
     * may have any size.
     */
    private getSizeLimit(info?: AddonFilesPrivateFilesInfo): number {
        const { userquota, usermaxuploadfilesize = 0 } = this.sites.getCurrentSite()?.getInfo() ?? {};
        if (userquota === 0) {
            return -1;
        }
        const limit = Math.min(
            usermaxuploadfilesize > 0 ? usermaxuploadfilesize : Infinity,
            userquota && userquota > 0 ? Math.max(userquota - (info?.filesizewithoutreferences ?? 0), 0) : Infinity,
        );

        return limit === Infinity ? -1 : limit;
    }
}
