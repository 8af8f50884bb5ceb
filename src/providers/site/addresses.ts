function parse(url: string): URL | undefined {
    try {
        const parsed = new URL(url);

        return /^https?:$/.test(parsed.protocol) ? parsed : undefined;
    } catch {
        return undefined;
    }
}

const hostOf = ({ host }: URL): string => host.replace(/^www\./, '');

/**
 * Whether an address lies in a site. The whole host must be the same, and the whole folder: neither "school.example.org" nor
 * "school.example/other" is in "school.example/site". With or without "www." and encryption it is the same site.
 */
export function isInSite(url: string, siteUrl: string): boolean {
    const address = parse(url);
    const site = parse(siteUrl);
    if (!address || !site || hostOf(address) !== hostOf(site)) {
        return false;
    }
    const folder = site.pathname.replace(/\/*$/, '/');

    return `${address.pathname}/`.startsWith(folder);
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
