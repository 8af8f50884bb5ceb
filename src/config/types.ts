export interface CoreDemoSite {
    url: string;
    username: string;
    password: string;
}

/** One of several sites that an edition offers. Further members are shown by the site list. */
export interface CoreFixedSite {
    url: string;
    name?: string;
    title?: string;
    alias?: string;
    imageurl?: string;
    city?: string;
    countrycode?: string;
}

export interface CoreStoreLinks {
    mac?: string;
    windows?: string;
    linux?: string;
    desktop?: string;
    ios?: string;
    android?: string;
    mobile?: string;
    default?: string;
}

/** A key that is absent, empty or false counts as not set; its reader then applies a default of its own. */
export interface CoreConfig {
    app_id: string;
    appname: string;
    desktopappname: string;
    versioncode: number;
    versionname: string;
    cache_update_frequency_usually?: number;
    cache_update_frequency_often?: number;
    cache_update_frequency_sometimes?: number;
    cache_update_frequency_rarely?: number;
    default_lang?: string;
    forcedefaultlanguage?: boolean;
    languages: Record<string, string>;
    wsservice: string;
    wsextservice: string;
    demo_sites: Record<string, CoreDemoSite>;
    font_sizes: number[];
    customurlscheme: string;
    siteurl?: string | CoreFixedSite[];
    sitename?: string;
    multisitesdisplay?: '' | 'list' | 'buttons' | 'listnourl' | 'sitefinder';
    sitefindersettings?: Partial<
        Record<'displaysitename' | 'displayimage' | 'displayalias' | 'displaycity' | 'displaycountry' | 'displayurl', boolean>
    >;
    onlyallowlistedsites?: boolean;
    /** Address of a directory that the site finder asks: it takes `search` and answers a JSON list of sites. */
    sitedirectory?: string;
    skipssoconfirmation?: boolean | string;
    privacypolicy?: string;
    /** Where the lists of the packages that each version is made of are, with a slash at its end. */
    licensesurl: string;
    /** The documentation of the sites, with a slash at its end. */
    docsurl: string;
    notificoncolor: string;
    statusbarbg?: string | false;
    statusbarlighttext?: boolean;
    statusbarbgios?: string | false;
    statusbarlighttextios?: boolean;
    statusbarbgandroid?: string | false;
    statusbarlighttextandroid?: boolean;
    statusbarbgremotetheme?: string | false;
    statusbarlighttextremotetheme?: boolean;
    enableanalytics?: boolean;
    enableonboarding?: boolean;
    forceColorScheme?: '' | 'light' | 'dark' | 'auto';
    forceLoginLogo?: boolean;
    ioswebviewscheme: string;
    appstores: CoreStoreLinks;
    displayqronsitescreen?: boolean;
    displayqroncredentialscreen?: boolean;
    /** Under which address the page's service worker serves stored files. */
    storedfilesprefix: string;
    compilationtime: number;
    lastcommit: string;
}

/** What an edition sets or changes. */
export type CoreEdition = Partial<CoreConfig>;
