import { inject, Service } from '@angular/core';
import { TranslateService } from '@ngx-translate/core';

import { CoreError } from '@classes/error';
import type { FileEntry } from '@device/files';
import { CorePluginFileDownloadableResult, CorePluginFileHandler } from '@providers/plugin-file-delegate';
import type { CoreSite } from '@providers/site';
import { CoreSitesProvider } from '@providers/sites';
import { CoreMimetypeUtilsProvider } from '@providers/utils/mimetype';
import { CoreUrlUtilsProvider } from '@providers/utils/url';
import { CoreUtilsProvider } from '@providers/utils/utils';
import { CoreWSExternalFile } from '@providers/ws';
import { readSiteAddress } from '@singletons/site-address';

import { CoreH5PProvider } from './h5p';

/** Whether an address leads to where a site keeps the copies that it has checked and prepared for apps. Nobody else can put one there. */
function isCheckedCopy(url: string, site: CoreSite): boolean {
    const file = readSiteAddress(url.replaceAll('&amp;', '&'), site.getURL());

    return file?.kind === 'file' && file.script === 'pluginfile.php' && file.component === 'core_h5p' && file.area === 'export';
}

/** Has the pool fetch the site's own copy of a package, and makes what it fetched ready to play. */
@Service()
export class CoreH5PPluginFileHandler implements CorePluginFileHandler {
    readonly name = 'CoreH5PPluginFileHandler';

    private readonly h5p = inject(CoreH5PProvider);
    private readonly sites = inject(CoreSitesProvider);
    private readonly urls = inject(CoreUrlUtilsProvider);
    private readonly utils = inject(CoreUtilsProvider);
    private readonly mimetypes = inject(CoreMimetypeUtilsProvider);
    private readonly translate = inject(TranslateService);

    isEnabled(): boolean {
        return this.h5p.canGetTrustedH5PFileInSite();
    }

    shouldHandleFile({ fileurl = '' }: CoreWSExternalFile): boolean {
        return this.mimetypes.guessExtensionFromUrl(fileurl) === 'h5p';
    }

    async isFileDownloadable(_file: CoreWSExternalFile, siteId?: string): Promise<CorePluginFileDownloadableResult> {
        return this.h5p.isOfflineDisabledInSite(await this.sites.getSite(siteId))
            ? { downloadable: false, reason: this.translate.instant('core.h5p.offlinedisabled') }
            : { downloadable: true };
    }

    async getDownloadableFile(file: CoreWSExternalFile, siteId?: string): Promise<CoreWSExternalFile> {
        const { fileurl = '' } = file;
        const site = await this.sites.getSite(siteId);

        return isCheckedCopy(fileurl, site) ? file : this.h5p.getTrustedH5PFile(fileurl, {}, false, siteId);
    }

    invalidate(siteId: string): Promise<void> {
        return this.h5p.invalidateAllGetTrustedH5PFile(siteId);
    }

    getDownloadableFilesFromHTML(container: HTMLElement): string[] {
        return [...container.querySelectorAll<HTMLIFrameElement>('iframe.h5p-iframe')]
            .map((frame) => this.urls.extractUrlParams(frame.getAttribute('src') ?? '')['url'])
            .filter(Boolean);
    }

    async getFileSize(file: CoreWSExternalFile, siteId?: string): Promise<number | undefined> {
        try {
            return (await this.getDownloadableFile(file, siteId)).filesize;
        } catch (error) {
            if (this.utils.isWebServiceError(error)) {
                // The site does not give it to the app.
                return 0;
            }
            throw error;
        }
    }

    async treatDownloadedFile(fileUrl: string, file: FileEntry, siteId = this.sites.getCurrentSiteId()): Promise<void> {
        // What is unpacked runs in all packages that need the same libraries.
        if (!isCheckedCopy(fileUrl, await this.sites.getSite(siteId))) {
            throw new CoreError('The site has not checked this package.');
        }
        await (await this.h5p.getPlayer()).save(file, siteId);
    }

    async fileDeleted(_fileUrl: string, path: string, siteId = this.sites.getCurrentSiteId()): Promise<void> {
        await (await this.h5p.getStorage()).deleteContent(path, siteId);
    }
}
