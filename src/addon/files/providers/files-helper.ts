import { inject, Service } from '@angular/core';
import { TranslateService } from '@ngx-translate/core';

import { getTakenNames, takeName } from '@core/fileuploader/classes/file-list';
import { CoreFileUploaderHelperProvider } from '@core/fileuploader/providers/fileuploader-helper';
import type { FileEntry } from '@device/files';
import { CoreFileProvider } from '@providers/file';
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
    private readonly picker = inject(CoreFileUploaderHelperProvider);
    private readonly deviceFiles = inject(CoreFileProvider);

    /** Fails, once the user knows why, when nothing was added. */
    async uploadPrivateFile(info?: AddonFilesPrivateFilesInfo): Promise<void> {
        const siteId = this.sites.getCurrentSiteId();
        const limit = this.getSizeLimit(info);
        if (limit === 0) {
            await this.dom.showErrorModal('addon.files.errorquotafull', true);
            throw undefined;
        }

        const title = this.translate.instant('core.fileuploader.uploadafile');
        let itemid = 0;
        await this.picker.selectFile(limit, false, title, undefined, async (file) => {
            itemid = await this.upload(file, siteId);
        });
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

    /** Under a name that is free: iPhones call many photos alike, and sites put a new file in the place of an old one. */
    private async upload(entry: FileEntry, siteId: string): Promise<number> {
        const { name, size, type } = await this.deviceFiles.getFileObjectFromFileEntry(entry);
        await this.picker.confirmUploadFile(size);
        await this.files.invalidateDirectory('my', undefined, siteId);
        const taken = getTakenNames(await this.files.getPrivateFiles(siteId));

        return (await this.picker.uploadGenericFile(entry.toURL(), takeName(taken, name), type, true, siteId)).itemid;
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
