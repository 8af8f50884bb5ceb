/*
 * Reduces a stored account to a flat summary and gives the order for sorting such summaries, which
 * needs nothing but the summaries themselves.
 */
import { CoreConfigConstants } from '@configconstants';

import { CoreStoredSite, CoreStoredSiteSummary } from './records';

/**
 * Without `info`, name and avatar stay undefined and the home id becomes 1.
 */
export function summarise({ id, siteUrl, info, loggedOut }: CoreStoredSite): CoreStoredSiteSummary {
    return {
        id,
        siteUrl,
        fullName: info?.fullname,
        siteName: CoreConfigConstants.sitename || info?.sitename,
        avatar: info?.userpictureurl,
        siteHomeId: info?.siteid || 1,
        isLoggedOut: loggedOut,
    };
}

/** By address without its scheme, then by the user's name. */
export function compareSummaries(a: CoreStoredSiteSummary, b: CoreStoredSiteSummary): number {
    // Equal addresses compare as 0, which is falsy, so only then do names decide.
    return getAddress(a).localeCompare(getAddress(b)) || getUser(a).localeCompare(getUser(b));
}

function getAddress({ siteUrl }: CoreStoredSiteSummary): string {
    return siteUrl.replace(/^https?:\/\//i, '').toLowerCase();
}

function getUser({ fullName = '' }: CoreStoredSiteSummary): string {
    return fullName.trim().toLowerCase();
}
