import { inject, Service } from '@angular/core';
import { TranslateService } from '@ngx-translate/core';

import { getFolder } from '@core/fileuploader/classes/file-list';
import {
    CoreAttachment,
    CoreFileUploaderOfflineFiles,
    CoreFileUploaderProvider,
} from '@core/fileuploader/providers/fileuploader';
import { CoreFileHelperProvider } from '@providers/file-helper';
import { CoreFileSessionProvider } from '@providers/file-session';
import { CoreSitesReadingStrategy } from '@providers/sites';
import { CoreUtilsProvider } from '@providers/utils/utils';
import { CoreWSError } from '@providers/ws';
import type { CoreWSExternalFile } from '@providers/ws/records';

import type {
    AddonModAssignInputData,
    AddonModAssignSubmissionHandler,
    AddonModAssignWaitingSubmission,
} from '../../../classes/submission-handler';
import { AddonModAssignProvider } from '../../../providers/assign';
import { AddonModAssignHelperProvider } from '../../../providers/assign-helper';
import type {
    AddonModAssignAssign,
    AddonModAssignPlugin,
    AddonModAssignPluginData,
    AddonModAssignSubmission,
} from '../../../providers/records';
import { AddonModAssignWaitingData } from '../../../providers/waiting-data';

/** The files that wait to be uploaded, if any do. */
export function getWaitingFiles({
    files_filemanager: files,
}: AddonModAssignPluginData): CoreFileUploaderOfflineFiles | undefined {
    return typeof files === 'object' ? (files as CoreFileUploaderOfflineFiles) : undefined;
}

/**
 * Files that students hand in. Each form and this handler share a list of them, which belongs to the plug-in that the form got. That
 * of the last form is the assignment's in the file session, too, where plug-ins of sites find it.
 *
 * The data for the site holds the id of a draft area with all files. While a submission waits, it holds what the uploader needs to
 * fill that area.
 */
@Service()
export class AddonModAssignSubmissionFileHandler implements AddonModAssignSubmissionHandler {
    /** The folder, among those of a submission that waits, with the files of the device. */
    static readonly FOLDER_NAME = 'submission_file';

    readonly name = 'AddonModAssignSubmissionFileHandler';
    readonly type = 'file';
    readonly keepsFiles = true;

    private readonly assignments = inject(AddonModAssignProvider);
    private readonly fileHelper = inject(CoreFileHelperProvider);
    private readonly helper = inject(AddonModAssignHelperProvider);
    private readonly session = inject(CoreFileSessionProvider);
    private readonly translate = inject(TranslateService);
    private readonly uploader = inject(CoreFileUploaderProvider);
    private readonly utils = inject(CoreUtilsProvider);
    private readonly waiting = inject(AddonModAssignWaitingData);

    /** An assignment may be open in several places. */
    private readonly lists = new WeakMap<AddonModAssignPlugin, CoreAttachment[]>();

    /** Takes the list that a form shows and changes. */
    openForm({ id }: AddonModAssignAssign, plugin: AddonModAssignPlugin, files: CoreAttachment[]): void {
        this.lists.set(plugin, files);
        this.session.setFiles(AddonModAssignProvider.COMPONENT, id, files);
    }

    isEnabled(): boolean {
        return true;
    }

    isEnabledForEdit(): boolean {
        return true;
    }

    canEditOffline(): boolean {
        return true;
    }

    /** Files that wait to be sent stay. */
    clearTmpData({ id }: AddonModAssignAssign, _submission: AddonModAssignSubmission, plugin: AddonModAssignPlugin): void {
        const files = this.getEditedFiles(id, plugin);
        if (this.session.getFiles<CoreAttachment>(AddonModAssignProvider.COMPONENT, id) === files) {
            this.session.clearFiles(AddonModAssignProvider.COMPONENT, id);
        }
        if (this.lists.has(plugin)) {
            this.lists.set(plugin, []);
        }
        this.uploader.clearTmpFiles(files);
    }

    async copySubmissionData(
        { id }: AddonModAssignAssign,
        plugin: AddonModAssignPlugin,
        pluginData: AddonModAssignPluginData,
        _userId?: number,
        siteId?: string,
    ): Promise<void> {
        const files = this.assignments.getSubmissionPluginAttachments(plugin);
        if (files.length) {
            pluginData.files_filemanager = await this.helper.uploadFiles(id, files, siteId);
        }
    }

    async deleteOfflineData(
        { id }: AddonModAssignAssign,
        _submission: AddonModAssignSubmission,
        _plugin: AddonModAssignPlugin,
        { userid }: AddonModAssignWaitingSubmission,
        siteId?: string,
    ): Promise<void> {
        await this.uploader.removeStoredFiles(await this.getFolder(id, userid, siteId));
    }

    getComponent() {
        return import('../components/file').then((m) => m.AddonModAssignSubmissionFileComponent);
    }

    getPluginFiles(
        _assign: AddonModAssignAssign,
        _submission: AddonModAssignSubmission,
        plugin: AddonModAssignPlugin,
    ): CoreWSExternalFile[] {
        return this.assignments.getSubmissionPluginAttachments(plugin);
    }

    getSizeForCopy(_assign: AddonModAssignAssign, plugin: AddonModAssignPlugin): Promise<number> {
        return this.fileHelper.getTotalFilesSize(this.assignments.getSubmissionPluginAttachments(plugin));
    }

    /** Sending brings all files into a new draft area, also those that the site has. */
    getSizeForEdit(
        { id }: AddonModAssignAssign,
        _submission: AddonModAssignSubmission,
        plugin: AddonModAssignPlugin,
    ): Promise<number> {
        return this.fileHelper.getTotalFilesSize(this.getEditedFiles(id, plugin));
    }

    async hasDataChanged(
        assign: AddonModAssignAssign,
        submission: AddonModAssignSubmission,
        plugin: AddonModAssignPlugin,
    ): Promise<boolean> {
        const waiting = getWaitingFiles(await this.waiting.read(assign, submission));
        const count = waiting
            ? waiting.online.length + waiting.offline
            : this.assignments.getSubmissionPluginAttachments(plugin).length;
        const files = this.getEditedFiles(assign.id, plugin);

        return files.length !== count || files.some((file) => 'name' in file && !!file.name && !file.offline);
    }

    isEmpty(_assign: AddonModAssignAssign, plugin: AddonModAssignPlugin): boolean {
        return !this.assignments.getSubmissionPluginAttachments(plugin).length;
    }

    /** Fails with a text for the user if two files of one folder have one name: the site could keep only one. */
    async prepareSubmissionData(
        { id }: AddonModAssignAssign,
        _submission: AddonModAssignSubmission,
        plugin: AddonModAssignPlugin,
        _inputData: AddonModAssignInputData,
        pluginData: AddonModAssignPluginData,
        offline?: boolean,
        userId?: number,
        siteId?: string,
    ): Promise<void> {
        const files = this.getEditedFiles(id, plugin);
        // In other folders are only files that the site has.
        const repeated = this.utils.hasRepeatedFilenames(files.filter((file) => getFolder(file) === '/'));
        if (repeated) {
            throw repeated;
        }

        const { FOLDER_NAME } = AddonModAssignSubmissionFileHandler;
        pluginData.files_filemanager = await this.helper.uploadOrStoreFiles(id, FOLDER_NAME, files, offline, userId, siteId);
    }

    /** Fails if any of the files that waited is not there any more, or the assignment takes fewer or smaller ones by now. */
    async prepareSyncData(
        { course, id }: AddonModAssignAssign,
        _submission: AddonModAssignSubmission,
        _plugin: AddonModAssignPlugin,
        { plugindata, userid }: AddonModAssignWaitingSubmission,
        pluginData: AddonModAssignPluginData,
        siteId = '',
        once: <T>(name: string, upload: () => Promise<T>) => Promise<T> = (_name, upload) => upload(),
    ): Promise<void> {
        const waiting = getWaitingFiles(plugindata);
        if (!waiting && plugindata.files_filemanager) {
            // A script of the site has filled a draft area itself.
            pluginData.files_filemanager = plugindata.files_filemanager;
        }
        if (waiting) {
            const fresh = { siteId, readingStrategy: CoreSitesReadingStrategy.OnlyNetwork };
            const assign = await this.assignments.getAssignmentById(course, id, fresh);
            const config = this.helper.getPluginConfig(assign, 'assignsubmission', this.type);
            const max = Number(config['maxfilesubmissions']);
            if (max > 0 && waiting.online.length + waiting.offline > max) {
                // Nobody but the student can say which of them matter.
                throw CoreWSError.refused(this.translate.instant('addon.mod_assign.toomanyfiles', { $a: max }));
            }
            const folder = await this.getFolder(id, userid, siteId);
            await this.uploader.checkLimits(waiting, folder, { size: Number(config['maxsubmissionsizebytes']) }, siteId);
            pluginData.files_filemanager = await once('files', () =>
                this.uploader.uploadStoredFiles(waiting, folder, AddonModAssignProvider.COMPONENT, id, siteId),
            );
        }
    }

    private getEditedFiles(assignId: number, plugin: AddonModAssignPlugin): CoreAttachment[] {
        const own = this.lists.get(plugin);

        return own ?? this.session.getFiles<CoreAttachment>(AddonModAssignProvider.COMPONENT, assignId);
    }

    private getFolder(assignId: number, userId?: number, siteId?: string): Promise<string> {
        return this.helper.getPluginFolder(assignId, AddonModAssignSubmissionFileHandler.FOLDER_NAME, userId, siteId);
    }
}
