import { inject, Service } from '@angular/core';
import { TranslateService } from '@ngx-translate/core';

import { DeviceEntry } from '@device/files';
import { CoreFile } from '@providers/file';
import { CoreLoggerProvider } from '@providers/logger';
import { makeSingleton } from '@singletons/core.singletons';

import { extToMime, MimetypeExtension, mimeToExt } from './mimetype-table';
import { CoreTextUtilsProvider } from './text';

export interface CoreMimetypeGroupInfo {
    mimetypes: string[];
    extensions: string[];
}

export type CoreEmbedType = 'image' | 'audio' | 'video';

/** What `getEmbeddedHtml` reads of a file, and what it adds to it. */
export interface CoreEmbeddableFile {
    filename?: string;
    name?: string;
    mimetype?: string;
    fileurl?: string;
    url?: string;
    toURL?: () => string;
    embedType?: CoreEmbedType;
}

/** Answers every question about types of files. An extension counts as one only when the table has it. */
@Service()
export class CoreMimetypeUtilsProvider {
    /** Extensions are in lower case, without a dot. */
    readonly extToMime: Readonly<Record<string, MimetypeExtension>> = extToMime;
    /** The first extension is the main one. */
    readonly mimeToExt: Readonly<Record<string, readonly string[]>> = mimeToExt;

    private readonly logger = inject(CoreLoggerProvider).getInstance('CoreMimetypeUtilsProvider');
    private readonly translate = inject(TranslateService);
    private readonly text = inject(CoreTextUtilsProvider);
    private readonly groupsMimeInfo = new Map<string, CoreMimetypeGroupInfo>();

    /** The extension without parameters, anchor, the hash that the file pool adds, and the dot before it. */
    cleanExtension(extension: string): string;
    cleanExtension(extension?: string): string | undefined;
    cleanExtension(extension?: string): string | undefined {
        return extension
            ?.replace(/\?.*$/s, '')
            .replace(/#.*$/s, '')
            .replace(/_.{32}$/s, '')
            .replace(/^\./, '');
    }

    /** Whether files of the extension can be shown inside a page. */
    canBeEmbedded(extension?: string): boolean {
        return this.isExtensionInGroup(extension, ['web_image', 'web_audio', 'web_video']);
    }

    getExtensionType(extension?: string): CoreEmbedType | string | undefined {
        for (const kind of ['image', 'audio', 'video']) {
            if (this.isExtensionInGroup(extension, [`web_${kind}`])) {
                return kind;
            }
        }

        return this.find(this.cleanExtension(extension))?.string;
    }

    getMimeType(extension?: string): string | undefined {
        return this.find(extension?.replace(/^\./, ''))?.type;
    }

    /** The known extension of a file name, in lower case. */
    getFileExtension(filename: string): string | undefined {
        const dot = filename.lastIndexOf('.');
        if (dot === -1) {
            return undefined;
        }
        const extension = this.cleanExtension(filename.slice(dot + 1).toLowerCase());
        if (!this.find(extension)) {
            this.logger.warn(`Get file extension: Not valid extension ${extension}`);

            return undefined;
        }

        return extension;
    }

    /** The known extension at the end of an address. */
    guessExtensionFromUrl(fileUrl: string): string | undefined {
        // A query may hold dots of its own.
        const path = fileUrl.split('?')[0];
        const dot = path.lastIndexOf('.');
        const candidate = path.slice(dot + 1).toLowerCase();
        if (dot === -1 || !/^[a-z0-9]+$/.test(candidate)) {
            return undefined;
        }
        if (!this.find(candidate)) {
            this.logger.warn(`Guess file extension: Not valid extension ${candidate}`);

            return undefined;
        }

        return candidate;
    }

    /** The same for links, which may name a place in the document behind a hash sign. */
    guessExtensionFromLink(url: string): string | undefined {
        return this.guessExtensionFromUrl(url.split('#')[0]);
    }

    /** The extension of a mimetype. The address helps where there are several, or where the type tells nothing. */
    getExtension(mimetype?: string, url?: string): string | undefined {
        const type = this.withoutParameters(mimetype);
        const guess = () => (url ? this.guessExtensionFromUrl(url) : undefined);
        if (type === 'application/x-forcedownload' || type === 'application/forcedownload') {
            return guess();
        }
        const extensions = this.getExtensions(type);
        if (extensions.length > 1 && url) {
            const extension = guess();
            if (extension && extensions.includes(extension)) {
                return extension;
            }
        }

        return extensions[0];
    }

    getExtensions(mimetype?: string): string[] {
        const type = this.withoutParameters(mimetype);

        return Object.hasOwn(this.mimeToExt, type) ? [...this.mimeToExt[type]] : [];
    }

    /** The path without its extension, when that is a known one. */
    removeExtension(path: string): string {
        const dot = path.lastIndexOf('.');

        return dot !== -1 && this.find(path.slice(dot + 1).toLowerCase()) ? path.slice(0, dot) : path;
    }

    /** The word for the kind of file that a mimetype stands for. */
    getMimetypeType(mimetype?: string): string | undefined {
        return this.getExtensions(mimetype)
            .map((extension) => this.find(extension)?.string)
            .find((word) => word);
    }

    /** What a type of file is called in the user's language. A text is a mimetype. */
    getMimetypeDescription(obj: DeviceEntry | { filename?: string; mimetype?: string } | string, capitalise?: boolean): string {
        let filename = '';
        let mimetype = '';
        if (typeof obj === 'string') {
            mimetype = obj;
        } else if ('file' in obj || 'isDirectory' in obj) {
            filename = obj.name;
        } else {
            filename = obj.filename || '';
            mimetype = obj.mimetype || '';
        }

        let extension = filename ? this.getFileExtension(filename) : undefined;
        mimetype ||= this.getMimeType(extension) || '';
        if (!mimetype) {
            return '';
        }
        extension ||= this.getExtension(mimetype);
        const word = this.getMimetypeType(mimetype) || '';

        const [mimetype1, mimetype2 = ''] = mimetype.split(/\/(.*)/s);
        const values: Record<string, string> = {};
        for (const [name, value] of Object.entries({ mimetype, ext: extension || '', mimetype1, mimetype2 })) {
            values[name] = value;
            values[name.toUpperCase()] = value.toUpperCase();
            values[this.text.ucFirst(name)] = this.text.ucFirst(value);
        }

        const description = this.translateFirst(
            [mimetype, word, 'default'].filter((key) => key).map((key) => `assets.mimetypes.${key.replaceAll('+', '_')}`),
            values,
        );

        return capitalise ? this.text.ucFirst(description ?? mimetype) : (description ?? mimetype);
    }

    /** What a group of types is called in the user's language. */
    getTranslatedGroupName(group: string): string {
        return this.translateFirst([`assets.mimetypes.group:${group}`]) ?? group;
    }

    getGroupMimeInfo(group: string): CoreMimetypeGroupInfo;
    getGroupMimeInfo(group: string, field: 'mimetypes' | 'extensions'): string[];
    getGroupMimeInfo(group: string, field?: 'mimetypes' | 'extensions'): CoreMimetypeGroupInfo | string[] {
        const info = this.groupsMimeInfo.get(group) ?? this.fillGroupMimeInfo(group);

        return field ? info[field] : info;
    }

    isExtensionInGroup(extension: string | undefined, groups: string[] | undefined): boolean {
        return !!this.find(this.cleanExtension(extension))?.groups?.some((group) => groups?.includes(group));
    }

    /** The name of the icon for an extension. */
    getExtensionIconName(extension?: string): string | undefined {
        const record = this.find(extension);
        const kind = record?.type.split('/')[0] ?? '';

        return record?.icon || (['video', 'text', 'image', 'document', 'audio'].includes(kind) ? kind : undefined);
    }

    /** The address of the icon for a mimetype. */
    getMimetypeIcon(mimetype?: string): string {
        const icon = this.getExtensions(mimetype)
            .map((extension) => this.getExtensionIconName(extension))
            .find((name) => name);

        return this.getFileIconForType(icon || 'unknown');
    }

    /** The address of the icon for a file name. */
    getFileIcon(filename: string): string {
        return this.getFileIconForType(this.getExtensionIconName(this.getFileExtension(filename)) || 'unknown');
    }

    /** The address of an icon by its name. */
    getFileIconForType(type: string): string {
        return `assets/img/files/${type}.svg`;
    }

    getFolderIcon(): string {
        return this.getFileIconForType('folder');
    }

    /**
     * The HTML that shows an image, or plays a sound or a film; empty for other files. Tells the file its `mimetype` and
     * `embedType`.
     */
    getEmbeddedHtml(file: CoreEmbeddableFile, path?: string): string {
        const filename = file.filename || file.name || '';
        let extension: string | undefined;
        if (file.mimetype) {
            extension = this.getExtension(file.mimetype);
        } else {
            extension = this.getFileExtension(filename);
            file.mimetype = this.getMimeType(extension);
        }
        if (!this.canBeEmbedded(extension)) {
            return '';
        }

        const kind = this.getExtensionType(extension) as CoreEmbedType;
        file.embedType = kind;
        const address = path || file.fileurl || file.url || file.toURL?.() || '';
        const src = this.text.escapeHTML(CoreFile.instance.convertFileSrc(address));
        const title = this.text.escapeHTML(filename);
        if (kind === 'image') {
            return `<img src="${src}" alt="${title}">`;
        }
        const type = this.text.escapeHTML(file.mimetype ?? '');

        return `<${kind} controls title="${title}" src="${src}"><source src="${src}" type="${type}"></${kind}>`;
    }

    private fillGroupMimeInfo(group: string): CoreMimetypeGroupInfo {
        const members = Object.entries(this.extToMime).filter(([, record]) => record.groups?.includes(group));
        const info = {
            mimetypes: [...new Set(members.map(([, record]) => record.type))],
            extensions: members.map(([extension]) => extension),
        };
        this.groupsMimeInfo.set(group, info);

        return info;
    }

    private find(extension?: string): MimetypeExtension | undefined {
        return extension && Object.hasOwn(this.extToMime, extension) ? this.extToMime[extension] : undefined;
    }

    private withoutParameters(mimetype = ''): string {
        return mimetype.split(';')[0].trim();
    }

    private translateFirst(keys: string[], values?: Record<string, string>): string | undefined {
        for (const key of keys) {
            const text = this.translate.instant(key, values && { $a: values });
            if (text && text !== key) {
                return text;
            }
        }

        return undefined;
    }
}

export class CoreMimetypeUtils extends makeSingleton(CoreMimetypeUtilsProvider) {}
