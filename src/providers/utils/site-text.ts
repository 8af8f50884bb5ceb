import { concatenatePaths, decodeUriPart, escapeForRegex } from './text-functions';

/** What the operations below need of a file record. */
export interface CoreTextFile {
    filename?: string;
    filepath?: string;
    fileurl?: string;
    url?: string;
}

export interface CoreDraftfileUrls {
    text: string;
    /** The address that now stands in the text, by the address that it replaced. Absent when there was nothing to look for. */
    replaceMap?: Record<string, string>;
}

const PLACEHOLDER = '@@PLUGINFILE@@';

const languageElement = (code: string) =>
    // Each part fails at once where it cannot match: texts may hold thousands of such tags that nobody closes.
    new RegExp(`<(?:lang|span)(?=[^<>]*>)[^<>]+lang="(${code})"[^<>]*>(.*?)</(?:lang|span)>`, 'gs');

/** The codes under which a site may have texts for a user's language, the best first. Sites write "pt_br", and know some variants not. */
export const namesOfLanguage = (code: string): string[] => [...new Set([code, code.replaceAll('-', '_'), code.split('-')[0]])];

/** Keeps one language of a text written in several: the given one, or that of which it is a variant, or else the first. */
export function keepOneLanguage(html: string, language: string): string {
    // What nobody closes cannot be one.
    const end = Math.max(html.lastIndexOf('</span>'), html.lastIndexOf('</lang>')) + '</span>'.length;
    const text = html.slice(0, end);
    const anyLanguage = languageElement('[a-zA-Z0-9_-]+');
    const codes = Array.from(text.matchAll(anyLanguage), (match) => match[1]);
    if (!codes.length) {
        return html;
    }

    const chosen = namesOfLanguage(language).find((code) => languageElement(code).test(text)) ?? codes[0];

    return text.replace(languageElement(chosen), '$2').replace(anyLanguage, '') + html.slice(end);
}

/** Matches the addresses of files that the site's editor keeps while a text is written. */
function draftfileUrls(siteUrl: string): RegExp {
    return new RegExp(`${escapeForRegex(concatenatePaths(siteUrl, 'draftfile.php'))}/[^'" ]+`, 'gi');
}

function nameInUrl(url: string): string {
    return decodeUriPart(url.split('?')[0].split('/').at(-1) ?? '');
}

/** Leaves only the names of a site's files in a text: with each page on which it can be changed they have other addresses. */
export const nameFiles = (text: string): string =>
    text.replace(/https?:\/\/[^"'<>\s]+/g, (url) => (/(?:draft|plugin)file\.php\//.test(url) ? nameInUrl(url) : url));

function urlOf(file: CoreTextFile): string {
    return file.url || file.fileurl || '';
}

/** Shows the stored files in place of their drafts. */
export function replaceDraftfileUrls(siteUrl: string, text: string, files: CoreTextFile[] | undefined): CoreDraftfileUrls {
    const urls = draftfileUrls(siteUrl);
    if (!text || !files?.length || !urls.test(text)) {
        return { text };
    }

    const urlsByName = new Map(files.map((file) => [file.filename, urlOf(file)]));
    const replaceMap: Record<string, string> = {};
    const newText = text.replace(urls, (draftUrl) => {
        const url = urlsByName.get(nameInUrl(draftUrl));
        if (url) {
            replaceMap[draftUrl] = url;
        }

        return url || draftUrl;
    });

    return { text: newText, replaceMap };
}

/** Puts the drafts back that `replaceDraftfileUrls` took out of the original text. */
export function restoreDraftfileUrls(
    siteUrl: string,
    treatedText: string,
    originalText: string,
    files: CoreTextFile[] | undefined,
): string {
    if (!treatedText || !files?.length) {
        return treatedText;
    }

    const segmentsBeforeName = 4;
    const base = concatenatePaths(siteUrl, 'draftfile.php/');
    const draftUrls = (originalText.match(draftfileUrls(siteUrl)) ?? []).filter(
        (url) => url.slice(base.length).split('?')[0].split('/').length === segmentsBeforeName + 1,
    );

    return files.reduce((text, file) => {
        const draftUrl = draftUrls.find((url) => nameInUrl(url) === file.filename);

        return draftUrl && urlOf(file) ? replaceUrl(text, urlOf(file), draftUrl) : text;
    }, treatedText);
}

/** Replaces a whole address, not the beginning of a longer one. */
function replaceUrl(text: string, url: string, replacement: string): string {
    return text.replace(new RegExp(`${escapeForRegex(url)}(?![\\w%/~-]|\\.\\w)`, 'g'), () => replacement);
}

/** Where the files of a text lie: the address of the first one, without its last segment. */
export function getTextPluginfileUrl(files: CoreTextFile[] | undefined): string | undefined {
    if (!files?.length) {
        return undefined;
    }

    const url = urlOf(files[0]);

    return url.slice(0, Math.max(url.lastIndexOf('/'), url.lastIndexOf('%2F'), 0));
}

/** The address that the placeholder stands for: the files may lie in folders below it. */
function getPlaceholderUrl(files: CoreTextFile[] | undefined): string | undefined {
    const folderUrl = getTextPluginfileUrl(files);
    const folders = files?.[0]?.filepath?.split('/').filter(Boolean) ?? [];

    return folders.reduce((url) => url?.replace(/(\/|%2F)(?:(?!\/|%2F).)*$/, ''), folderUrl);
}

export function replacePluginfileUrls(text: string, files: CoreTextFile[] | undefined): string {
    const url = text && getPlaceholderUrl(files);

    return url ? text.replaceAll(PLACEHOLDER, () => url) : text;
}

/** The same where nobody lists the files: the text as the site keeps it tells which there are. */
export function restoreKnownUrls(text: string, stored: string): string {
    const paths = Array.from(stored.matchAll(/@@PLUGINFILE@@(\/[^"'<>\s?#]+)/g), ([, path]) => path);

    return paths.length
        ? text.replace(/https?:\/\/[^"'<>\s]+/g, (address) => {
              const place = address.split(/[?#]/)[0];
              const path = place.includes('pluginfile.php/') && paths.find((known) => place.endsWith(known));

              return path ? PLACEHOLDER + path + address.slice(place.length) : address;
          })
        : text;
}

export function restorePluginfileUrls(text: string, files: CoreTextFile[] | undefined): string {
    const url = text && getPlaceholderUrl(files);

    return url ? text.replace(new RegExp(`${escapeForRegex(url)}(?=/|%2F)`, 'g'), PLACEHOLDER) : text;
}
