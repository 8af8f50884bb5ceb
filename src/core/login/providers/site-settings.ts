import type { CoreSite, CoreSiteIdentityProvider, CoreSitePublicConfig } from '@providers/site';
import { CoreConfigConstants } from '@configconstants';
import { CoreTextUtils } from '@providers/utils/text';
import { CoreUrlUtils } from '@providers/utils/url';
import { CoreUtils } from '@providers/utils/utils';

import type { CoreFixedSite } from '../../../config/types';

/** A custom field of user profiles, as sites describe it for the sign-up. */
export interface CoreLoginProfileField {
    shortname: string;
    name?: string;
    type?: string;
    datatype?: string;
    categoryid: number;
    categoryname?: string;
    required?: number | boolean;
    /** Whether it is asked for at the sign-up. */
    signup?: number | boolean;
    [more: string]: unknown;
}

export interface CoreLoginSignupCategory {
    id: number;
    name?: string;
    fields: CoreLoginProfileField[];
}

// What a site's public configuration says about logging in.

export function getLogoUrl(config?: CoreSitePublicConfig): string | undefined {
    return (!CoreConfigConstants.forceLoginLogo && (config?.logourl || config?.compactlogourl)) || undefined;
}

/** The features that a site switches off, as one text with commas. */
export function getDisabledFeatures(config?: CoreSitePublicConfig): string {
    return CoreTextUtils.instance.treatDisabledFeatures(config?.tool_mobile_disabledfeatures);
}

export function isFeatureDisabled(
    feature: string,
    config?: CoreSitePublicConfig,
    disabledFeatures = getDisabledFeatures(config),
): boolean {
    return disabledFeatures
        .split(',')
        .map((name) => name.trim())
        .includes(feature);
}

export function isEmailSignupDisabled(config?: CoreSitePublicConfig, disabledFeatures?: string): boolean {
    return isFeatureDisabled('CoreLoginEmailSignup', config, disabledFeatures);
}

export function isForgottenPasswordDisabled(config?: CoreSitePublicConfig, disabledFeatures?: string): boolean {
    return isFeatureDisabled('NoDelegate_ForgottenPassword', config, disabledFeatures);
}

/** Key of the text that stands for leaving the site: where that ends the session, it says so. */
export function getLogoutLabel(site?: CoreSite): string {
    return `core.mainmenu.${site?.endsOnLeaving() ? 'logout' : 'changesite'}`;
}

/** The identity providers that the login screens may offer. */
export function getValidIdentityProviders(
    config?: CoreSitePublicConfig,
    disabledFeatures = getDisabledFeatures(config),
): CoreSiteIdentityProvider[] {
    if (!config || isFeatureDisabled('NoDelegate_IdentityProviders', config, disabledFeatures)) {
        return [];
    }

    const prefixes = [config.wwwroot, config.httpswwwroot]
        .filter((root) => !!root)
        .map((root) => CoreTextUtils.instance.concatenatePaths(root, 'auth/oauth2/'));

    return (config.identityproviders ?? []).filter(
        ({ url }) =>
            !!url &&
            prefixes.some((prefix) => url.includes(prefix)) &&
            !isFeatureDisabled(`NoDelegate_IdentityProvider_${getProviderId(url)}`, config, disabledFeatures),
    );
}

/** The id of an identity provider, which stands in its address. */
export function getProviderId(url: string): string | undefined {
    return CoreUrlUtils.instance.extractUrlParams(url)['id'];
}

export function formatProfileFieldsForSignup(fields?: readonly CoreLoginProfileField[]): CoreLoginSignupCategory[] {
    // Names that are whole numbers come first in a record, in ascending order.
    const categories: Record<string, CoreLoginSignupCategory> = {};
    for (const field of fields ?? []) {
        if (CoreUtils.instance.isTrueOrOne(field.signup)) {
            categories[field.categoryid] ??= { id: field.categoryid, name: field.categoryname, fields: [] };
            categories[field.categoryid].fields.push(field);
        }
    }

    return Object.values(categories);
}

// The sites that this edition of the app is tied to.

export function getFixedSites(): string | CoreFixedSite[] | undefined {
    return CoreConfigConstants.siteurl;
}

export function getSeveralFixedSites(): CoreFixedSite[] {
    const sites = getFixedSites();

    return Array.isArray(sites) && sites.length > 1 ? sites : [];
}

/** Whether this edition lets nobody connect to any other site than those it is made for. */
export function isForCertainSites(): boolean {
    const { multisitesdisplay, onlyallowlistedsites } = CoreConfigConstants;

    return (
        !!getFixedSiteUrl() || getSeveralFixedSites().length > 0 || (multisitesdisplay === 'sitefinder' && !!onlyallowlistedsites)
    );
}

export function getFixedSiteUrl(): string | undefined {
    const sites = getFixedSites();

    return (Array.isArray(sites) ? (sites.length === 1 ? sites[0].url : '') : sites) || undefined;
}
