import { inject, Service } from '@angular/core';

import { DeviceFiles, FileEntry } from '@device/files';
import { CoreFileProvider } from '@providers/file';

import { CoreEditorExtraParams, CoreEditorOfflineProvider } from './editor-offline';

/** Keeps the files that people have added to forms which are neither sent nor given up. Their drafts name them. */
@Service()
export class CoreEditorBegunFiles {
    private readonly device = inject(DeviceFiles);
    private readonly drafts = inject(CoreEditorOfflineProvider);
    private readonly files = inject(CoreFileProvider);
    /** Those that open forms show, as paths. A form may be open twice, and the one that closes first must not take them along. */
    private readonly shown = new Set<string>();
    private readonly tidied = new Map<string, Promise<void>>();

    /** Takes a file out of the folder that is emptied at each start. Gives it as it was where that cannot be done. */
    async keep(file: FileEntry, siteId: string): Promise<FileEntry> {
        try {
            const folder = this.getFolder(siteId);
            const name = await this.files.getUniqueNameInFolder(folder, file.name);

            return await this.files.moveFile(file.toURL(), `${folder}/${name}`);
        } catch {
            return file;
        }
    }

    isKept({ fullPath }: FileEntry, siteId: string): boolean {
        return this.files.getFileAndDirectoryFromPath(fullPath).directory === `/${this.getFolder(siteId)}`;
    }

    /** Says that an open form has a file. */
    noteShown({ fullPath }: FileEntry): void {
        this.shown.add(fullPath);
    }

    /** Those of some names that are still there, and in no open form. */
    async find(names: readonly string[], siteId: string): Promise<FileEntry[]> {
        const found = await Promise.all(
            names.map((name) => this.files.getFile(`${this.getFolder(siteId)}/${name}`).catch(() => undefined)),
        );

        return found.filter((file) => !!file && !this.shown.has(file.fullPath)) as FileEntry[];
    }

    /** Puts what was added to a form that never opens again into a folder of its own, and gives that, if there is anything. */
    async gather(extraParams: CoreEditorExtraParams, siteId: string): Promise<string | undefined> {
        const files = await this.find(await this.drafts.findFileNames(siteId, extraParams), siteId);
        const folder = `${this.getFolder(siteId)}/${crypto.randomUUID()}`;
        for (const file of files) {
            await this.files.moveFile(file.toURL(), `${folder}/${file.name}`);
        }

        return files.length ? folder : undefined;
    }

    /** Removes what no draft names any more, since the app was stopped too early. To be called before a form takes files. */
    tidyUp(siteId: string): Promise<void> {
        const tidying = this.tidied.get(siteId) ?? this.removeUnnamed(siteId).catch(() => undefined);
        this.tidied.set(siteId, tidying);

        return tidying;
    }

    private async removeUnnamed(siteId: string): Promise<void> {
        const entries = await this.files.getDirectoryContents(this.getFolder(siteId));
        // What another window has there may belong to an open form.
        if (!entries.length || (await this.device.areUsedElsewhere())) {
            return;
        }
        const named = new Set(await this.drafts.findFileNames(siteId));
        await Promise.allSettled(entries.filter(({ isFile, name }) => isFile && !named.has(name)).map((entry) => entry.remove()));
    }

    private getFolder(siteId: string): string {
        return `${this.files.getSiteFolder(siteId)}/drafts`;
    }
}
