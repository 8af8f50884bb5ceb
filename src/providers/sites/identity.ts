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
 * Site information with an address that can be trusted. A server speaks only for the host at which it was reached: one that
 * named another site as itself would take over the account stored for that site.
 */
export function withOwnAddress(info: CoreSiteInfo, siteUrl: string): CoreSiteInfo {
    return getHost(info.siteurl) === getHost(siteUrl) ? info : { ...info, siteurl: siteUrl };
}

function getHost(address: string): string | undefined {
    return URL.parse(address)?.host.replace(/^www\./, '');
}
