import { inject, Service } from '@angular/core';
import { TranslateService } from '@ngx-translate/core';
import { firstValueFrom } from 'rxjs';

import { CoreFileUploaderProvider } from '@core/fileuploader/providers/fileuploader';
import type { CoreFileUploaderHandlerResult } from '@core/fileuploader/providers/delegate';
import { DeviceFileError } from '@device/files';
import type { DeviceIncomingFile } from '@device/incoming-files';
import { CoreModals } from '@navigation/modals';
import { CoreFileProvider, FileEntry } from '@providers/file';
import { CoreInitDelegate } from '@providers/init';
import { CoreLoggerProvider } from '@providers/logger';
import { CoreSitesProvider } from '@providers/sites';
import { CoreAlertHandle, CoreDomUtilsProvider } from '@providers/utils/dom';

import { CoreSharedFilesProvider } from './sharedfiles';

/** Finds out which account gets a file that another program handed over, and lets the user pick from what accounts got. */
@Service()
export class CoreSharedFilesHelperProvider {
    private readonly dom = inject(CoreDomUtilsProvider);
    private readonly files = inject(CoreFileProvider);
    private readonly init = inject(CoreInitDelegate);
    private readonly logger = inject(CoreLoggerProvider).getInstance('CoreSharedFilesHelperProvider');
    private readonly modals = inject(CoreModals);
    private readonly sharedFiles = inject(CoreSharedFilesProvider);
    private readonly sites = inject(CoreSitesProvider);
    private readonly translate = inject(TranslateService);
    private readonly uploader = inject(CoreFileUploaderProvider);

    /** Two of one name that come at the same moment must find each other in the inbox. */
    private lastArrival = Promise.resolve();
    /** Files are dealt with one after another, so that none is taken in twice, and the user is asked one thing at a time. */
    private lastIntake = Promise.resolve();
    private isChoosing = false;
    /** What was told last, if anything. */
    private lastAnswer?: CoreAlertHandle;

    /** Keeps files that do not lie in the inbox yet, and goes on with them. */
    receive(files: readonly DeviceIncomingFile[]): Promise<void> {
        return (this.lastArrival = this.lastArrival.then(async () => {
            for (const file of files) {
                try {
                    await this.sharedFiles.addToInbox(await file.getFile());
                } catch (error) {
                    this.lastAnswer = await this.dom.showErrorModalDefault(error, 'core.fileuploader.errorreadingfile', true);
                }
            }
            void this.searchIOSNewSharedFiles();
        }));
    }

    /**
     * Takes in what is new. Never fails.
     *
     * @param path The address of a file that the app was opened with; without one, all that is new in the inbox is taken in.
     */
    searchIOSNewSharedFiles(path?: string): Promise<void> {
        if (path || !this.isChoosingSite()) {
            this.lastIntake = this.lastIntake
                .then(() => this.takeIn(path))
                .catch((error) => {
                    // Without an inbox nothing is new, and what is gone from it was taken in before.
                    if (error && error.code !== DeviceFileError.NOT_FOUND) {
                        this.logger.error('Error searching iOS new shared files', error, path);
                    }
                });
        }

        return this.lastIntake;
    }

    /** Moves a file into the folder of an account, and tells how it went. A file that could not be moved stays where it is. */
    async storeSharedFileInSite(entry: FileEntry, siteId?: string, isInbox?: boolean): Promise<void> {
        siteId = siteId || this.sites.getCurrentSiteId();
        try {
            await this.sharedFiles.storeFileInSite(entry, await this.chooseName(entry.name, siteId), siteId);
        } catch (error) {
            this.lastAnswer = await this.dom.showErrorModalDefault(error, 'core.sharedfiles.errormovingfile', true);

            return;
        }
        if (isInbox) {
            // The file itself has moved, and another one of its name may have come since.
            await this.sharedFiles.unmarkAsTreated(this.sharedFiles.getFileId(entry)).catch(() => undefined);
        }
        this.lastAnswer = await this.dom.showAlertTranslated('core.success', 'core.sharedfiles.successstorefile');
    }

    /** Asks what to do about a file whose name is taken, and gives the name to store it under. */
    async askRenameReplace(originalName: string, newName: string): Promise<string> {
        const alert = await this.dom.showAlertWithOptions({
            title: this.translate.instant('core.sharedfiles.sharedfiles'),
            message: this.translate.instant('core.sharedfiles.chooseactionrepeatedfile', { $a: newName }),
            buttons: [
                { text: this.translate.instant('core.sharedfiles.rename'), role: 'rename' },
                { text: this.translate.instant('core.sharedfiles.replace'), role: 'replace' },
            ],
        });
        const { role } = await firstValueFrom(alert.willDismiss);
        if (role !== 'rename' && role !== 'replace') {
            throw this.dom.createCanceledError();
        }

        return role === 'rename' ? newName : originalName;
    }

    /** Lets the user choose the account that gets a file. Completes when that is done, or left. */
    async goToChooseSite(filePath: string, isInbox: boolean): Promise<void> {
        this.isChoosing = true;
        try {
            await this.modals.open('CoreSharedFilesChooseSitePage', { filePath, isInbox });
        } finally {
            this.isChoosing = false;
        }
    }

    isChoosingSite(): boolean {
        return this.isChoosing;
    }

    removeSharedFile(entry: FileEntry, isInbox?: boolean): Promise<void> {
        return isInbox ? this.sharedFiles.deleteInboxFile(entry) : this.files.removeFileByFileEntry(entry);
    }

    /** Fails when the user goes back, or picks a file of a type that is not taken. */
    async pickSharedFile(mimetypes?: string[]): Promise<CoreFileUploaderHandlerResult> {
        const file = await this.modals.open('CoreSharedFilesListPage', { mimetypes, isModal: true, pick: true });
        if (!file) {
            throw this.dom.createCanceledError();
        }
        const invalid = this.uploader.isInvalidMimetype(mimetypes, file.fullPath);
        if (invalid) {
            throw invalid;
        }

        return { path: file.fullPath, treated: false };
    }

    private async takeIn(path?: string): Promise<void> {
        await this.init.ready();
        const launched = path && (await this.getLaunchedFile(path));
        if (launched) {
            return this.deliver(launched, false);
        }
        for (;;) {
            // Ends it when there is none.
            const entry = await this.sharedFiles.checkIOSNewFiles();
            await this.deliver(entry, true);
        }
    }

    /** Gives nothing for a file of the inbox, which is found there. */
    private async getLaunchedFile(path: string): Promise<FileEntry | undefined> {
        const entry = await this.files.getExternalFile(path);
        const ownPath = this.files.removeBasePath(entry.toURL());
        if (ownPath.startsWith(`${CoreSharedFilesProvider.INBOX_FOLDER}/`)) {
            return undefined;
        }
        if (ownPath) {
            // Whoever made the address could have the app move its own databases away.
            throw new Error('The address leads to a file of the app itself.');
        }

        return entry;
    }

    private async deliver(entry: FileEntry, isInbox: boolean): Promise<void> {
        const siteIds = await this.sites.getSitesIds();
        if (!siteIds.length) {
            await this.removeSharedFile(entry, isInbox);
            await this.dom.showErrorModal('core.sharedfiles.errorreceivefilenosites', true);
        } else if (siteIds.length === 1) {
            await this.storeSharedFileInSite(entry, siteIds[0], isInbox);
        } else {
            // The next choice would cover what became of the last one.
            await (this.lastAnswer && firstValueFrom(this.lastAnswer.willDismiss));
            await this.goToChooseSite(entry.toURL(), isInbox);
        }
    }

    private async chooseName(name: string, siteId: string): Promise<string> {
        const stored = await this.sharedFiles.getSiteSharedFiles(siteId);
        const namesake = stored.find((other) => other.name.toLowerCase() === name.toLowerCase());
        const freeName = await this.sharedFiles.getFreeName(this.sharedFiles.getSiteSharedFilesDirPath(siteId), name);

        // A stored file whose name differs in capitals is replaced under the name that it has.
        return namesake ? this.askRenameReplace(namesake.name, freeName) : freeName;
    }
}
