function parse(url: string): URL | undefined {
    try {
        const parsed = new URL(url);

        return /^https?:$/.test(parsed.protocol) ? parsed : undefined;
    } catch {
        return undefined;
    }
}

const hostOf = ({ host }: URL): string => host.replace(/^www\./, '');

/** The folders in which a site has its own pages. */
const OWN_FOLDERS = new Set(
    (
        'admin auth backup badges blocks blog calendar cohort comment competency completion contentbank course enrol files filter ' +
        'grade group h5p lib local login media message mod my notes plagiarism portfolio question rating report repository rss ' +
        'search tag theme user webservice'
    ).split(' '),
);

/** The path below the folder of a site, if the address lies there. With or without "www." and encryption it is the same site. */
function findPathBelow(url: string, siteUrl: string): string | undefined {
    const address = parse(url);
    const site = parse(siteUrl);
    if (!address || !site || hostOf(address) !== hostOf(site)) {
        return undefined;
    }
    const folder = site.pathname.replace(/\/*$/, '/');

    return `${address.pathname}/`.startsWith(folder) ? address.pathname.slice(folder.length) : undefined;
}

/**
 * Whether an address lies in a site. The whole host must be the same, and the whole folder: neither "school.example.org" nor
 * "school.example/other" is in "school.example/site". Nor are the pages of a site that lies below it, such as an archive: there the
 * same numbers mean other things.
 */
export function isInSite(url: string, siteUrl: string): boolean {
    const path = findPathBelow(url, siteUrl);
    if (path === undefined) {
        return false;
    }
    const names = path.split('/');
    const script = names.findIndex((name) => name.endsWith('.php'));

    return !mayBeOfSiteBelow(url, siteUrl) || !names.slice(1, Math.max(script, 1)).some((name) => OWN_FOLDERS.has(name));
}

/** Whether an address in a site may be that of another one, which lies in a folder of it. */
export function mayBeOfSiteBelow(url: string, siteUrl: string): boolean {
    const [first] = (findPathBelow(url, siteUrl) ?? '').split('/');

    return !!first && !first.endsWith('.php') && !OWN_FOLDERS.has(first);
}

/** The path as some servers read it, which take "%2F" and the like for what they stand for. */
function readPath(url: string): string {
    return (parse(url)?.pathname ?? '')
        .replace(/%2e/gi, '.')
        .replace(/%7e/gi, '~')
        .replace(/%2f|%5c/gi, '/');
}

/**
 * Whether an address lies in a folder that a host gives to one of its users ("/~name/"). A page there may do to the site whatever its
 * reader may, as soon as the reader is logged in.
 */
export function isOfHostUser(url: string, siteUrl: string): boolean {
    // The site may lie in such a folder itself.
    const ownFolder = readPath(siteUrl).replace(/\/*$/, '/');
    const path = readPath(url);

    return (path.startsWith(ownFolder) ? path.slice(ownFolder.length - 1) : path).includes('/~');
}

/**
 * The scripts that hand out files, by their place in the site: its own two, and those of plug-ins. Only who runs the site can put
 * something there, whereas other people may have folders of their own on its host ("/~name/pluginfile.php").
 */
const FILE_SCRIPTS = /^(?:webservice\/|(?:mod|local|admin\/tool)\/[a-z][a-z0-9_]*\/)?pluginfile\.php(?=\/|$)/;

/**
 * Whether a server that resolves the address ends at a script of the site that hands out files. Keys and tokens go nowhere else:
 * "/pluginfile.php/../../elsewhere" is any page of the host.
 */
export function isFileOfSite(url: string, siteUrl: string): boolean {
    if (!isInSite(url, siteUrl)) {
        return false;
    }
    const path = readPath(url);
    const folder = parse(siteUrl)!.pathname.replace(/\/*$/, '/');

    return !/\/\.\.?(?:\/|$)/.test(path) && FILE_SCRIPTS.test(path.slice(folder.length));
}

/** The address of a file of the site below that of the site itself. Authors write "http://" or "www." as they were used to. */
export function toOwnFileAddress(url: string, siteUrl: string): string {
    const start = siteUrl.replace(/\/*$/, '/');
    if (url.startsWith(start) || !isFileOfSite(url, siteUrl)) {
        return url;
    }
    const { search, hash } = parse(url)!;

    return start + findPathBelow(url, siteUrl) + search + hash;
}
