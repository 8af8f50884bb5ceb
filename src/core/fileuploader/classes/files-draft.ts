import { DestroyRef, inject } from '@angular/core';

import { CoreEditorChoicesDraft } from '@core/editor/classes/choices-draft';
import type { CoreEditorDraftIdentity } from '@core/editor/classes/draft-keeper';
import { CoreEditorBegunFiles } from '@core/editor/providers/begun-files';
import { CoreEditorDrafts } from '@core/editor/providers/drafts';
import { ADDED_FILE, FILES_ID } from '@core/editor/providers/editor-offline';
import type { FileEntry } from '@device/files';
import { CoreUnsavedForm } from '@navigation/unsaved-form';
import { CoreSitesProvider } from '@providers/sites';

import { CoreAttachment, getPath, isLocalFile } from './file-list';

const REMOVED_FILE = '-';

/** The paths of what was added and removed, each with its sign; and which file that was. */
type Changes = Record<string, unknown>;

/** Keeps what people add to the files of a form, and take from them, as an editor keeps its text. To be made in a field. */
export class CoreFilesDraft {
    private readonly begun = inject(CoreEditorBegunFiles);
    private readonly drafts = inject(CoreEditorDrafts);
    private readonly siteId = inject(CoreSitesProvider).getCurrentSiteId();
    private readonly draft = new CoreEditorChoicesDraft<Changes>({
        read: () => this.read(),
        show: (changes) => (this.restoring = this.restore(changes)),
    });
    private restoring?: Promise<void>;
    private isFollowing = false;
    private start: readonly CoreAttachment[] = [];
    /** All that the form has shown, also what people have removed since. */
    private readonly shown = new Map<string, FileEntry>();

    /** @param change Changes the list, and tells the form. */
    constructor(
        private readonly getFiles: () => readonly CoreAttachment[],
        private readonly change: (work: (files: CoreAttachment[]) => void) => void,
    ) {
        inject(DestroyRef).onDestroy(() => void this.close().catch(() => undefined));
        new CoreUnsavedForm({
            element: () => undefined,
            hasChanged: () => false,
            // A full device takes none.
            isUnkept: () =>
                this.isFollowing && this.getFiles().some((file) => isLocalFile(file) && !file.offline && !this.isAdded(file)),
        });
    }

    /** Brings back what was added before. */
    follow(element: HTMLElement, identity: Omit<CoreEditorDraftIdentity, 'elementId'>, part?: string): void {
        this.drafts.noteReturn(element, this.bringBack(element, identity, part));
    }

    private async bringBack(
        element: HTMLElement,
        identity: Omit<CoreEditorDraftIdentity, 'elementId'>,
        part = '',
    ): Promise<void> {
        this.isFollowing = true;
        this.start = this.getFiles().filter((file) => !this.isAdded(file));
        await this.begun.tidyUp(this.siteId);
        await this.draft.follow(element, { ...identity, elementId: FILES_ID + part }, {});
        await this.restoring;
    }

    /** Takes a file that was just chosen. */
    async keep(file: FileEntry): Promise<FileEntry> {
        if (!this.isFollowing) {
            return file;
        }
        await this.begun.tidyUp(this.siteId);

        return this.begun.keep(file, this.siteId, this.getFiles());
    }

    changed(): void {
        if (this.isFollowing) {
            this.draft.changed();
        }
    }

    private async close(): Promise<void> {
        await this.draft.settled();
        await this.begun.release([...this.shown.values()], this.siteId);
    }

    private isAdded(file: CoreAttachment): file is FileEntry {
        return isLocalFile(file) && !file.offline && !!this.begun.getPath(file, this.siteId);
    }

    private read(): Changes {
        const files = this.getFiles();
        const added = files
            .filter((file) => this.isAdded(file))
            .map((file) => {
                if (!this.shown.has(file.fullPath)) {
                    this.begun.noteShown(file);
                    this.shown.set(file.fullPath, file);
                }

                return [ADDED_FILE + this.begun.getPath(file, this.siteId), true];
            });
        // What was added may have the name of what it replaces.
        const left = new Set(files.filter((file) => !this.isAdded(file)).map(getPath));
        const removed = this.start
            .filter((file) => !left.has(getPath(file)))
            .map((file) => [REMOVED_FILE + getPath(file), getVersion(file)]);

        return Object.fromEntries([...added, ...removed]);
    }

    private async restore(changes: Changes): Promise<void> {
        const added = Object.keys(changes).filter((name) => name.startsWith(ADDED_FILE));
        const files = await this.begun.find(
            added.map((name) => name.slice(ADDED_FILE.length)),
            this.siteId,
        );
        // Nobody has removed a newer one that the site has got since.
        const isRemoved = (file: CoreAttachment) => getVersion(file) === changes[REMOVED_FILE + getPath(file)];
        const getLeft = () => this.getFiles().filter((file) => this.isAdded(file) || !isRemoved(file));
        const there = new Set(this.getFiles().flatMap((file) => (this.isAdded(file) ? [file.fullPath] : [])));
        const back: FileEntry[] = [];
        for (const file of files.filter(({ fullPath }) => !there.has(fullPath))) {
            back.push(await this.begun.rename(file, this.siteId, [...getLeft(), ...back]));
        }
        const left = getLeft();
        if (back.length || left.length < this.getFiles().length) {
            this.change((all) => all.splice(0, all.length, ...left, ...back));
        }
    }
}

const getVersion = (file: CoreAttachment): string =>
    isLocalFile(file) ? '' : `${file.timemodified ?? ''} ${file.filesize ?? ''}`;
