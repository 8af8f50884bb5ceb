import { inject, Service } from '@angular/core';

import { CoreFileProvider } from '@providers/file';
import { CoreFilepoolFiles } from '@providers/filepool/files';
import { CoreFilepoolStore } from '@providers/filepool/store';
import { CoreFilepoolTexts } from '@providers/filepool/texts';
import { CoreSitesProvider } from '@providers/sites';
import { completeUrlsInCSS, convertLengths } from '@providers/utils/dom-html';
import { CoreTextUtilsProvider } from '@providers/utils/text';
import { CoreUrlUtilsProvider } from '@providers/utils/url';
import { CoreUtilsProvider } from '@providers/utils/utils';
import { CoreWSProvider } from '@providers/ws';

import type { CoreSitePluginsHandlerSchema } from './records';
import { CoreSitePluginsProvider } from './siteplugins';

const { COMPONENT } = CoreSitePluginsProvider;
const ID_PREFIX = 'siteplugin-';

export interface CoreSitePluginsStyleSheet {
    /** Where it was downloaded from. */
    url: string;
    code: string;
    version?: number;
}

/** The style sheets that plug-ins bring: kept on the device, and in force in the whole app. */
@Service()
export class CoreSitePluginsStyles {
    private readonly fileStore = inject(CoreFilepoolStore);
    private readonly fileTexts = inject(CoreFilepoolTexts);
    private readonly filepool = inject(CoreFilepoolFiles);
    private readonly files = inject(CoreFileProvider);
    private readonly sites = inject(CoreSitesProvider);
    private readonly textUtils = inject(CoreTextUtilsProvider);
    private readonly urls = inject(CoreUrlUtilsProvider);
    private readonly utils = inject(CoreUtilsProvider);
    private readonly ws = inject(CoreWSProvider);

    /** Gives nothing for a handler without a style sheet. */
    async download(
        uniqueName: string,
        { styles }: CoreSitePluginsHandlerSchema,
        siteId: string,
    ): Promise<CoreSitePluginsStyleSheet | undefined> {
        const site = await this.sites.getSite(siteId);
        const url = styles?.url && this.getUrl(styles.url, site.getURL(), styles.version);
        const componentId = `${uniqueName}#main`;
        void this.removeOld(siteId, componentId, url);
        if (!url) {
            return undefined;
        }

        const version = Number(styles.version) || undefined;
        const code = this.files.isAvailable()
            ? await this.files.readFile(
                  await this.filepool.download({ siteId, url, component: COMPONENT, componentId, revision: version }),
              )
            : await this.ws.getText(url);

        return { url, code, version };
    }

    /** Puts the sheet in force. Sheets stand in the order of their handlers' names, whichever comes first. */
    load(uniqueName: string, { url, code, version }: CoreSitePluginsStyleSheet, siteId: string): void {
        const element = document.createElement('style');
        element.id = ID_PREFIX + uniqueName;
        element.textContent = convertLengths(completeUrlsInCSS(code, url, (address) => this.urls.isLocalFileUrl(address)));
        document.getElementById(element.id)?.remove();

        const others = [...document.head.querySelectorAll<HTMLStyleElement>(`style[id^="${ID_PREFIX}"]`)];
        document.head.insertBefore(element, others.find(({ id }) => id > element.id) ?? null);

        // The next start finds the files that it refers to on the device.
        void this.utils.ignoreErrors(this.fileTexts.treatCSSCode(siteId, url, code, COMPONENT, uniqueName, version));
    }

    private getUrl(address: string, siteUrl: string, version?: number | string): string {
        const url = this.urls.isAbsoluteURL(address) ? address : this.textUtils.concatenatePaths(siteUrl, address);

        return version ? `${url}${url.includes('?') ? '&' : '?'}version=${version}` : url;
    }

    private async removeOld(siteId: string, componentId: string, url: string | undefined): Promise<void> {
        const files = await this.fileStore.getFilesByComponent(siteId, COMPONENT, componentId).catch(() => []);
        await Promise.allSettled(
            files.filter((file) => file.url !== url).map((file) => this.filepool.removeFileByUrl(siteId, file.url)),
        );
    }
}
