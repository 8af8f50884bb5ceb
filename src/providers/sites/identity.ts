import SparkMD5 from 'spark-md5';

import { CoreSiteInfo } from '../site';

/**
 * The id of a user's account on a site: names its row, its database and its folder. Sites work it out in the same way, to name the
 * account in what they push.
 */
export function createSiteID(siteUrl: string, username: string): string {
    return SparkMD5.hash(`${siteUrl}${username}`);
}

/**
 * Site information with an address that can be trusted. A server speaks only for the address at which it was reached: one that named
 * another site as itself, be it in another folder of its host, would take over the account stored for that site.
 */
export function withOwnAddress(info: CoreSiteInfo, siteUrl: string): CoreSiteInfo {
    return isSameSite(info.siteurl, siteUrl) ? info : { ...info, siteurl: siteUrl };
}

/** Whether nobody can listen in on the way to an address: what stays on this machine passes no one. */
export function isPrivate(siteUrl: string): boolean {
    const { protocol, hostname } = new URL(siteUrl);

    return protocol === 'https:' || /^(?:localhost|\[::1\]|127\..*)$/.test(hostname);
}

/**
 * Whether what a site says may lead a user's token or password to another address. On an open way anybody could have said it, and could
 * keep what comes.
 */
export function mayLead(siteUrl: string, otherUrl: string): boolean {
    return isPrivate(siteUrl) ? isPrivate(otherUrl) : isSameSite(siteUrl, otherUrl);
}

/** Whether two addresses are those of one site, with or without "www." and encryption. */
export function isSameSite(siteUrl: string, otherUrl: string): boolean {
    const [one, other] = [siteUrl, otherUrl].map((url) => {
        const address = URL.parse(url);

        return address && address.host.replace(/^www\./, '') + address.pathname.replace(/\/+$/, '');
    });

    return !!one && one === other;
}
