import { inject, Service } from '@angular/core';

import { DeviceFiles } from '@device/files';
import { storedFilesBase } from '@device/stored-files';
import { CoreFilepoolFiles } from '@providers/filepool/files';
import { CoreFilepoolIdentity } from '@providers/filepool/identity';
import { CoreFilepoolStore } from '@providers/filepool/store';

import { CoreSiteFileAddress, readSiteAddress } from '@singletons/site-address';

import { decodePath } from '../../player/messages';
import type { CorePackageFiles } from './package-files';

/** A page of the pool: its name there is that of its entry. */
const POOL_PAGE = /^sites\/([^/]+)\/filepool\/([^/]+_[0-9a-f]{32})\.\w+$/;

/**
 * Finds the files around single pages that a site keeps with others, as in a folder: pictures and scripts of the same file area, on the
 * device or else on the site, and nothing else.
 */
@Service()
export class CoreSitePages {
    private readonly device = inject(DeviceFiles);
    private readonly files = inject(CoreFilepoolFiles);
    private readonly identity = inject(CoreFilepoolIdentity);
    private readonly store = inject(CoreFilepoolStore);

    /** Gives nothing for a page that is alone. */
    async open(url: string): Promise<CorePackageFiles | undefined> {
        const [address, place] = /^([^?#]*)(.*)$/.exec(url)!.slice(1);
        const [, siteId, fileId] = POOL_PAGE.exec(decodePath(address.slice(storedFilesBase().length))) ?? [];
        const page = fileId ? await this.store.findFile(siteId, fileId) : undefined;
        const file = readSiteAddress(page?.url);
        const area = file?.kind === 'file' && findArea(file);
        if (!area) {
            return undefined;
        }
        const path = file.path.split('/').map(encodeURIComponent).join('/');
        const [owner] = await this.store.getFileLinks(siteId, fileId);
        const fetch = async (names: string[]) => {
            const request = { siteId, url: area + names.map(encodeURIComponent).join('/') };

            return (await this.files.obtain({ ...request, component: owner?.component, componentId: owner?.componentId })).url;
        };

        return {
            id: `${siteId}/${this.identity.removeRevisionFromUrl(area)}`,
            siteId,
            start: path + place,
            getArchive: async () => undefined,
            find: async (wanted) => {
                const names = wanted.split('/');
                if (names.some((name) => /^\.{0,2}$/.test(name))) {
                    return null;
                }
                try {
                    const found = wanted === file.path ? address : await fetch(names);

                    return await (await this.device.getFile(found, '')).file();
                } catch {
                    return null;
                }
            },
        };
    }
}

/**
 * The address of the file area in which a file lies. The number in front of its path tells whose files they are, such as which handed-in
 * work, so it belongs to the area. Without one they may be from anybody, as is what people keep for themselves. Only who makes a course
 * describes its activities.
 */
function findArea({ area, component, context, isParameter, item, script, siteUrl }: CoreSiteFileAddress): string | undefined {
    const isDescription = /^mod_/.test(component) && area === 'intro';
    if (
        isParameter ||
        (item === undefined && !isDescription) ||
        !script.endsWith('pluginfile.php') ||
        component.toLowerCase() === 'user'
    ) {
        return undefined;
    }
    const place = [context, component, area, ...(item === undefined ? [] : [String(item)])].map(encodeURIComponent).join('/');

    return `${siteUrl}/${script.replace(/^pluginfile/, 'webservice/$&')}/${place}/`;
}
