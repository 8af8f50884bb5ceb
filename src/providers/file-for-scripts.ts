import { inject, Service } from '@angular/core';

import type { DeviceFileMetadata, FileEntry } from '@device/files';
import { DeviceZip, type DeviceZipProgress } from '@device/zip';
import { CoreMimetypeUtils } from '@providers/utils/mimetype';

import { CoreFileProvider } from './file';

/** What scripts of sites find in `CoreFileProvider` besides its own operations. */
@Service()
export class CoreFileProviderForScripts {
    private readonly service = inject(CoreFileProvider);
    private readonly zip = inject(DeviceZip);

    getBasePathToDownload(): Promise<string> {
        return this.service.getBasePath();
    }

    createFile(path: string, failIfExists?: boolean): Promise<FileEntry> {
        return this.service.create(false, path, failIfExists);
    }

    async getMetadataFromPath(path: string, isDir?: boolean): Promise<DeviceFileMetadata> {
        return (isDir ? await this.service.getDir(path) : await this.service.getFile(path)).getMetadata();
    }

    /** Replaces text in a text file. Gives nothing when there is none to replace. */
    async replaceInFile(path: string, search: string | RegExp, newValue: string): Promise<FileEntry | undefined> {
        const content = await this.service.readFile(path);
        const replaced = content.replace(search, newValue);

        return replaced === content ? undefined : this.service.writeFile(path, replaced);
    }

    copyExternalFile(from: string, to: string): Promise<FileEntry> {
        return this.service.copyOrMoveExternalFile(from, to, true);
    }

    moveExternalFile(from: string, to: string): Promise<FileEntry> {
        return this.service.copyOrMoveExternalFile(from, to, false);
    }

    /** Unpacks an archive: into a folder that is emptied before, or else beside the archive under its name. */
    async unzipFile(
        path: string,
        destFolder?: string,
        onProgress?: (progress: DeviceZipProgress) => void,
        recreateDir = true,
    ): Promise<void> {
        const archive = await this.service.getFile(path);
        if (destFolder && recreateDir) {
            await this.service.removeDir(destFolder).catch(() => undefined);
            await this.service.createDir(destFolder);
        }
        const destination = this.service.addBasePathIfNeeded(destFolder || CoreMimetypeUtils.instance.removeExtension(path));
        if ((await this.zip.unzip(archive.toURL(), destination, onProgress)) === -1) {
            throw 'Unzip failed.';
        }
    }
}
