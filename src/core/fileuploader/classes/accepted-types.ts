import { inject } from '@angular/core';
import { TranslateService } from '@ngx-translate/core';

import { CoreMimetypeUtilsProvider } from '@providers/utils/mimetype';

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

/** Knows which files a form takes. */
export class CoreAcceptedTypes {
    private readonly mimetypes = inject(CoreMimetypeUtilsProvider);
    private readonly translate = inject(TranslateService);

    /** Gives nothing when all types are taken. */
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

    /** Gives the message for a file that is not taken. One whose type is not known is the site's to judge. */
    isInvalidMimetype(accepted: string[] | undefined, path: string, mimetype?: string): string | undefined {
        if (!accepted) {
            return undefined;
        }

        const name = path.slice(path.lastIndexOf('/') + 1);
        const extension = this.mimetypes.getExtension(mimetype, name) ?? this.mimetypes.getFileExtension(name);
        // Devices differ in the type that they give a file, and a list may name only one of several for an extension.
        const types = [
            mimetype,
            this.mimetypes.getMimeType(extension),
            this.mimetypes.getMimeType(this.mimetypes.getFileExtension(name)),
        ].filter((type): type is string => !!type);
        // Of a type that only the site knows, the extension itself is accepted.
        const ending = name.slice(name.lastIndexOf('.')).toLowerCase();
        if (!types.length || [...types, ending].some((type) => accepted.includes(type))) {
            return undefined;
        }

        return this.translate.instant('core.fileuploader.invalidfiletype', {
            $a: extension ?? this.translate.instant('core.unknown'),
        });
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
        const extension = entry.startsWith('.') ? entry : `.${entry}`;

        return {
            name: mimetype ? this.mimetypes.getMimetypeDescription(mimetype) : false,
            extlist: extension,
            // Choosers of files take an extension too. Left out, files of a kind that only the site knows could not be chosen.
            mimetypes: [mimetype ?? extension.toLowerCase()],
        };
    }
}
