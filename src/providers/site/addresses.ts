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

/**
 * The scripts that hand out files, by their place in the site: its own two, and those of plug-ins. Only who runs the site can put
 * something there, whereas other people may have folders of their own on its host ("/~name/pluginfile.php").
 */
const FILE_SCRIPTS = /^(?:webservice\/|(?:mod|local|admin\/tool)\/[a-z][a-z0-9_]*\/)?pluginfile\.php(?=\/|$)/;

/**
 * Whether a server that resolves the address ends at a script of the site that hands out files. Keys and tokens go nowhere else:
 * "/pluginfile.php/../../elsewhere" is any page of the host. Some servers read "%2F" and the like as what they stand for.
 */
export function isFileOfSite(url: string, siteUrl: string): boolean {
    if (!isInSite(url, siteUrl)) {
        return false;
    }
    const path = parse(url)!
        .pathname.replace(/%2e/gi, '.')
        .replace(/%2f|%5c/gi, '/');
    const folder = parse(siteUrl)!.pathname.replace(/\/*$/, '/');

    return !/\/\.\.?(?:\/|$)/.test(path) && FILE_SCRIPTS.test(path.slice(folder.length));
}
