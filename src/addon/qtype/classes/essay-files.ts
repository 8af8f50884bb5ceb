import { inject, Service, signal } from '@angular/core';

import { CoreTurns } from '@classes/turns';
import { CoreDraftFile, findMissingFiles, getPath, isLocalFile } from '@core/fileuploader/classes/file-list';
import {
    CoreAttachment,
    CoreFileUploaderOfflineFiles,
    CoreFileUploaderProvider,
    CoreLocalAttachment,
} from '@core/fileuploader/providers/fileuploader';
import { CoreQuestionProvider } from '@core/question/providers/question';
import { CoreQuestionHelperProvider } from '@core/question/providers/question-helper';
import type { CoreQuestionOwner, CoreQuestionRecord } from '@core/question/providers/records';
import { CoreFileProvider } from '@providers/file';
import { CoreFileSessionProvider } from '@providers/file-session';
import { CoreTextUtilsProvider } from '@providers/utils/text';
import type { CoreWSExternalFile } from '@providers/ws/records';

/** A draft area, as the last upload left it. */
interface Draft {
    id?: number;
    /** Files of the site in it. */
    online: CoreWSExternalFile[];
    /** Files of the device in it, with the names that they have there. */
    local: Map<CoreLocalAttachment, string>;
    /** What was taken out of it. */
    removed: CoreDraftFile[];
}

/** What to do about files that wait on the device. */
interface Missing {
    /** What the site has, and should keep. */
    online: CoreWSExternalFile[];
    /** What it has not got. */
    local: CoreLocalAttachment[];
}

/** The files that people add to an essay: on screen, stored for later, and on their way to the site. */
@Service()
export class AddonQtypeEssayFiles {
    private readonly files = inject(CoreFileProvider);
    private readonly helper = inject(CoreQuestionHelperProvider);
    private readonly questions = inject(CoreQuestionProvider);
    private readonly session = inject(CoreFileSessionProvider);
    private readonly texts = inject(CoreTextUtilsProvider);
    private readonly uploader = inject(CoreFileUploaderProvider);

    /**
     * By the list on screen. What was sent once is not sent again: neither when the answers after it fail, nor when they are saved a
     * second time.
     */
    private readonly drafts = new WeakMap<CoreAttachment[], Draft>();

    /** Counts what has come into draft areas, so that a screen can follow it. */
    private readonly arrivals = signal(0);

    /** What is stored at a time in a folder: the next would remove it. */
    private readonly storing = new CoreTurns();

    /** The last upload of each list on screen. */
    private readonly uploads = new WeakMap<CoreAttachment[], Promise<void>>();

    /**
     * What is stored of the files on screen, where it is found by the next save. It does not take their place there: the user may be
     * about to rename or remove one.
     */
    private readonly copies = new WeakMap<CoreAttachment, CoreLocalAttachment>();

    /** The lists on screen. The same question may be open in two places. */
    private readonly lists = new WeakMap<CoreQuestionRecord, CoreAttachment[]>();

    /** The files on screen. */
    getAll(question: CoreQuestionRecord, owner: CoreQuestionOwner): CoreAttachment[] {
        const own = this.lists.get(question);

        return own ?? this.session.getFiles<CoreAttachment>(owner.component, this.getId(question, owner), owner.siteId);
    }

    /** Whether the files on screen are others than the site has. */
    haveChanged(question: CoreQuestionRecord, owner: CoreQuestionOwner): boolean {
        return this.uploader.areFileListDifferent(this.getAll(question, owner), this.getOnline(question));
    }

    /** How many of the files on screen are not in their draft area yet. */
    countMissing(question: CoreQuestionRecord, owner: CoreQuestionOwner): number {
        this.arrivals();
        const files = this.getAll(question, owner);
        const arrived = this.drafts.get(files)?.local;

        return files.filter(isLocalFile).filter((file) => !arrived?.has(file)).length;
    }

    /** Gives the list to edit: what waits to be sent or, without that, what the site has. */
    async open(question: CoreQuestionRecord, owner: CoreQuestionOwner): Promise<CoreAttachment[]> {
        const json = question.localAnswers?.['attachments_offline'];
        let files: CoreAttachment[] = [...this.getOnline(question)];
        if (json) {
            const stored = this.parse(String(json));
            const folder = this.helper.getQuestionFolder(question, owner);
            const found = await this.uploader.getStoredFilesFromOfflineFilesObject(stored, folder);
            const { local, online } = await this.compare(question, stored, found.filter(isLocalFile));
            files = this.uploader.markOfflineFiles([...online, ...local]);
        }
        this.lists.set(question, files);
        this.session.setFiles(owner.component, this.getId(question, owner), files, owner.siteId);

        return files;
    }

    /**
     * Keeps the files on screen until the attempt is synchronised.
     *
     * @return What to store with the answers, and the name of a file that the device cannot keep. It holds no other back.
     */
    store(question: CoreQuestionRecord, owner: CoreQuestionOwner): Promise<CoreFileUploaderOfflineFiles & { lost?: string }> {
        const folder = this.helper.getQuestionFolder(question, owner);

        return this.storing.run(folder, () => this.storeIn(folder, question, this.getAll(question, owner)));
    }

    private async storeIn(folder: string, question: CoreQuestionRecord, list: CoreAttachment[]) {
        const files = [...list];
        // Other devices may add some meanwhile.
        const draft = this.drafts.get(list) ?? this.createDraft(question);
        const removed = [...draft.removed, ...this.findRemoved(draft, files)].map(getPath);
        let lost: CoreLocalAttachment[] = [];
        const stored = await this.uploader.storeFilesToUpload(folder, this.getCopies(files)).catch(async () => {
            lost = await this.moveNew(files, folder);
            const left = files.filter((file) => !(lost as CoreAttachment[]).includes(file));

            return this.uploader.storeFilesToUpload(folder, this.getCopies(left));
        });
        const added = files.filter((file) => isLocalFile(file) && !file.offline && !this.copies.has(file));
        if (added.length) {
            const copies = await this.uploader.getStoredFiles(folder);
            for (const file of added.filter(isLocalFile)) {
                const known = new Set(this.getCopies(files).map((other) => isLocalFile(other) && other.fullPath));
                const copy = copies.find(({ fullPath, name }) => name === file.name && !known.has(fullPath));
                // One that got another name is stored anew the next time.
                if (copy) {
                    this.copies.set(file, copy);
                }
            }
        }

        return { ...stored, removed, lost: lost[0]?.name };
    }

    /** A device may have room for a film, and none for a copy of it. Gives the files that cannot be had at all. */
    private async moveNew(files: readonly CoreAttachment[], folder: string): Promise<CoreLocalAttachment[]> {
        const lost: CoreLocalAttachment[] = [];
        const isNew = (file: CoreLocalAttachment) =>
            !this.copies.has(file) && file.fullPath.startsWith(`/${CoreFileProvider.TMPFOLDER}/`);
        for (const file of files.filter(isLocalFile).filter(isNew)) {
            try {
                const name = await this.files.getUniqueNameInFolder(folder, file.name);
                Object.assign(file, await this.files.moveFile(file.toURL(), `${folder}/${name}`));
            } catch {
                lost.push(file);
            }
        }

        return lost;
    }

    /** Makes a draft area of the site hold what is on screen, after what is on its way there. */
    upload(question: CoreQuestionRecord, draftId: number, owner: CoreQuestionOwner): Promise<void> {
        const files = this.getAll(question, owner);
        const before = this.uploads.get(files) ?? Promise.resolve();
        const upload = before.catch(() => undefined).then(() => this.uploadNow(question, files, draftId, owner));
        this.uploads.set(files, upload);

        return upload;
    }

    private async uploadNow(
        question: CoreQuestionRecord,
        files: CoreAttachment[],
        draftId: number,
        owner: CoreQuestionOwner,
    ): Promise<void> {
        const known = this.drafts.get(files);
        const draft = known?.id === draftId ? known : { ...this.createDraft(question, draftId), removed: known?.removed ?? [] };
        this.drafts.set(files, draft);

        const removed = this.findRemoved(draft, files);
        if (removed.length) {
            await this.uploader.deleteDraftFiles(draftId, removed, owner.siteId);
            const gone = new Set(removed.map(getPath));
            draft.removed.push(...removed);
            draft.local.forEach((name, file) => gone.has(`/${name}`) && draft.local.delete(file));
            draft.online = draft.online.filter((file) => !gone.has(getPath(file)));
        }

        const online = files.filter((file) => !isLocalFile(file));
        const added = files.filter(isLocalFile).filter((file) => !draft.local.has(file));
        const taken = [...draft.local.values()].map((filename) => ({ filename }));
        await this.uploader.uploadFiles(draftId, [...online, ...taken, ...added], owner.siteId, (file, name) => {
            draft.local.set(file, name);
            this.arrivals.update((count) => count + 1);
        });
    }

    /** Brings what was stored offline into a draft area that holds what the site has. */
    async uploadStored(question: CoreQuestionRecord, json: string, draftId: number, owner: CoreQuestionOwner): Promise<void> {
        const stored = this.parse(json);
        const files = stored.offline ? await this.uploader.getStoredFiles(this.helper.getQuestionFolder(question, owner)) : [];
        const { local, online } = await this.compare(question, stored, files);
        const toDelete = this.uploader.getFilesToDelete(this.getOnline(question), online);
        if (toDelete.length) {
            await this.uploader.deleteDraftFiles(draftId, toDelete, owner.siteId);
        }
        await this.uploader.uploadFiles(draftId, [...online, ...local], owner.siteId);
    }

    /** Drops what was only kept for the screen, once that is gone. Until then people may save again. */
    close(question: CoreQuestionRecord, owner: CoreQuestionOwner, files: CoreAttachment[]): void {
        this.uploader.clearTmpFiles(files);
        const id = this.getId(question, owner);
        if (this.lists.get(question) === files) {
            this.lists.delete(question);
        }
        if (this.session.getFiles<CoreAttachment>(owner.component, id, owner.siteId) === files) {
            this.session.clearFiles(owner.component, id, owner.siteId);
        }
    }

    /**
     * Compares what was stored with what the site has by now. It may have got some of the files without anybody hearing of it, and others
     * from another device.
     */
    private async compare(
        question: CoreQuestionRecord,
        { online, removed = [] }: CoreFileUploaderOfflineFiles,
        files: readonly CoreLocalAttachment[],
    ): Promise<Missing> {
        const kept = this.getOnline(question).filter((file) => !removed.includes(getPath(file)));
        const before = new Set(online.map(getPath));
        const added = kept.filter((file) => !before.has(getPath(file)));
        const descriptions = await this.uploader.describeFiles(files);
        const missing = new Set(findMissingFiles(descriptions, added));

        return { online: kept, local: files.filter((_file, index) => missing.has(descriptions[index])) };
    }

    /** @param id Absent as long as it is not known. */
    private createDraft(question: CoreQuestionRecord, id?: number): Draft {
        return { id, online: this.getOnline(question), local: new Map(), removed: [] };
    }

    /** What a draft area still holds of the files that are no longer on screen. */
    private findRemoved({ local, online }: Draft, files: readonly CoreAttachment[]): CoreDraftFile[] {
        return [
            ...this.uploader.getFilesToDelete(online, [...files]),
            ...[...local].filter(([file]) => !files.includes(file)).map(([, filename]) => ({ filepath: '/', filename })),
        ];
    }

    private getCopies(files: readonly CoreAttachment[]): CoreAttachment[] {
        return files.map((file) => this.copies.get(file) ?? file);
    }

    private getOnline(question: CoreQuestionRecord): CoreWSExternalFile[] {
        return this.helper.getResponseFileAreaFiles(question, 'attachments');
    }

    private getId(question: CoreQuestionRecord, { componentId }: CoreQuestionOwner): string {
        return this.questions.getQuestionComponentId(question, componentId);
    }

    /** What cannot be read counts as nothing. */
    private parse(json: string): CoreFileUploaderOfflineFiles {
        return { online: [], offline: 0, ...this.texts.parseJSON<Partial<CoreFileUploaderOfflineFiles>>(json, {}) };
    }
}
