import { inject, Service } from '@angular/core';

import { CoreConfigConstants } from '@configconstants';
import { isStoredFileUrl } from '@device/stored-files';
import { CoreLangProvider } from '@providers/lang';
import { makeSingleton } from '@singletons/core.singletons';
import { DRAFTS, readSiteAddress } from '@singletons/site-address';
import { CoreUrl } from '@singletons/url';

import { CoreTextUtilsProvider } from './text';

export type CoreUrlParams = Record<string, string>;

const LOCAL_SCHEMES = ['cdvfile', 'file', 'filesystem', CoreConfigConstants.ioswebviewscheme.toLowerCase()];

/** Addresses: their parameters, the forms of a site's file addresses, and what kind of thing they lead to. */
@Service()
export class CoreUrlUtilsProvider {
    private readonly lang = inject(CoreLangProvider);
    private readonly textUtils = inject(CoreTextUtilsProvider);

    // Parameters.

    /**
     * Adds parameters before the fragment. Names and values are taken as they are: encode what needs it.
     *
     * @param anchor A new fragment.
     * @param boolToNumber Whether booleans are written as 1 and 0.
     */
    addParamsToUrl(url: string, params?: object | null, anchor?: string, boolToNumber = false): string {
        const [address, ...fragment] = url.split('#');
        const pairs = Object.entries(params ?? {})
            .filter(([, value]) => value !== null && value !== undefined && typeof value !== 'object')
            .map(([name, value]) => `${name}=${boolToNumber && typeof value === 'boolean' ? Number(value) : value}`);
        const separator = !pairs.length ? '' : address.includes('?') ? '&' : '?';
        const newFragment = anchor || fragment.join('#');

        return address + separator + pairs.join('&') + (newFragment && `#${newFragment}`);
    }

    /** The parameters by name, decoded; `urlHash` holds the fragment. A value may be an address with parameters of its own. */
    extractUrlParams(url: string): CoreUrlParams {
        const [address, ...fragment] = (url ?? '').split('#');
        const [, outer, inner = ''] = address.match(/^([^?]*\??[^?]*)(\?.*)?$/s) ?? [];
        const pairs = Array.from((outer ?? '').matchAll(/[?&]([^?=&][^=&]*)(?:=([^&]*))?/g), ([, name, value = '']) => [
            name,
            value,
        ]);
        const last = pairs.at(-1);
        if (last) {
            last[1] += inner;
        }

        return {
            ...Object.fromEntries(pairs.map(([name, value]) => [name, this.textUtils.decodeURIComponent(value)])),
            ...(fragment.length ? { urlHash: fragment.join('#') } : {}),
        };
    }

    removeUrlParams(url: string): string {
        return url.replace(/\?[^#]*/, '');
    }

    // Files of sites.

    /** The address under which the app may download a file of the site. Any other address comes back as it is. */
    fixPluginfileURL(url: string | null | undefined, token: string, siteUrl: string, accessKey?: string | null): string {
        const written = (url ?? '').replaceAll('&amp;', '&');
        const address = readSiteAddress(written, siteUrl);
        const withAccessKey = this.canUseTokenPluginFile(written, siteUrl, accessKey);
        if (address?.kind !== 'file' || address.script === DRAFTS || (!withAccessKey && address.params['token'] !== undefined)) {
            return written;
        }
        const rest = address.url.slice(`${address.siteUrl}/${address.script}`.length);
        const script = withAccessKey
            ? `tokenpluginfile.php/${accessKey}`
            : address.script.replace(/^pluginfile/, 'webservice/pluginfile');
        const offline = address.params['offline'] === undefined ? 1 : undefined;

        return this.addParamsToUrl(`${address.siteUrl}/${script}${rest}`, withAccessKey ? { offline } : { token, offline });
    }

    /** Whether a file can be had with the user's access key in the path, which keeps the token out of it. */
    canUseTokenPluginFile(url: string, siteUrl: string, accessKey?: string | null): boolean {
        const address = accessKey ? readSiteAddress(url, siteUrl) : undefined;

        return address?.kind === 'file' && address.script === 'pluginfile.php' && !address.isParameter;
    }

    /** The address of a file of the site for a browser, where the user has a session. */
    unfixPluginfileURL(url: string | null | undefined, siteUrl?: string): string {
        const written = (url ?? '').replaceAll('&amp;', '&');
        if (readSiteAddress(written, siteUrl)?.kind !== 'file') {
            return written;
        }

        return written
            .replace(/\/webservice\/pluginfile\.php\/|\/tokenpluginfile\.php\/[^/]+\//, '/pluginfile.php/')
            .replace(/([?&])token=[^&#]*&?/, '$1');
    }

    /** Whether it is a file that a site hands out, in any of its forms. What is being written has its files elsewhere. */
    isPluginFileUrl(url: string): boolean {
        const address = readSiteAddress(url);

        return address?.kind === 'file' && address.script !== DRAFTS;
    }

    isThemeImageUrl(url: string): boolean {
        return /\/theme\/image\.php(?:\/|$)/.test(URL.parse(url ?? '')?.pathname ?? '');
    }

    isGravatarUrl(url: string): boolean {
        return /^(?:https?:)?\/\/(?:[\w-]+\.)?gravatar\.com\/avatar/i.test(url ?? '');
    }

    /** Whether the app keeps what lies there for use without a network. */
    isDownloadableUrl(url: string): boolean {
        return this.isPluginFileUrl(url) || this.isThemeImageUrl(url) || this.isGravatarUrl(url);
    }

    getLastFileWithoutParams(url: string): string {
        return url.split('?')[0].split('/').at(-1) ?? '';
    }

    // Kinds of addresses.

    getUrlScheme(url: string): string | undefined {
        // What stands before a port is no scheme.
        return url?.trim().match(/^(?:[a-z][a-z0-9+.-]*(?=:\/\/)|(?!localhost:)[a-z][a-z0-9+-]*(?=:))/i)?.[0];
    }

    getUrlProtocol(url: string): string | undefined {
        return this.getUrlScheme(url);
    }

    isAbsoluteURL(url: string): boolean {
        return !!this.getUrlScheme(url);
    }

    isHttpURL(url: string): boolean {
        return /^https?:\/\//i.test(url ?? '');
    }

    /** Whether the address leads to a file on the device, in whatever form. */
    isLocalFileUrl(url: string): boolean {
        return this.isLocalFileUrlScheme(this.getUrlScheme(url)) || isStoredFileUrl(url ?? '');
    }

    isLocalFileUrlScheme(scheme: string | null | undefined, _domain?: string): boolean {
        return !!scheme && LOCAL_SCHEMES.includes(scheme.toLowerCase());
    }

    // Addresses of sites.

    /** Makes a site's address of what somebody typed. */
    formatURL(url: string): string {
        const address = url.trim();

        return this.textUtils
            .removeEndingSlash(this.isHttpURL(address) ? address : `https://${address}`)
            .replace(/^https?/i, (scheme) => scheme.toLowerCase());
    }

    /** The other variant of an address, to be tried when this one does not answer. */
    addOrRemoveWWW(url: string): string {
        return /https?:\/\/www\./.test(url)
            ? url.replace('www.', '')
            : url.replace('https://', 'https://www.').replace('http://', 'http://www.');
    }

    removeProtocolAndWWW(url: string): string {
        return CoreUrl.removeProtocol(url).replace(/^www\./i, '');
    }

    /** The user name written before the host. */
    getUsernameFromUrl(url: string): string | undefined {
        const [candidate, ...others] = url.replace(/^[^?@/]*:\/\//, '').split('@');

        return others.length && !/[/|?]/.test(candidate) ? candidate.split(':')[0] : undefined;
    }

    // Addresses elsewhere.

    /** HTML of a link. */
    buildLink(url: string, text: string): string {
        return `<a href="${this.textUtils.escapeHTML(url, false)}">${this.textUtils.escapeHTML(text, false)}</a>`;
    }

    /** A page of the documentation, for the site's release and in the current language. */
    async getDocsUrl(release?: string, page = 'Mobile_app'): Promise<string> {
        const [, major, minor] = release?.match(/^(\d+)\.(\d+)/) ?? [];
        // Older releases have no documentation of their own.
        const version = Number(major + minor) >= 24 ? `${major}${minor}/` : '';
        const language = await this.lang.getCurrentLanguage().catch(() => 'en');

        return `${CoreConfigConstants.docsurl}${version}${language}/${page}`;
    }

    /** Where a video of YouTube can be shown in a frame. */
    getYoutubeEmbedUrl(url: string | null | undefined): string | undefined {
        const address = this.textUtils.decodeHTML(url);
        const domain = CoreUrl.parse(address).domain?.toLowerCase();
        if (!domain || !/^(?:[\w-]+\.)*(?:youtube\.com|youtube-nocookie\.com|youtu\.be)$/.test(domain)) {
            return undefined;
        }

        const [, videoId] = address.match(/^.*(?:youtu\.be\/|v\/|u\/\w\/|embed\/|watch\?v=|&v=)([^#&?]*)/s) ?? [];
        if (videoId?.length !== 11) {
            return undefined;
        }

        const [, list] = address.match(/[?&]list=([^#&?]+)/) ?? [];

        return this.addParamsToUrl(`https://www.youtube.com/embed/${videoId}`, { list, start: getVideoStart(address) });
    }
}

/** In seconds. Links say 90, 90s or 1h2m3s. */
function getVideoStart(url: string): number | undefined {
    const [, start] = url.match(/[?&]start=(\d+)/) ?? [];
    if (start) {
        return Number(start);
    }

    const [found, plain, hours = 0, minutes = 0, seconds = 0] =
        url.match(/[?&]t=(?:(\d+)(?![\dhms])|(?:(\d+)h)?(?:(\d+)m)?(?:(\d+)s)?)/) ?? [];

    return found ? Number(plain ?? Number(hours) * 3600 + Number(minutes) * 60 + Number(seconds)) : undefined;
}

export class CoreUrlUtils extends makeSingleton(CoreUrlUtilsProvider) {}
