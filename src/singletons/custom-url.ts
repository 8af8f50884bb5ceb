import { CoreConfigConstants } from '@configconstants';

/** What the URLs start with that open this app. */
export const CUSTOM_URL_SCHEME = `${CoreConfigConstants.customurlscheme}://`;

export function startsWith(url: string, start: string): boolean {
    return url.slice(0, start.length).toLowerCase() === start.toLowerCase();
}

/** Whether a URL opens this app. Only its start counts: a web page whose address merely holds such a URL is no launch. */
export function isCustomURL(url: string): boolean {
    return startsWith(url, CUSTOM_URL_SCHEME);
}
