import { inject, Service } from '@angular/core';
import SparkMD5 from 'spark-md5';

import { CorePluginFileDelegate } from '@providers/plugin-file-delegate';
import { CoreMimetypeUtilsProvider } from '@providers/utils/mimetype';
import { CoreTextUtilsProvider } from '@providers/utils/text';
import { decodeUriPart } from '@providers/utils/text-functions';
import { CoreUrlUtilsProvider } from '@providers/utils/url';
import { readSiteAddress } from '@singletons/site-address';

import { CoreFilepoolComponentId, CoreFilepoolComponentLink } from './records';

/** Bytes of a file name that can be read. File systems take some 250, and a digest and an extension follow. */
const MAX_NAME_LENGTH = 150;

/** Parameters as they stand behind files of a site, such as "preview=thumb". */
const HAS_QUERY = /[?&]\w+=[\w-]*(?:&\w+=[\w-]*)*$/;

/** A text that begins with a whole number becomes that number; no id becomes -1. */
export function fixComponentId(componentId: CoreFilepoolComponentId | null | undefined): CoreFilepoolComponentId {
    const number = parseInt(String(componentId ?? -1), 10);

    return typeof componentId === 'number' || isNaN(number) ? componentId! : number;
}

export function isSameLink(a: CoreFilepoolComponentLink, b: CoreFilepoolComponentLink): boolean {
    return a.component === b.component && a.componentId === b.componentId;
}

export function withoutAccessKey(url: string): string {
    return url.replace(/\/tokenpluginfile\.php\/[^/]+\//, '/webservice/pluginfile.php/');
}

/** Matches a parameter with what joins it to the others. */
const parameter = (name: string) => new RegExp(`[?]${name}=[^&#]*(?=#|$)|(?<=[?])${name}=[^&#]*&|&${name}=[^&#]*`, 'g');

/** Browsers save what comes from such an address, and play and show it else. */
export const withoutForcedDownload = (url: string): string => url.replace(parameter('forcedownload'), '');

/** The address of a site's file for everybody. */
export function withoutKeys(url: string): string {
    return withoutAccessKey(url).replace(parameter('token'), '').replace(parameter('offline'), '');
}

/** Gives files and folders of the pool names that stay the same while keys, revisions and forms of their address change. */
@Service()
export class CoreFilepoolIdentity {
    private readonly pluginFiles = inject(CorePluginFileDelegate);
    private readonly mimetypes = inject(CoreMimetypeUtilsProvider);
    private readonly text = inject(CoreTextUtilsProvider);
    private readonly urls = inject(CoreUrlUtilsProvider);

    /** Parameters of the address of a site's file that do not tell which file it is. */
    readonly urlAttributes = ['token', 'offline', 'forcedownload'].map(parameter);

    getFileIdByUrl(fileUrl: string): string {
        const address = this.resolve(fileUrl);
        // Without its escapes an address may look like that of another file, and yet that is how files have been called for long.
        const decode = (url: string) => this.removeAttributes(this.text.decodeHTML(this.text.decodeURIComponent(url)));
        const text = decode(address);
        const url = isClear(text, address) ? text : `escaped:${address}`;
        // A question mark in a name does not end it.
        const name = this.guessFilenameFromUrl(decode(address.replace(/%3f/gi, '_')));
        const id = this.addHashToFilename(url, name);

        // Anybody can give a file the name under which another one beside it is stored.
        return id === name ? `${name}_${digest(url)}` : id;
    }

    /** The part of a file's name that people can read. */
    guessFilenameFromUrl(fileUrl: string): string {
        const lastPart = this.urls.getLastFileWithoutParams(fileUrl);
        let filename = lastPart;
        if (fileUrl.includes('/webservice/pluginfile')) {
            filename = this.urls.extractUrlParams(fileUrl)['file']?.split('/').at(-1) ?? lastPart;
        } else if (this.urls.isGravatarUrl(fileUrl)) {
            filename = `gravatar_${lastPart}`;
        } else if (this.urls.isThemeImageUrl(fileUrl)) {
            filename = `default_${/\/core\/([^/]*)/.exec(fileUrl)?.[1] ?? ''}_${lastPart}`;
        }

        const [name, ...anchors] = filename.split('#');
        const readable = [this.mimetypes.removeExtension(name), ...anchors].join('_');

        return shorten(this.text.removeSpecialCharactersForFiles(readable));
    }

    /** A file that was stored here, uploaded and is downloaded again keeps the name that it got the first time. */
    addHashToFilename(url: string, filename: string): string {
        const known = filename.match(/_[0-9a-f]{32}/g)?.at(-1);
        if (known && known === `_${digest(url.replace(known, ''))}`) {
            return filename;
        }

        return `${filename}_${digest(url)}`;
    }

    /** The folder name of all that belongs to an address. */
    getPackageDirNameByUrl(url: string): string {
        const address = this.removeRevisionFromUrl(url);
        if (!address.includes('/webservice/pluginfile')) {
            return digest(address);
        }

        const canonical = this.removeAttributes(address);
        const extension = this.mimetypes.guessExtensionFromUrl(canonical);

        return digest(canonical) + (extension && extension !== 'php' ? `.${extension}` : '');
    }

    /** What follows the script in the address of a site's file: context, component, file area, and the rest. */
    getPluginFileArgs(url: string): string[] | undefined {
        const address = withoutAccessKey(url);
        const args = this.urls.isPluginFileUrl(address) ? address.split('/pluginfile.php/')[1]?.split('/') : undefined;

        return args && args.length >= 3 ? args : undefined;
    }

    getRevisionFromUrl(url: string): number {
        const args = this.getPluginFileArgs(url);
        const revision = args && this.pluginFiles.getComponentRevisionRegExp(args)?.exec(url)?.[1];

        return parseInt(revision ?? '', 10) || 0;
    }

    /** When the site's editor last had browsers ask for a picture again, in milliseconds. It says so in the address. */
    getEditTime(url: string): number {
        const time = Number(/[?&](?:amp;)?time=(\d{13})(?=[&#]|$)/.exec(url)?.[1] ?? 0);

        // By the clock of whoever edited it, which may be ahead.
        return time < Date.now() ? time : 0;
    }

    /** Whether a file that changes gets another address. */
    hasVersion(url: string): boolean {
        return this.getRevisionFromUrl(url) > 0 || /[?&]rev=\d/.test(url) || this.urls.isThemeImageUrl(url);
    }

    removeRevisionFromUrl(url: string): string {
        const args = this.getPluginFileArgs(url);

        return args ? this.pluginFiles.removeRevisionFromUrl(url, args) : url;
    }

    /** One address for all forms of a file's address, still escaped. */
    private resolve(fileUrl: string): string {
        const file = readSiteAddress(fileUrl);
        if (file?.kind !== 'file') {
            return fileUrl;
        }
        const start = `${file.siteUrl}/${file.script}`;
        // Without a page of a document, a place in a film, or the time by which the site's editor has browsers ask again.
        const url = start.replace(/pluginfile\.php$/, 'webservice/$&') + file.url.slice(start.length).replace(/#.*$/s, '');

        return this.removeAttributes(this.removeRevisionFromUrl(url.replace(parameter('time'), '')));
    }

    private removeAttributes(url: string): string {
        return url.includes('/webservice/pluginfile')
            ? this.urlAttributes.reduce((address, attribute) => address.replace(attribute, ''), url)
            : url;
    }
}

/** Whether an address still leads to the same when it is read without its escapes. */
function isClear(text: string, address: string): boolean {
    const [, query] = /^[^?]*(?:\?file=[^&]*)?(?:[?&](.*))?$/s.exec(address) ?? [];
    if (readSiteAddress(address)?.kind === 'file') {
        return text === decodeUriPart(address) && HAS_QUERY.test(text) === !!query;
    }
    const [written, read] = [address, text].map((url) => URL.parse(url));

    return (
        !written ||
        (!written.username && written.origin === read?.origin && decodeUriPart(written.pathname) === decodeUriPart(read.pathname))
    );
}

function digest(url: string): string {
    return SparkMD5.hash(`url:${url}`);
}

function shorten(name: string): string {
    const bytes = new TextEncoder().encode(name);

    // What is left of a character that was cut through can't be read.
    return bytes.length > MAX_NAME_LENGTH
        ? new TextDecoder().decode(bytes.subarray(0, MAX_NAME_LENGTH)).replace(/\uFFFD+$/, '')
        : name;
}
