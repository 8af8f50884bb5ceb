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
 * Whether a server that resolves the address ends at a script of the site that hands out files. Keys and tokens go nowhere else:
 * "/pluginfile.php/../../elsewhere" is any page of the host. Some servers read "%2F" and the like as what they stand for.
 */
export function isFileOfSite(url: string, siteUrl: string): boolean {
    const path =
        isInSite(url, siteUrl) &&
        parse(url)
            ?.pathname.replace(/%2e/gi, '.')
            .replace(/%2f|%5c/gi, '/');
    if (!path || /\/\.\.?(?:\/|$)/.test(path)) {
        return false;
    }

    // A script further down the path would be no more than an argument of the first.
    return /\/[^/]*\.php(?=\/|$)/.exec(path)?.[0] === '/pluginfile.php';
}
