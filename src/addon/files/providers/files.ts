import { inject, Service } from '@angular/core';

import { CoreSite } from '@providers/site';
import { CoreSitesProvider } from '@providers/sites';
import { CoreMimetypeUtilsProvider } from '@providers/utils/mimetype';
import type { CoreWSExternalFile } from '@providers/ws';

/** The trees of files that a site keeps: the user's own, and those for everybody. */
export type AddonFilesRoot = 'my' | 'site';

/** What the site is asked for the content of a folder. */
export interface AddonFilesFolder {
    contextid: number | null;
    component: string;
    filearea: string;
    itemid: number;
    filepath: string;
    filename: string;
    contextlevel?: string;
    instanceid?: number;
}

/** A file or folder in a list. */
export interface AddonFilesFile extends CoreWSExternalFile {
    contextid: number;
    component: string;
    filearea: string;
    itemid: number;
    isdir: boolean;
    /** What opens it, if it is a folder. */
    link?: AddonFilesFolder;
    /** The address of its icon. */
    imgPath: string;
}

export interface AddonFilesPrivateFilesInfo {
    filecount: number;
    foldercount: number;
    filesize: number;
    /** In bytes: what counts for the quota. */
    filesizewithoutreferences: number;
}

type FolderAnswer = Omit<AddonFilesFile, 'link' | 'imgPath'>;

const ROOT_CACHE_KEY = 'bvaFiles:';

/** Reads the files that the site keeps for the user and for everybody. */
@Service()
export class AddonFilesProvider {
    static readonly PRIVATE_FILES_COMPONENT = 'bvaFilesMy';
    static readonly SITE_FILES_COMPONENT = 'bvaFilesSite';

    private readonly sites = inject(CoreSitesProvider);
    private readonly mimetypes = inject(CoreMimetypeUtilsProvider);

    async getFiles(folder: AddonFilesFolder, siteId?: string): Promise<AddonFilesFile[]> {
        const site = await this.sites.getSite(siteId);
        const { files = [] } = await site.read<{ files?: FolderAnswer[] }>('core_files_get_files', folder, {
            cacheKey: this.getFilesListCacheKey(folder),
            updateFrequency: CoreSite.FREQUENCY_SOMETIMES,
        });

        return files.map((file) => ({
            ...file,
            ...(file.isdir ? { link: this.createLink(file) } : {}),
            imgPath: file.isdir ? this.mimetypes.getFolderIcon() : this.mimetypes.getFileIcon(file.filename ?? ''),
        }));
    }

    async getPrivateFiles(siteId?: string): Promise<AddonFilesFile[]> {
        return this.getFiles(await this.getPrivateFilesRootParams(siteId), siteId);
    }

    getSiteFiles(siteId?: string): Promise<AddonFilesFile[]> {
        return this.getFiles(this.getSiteFilesRootParams(), siteId);
    }

    async getPrivateFilesInfo(userId?: number, siteId?: string): Promise<AddonFilesPrivateFilesInfo> {
        const site = await this.sites.getSite(siteId);
        const userid = userId || site.getUserId();

        return site.read(
            'core_user_get_private_files_info',
            { userid },
            {
                cacheKey: this.getPrivateFilesInfoCacheKey(userid),
                updateFrequency: CoreSite.FREQUENCY_SOMETIMES,
            },
        );
    }

    async invalidateDirectory(root: AddonFilesRoot | undefined, path?: AddonFilesFolder, siteId?: string): Promise<void> {
        const folder = path ?? (root === 'site' ? this.getSiteFilesRootParams() : await this.getPrivateFilesRootParams(siteId));
        await (await this.sites.getSite(siteId)).invalidateWsCacheForKey(this.getFilesListCacheKey(folder));
    }

    async invalidatePrivateFilesInfoForUser(userId?: number, siteId?: string): Promise<void> {
        const site = await this.sites.getSite(siteId);
        await site.invalidateWsCacheForKey(this.getPrivateFilesInfoCacheKey(userId || site.getUserId()));
    }

    /** Adds what was uploaded into a draft area to the user's own files. */
    async moveFromDraftToPrivate(draftId: number, siteId?: string): Promise<void> {
        const site = await this.sites.getSite(siteId);
        await site.write('core_user_add_user_private_files', { draftid: draftId }, { responseExpected: false });
    }

    canViewPrivateFiles(): boolean {
        return this.currentSiteHas('AddonFilesPrivateFiles');
    }

    canViewSiteFiles(): boolean {
        return this.currentSiteHas('AddonFilesSiteFiles');
    }

    canUploadFiles(): boolean {
        return (
            this.canViewPrivateFiles() &&
            this.currentSiteHas('AddonFilesUpload') &&
            this.site!.canUploadFiles() &&
            // Older sites do not say.
            this.site!.getInfo()?.usercanmanageownfiles !== false
        );
    }

    /** Whether what is uploaded can be moved to the user's own files. */
    async versionCanUploadFiles(siteId?: string): Promise<boolean> {
        return (await this.sites.getSite(siteId)).wsAvailable('core_user_add_user_private_files');
    }

    canGetPrivateFilesInfo(): boolean {
        return !!this.site?.wsAvailable('core_user_get_private_files_info');
    }

    isPluginEnabled(): boolean {
        return this.canViewPrivateFiles() || this.canViewSiteFiles() || this.canUploadFiles();
    }

    private get site(): CoreSite | undefined {
        return this.sites.getCurrentSite();
    }

    private currentSiteHas(feature: string): boolean {
        return !!this.site?.wsAvailable('core_files_get_files') && !this.site.isFeatureDisabled(feature);
    }

    private createLink({ contextid, component, filearea, itemid, filepath, filename }: FolderAnswer): AddonFilesFolder {
        return {
            contextid: contextid || null,
            component: component || '',
            filearea: filearea || '',
            itemid: itemid || 0,
            filepath: filepath || '',
            // Inside a component, the path says it all.
            filename: component ? '' : filename || '',
        };
    }

    private async getPrivateFilesRootParams(siteId?: string): Promise<AddonFilesFolder> {
        const site = await this.sites.getSite(siteId);

        return {
            contextid: -1,
            component: 'user',
            filearea: 'private',
            contextlevel: 'user',
            instanceid: site.getUserId(),
            itemid: 0,
            filepath: '',
            filename: '',
        };
    }

    private getSiteFilesRootParams(): AddonFilesFolder {
        return { contextid: 0, component: '', filearea: '', itemid: 0, filepath: '', filename: '' };
    }

    private getFilesListCacheKey(folder: AddonFilesFolder): string {
        const { contextid, component, filearea, itemid, filepath, filename, contextlevel = '', instanceid = 0 } = folder;
        const place = [contextlevel, instanceid, contextid, component, filearea, itemid, filepath, filename];

        return `${ROOT_CACHE_KEY}list:${JSON.stringify(place)}`;
    }

    private getPrivateFilesInfoCacheKey(userId: number): string {
        return `${ROOT_CACHE_KEY}privateInfo:${userId}`;
    }
}
