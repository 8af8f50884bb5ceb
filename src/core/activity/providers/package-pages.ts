import { inject, Service, signal } from '@angular/core';

import { CoreError } from '@classes/error';
import { CoreAppProvider } from '@providers/app';
import { CoreFileProvider } from '@providers/file';
import { CoreFilepoolFiles } from '@providers/filepool/files';
import { CoreFilepoolPackages } from '@providers/filepool/packages';
import { withoutForcedDownload } from '@providers/filepool/identity';
import { CoreSitesProvider } from '@providers/sites';
import { CoreConstants } from '@singletons/constants';

import { CoreCourseModuleContent, CoreCourseModuleData } from '@core/course/providers/records';

const withoutSlash = (path: string): string => path.replace(/^\//, '');

/** Where a file lies among the others of its module. */
export const getContentPath = ({ filepath, filename }: CoreCourseModuleContent): string =>
    withoutSlash(`${filepath ?? ''}${filename ?? ''}`);

/** The file that a path of a table of contents may mean, and what follows it in an address: some are written as links. */
function readPath(path: string): [file: string, rest: string][] {
    const [, file, rest] = /^([^?#]*)(.*)$/s.exec(path)!;
    try {
        return [
            [path, ''],
            [decodeURIComponent(file), rest],
        ];
    } catch {
        return [[path, '']];
    }
}

/** Finds the pages of resources that are downloaded into folders of their own. */
@Service()
export class CoreCoursePackagePages {
    private readonly app = inject(CoreAppProvider);
    private readonly files = inject(CoreFileProvider);
    private readonly filepool = inject(CoreFilepoolFiles);
    private readonly packages = inject(CoreFilepoolPackages);
    private readonly sites = inject(CoreSitesProvider);

    /** The address at which `core-iframe` shows a page: on the device, or else on the site. Fails if neither can be had. */
    async getAddress(module: CoreCourseModuleData, path: string, siteId: string): Promise<string> {
        const folder = await this.filepool.getPackageDirPathByUrl(siteId, module.url ?? '');
        const readings = readPath(withoutSlash(path));
        for (const [file, rest] of readings) {
            const entry = await this.files.getFile(`${folder}/${file}`).catch(() => undefined);
            if (entry) {
                return entry.toURL() + rest;
            }
        }
        for (const [file, rest] of readings) {
            const { fileurl } = module.contents?.find((entry) => entry.type === 'file' && getContentPath(entry) === file) ?? {};
            if (fileurl && this.app.isOnline()) {
                return (await this.getOnlineAddress(fileurl, siteId)) + rest;
            }
        }
        throw new CoreError();
    }

    /** When the copy on the device was downloaded. One that is still on its way does not count yet. */
    async getCopyTime(component: string, moduleId: number, siteId: string): Promise<number | undefined> {
        const copy = await this.packages.getPackageData(siteId, component, moduleId).catch(() => undefined);
        const isOnItsWay = copy?.status === CoreConstants.DOWNLOADING;

        return (isOnItsWay ? copy?.previousDownloadTime : copy?.downloadTime) ?? undefined;
    }

    private async getOnlineAddress(url: string, siteId: string): Promise<string> {
        const site = await this.sites.getSite(siteId);
        // Scripts of the page read where they are, so that must not tell them the account's token.
        if (!(await site.checkTokenPluginFile(url))) {
            throw new CoreError();
        }

        return site.fixPluginfileURL(withoutForcedDownload(url));
    }
}

/** What a frame shows of a resource. */
export class CoreCoursePackageFrame {
    readonly src = signal('');
    private copyTime?: number;

    /**
     * Shows a page. One that is there already keeps its place and what was typed into it, unless it comes from a newer copy.
     *
     * @param copyTime What `getCopyTime` gave before the address was asked for.
     * @param mustReload Whether the user asked for it.
     */
    show(address: string, copyTime: number | undefined, mustReload: boolean): void {
        const isSame = this.src() === address;
        const isNewer = this.copyTime !== copyTime;
        this.copyTime = copyTime;
        if (!isSame) {
            this.src.set(address);
        } else if (isNewer || mustReload) {
            this.src.set('');
            setTimeout(() => this.src() || this.src.set(address));
        }
    }
}
