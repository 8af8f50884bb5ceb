import type { CoreSiteDirectoryEntry } from '@providers/sites';

/** A site to choose: found by the site finder, or offered by this edition. */
export interface CoreLoginSiteInfo extends CoreSiteDirectoryEntry {
    title?: string;
}

/** The same with what the list shows of it. */
export interface CoreLoginSiteInfoExtended extends CoreLoginSiteInfo {
    noProtocolUrl: string;
    title: string;
    location: string;
    showImage: boolean;
}

/** What of a site the list may show. */
export interface CoreLoginSiteFinderSettings {
    displaysitename: boolean;
    displayimage: boolean;
    displayalias: boolean;
    displaycity: boolean;
    displaycountry: boolean;
    displayurl: boolean;
}

export function extendSiteInfo(
    site: CoreLoginSiteInfo,
    settings: CoreLoginSiteFinderSettings,
    getCountryName: (code: string) => string,
): CoreLoginSiteInfoExtended {
    const name = (settings.displaysitename && site.name) || '';
    const alias = (settings.displayalias && site.alias) || '';
    const city = (settings.displaycity && site.city) || '';
    const country = settings.displaycountry && site.countrycode ? getCountryName(site.countrycode) : '';

    return {
        ...site,
        noProtocolUrl: settings.displayurl ? site.url.replace(/^[a-z]+:\/\//i, '') : '',
        title: name && alias ? `${name} (${alias})` : name + alias,
        location: city && country ? `${city} - ${country}` : city + country,
        showImage: settings.displayimage,
    };
}
