import { inject, Service } from '@angular/core';
import { Subject } from 'rxjs';

import { CoreMimetypeUtilsProvider } from '@providers/utils/mimetype';
import { makeSingleton } from '@singletons/core.singletons';

/** One of the kinds of files that a form takes. */
export interface CoreFileUploaderTypeListInfoEntry {
    /** What the kind is called; false when it has no name. */
    name: string | false;
    /** Its extensions with their dots, with blanks between them. */
    extlist: string;
}

export interface CoreFileUploaderTypeList {
    info: CoreFileUploaderTypeListInfoEntry[];
    mimetypes: string[];
}

/** What has to do with files that the user adds. */
@Service()
export class CoreFileUploaderProvider {
    private readonly mimetypes = inject(CoreMimetypeUtilsProvider);

    /** Tells when a sound recording starts (true) and ends. */
    readonly onAudioCapture = new Subject<boolean>();

    /**
     * Reads the types of files that a form takes: mimetypes, extensions with a dot, and names of groups. Gives nothing when it
     * takes all.
     */
    prepareFiletypeList(filetypeList: string): CoreFileUploaderTypeList | undefined {
        const entries = filetypeList.split(/[\s,;]+/).filter((entry) => entry);
        if (!entries.length || entries.includes('*')) {
            return undefined;
        }

        const kinds = entries.map((entry) => this.readType(entry));

        return {
            info: kinds.map(({ name, extlist }) => ({ name, extlist })),
            mimetypes: [...new Set(kinds.flatMap(({ mimetypes }) => mimetypes))],
        };
    }

    private readType(entry: string): CoreFileUploaderTypeListInfoEntry & { mimetypes: string[] } {
        const withDots = (extensions: string[]) => extensions.map((extension) => `.${extension}`).join(' ');
        if (entry.includes('/')) {
            return {
                name: this.mimetypes.getMimetypeDescription(entry),
                extlist: withDots(this.mimetypes.getExtensions(entry)),
                mimetypes: [entry],
            };
        }

        const group = entry.startsWith('.') ? undefined : this.mimetypes.getGroupMimeInfo(entry);
        if (group?.extensions.length) {
            return {
                name: this.mimetypes.getTranslatedGroupName(entry),
                extlist: withDots(group.extensions),
                mimetypes: group.mimetypes,
            };
        }

        const mimetype = this.mimetypes.getMimeType(entry);

        return {
            name: mimetype ? this.mimetypes.getMimetypeDescription(mimetype) : false,
            extlist: entry.startsWith('.') ? entry : `.${entry}`,
            mimetypes: mimetype ? [mimetype] : [],
        };
    }
}

export class CoreFileUploader extends makeSingleton(CoreFileUploaderProvider) {}
