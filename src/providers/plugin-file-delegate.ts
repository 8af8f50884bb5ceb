import { Service } from '@angular/core';

import { CoreDelegate, CoreDelegateHandler } from './delegate';
import { FileEntry } from '@device/files';
import { makeSingleton } from '@singletons/core.singletons';

import { CoreFilepoolProgressListener } from './filepool/records';
import { CoreFileSizeSum } from './utils/dom-types';
import { CoreWSExternalFile } from './ws/records';

export interface CorePluginFileDownloadableResult {
    downloadable: boolean;
    /** Why not, for the user. */
    reason?: string;
}

/**
 * Special treatment of some files of a site. `args` are the parts of a file's address after "pluginfile.php": the context, the
 * server component, the file area, and the rest of the path.
 */
export interface CorePluginFileHandler extends CoreDelegateHandler {
    /** The server component whose revisions the handler knows, such as "mod_resource". */
    component?: string;
    /** Finds the revision in an address, as its first group. */
    getComponentRevisionRegExp?(args: string[]): RegExp | undefined;
    /** What to put in place of what that finds, so that all revisions have one address. */
    getComponentRevisionReplace?(args: string[]): string;
    /** The file to download in place of this one. */
    getDownloadableFile?(
        file: CoreWSExternalFile,
        siteId?: string,
    ): CoreWSExternalFile | undefined | Promise<CoreWSExternalFile | undefined>;
    /** Makes old what is known of such files, so that the site is asked anew. */
    invalidate?(siteId: string): unknown;
    /** Addresses of files that an HTML element needs, where links and sources do not tell. */
    getDownloadableFilesFromHTML?(container: HTMLElement): string[];
    /** That of what is downloaded in its place, in bytes; nothing when it is not known. */
    getFileSize?(file: CoreWSExternalFile, siteId?: string): number | undefined | Promise<number | undefined>;
    isFileDownloadable?(
        file: CoreWSExternalFile,
        siteId?: string,
    ): CorePluginFileDownloadableResult | Promise<CorePluginFileDownloadableResult>;
    /** Called after a stored file was removed. */
    fileDeleted?(fileUrl: string, path: string, siteId?: string): unknown;
    /** Whether the operations on single files are for this handler. */
    shouldHandleFile?(file: CoreWSExternalFile): boolean;
    /** Called after a download, before the file counts as stored. */
    treatDownloadedFile?(fileUrl: string, file: FileEntry, siteId?: string, onProgress?: CoreFilepoolProgressListener): unknown;
}

/** Asks the features that know more of their files than their address tells. */
@Service()
export class CorePluginFileDelegate extends CoreDelegate<CorePluginFileHandler> {
    protected override readonly handlerNameProperty = 'component';

    constructor() {
        super('CorePluginFileDelegate');
    }

    getComponentRevisionRegExp(args: string[]): RegExp | undefined {
        return this.getComponentHandler(args)?.getComponentRevisionRegExp?.(args);
    }

    /** The address with revision 0, which all revisions of a file share. */
    removeRevisionFromUrl(url: string, args: string[]): string {
        const handler = this.getComponentHandler(args);
        const revision = handler?.getComponentRevisionReplace && handler.getComponentRevisionRegExp?.(args);

        return revision ? url.replace(revision, () => handler.getComponentRevisionReplace!(args)) : url;
    }

    getHandlerForFile(file: CoreWSExternalFile): CorePluginFileHandler | undefined {
        return Object.values(this.enabledHandlers).find((handler) => handler.shouldHandleFile?.(file));
    }

    async isFileDownloadable(file: CoreWSExternalFile, siteId?: string): Promise<CorePluginFileDownloadableResult> {
        return (await this.getHandlerForFile(file)?.isFileDownloadable?.(file, siteId)) ?? { downloadable: true };
    }

    /** The file that is really downloaded. Fails with the reason when it can't be. */
    getDownloadableFile(file: CoreWSExternalFile, siteId?: string): Promise<CoreWSExternalFile> {
        return this.getHandlerDownloadableFile(file, this.getHandlerForFile(file), siteId);
    }

    async getHandlerDownloadableFile(
        file: CoreWSExternalFile,
        handler?: CorePluginFileHandler,
        siteId?: string,
    ): Promise<CoreWSExternalFile> {
        const { downloadable, reason } = await this.isFileDownloadable(file, siteId);
        if (!downloadable) {
            throw reason;
        }

        return (await handler?.getDownloadableFile?.(file, siteId)) ?? file;
    }

    /** Makes old what sites have said about the files to download. */
    async invalidate(siteId: string): Promise<void> {
        await Promise.all(Object.values(this.enabledHandlers).map((handler) => handler.invalidate?.(siteId)));
    }

    /** In bytes: 0 when there is nothing to download, nothing when it is not known. */
    async getFileSize(file: CoreWSExternalFile, siteId?: string): Promise<number | undefined> {
        const { downloadable } = await this.isFileDownloadable(file, siteId);
        if (!downloadable) {
            return 0;
        }

        const handler = this.getHandlerForFile(file);

        return handler?.getFileSize
            ? handler.getFileSize(file, siteId)
            : (await this.getHandlerDownloadableFile(file, handler, siteId)).filesize;
    }

    async getFilesSize(files: CoreWSExternalFile[], siteId?: string): Promise<CoreFileSizeSum> {
        const sizes = await Promise.all(files.map((file) => this.getFileSize(file, siteId)));

        return {
            size: sizes.reduce<number>((sum, size) => sum + (size ?? 0), 0),
            total: sizes.every((size) => size !== undefined && size !== null),
        };
    }

    getDownloadableFilesFromHTML(container: HTMLElement): string[] {
        return Object.values(this.enabledHandlers).flatMap((handler) => handler.getDownloadableFilesFromHTML?.(container) ?? []);
    }

    /** Gives the file's handler a file that was just downloaded. Fails when the handler can't use it. */
    async treatDownloadedFile(
        fileUrl: string,
        file: FileEntry,
        siteId?: string,
        onProgress?: CoreFilepoolProgressListener,
    ): Promise<void> {
        await this.getHandlerForFile({ fileurl: fileUrl })?.treatDownloadedFile?.(fileUrl, file, siteId, onProgress);
    }

    async fileDeleted(fileUrl: string, path: string, siteId?: string): Promise<void> {
        await this.getHandlerForFile({ fileurl: fileUrl })?.fileDeleted?.(fileUrl, path, siteId);
    }

    /** Enabled or not: the name of a stored file must not depend on which account is current, or whether any is. */
    private getComponentHandler(args: string[]): CorePluginFileHandler | undefined {
        return this.getHandler(args[1]);
    }
}

export class CorePluginFile extends makeSingleton(CorePluginFileDelegate) {}
