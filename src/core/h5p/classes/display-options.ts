import { CoreUrlUtils } from '@providers/utils/url';
import { CoreUtils } from '@providers/utils/utils';
import { readSiteAddress } from '@singletons/site-address';

/** Which buttons interactive content shows around itself. What is missing is off. */
export interface CoreH5PDisplayOptions {
    frame?: boolean;
    /** The button to download it. Never on in the app. */
    export?: boolean;
    /** The button to embed it elsewhere. Never on in the app. */
    embed?: boolean;
    /** The button for the rights of use. */
    copyright?: boolean;
    /** The button about the maker of the player. */
    icon?: boolean;
}

/** The page on which a site plays its packages. */
const PLAYER = 'h5p/embed.php';

/** The bit by which a site hides the rights of use. Others do not concern the app. */
const DISABLE_COPYRIGHT = 8;

/** Without rights to show there is nothing for a frame to hold. */
const withCopyright = (copyright: boolean): CoreH5PDisplayOptions => ({
    frame: copyright,
    export: false,
    embed: false,
    copyright,
    icon: true,
});

/** @param disabled The bits of what an activity hides. */
export function decodeDisplayOptions(disabled = 0): CoreH5PDisplayOptions {
    return withCopyright(!(disabled & DISABLE_COPYRIGHT));
}

/** The options in the address of the site's player. */
export function getDisplayOptionsFromUrlParams(params?: Record<string, string>): CoreH5PDisplayOptions {
    return params ? withCopyright(CoreUtils.instance.isTrueOrOne(params['copyright'])) : {};
}

/** The form in which the site's services and its player take them. */
export function getUrlParamsFromDisplayOptions(options?: CoreH5PDisplayOptions): Record<string, string> {
    const names = ['frame', 'export', 'embed', 'copyright'] as const;

    return options ? Object.fromEntries(names.map((name) => [name, options[name] ? '1' : '0'])) : {};
}

/** An address with the download button off, whoever made it. */
export const withoutDownload = (url: string): string => url.replace(/([?&]export=)1(?=&|$)/, '$10');

/** The address at which the site plays one of its packages. */
export function calculateOnlinePlayerUrl(
    siteUrl: string,
    fileUrl: string,
    options?: CoreH5PDisplayOptions,
    component?: string,
): string {
    return CoreUrlUtils.instance.addParamsToUrl(`${siteUrl.replace(/\/$/, '')}/${PLAYER}`, {
        ...getUrlParamsFromDisplayOptions(options),
        url: encodeURIComponent(treatH5PUrl(fileUrl, siteUrl)),
        ...(component && { component }),
    });
}

/** Whether an address is that player, and no other page of the site: people are logged in there, inside of what others wrote. */
export function isOnlinePlayer(url: string, siteUrl: string): boolean {
    const address = readSiteAddress(url, siteUrl);

    return address?.kind === 'page' && address.path === PLAYER;
}

/** The address of a file as the site's own pages know it, which is how its services want it. */
export function treatH5PUrl(url: string, siteUrl: string): string {
    const own = `${siteUrl.replace(/\/$/, '')}/webservice/pluginfile.php`;
    const address = url.startsWith(own) ? url.replace('/webservice/pluginfile', '/pluginfile') : url;

    return CoreUrlUtils.instance.removeUrlParams(address);
}
