import { inject, Injector, Service } from '@angular/core';

import { CoreError } from '@classes/error';
import { CoreFilepoolFiles } from '@providers/filepool/files';
import type { CoreFilepoolRequest } from '@providers/filepool/records';
import { CoreSite } from '@providers/site';
import { CoreSitesProvider } from '@providers/sites';
import { CoreWSExternalFile, CoreWSExternalWarning } from '@providers/ws';
import { makeSingleton } from '@singletons/core.singletons';

import {
    calculateOnlinePlayerUrl,
    CoreH5PDisplayOptions,
    getDisplayOptionsFromUrlParams,
    getUrlParamsFromDisplayOptions,
    treatH5PUrl,
} from '../classes/display-options';
import type { CoreH5PPlayer } from './player';
import type { CoreH5PStorage } from './storage';

const GET_TRUSTED = 'core_h5p_get_trusted_h5p_file';

/** What a site allows and gives for interactive content. */
@Service()
export class CoreH5PProvider {
    private static readonly COMPONENT = 'bvaH5P';
    private static readonly ROOT_CACHE_KEY = `${CoreH5PProvider.COMPONENT}:`;

    /** For scripts of sites: the addresses under which the site's own player plays something. */
    readonly h5pPlayer = { calculateOnlinePlayerUrl, getDisplayOptionsFromUrlParams, getUrlParamsFromDisplayOptions };

    private readonly filepool = inject(CoreFilepoolFiles);
    private readonly sites = inject(CoreSitesProvider);
    private readonly injector = inject(Injector);

    /** Whether a site prepares packages for the app; the current one by default. */
    canGetTrustedH5PFileInSite(site = this.sites.getCurrentSite()): boolean {
        return site?.wsAvailable(GET_TRUSTED) ?? false;
    }

    /** Whether a site wants packages to be played online only. */
    isOfflineDisabledInSite(site = this.sites.getCurrentSite()): boolean {
        return site?.isFeatureDisabled('NoDelegate_H5POffline') ?? false;
    }

    /** Whether packages of a site may be kept on the device. */
    canDownload(site = this.sites.getCurrentSite()): boolean {
        return !!site?.canDownloadFiles() && !this.isOfflineDisabledInSite(site);
    }

    /** The copy of a package that the site has checked and prepared for the app. */
    async getTrustedH5PFile(
        url: string,
        options: CoreH5PDisplayOptions = {},
        ignoreCache = false,
        siteId?: string,
    ): Promise<CoreWSExternalFile & { fileurl: string }> {
        const site = await this.sites.getSite(siteId);
        const params = Object.entries(getUrlParamsFromDisplayOptions(options)).map(([name, value]) => [name, Number(value)]);
        const cacheKey = this.getTrustedH5PFileCacheKey(url);
        const { files = [], warnings = [] } = await site.read<{
            files?: (CoreWSExternalFile & { fileurl: string })[];
            warnings?: CoreWSExternalWarning[];
        }>(
            GET_TRUSTED,
            { url: treatH5PUrl(url, site.getURL()), ...Object.fromEntries(params) },
            {
                cacheKey,
                component: CoreH5PProvider.COMPONENT,
                updateFrequency: CoreSite.FREQUENCY_RARELY,
                shape: { 'files?': [{ fileurl: '' }] },
                ...(ignoreCache && { getFromCache: false, emergencyCache: false }),
            },
        );
        if (warnings.length || !files.length) {
            // A refusal that passes must not be heard for half a day.
            await site.invalidateWsCacheForKey(cacheKey);
            throw warnings[0] ?? new CoreError('File not found');
        }

        return files[0];
    }

    async invalidateGetTrustedH5PFile(url: string, siteId?: string): Promise<void> {
        const site = await this.sites.getSite(siteId);
        await site.invalidateWsCacheForKey(this.getTrustedH5PFileCacheKey(url));
    }

    async invalidateAllGetTrustedH5PFile(siteId?: string): Promise<void> {
        const site = await this.sites.getSite(siteId);
        await site.invalidateWsCacheForKeyStartingWith(this.getTrustedH5PFileCacheKey(''));
    }

    /**
     * Downloads a package for somebody who waits to play it, or joins its download. Gives false when an old copy is there and will
     * do, since the site says nothing.
     */
    async downloadToPlay(request: CoreFilepoolRequest, hasCopy: boolean): Promise<boolean> {
        const site = await this.sites.getSite(request.siteId);
        const begun = Promise.withResolvers<void>();
        const download = this.filepool.download({
            ...request,
            onProgress: (progress) => {
                begun.resolve();
                request.onProgress?.(progress);
            },
        });
        if (hasCopy && (await site.outlasts(Promise.race([begun.promise, download])))) {
            download.catch(() => undefined);

            return false;
        }
        await download;

        return true;
    }

    /** Plays downloaded packages. It is much, and few need it at once. */
    async getPlayer(): Promise<CoreH5PPlayer> {
        const { CoreH5PPlayer: player } = await import('./player');

        return this.injector.get(player);
    }

    /** Keeps what packages brought. */
    async getStorage(): Promise<CoreH5PStorage> {
        const { CoreH5PStorage: storage } = await import('./storage');

        return this.injector.get(storage);
    }

    private getTrustedH5PFileCacheKey(url: string): string {
        return `${CoreH5PProvider.ROOT_CACHE_KEY}trustedH5PFile:${url}`;
    }
}

export class CoreH5P extends makeSingleton(CoreH5PProvider) {}
