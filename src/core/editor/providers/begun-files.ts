import { inject, Service } from '@angular/core';

import { CoreAttachment, getTakenNames, takeName } from '@core/fileuploader/classes/file-list';
import { DeviceFiles, FileEntry } from '@device/files';
import { CoreFileProvider } from '@providers/file';

import { CoreEditorExtraParams, CoreEditorOfflineProvider } from './editor-offline';

/** Keeps the files that people have added to forms which are neither sent nor given up. Their drafts name them. */
@Service()
export class CoreEditorBegunFiles {
    private readonly device = inject(DeviceFiles);
    private readonly drafts = inject(CoreEditorOfflineProvider);
    private readonly files = inject(CoreFileProvider);
    /** In how many open forms each stands, by path: one may be open twice, and must not take them along when it closes. */
    private readonly shown = new Map<string, number>();
    private readonly tidied = new Map<string, Promise<void>>();

    /**
     * Takes a file out of the folder that is emptied at each start. Gives it as it was where that cannot be done.
     *
     * @param others Those of its form: no two may have one name.
     */
    async keep(file: FileEntry, siteId: string, others: readonly CoreAttachment[] = []): Promise<FileEntry> {
        try {
            // What another form has under this name must never turn up here.
            const folder = `${this.getFolder(siteId)}/${crypto.randomUUID()}`;
            const name = takeName(getTakenNames(others), await this.files.getUniqueNameInFolder(folder, file.name));

            return await this.files.moveFile(file.toURL(), `${folder}/${name}`);
        } catch {
            return file;
        }
    }

    /** Gives a file that comes back another name if one of the others has its own by now. The draft still names the first. */
    async rename(file: FileEntry, siteId: string, others: readonly CoreAttachment[]): Promise<FileEntry> {
        const name = takeName(getTakenNames(others), file.name);
        if (name === file.name) {
            return file;
        }

        return this.files.copyFile(file.toURL(), `${this.getFolder(siteId)}/${crypto.randomUUID()}/${name}`).catch(() => file);
    }

    /** How drafts name a file. Empty for one that is not kept here. */
    getPath({ fullPath }: FileEntry, siteId: string): string {
        const folder = `/${this.getFolder(siteId)}/`;

        return fullPath.startsWith(folder) ? fullPath.slice(folder.length) : '';
    }

    /** Says once that an open form has a file. */
    noteShown({ fullPath }: FileEntry): void {
        this.shown.set(fullPath, (this.shown.get(fullPath) ?? 0) + 1);
    }

    /** Says that the form is closed. What its draft still names comes back with it, and the rest goes. */
    async release(files: readonly FileEntry[], siteId: string): Promise<void> {
        for (const { fullPath } of files) {
            this.shown.set(fullPath, this.shown.get(fullPath)! - 1);
        }
        const named = new Set(await this.drafts.findFilePaths(siteId));
        const isLeft = (file: FileEntry) => !this.shown.get(file.fullPath) && !named.has(this.getPath(file, siteId));
        await Promise.allSettled(files.filter(isLeft).map((file) => file.remove()));
    }

    /** Those of some paths that are still there. */
    async find(paths: readonly string[], siteId: string): Promise<FileEntry[]> {
        const found = await Promise.all(
            paths.map((path) => this.files.getFile(`${this.getFolder(siteId)}/${path}`).catch(() => undefined)),
        );

        return found.filter((file) => !!file);
    }

    /** Puts what was added to a form that never opens again into a folder of its own, and gives that, if there is anything. */
    async gather(extraParams: CoreEditorExtraParams, siteId: string): Promise<string | undefined> {
        const found = await this.find(await this.drafts.findFilePaths(siteId, extraParams), siteId);
        const files = found.filter(({ fullPath }) => !this.shown.get(fullPath));
        // Not among those that drafts name: it could be tidied away meanwhile.
        const folder = `${this.files.getSiteFolder(siteId)}/gathered/${crypto.randomUUID()}`;
        for (const file of files) {
            const name = await this.files.getUniqueNameInFolder(folder, file.name);
            await this.files.moveFile(file.toURL(), `${folder}/${name}`);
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
        const named = new Set((await this.drafts.findFilePaths(siteId)).map((path) => path.split('/')[0]));
        const unnamed = entries.filter(({ name }) => !named.has(name));
        await Promise.allSettled(unnamed.map((entry) => entry.remove()));
    }

    private getFolder(siteId: string): string {
        return `${this.files.getSiteFolder(siteId)}/drafts`;
    }
}
