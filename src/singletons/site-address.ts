interface Resolved {
    /**
     * The whole address as a browser resolves it, without keys of an account. Below the site it begins with the site's own, also where it
     * was written with another scheme or "www.".
     */
    url: string;
    /** Decoded once, keys included. */
    params: Record<string, string>;
    /** With its "#", as it was written. */
    hash: string;
}

/** A file that a site hands out. */
export interface CoreSiteFileAddress extends Resolved {
    kind: 'file';
    /** The site's own address, without a slash at the end. */
    siteUrl: string;
    /** "pluginfile.php" for all forms of it (with a key in the path, for web services), "draftfile.php", or the path of a plug-in's. */
    script: string;
    /** What follows the script, each name decoded once: context, component, file area, and the rest. None is empty, "." or "..". */
    names: string[];
    context: string;
    component: string;
    area: string;
    /**
     * The number in front of the path, which tells whose files they are, such as which handed-in work. Servers also read one from "12x".
     * So a file without it may be anybody's: it must not reach those beside it.
     */
    item?: number;
    /** Below the area and its number. */
    path: string;
    /** Whether a parameter names the file, as on servers that allow nothing behind a script. */
    isParameter: boolean;
}

/** A page, a picture or whatever else a site makes itself. */
export interface CoreSitePageAddress extends Resolved {
    kind: 'page';
    siteUrl: string;
    /** Below the site, decoded once, without a slash in front: "mod/quiz/view.php". */
    path: string;
}

/** What another server answers for, or another site on the same one. */
export interface CoreForeignAddress extends Resolved {
    kind: 'elsewhere';
}

export type CoreSiteAddress = CoreSiteFileAddress | CoreSitePageAddress | CoreForeignAddress;

/** The folders in which a site has its own pages. */
const OWN_FOLDERS = new Set(
    (
        'admin auth backup badges blocks blog calendar cohort comment competency completion contentbank course enrol files filter ' +
        'grade group h5p lib local login media message mod my notes plagiarism portfolio question rating report repository rss ' +
        'search tag theme user webservice'
    ).split(' '),
);

/** The script for files of texts that are being written. Only who is logged in to the site in a browser gets them. */
export const DRAFTS = 'draftfile.php';

const FILE_SCRIPT = /^(?:(?:token)?plugin|draft)file\.php$/i;

/**
 * Where such scripts lie in a site: its own, and those of plug-ins. Only who runs the site can put something there, whereas other people
 * may have folders of their own on its host.
 */
const OWN_FILE_SCRIPT = /^(?:(?:token|(?:webservice|(?:mod|local|admin\/tool)\/[a-z][a-z\d_]*)\/)?pluginfile|draftfile)\.php$/i;

/** What some servers take for an end, or for a way to another folder, although it is escaped. Files may be called "C:\notes.txt". */
const AMBIGUOUS = /[/\x00-\x1f\x7f]|(?:^|\\)\.{0,2}(?:\\|$)/;

/**
 * Says what an address leads to, as browser and server read it. Whatever decides something by an address, or compares two, asks here and
 * looks for no words in its text: that says one thing and may lead to another ("a.txt?x=/../b.txt", "/%61.txt", "/a/%2e%2e/b.txt",
 * "https://a.example@b.example").
 *
 * Gives nothing for what is no address of a web page, and where nobody can be sure who answers: with a user's name in front of the host,
 * with names that servers read in different ways, in folders that a host gives to its users ("/~name/"). There, do nothing in the name of
 * the account.
 *
 * @param url A path belongs to the site.
 * @param siteUrl Without it, a file's site is the folder that its script belongs to, and all else is elsewhere.
 */
export function readSiteAddress(url: string | null | undefined, siteUrl?: string): CoreSiteAddress | undefined {
    const site = parse(siteUrl);
    const address = parse(url, site && `${site.origin}${site.pathname.replace(/\/*$/, '/')}`);
    if (!address || address.username || address.password) {
        return undefined;
    }
    const { hash, pathname, search } = address;
    const params = Object.fromEntries(readParams(search).map(({ name, value }) => [name, value]));
    const elsewhere: CoreForeignAddress = { kind: 'elsewhere', url: address.href, params, hash };
    if (siteUrl && (!site || hostOf(address) !== hostOf(site))) {
        return elsewhere;
    }

    const written = pathname.split('/').filter(Boolean);
    const names = written.map(decodeName);
    if (!names.every(isPlain)) {
        return undefined;
    }
    const folder = site ? site.pathname.split('/').filter(Boolean).map(decodeName) : findSiteOfFile(names);
    if (!folder?.every((name, index) => name === names[index])) {
        return elsewhere;
    }

    const below = names.slice(folder.length);
    const script = below.slice(0, below.findIndex(isScript) + 1);
    if ((script.length ? script : below).some((name) => /^~|\\/.test(name))) {
        return undefined;
    }
    if (isOfSiteBelow(below)) {
        return elsewhere;
    }

    const start = site
        ? readOrigin(siteUrl!, site) + site.pathname
        : [readOrigin(url!, address), ...written.slice(0, folder.length)].join('/');
    const place = { siteUrl: start.replace(/\/+$/, ''), params, hash };
    if (FILE_SCRIPT.test(script.at(-1) ?? '')) {
        return readFile(place, script, written.slice(folder.length + script.length), search);
    }
    const end = pathname.endsWith('/') ? '/' : '';
    const path = ['', ...written.slice(folder.length)].join('/') + end;

    return {
        ...place,
        kind: 'page',
        url: `${place.siteUrl}${path.replace(/^\/*/, '/')}${search}${hash}`,
        path: below.length ? below.join('/') + end : '',
    };
}

function readFile(
    place: Pick<CoreSiteFileAddress, 'siteUrl' | 'params' | 'hash'>,
    folders: string[],
    written: string[],
    search: string,
): CoreSiteFileAddress | undefined {
    const { file, token } = place.params;
    const isParameter = file !== undefined;
    const ownScript = folders
        .join('/')
        .toLowerCase()
        .replace(/^webservice\/|^token(?=plugin)/, '');
    const isKeyed = /^token/i.test(folders.at(-1)!);
    const all = isParameter ? file.split('/').filter(Boolean) : written.map(decodeName);
    // Which of two names counts, only the server knows.
    const isNamedTwice = isParameter && written.length + readParams(search).filter(({ name }) => name === 'file').length > 1;
    if (!OWN_FILE_SCRIPT.test(folders.join('/')) || !all.every(isPlain) || isNamedTwice) {
        return undefined;
    }
    const start = isKeyed && !(isParameter && token) ? 1 : 0;
    const names = all.slice(start);
    const [context = '', component = '', area = '', ...rest] = names;
    if ([context, component, area].some((name) => name.includes('\\'))) {
        // Servers take it for a slash. In the name of a file that does no harm, but here all that follows would be something else.
        return undefined;
    }
    const hasItem = rest.length > 1 && /^\d+$/.test(rest[0]);
    const ownParams = isParameter ? [`file=/${names.map(encodeURIComponent).join('/')}`] : [];
    const query = [...ownParams, ...withoutParams(search, 'file', 'token')].join('&');
    const path = [ownScript, ...(isParameter ? [] : written.slice(start))].join('/');

    return {
        ...place,
        kind: 'file',
        url: `${place.siteUrl}/${path}${query && `?${query}`}${place.hash}`,
        script: ownScript,
        names,
        context,
        component,
        area,
        ...(hasItem ? { item: Number(rest[0]) } : {}),
        path: rest.slice(hasItem ? 1 : 0).join('/'),
        isParameter,
    };
}

function parse(url: string | null | undefined, base?: string): URL | undefined {
    const address = url?.trim() ? URL.parse(url, base) : null;

    return address && /^https?:$/.test(address.protocol) ? address : undefined;
}

/** As it was written: sites may have capitals in their name, or other letters than hosts have, and stored files are named after it. */
function readOrigin(url: string, { origin }: URL): string {
    const written = /^https?:\/\/[^/\\?#@\s]+/.exec(url)?.[0] ?? '';

    return URL.parse(written)?.origin === origin ? written : origin;
}

/** With or without "www." and encryption it is the same site. */
const hostOf = ({ host }: URL): string => host.replace(/^www\./, '');

const isScript = (name: string): boolean => /\.php$/i.test(name);

const isPlain = (name: string): boolean => !AMBIGUOUS.test(name);

/** Gives an empty name for one that cannot be read. A "%" that escapes nothing is one. */
function decodeName(name: string): string {
    try {
        return decodeURIComponent(name.replace(/%(?![\da-f]{2})/gi, '%25'));
    } catch {
        return '';
    }
}

/** The parameters, each as it was written too. Servers read a name without blanks in front, and to its first null character. */
const readParams = (search: string): { written: string; name: string; value: string }[] =>
    search
        .slice(1)
        .split('&')
        .filter(Boolean)
        .map((written) => {
            const [[name, value]] = new URLSearchParams(`?${written}`);

            return { written, name: name.replace(/^ +|\0.*$/gs, ''), value };
        });

function findSiteOfFile(names: string[]): string[] | undefined {
    const end = names.findIndex(isScript) + 1;
    // The script of a plug-in lies three folders deep at most.
    const length = [4, 3, 2, 1].find((count) => count <= end && OWN_FILE_SCRIPT.test(names.slice(end - count, end).join('/')));

    return length === undefined ? undefined : names.slice(0, end - length);
}

/** A site may have others in its folder, such as an archive. There the same numbers mean other things. */
function isOfSiteBelow(names: string[]): boolean {
    const script = names.findIndex(isScript);

    return mayBeSiteBelow(names) && names.slice(1, Math.max(script, 1)).some((name) => OWN_FOLDERS.has(name));
}

const mayBeSiteBelow = ([first = '']: string[]): boolean => !!first && !isScript(first) && !OWN_FOLDERS.has(first);

/**
 * The same address or, where a site may hand out a file there, the one at which it sends that to be saved. A page that somebody has handed
 * in could do on the site whatever the browser's user may do there, as soon as it is shown at its own address. Better one too many: it also
 * finds scripts of files where `readSiteAddress` is not sure.
 */
export function toDownload(url: string): string {
    const address = parse(url);
    // Byte by byte, whatever the letters are.
    const path = address?.pathname.replace(/%([\da-f]{2})/gi, (_, code: string) => String.fromCharCode(parseInt(code, 16)));
    if (!address || !path || !/(?:plugin|draft)file\.php/i.test(path)) {
        return url;
    }
    // In front: of a thousand parameters, servers read no more.
    address.search = ['forcedownload=1', ...withoutParams(address.search, 'forcedownload')].join('&');

    return address.href;
}

/** The parameters as they were written, but for these, and lists of that name, which would replace them. */
const withoutParams = (search: string, ...names: string[]): string[] =>
    readParams(search).flatMap(({ name, written }) => (names.includes(name.replace(/\[.*/s, '')) ? [] : [written]));

/** Whether an address in a site may be that of another one, which lies in a folder of it. */
export function mayBeOfSiteBelow(url: string, siteUrl: string): boolean {
    const address = readSiteAddress(url, siteUrl);

    return address?.kind === 'page' && mayBeSiteBelow(address.path.split('/'));
}
