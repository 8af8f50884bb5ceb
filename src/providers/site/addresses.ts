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
